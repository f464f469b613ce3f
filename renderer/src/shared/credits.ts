import type { Translator } from './i18n'
import { asRecord, firstPresent, type JsonObject } from './records/record'
import { billingCreditsToDesktop } from './regionCurrency'

/** A finite number, also one written as text; null for anything else. */
export function signedNumber(value: unknown): number | null {
  const isNumeric = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '')
  const number = isNumeric ? Number(value) : Number.NaN
  return Number.isFinite(number) ? number : null
}

export function nonNegativeNumber(value: unknown): number | null {
  const number = signedNumber(value)
  return number !== null && number >= 0 ? number : null
}

/** The balance in ledger credits, below zero for arrears; null when the wallet does not tell. */
export function billingWalletCredits(wallet: JsonObject | null): number | null {
  const balance = signedNumber(firstPresent(wallet ?? {}, 'creditsRemaining', 'credits_remaining'))
  if (balance !== null) return balance
  const parts = (Array.isArray(wallet?.credits) ? wallet.credits : [])
    .map((part) => signedNumber(firstPresent(asRecord(part), 'live', 'balance', 'amount')))
    .filter((part) => part !== null)
  return parts.length > 0 ? parts.reduce((sum, part) => sum + part, 0) : null
}

/** Ledger credits as the product counts them everywhere: whole, halves away from zero. */
export function creditsText(ledgerCredits: number): string {
  const credits = billingCreditsToDesktop(ledgerCredits)
  // Adding 0 turns a rounded -0 into 0.
  return (Math.sign(credits) * Math.round(Math.abs(credits)) + 0).toLocaleString('en-US')
}

/** What an hour costs, in credits if they are known, else in yuan. */
export function hourlyPriceText(ledgerCredits: number | null, yuan: number | null, t: Translator): string {
  if (ledgerCredits !== null) return t('model.hardware.creditsPriceValue', { price: creditsText(ledgerCredits) })
  if (yuan === null) return t('model.hardware.priceUnavailable')
  return t('model.hardware.priceValue', { price: yuan.toFixed(3).replace(/\.000$/, '') })
}
