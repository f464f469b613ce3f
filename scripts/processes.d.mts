/**
 * Types for the process helpers; a query is a command to run, not its answer.
 */
export function listenerQuery(port: number, platform?: NodeJS.Platform): [command: string, args: string[]]
export function processQuery(pid: number, platform?: NodeJS.Platform): [command: string, args: string[]]
export function isWorkbenchCommand(command: string): boolean
export function looksLikeManagedBackend(command: string): boolean
