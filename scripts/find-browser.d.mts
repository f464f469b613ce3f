/**
 * Types for the browser search; null means nothing runnable was found.
 */
export function findBrowser(environment?: NodeJS.ProcessEnv, platform?: NodeJS.Platform): string | null
export function findOnPath(names: readonly string[], environment?: NodeJS.ProcessEnv): string | null
