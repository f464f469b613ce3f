import { ARM_TONES, type ArmTone } from '../../shared/arms/armTones'
import type { LiveRecordsState } from '../../shared/arms/liveRecords'
import type { Translator } from '../../shared/i18n'
import { findRun, runStatus } from '../../shared/run'
import { runStatusLabel } from './runRecords'

interface RunReadoutSituation {
  state: Pick<LiveRecordsState, 'records' | 'active'>
  /** The run that had the arm last. */
  lastId: string
  starting: boolean
  startable: boolean
  unavailable: boolean
}

interface RunReadout {
  tone: ArmTone
  label: string
}

/** The state in a word or two, for reading from across the cell; null when there is nothing to tell yet. */
export function runReadout(
  { state, lastId, starting, startable, unavailable }: RunReadoutSituation,
  t: Translator,
): RunReadout | null {
  if (state.active) return { tone: ARM_TONES.live, label: runStatusLabel(state.active.status, t) }
  if (starting) return { tone: ARM_TONES.live, label: t('run.status.starting') }
  // How the last run ended stays in sight until the next one.
  const ended = findRun(state.records ?? [], lastId)
  if (ended) {
    const isFailure = ['failed', 'error'].includes(runStatus(ended))
    return { tone: isFailure ? ARM_TONES.failed : ARM_TONES.rest, label: runStatusLabel(ended.status, t) }
  }
  if (unavailable) return { tone: ARM_TONES.unknown, label: t('common.unavailable') }
  return startable ? { tone: ARM_TONES.ready, label: t('run.status.ready') } : null
}
