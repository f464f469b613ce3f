import { api } from './api'
import { billingWalletCredits } from './credits'
import { usePart } from './hooks/usePart'
import { useReturnToWindow } from './hooks/useReturnToWindow'
import { asRecord } from './records/record'

/**
 * What there is to pay for work in the cloud, in ledger credits; null when nobody can tell. `moneyKey` names whatever may
 * have moved it: the account, work that began or ended.
 */
export function useCreditBalance(signedIn: boolean, moneyKey: string) {
  const wallet = usePart(
    'wallet',
    async () => (signedIn ? api.getBillingWallet() : {}),
    (answer) => billingWalletCredits(asRecord(answer)),
    [signedIn, moneyKey],
  )
  useReturnToWindow(() => void wallet.reload())
  return { balance: wallet.loading ? null : wallet.value, loading: signedIn && wallet.loading }
}
