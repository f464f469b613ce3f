export function isWorkbenchCommand(command: string): boolean
export function looksLikeManagedBackend(command: string): boolean
