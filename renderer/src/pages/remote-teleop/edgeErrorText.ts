import type { Translator } from '../../shared/i18n'
import { sessionEndReasonKey, sessionEndReasonTokens } from '../../shared/remoteSession'

const TEXTS = {
  invite_unavailable: 'remote.error.inviteUnavailable',
  invite_invalid: 'remote.error.inviteInvalid',
  connect_timeout: 'remote.error.connectTimeout',
  session_exists: 'remote.error.sessionExists',
  edge_unavailable: 'remote.error.edgeUnavailable',
} as const

/** What the operator reads for a token or a message of the agent. */
export function edgeErrorText(description: string, t: Translator): string {
  if (Object.hasOwn(TEXTS, description)) return t(TEXTS[description as keyof typeof TEXTS])
  if (sessionEndReasonTokens.includes(description)) return t(sessionEndReasonKey(description))
  // The agent's own words have blanks, its tokens have none.
  return description.includes(' ') ? description : t('remote.error.unknown')
}
