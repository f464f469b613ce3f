/*
 * Shows the remaining validity of the access token as a row with a badge and a refresh button. A
 * timer moves `nowMs` on, each tick renders again, and the view model works the texts and the tone
 * out anew from `expiresAt`.
 */
import { RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useT } from '../../shared/i18n'
import { IconButton } from '../../shared/kit/Button'
import { settingsDateTimeText } from './data/settingsAccount'
import { SettingsRow } from './SettingsRow'
import { buildSettingsAccessTokenViewModel } from './settingsViewModel'

interface TokenValidityRowProps {
  expiresAt: unknown
  busy: boolean
  onRefresh: () => void
}

/** How long the access to the cloud still lasts, counted down by the second. */
export function TokenValidityRow({ expiresAt, busy, onRefresh }: TokenValidityRowProps) {
  const t = useT()
  const [nowMs, setNowMs] = useState(Date.now)
  useEffect(() => {
    // Reads the clock afresh instead of adding 1000, so late or skipped ticks do not add up to a
    // wrong time.
    const timer = setInterval(() => setNowMs(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  const token = buildSettingsAccessTokenViewModel({
    signedIn: true,
    expiresAt,
    nowMs,
    translate: t,
    formatDateTime: settingsDateTimeText,
  })
  if (!token) return null
  return (
    <SettingsRow
      title={token.label}
      description={token.durationText ? `${token.durationText} · ${token.expiresAtText}` : token.unknownLabel}
    >
      <span className="status-badge" data-tone={TOKEN_TONES[token.tone]}>
        {token.statusLabel}
      </span>
      <IconButton icon={<RefreshCw aria-hidden />} label={token.refreshLabel} disabled={busy} onClick={onRefresh} />
    </SettingsRow>
  )
}

/**
 * Turns the token's tone into the badge's: 'expiring' becomes 'warn'.
 */
const TOKEN_TONES = { valid: 'good', expiring: 'warn', expired: 'bad', unknown: 'neutral' }
