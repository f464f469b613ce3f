/*
 * Checks the expiry typed for a checkout and turns it into the one payload field that its mode
 * calls for, or into a reason that maps to an error text. A duration passes through as trimmed
 * text, while a date and time is read as local time, must lie ahead of the clock and is sent in
 * UTC.
 */
import type { TranslationKey } from '../../../shared/i18n'

type BillingCheckoutExpiryMode = '' | 'duration' | 'date_time'

export interface BillingCheckoutExpirySelection {
  mode: BillingCheckoutExpiryMode
  /** As typed. */
  value: string
}

export const emptyBillingCheckoutExpirySelection: BillingCheckoutExpirySelection = { mode: '', value: '' }

export const checkoutExpiryErrorKeys = {
  required: 'settings.checkout.expiry.required',
  duration_invalid: 'settings.checkout.expiry.durationInvalid',
  date_time_invalid: 'settings.checkout.expiry.dateTimeInvalid',
} satisfies Record<string, TranslationKey>

type BillingCheckoutExpiryErrorReason = keyof typeof checkoutExpiryErrorKeys

type Validity =
  | { valid: true; payload: { expires_in: string } | { expires_at: string } }
  | { valid: false; reason: BillingCheckoutExpiryErrorReason }

/**
 * The lookaheads demand something after P and after T, so P, PT and P1DT fail while P1DT2H passes.
 */
const DURATION = /^P(?=.)(?:\d+Y)?(?:\d+M)?(?:\d+W)?(?:\d+D)?(?:T(?=.)(?:\d+H)?(?:\d+M)?(?:\d+(?:\.\d+)?S)?)?$/

const LOCAL_DATE_TIME = /^(\d{4})-(\d\d)-(\d\d)T(\d\d):(\d\d)(?::(\d\d)(?:\.\d{1,3})?)?$/

export function validateBillingCheckoutExpiry({ mode, value }: BillingCheckoutExpirySelection): Validity {
  const text = value.trim()
  if (!mode || !text) return { valid: false, reason: 'required' }
  if (mode === 'duration') {
    // Nothing but zeros would expire at once.
    return DURATION.test(text) && /[1-9]/.test(text)
      ? { valid: true, payload: { expires_in: text } }
      : { valid: false, reason: 'duration_invalid' }
  }
  const time = localTime(text)
  return time && time.getTime() > Date.now()
    ? { valid: true, payload: { expires_at: time.toISOString() } }
    : { valid: false, reason: 'date_time_invalid' }
}

/** Null for a time that no clock here will ever show, as in the hour that summer time skips. */
function localTime(text: string): Date | null {
  // Seconds that were left out count as 0. A fraction is not captured and so takes no part in the
  // comparison below.
  const typed = LOCAL_DATE_TIME.exec(text)
    ?.slice(1)
    .map((part) => Number(part ?? 0))
  if (!typed) return null
  const time = new Date(text)
  // An impossible date either rolls over, as 30 February would to 2 March, or gives NaN parts;
  // neither equals what was typed.
  const read = [
    ...[time.getFullYear(), time.getMonth() + 1, time.getDate()],
    ...[time.getHours(), time.getMinutes(), time.getSeconds()],
  ]
  return read.every((part, index) => part === typed[index]) ? time : null
}
