import { type EdgeStatus, remoteUiPhaseFromEdgeStatus } from '../../shared/edge'
import type { Translator } from '../../shared/i18n'

const SETUP_INCOMPLETE = 15024

/** What the agent itself complains about; empty when all is well or it still tries. */
export function remoteServiceErrorText(status: EdgeStatus | null, t: Translator): string {
  if (status?.code === SETUP_INCOMPLETE) return t('remote.error.setupIncomplete')
  return remoteUiPhaseFromEdgeStatus(status) === 'failed' ? (status?.lastError ?? '') : ''
}
