/*
 * Redeems a typed code for the signed-in account and reloads billing once it is accepted. The text
 * and the idempotency key belong together: the key is cleared when the text changes or the code
 * has gone through, and left alone after a failure, so that another try with the same text is
 * still the same redemption.
 */
import { useCloudAccount } from '../../../app/contexts/CloudAccountContext'
import { api } from '../../../shared/api'
import { writeOrSee } from '../../../shared/api/writeOrFind'
import { useTyped } from '../../../shared/hooks/useTyped'
import { useT } from '../../../shared/i18n'
import type { JsonObject } from '../../../shared/records/record'
import { useToldAction } from '../../../shared/useToldAction'
import type { BillingMutationKeys } from './billingKeys'
import { billingOrderDetailFromHistoryItem } from './billingOrder'
import { newBillingRecords } from './newBillingRecords'

const SCOPE = 'benefit-redemption'

interface Dependencies {
  keys: BillingMutationKeys
  /** As billing lists them, redeemed codes among them; null as long as they have not been read. */
  orders: JsonObject[] | null
  reload: () => void
}

export function useBillingRedemption({ keys, orders, reload }: Dependencies) {
  const t = useT()
  const action = useToldAction('settings-redemption')
  const { lastAccount } = useCloudAccount()
  const [code, setCode] = useTyped(`code of ${lastAccount}`, () => '')

  return {
    code,
    busy: action.busy,
    change(text: string) {
      // Another text is another redemption and must not go out under the key of the last one.
      keys.clearBillingMutationKey(SCOPE)
      setCode(text)
    },
    /** True once the code has been accepted. */
    async redeemBillingBenefitCode(): Promise<boolean> {
      const entered = code.trim()
      if (!entered || action.busy) return false
      const redemption = { code: entered, idempotency_key: keys.billingMutationKey(SCOPE) }
      // If the answer is lost, the history can still show the code: a record that is not among the
      // known orders and carries the same trimmed code counts as success. While orders is null, no
      // record can be found this way.
      const accepted = await action.run(
        () =>
          writeOrSee(
            () => api.redeemBillingBenefit(redemption),
            async () =>
              (await newBillingRecords(orders)).some(
                (record) => billingOrderDetailFromHistoryItem(record).code === entered,
              ),
          ),
        t('settings.benefits.redeemDone'),
      )
      if (!accepted) return false
      keys.clearBillingMutationKey(SCOPE)
      setCode('')
      reload()
      return true
    },
  }
}
