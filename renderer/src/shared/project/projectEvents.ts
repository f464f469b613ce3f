/** Sent when another project became the active one; listeners read it afresh from the backend. */
export const ACTIVE_PROJECT_CHANGED_EVENT = 'webui:active-project-changed'

export function notifyActiveProjectChanged(projectId?: string): void {
  const detail = projectId ? { projectId } : undefined
  globalThis.window?.dispatchEvent(new CustomEvent(ACTIVE_PROJECT_CHANGED_EVENT, { detail }))
}
