import { useEffect, useEffectEvent } from 'react'

/** Tells that the operator has come back to the window, perhaps from paying or signing in elsewhere. */
export function useReturnToWindow(onReturn: () => void): void {
  const comeBack = useEffectEvent(() => {
    if (document.visibilityState === 'visible') onReturn()
  })
  useEffect(() => {
    const listener = () => comeBack()
    window.addEventListener('focus', listener)
    document.addEventListener('visibilitychange', listener)
    return () => {
      window.removeEventListener('focus', listener)
      document.removeEventListener('visibilitychange', listener)
    }
  }, [])
}
