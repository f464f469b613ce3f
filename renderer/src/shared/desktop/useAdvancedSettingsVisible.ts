import { useSyncExternalStore } from 'react'
import { advancedSettingsVisible, DEBUG_ADVANCED_CHANGED_EVENT } from './debugAdvanced'

function subscribe(notify: () => void) {
  window.addEventListener(DEBUG_ADVANCED_CHANGED_EVENT, notify)
  return () => window.removeEventListener(DEBUG_ADVANCED_CHANGED_EVENT, notify)
}

/** Whether diagnostic options are shown; they come and go while the screen is open. */
export function useAdvancedSettingsVisible(): boolean {
  return useSyncExternalStore(subscribe, advancedSettingsVisible)
}
