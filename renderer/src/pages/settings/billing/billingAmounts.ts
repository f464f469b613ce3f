import { creditsText, nonNegativeNumber, signedNumber } from '../../../shared/credits'
import type { Translator } from '../../../shared/i18n'
import { str } from '../../../shared/records/settingsRecord'

/** Money in hundredths of its currency's unit. */
export function amountMinor(value: unknown): number | null {
  const amount = nonNegativeNumber(value)
  return Number.isSafeInteger(amount) ? amount : null
}

/** Three letters in upper case, or nothing. */
export function currencyCode(value: unknown): string {
  const code = str(value, '').toUpperCase()
  return /^[A-Z]{3}$/.test(code) ? code : ''
}

export function formatCredits(ledgerCredits: unknown, t: Translator): string {
  const credits = nonNegativeNumber(ledgerCredits)
  return credits === null ? t('common.unknown') : t('settings.unit.credits', { count: creditsText(credits) })
}

/** The sign given stands before amounts that are not negative, as a gain or as a charge. Nothing is no charge. */
export function formatSignedCredits(ledgerCredits: unknown, sign: '+' | '-', t: Translator): string {
  const credits = signedNumber(ledgerCredits)
  if (credits === null) return t('common.unknown')
  const shownSign = credits < 0 ? '-' : sign
  const isNothing = creditsText(Math.abs(credits)) === '0'
  return `${isNothing && shownSign === '-' ? '' : shownSign}${formatCredits(Math.abs(credits), t)}`
}

export function formatHours(value: unknown, t: Translator): string {
  const hours = nonNegativeNumber(value)
  if (hours === null) return t('common.unknown')
  return t('settings.unit.hours', { count: (Math.round(hours * 10) / 10).toFixed(1) })
}

export function moneyUsd(value: unknown, t: Translator): string {
  const price = nonNegativeNumber(value)
  return price === null ? t('common.unknown') : `$${price.toFixed(2)}`
}

const MONEY_PREFIXES = new Map([
  ['USD', 'USD $'],
  ['CNY', 'CNY ¥'],
])

/** Always in the currency that is named; nothing is ever converted. */
export function formatMoneyMinor(value: unknown, currency: unknown, t: Translator): string {
  const amount = amountMinor(value)
  const code = currencyCode(currency)
  if (amount === null || !code) return t('common.unknown')
  return `${MONEY_PREFIXES.get(code) ?? `${code} `}${(amount / 100).toFixed(2)}`
}
