import { useEffect, useState } from 'react'
import { useShown } from '../../shared/hooks/useShown'
import { useT } from '../../shared/i18n'
import { pushErrorToast, pushToast } from '../../shared/kit/toast'
import {
  type DataLocationFlow,
  type DataLocationSnapshot,
  dataMigrationErrorMessage,
  dataMigrationFailureText,
  migrationLinkFailureLikelyDeep,
  parseDataMigrationPreflight,
  parseDataMigrationProgress,
} from './dataLocationViewModel'
import { moveData, readDataLocation } from './moveData'
import { SettingsDataLocationSection } from './SettingsDataLocationSection'

const LOOK_MS = 2000
const IDLE: DataLocationFlow = { step: 'idle' }

/** Shows where the local data lies, and moves it elsewhere. The shell does the work and holds the truth. */
export function SettingsDataLocationWorkspace() {
  const t = useT()
  const [snapshot, setSnapshot] = useState<DataLocationSnapshot | null>(null)
  const [flow, setFlow] = useState(IDLE)
  const [moves, setMoves] = useState(0)
  const shown = useShown()

  // biome-ignore lint/correctness/useExhaustiveDependencies: after a move the data may lie elsewhere.
  useEffect(() => {
    let current = true
    void readDataLocation().then((answer) => current && setSnapshot(answer))
    return () => {
      current = false
    }
  }, [moves])

  // One that an earlier screen began, or the shell itself, tells this one nothing of its end.
  const movesElsewhere = flow.step === 'idle' && snapshot?.migrating === true
  useEffect(() => {
    if (!movesElsewhere) return
    const timer = setInterval(() => setMoves((count) => count + 1), LOOK_MS)
    return () => clearInterval(timer)
  }, [movesElsewhere])

  // From the beginning, so that the first news of a move are not lost.
  useEffect(
    () =>
      window.webui?.onDataMigrationProgress?.((news) =>
        setFlow((last) =>
          last.step === 'running' ? { ...last, progress: parseDataMigrationProgress(news, last.progress) } : last,
        ),
      ),
    [],
  )

  // The dialog holds the pointer and the keyboard, but not the mouse's button for going back.
  const moving = flow.step === 'running'
  useEffect(() => {
    if (!moving) return
    const stay = (event: Event) => event.preventDefault()
    window.navigation?.addEventListener('navigate', stay)
    return () => window.navigation?.removeEventListener('navigate', stay)
  }, [moving])

  async function choose() {
    const ask = window.webui?.chooseDataMigrationTarget
    if (!ask) return
    setFlow({ step: 'checking' })
    const answer = parseDataMigrationPreflight(
      await ask({ title: t('settings.dataLocation.chooseTitle') }).catch(() => null),
    )
    if (answer.ok) return setFlow({ step: 'confirm', preflight: answer })
    const { code, detail } = answer
    if (code === 'canceled') return setFlow(IDLE)
    const deepLink = migrationLinkFailureLikelyDeep(code, detail)
    setFlow({
      step: 'rejected',
      message: deepLink
        ? t('settings.dataLocation.error.link_unsupported_deep')
        : dataMigrationErrorMessage(code, detail, t),
      deepLink: deepLink || code === 'path_too_long',
    })
  }

  async function start() {
    if (!window.webui?.startDataMigration || flow.step !== 'confirm') return
    const { preflight } = flow
    setFlow({ step: 'running', preflight, progress: null })
    const result = await moveData(preflight.target)
    if (!shown.current) {
      if (result.ok) pushToast(t('settings.dataLocation.result.success', { path: result.dataRoot }))
      else pushErrorToast(dataMigrationFailureText(result, preflight.currentRoot, t))
      return
    }
    setFlow({ step: 'finished', preflight, result })
  }

  if (!snapshot) return null
  return (
    <SettingsDataLocationSection
      snapshot={snapshot}
      flow={flow}
      onChoose={choose}
      onStart={start}
      onClose={() => {
        setFlow(IDLE)
        // Not before: without an answer nothing is shown, and the outcome would go with it.
        setMoves((count) => count + 1)
      }}
    />
  )
}
