/*
 * Turns the backend's reply about the arms into a warning notice, or into null when it holds
 * nothing definite to warn of. Every issue passes through one reader that yields a code and a
 * reason. Issues without a reason are dropped, and the rest feed both the message and the context.
 */
import type { ErrorNoticeData } from '../api'
import type { Translator } from '../i18n'
import { asRecord } from '../records/record'

const ISSUE_KEYS = {
  setup_incomplete: 'device.connection.issue.setupIncomplete',
  leader_not_connected: 'device.connection.issue.leaderNotConnected',
  follower_not_connected: 'device.connection.issue.followerNotConnected',
} as const

/** Why the arms cannot be used; null when the backend gives no reason. */
export function armConnectionWarningNotice(connection: unknown, t: Translator): ErrorNoticeData | null {
  const { ready, issues } = asRecord(connection)
  // Only a literal false warns; a missing flag or the text 'false' does not.
  if (ready !== false || !Array.isArray(issues)) return null
  const problems = issues.map((issue) => readIssue(issue, t)).filter(({ reason }) => reason)
  if (problems.length === 0) return null
  return {
    code: null,
    message: t('device.connection.warning', { reasons: problems.map(({ reason }) => reason).join('; ') }),
    debugMessage: '',
    errorName: 'device.arm.not_ready',
    severity: 'warning',
    domain: 'device',
    context: { issues: problems.map(({ code }) => code).filter(Boolean) },
    source: '/api/setup/arm-connection',
  }
}

function readIssue(value: unknown, t: Translator) {
  const issue = asRecord(value)
  const text = (member: unknown) => (typeof member === 'string' ? member.trim() : '')
  const code = text(issue.code)
  // An own-property check keeps a code such as 'toString' from matching something inherited.
  const isKnown = (candidate: string): candidate is keyof typeof ISSUE_KEYS => Object.hasOwn(ISSUE_KEYS, candidate)
  // The order is translation, title, bare code: { code: 'x' } reads 'x'.
  return { code, reason: isKnown(code) ? t(ISSUE_KEYS[code]) : text(issue.title) || code }
}
