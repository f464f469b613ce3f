export const DEBUG_ADVANCED_CHANGED_EVENT = 'webui:debug-advanced-changed'

/** Reached from a developer's console only, as `webuiDebug` on the window. */
export interface WebuiDebugController {
  showAdvancedSettings(): true
  hideAdvancedSettings(): false
  enableAdvancedSettings(): true
  disableAdvancedSettings(): false
  advancedSettingsVisible(): boolean
}

declare global {
  interface Window {
    webuiDebug?: WebuiDebugController
  }
}

/** Never saved: a reload of the page turns it off. */
let visible = false

/** Whether the screens show their experimental and diagnostic options. */
export function advancedSettingsVisible(): boolean {
  return visible
}

function setVisible<Value extends boolean>(enabled: Value): Value {
  if (visible !== enabled) {
    visible = enabled
    window.dispatchEvent(new CustomEvent(DEBUG_ADVANCED_CHANGED_EVENT, { detail: { enabled } }))
  }
  return enabled
}

export function installDebugAdvancedController(): WebuiDebugController | undefined {
  if (typeof window === 'undefined') return undefined
  const show = () => setVisible(true)
  const hide = () => setVisible(false)
  window.webuiDebug = {
    showAdvancedSettings: show,
    hideAdvancedSettings: hide,
    enableAdvancedSettings: show,
    disableAdvancedSettings: hide,
    advancedSettingsVisible,
  }
  return window.webuiDebug
}

installDebugAdvancedController()
