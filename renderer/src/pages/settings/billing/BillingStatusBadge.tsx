/*
 * Shows a status in a badge and maps the tones of billing to those of the style, where pending and
 * warning look alike.
 */
import type { ReactNode } from 'react'
import type { BillingOrderTone } from './billingOrderRows'

const TONES = { neutral: 'neutral', pending: 'warn', warning: 'warn', success: 'good', error: 'bad' } as const

export function BillingStatusBadge({ tone, children }: { tone: BillingOrderTone; children: ReactNode }) {
  return (
    <span className="status-badge" data-tone={TONES[tone]}>
      {children}
    </span>
  )
}
