import { useEffect } from 'react'

/** Keeps the window open, and the page in it, while hardware works for this reason; null lets them go. */
export function useQuitGuard(reason: string | null): void {
  useEffect(() => {
    if (reason === null) return
    void window.webui?.setQuitGuard?.({ active: true, reason })
    const veto = (event: BeforeUnloadEvent) => event.preventDefault()
    window.addEventListener('beforeunload', veto)
    return () => {
      window.removeEventListener('beforeunload', veto)
      void window.webui?.setQuitGuard?.({ active: false, reason: null })
    }
  }, [reason])
}
