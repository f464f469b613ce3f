export function isWorkbenchCommand(command: string): boolean
