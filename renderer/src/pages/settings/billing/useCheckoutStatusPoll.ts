/*
 * Ties one status poller to the life of a subject: it starts when a subject appears, learns from
 * window and document events whether the page is in front, and stops when the subject changes or
 * the component unmounts.
 */
import { useEffect, useEffectEvent } from 'react'
import { type BillingCheckoutPollResult, startBillingCheckoutStatusPoll } from './billingCheckoutPoll'

/** Follows an order as long as there is one to follow; another subject begins the checks afresh. */
export function useCheckoutStatusPoll(
  subject: string | null,
  ask: () => Promise<BillingCheckoutPollResult>,
  giveUp: () => void,
) {
  // Effect events call the callbacks of the latest render, so a new `ask` or `giveUp` does not
  // restart the poll.
  const poll = useEffectEvent(ask)
  const onAttemptLimitReached = useEffectEvent(giveUp)

  useEffect(() => {
    if (!subject) return
    const poller = startBillingCheckoutStatusPoll({
      poll: () => poll(),
      onAttemptLimitReached: () => onAttemptLimitReached(),
    })
    const onVisibility = () =>
      document.visibilityState === 'visible' ? poller.notifyForeground() : poller.notifyBackground()
    window.addEventListener('focus', poller.notifyForeground)
    window.addEventListener('pageshow', poller.notifyForeground)
    document.addEventListener('visibilitychange', onVisibility)
    return () => {
      poller.stop()
      window.removeEventListener('focus', poller.notifyForeground)
      window.removeEventListener('pageshow', poller.notifyForeground)
      document.removeEventListener('visibilitychange', onVisibility)
    }
  }, [subject])
}
