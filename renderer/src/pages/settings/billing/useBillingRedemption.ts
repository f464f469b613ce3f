import { useState } from 'react'
import { api } from '../../../shared/api'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { useT } from '../../../shared/i18n'
import type { BillingMutationKeys } from './billingKeys'

const SCOPE = 'benefit-redemption'

export function useBillingRedemption(action: AsyncAction, keys: BillingMutationKeys, reload: () => void) {
  const t = useT()
  const [code, setCode] = useState('')

  return {
    code,
    change(text: string) {
      keys.clearBillingMutationKey(SCOPE)
      setCode(text)
    },
    /** True once the code has been accepted. */
    async redeem(): Promise<boolean> {
      const entered = code.trim()
      if (!entered || action.busy) return false
      const redemption = { code: entered, idempotency_key: keys.billingMutationKey(SCOPE) }
      const accepted = await action.run(() => api.redeemBillingBenefit(redemption), t('settings.benefits.redeemDone'))
      if (!accepted) return false
      keys.clearBillingMutationKey(SCOPE)
      setCode('')
      reload()
      return true
    },
  }
}
