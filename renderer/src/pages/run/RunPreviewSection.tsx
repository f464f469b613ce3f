/*
 * Draws the card with a run's camera tiles, its controls, the instruction and a pending notice.
 * The tiles are derived on every render from the setup, the run id, the starting flag and a local
 * revision number, then handed to the grid with a finished placeholder. Only the revision and the
 * layout are kept here. Whether previews are on is read from the setup, and a change of it goes up
 * to the parent.
 */
import { CameraOff, Columns2, RefreshCw, Rows2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { CameraPreviewGrid } from '../../shared/camera/CameraPreview'
import { useT } from '../../shared/i18n'
import { IconButton } from '../../shared/kit/Button'
import { CardHeader } from '../../shared/kit/CardHeader'
import { PanelCard } from '../../shared/kit/PanelCard'
import { Switch } from '../../shared/kit/Switch'
import type { JsonObject } from '../../shared/records/record'
import { runPreviewCameras, runSetupPreviewsEnabled } from './runPreviewViewModel'

interface RunPreviewSectionProps {
  setup: JsonObject
  /** The setup is still being read. */
  loading: boolean
  /** The run that has the cameras; empty when there is none. */
  runId: string
  starting: boolean
  instruction: string
  /** What was sent to the run and shows with its next action. */
  pendingNotice: string
  connection: ReactNode
  /** The preference can be changed. */
  showSwitch: boolean
  switchDisabled: boolean
  /**
   * The switch shows what the setup says, so it takes its new position only once the parent passes
   * a changed setup.
   */
  onEnabledChange: (enabled: boolean) => void
  accessory: ReactNode
  diagnostics: ReactNode
}

/** What the arm does, as its cameras see it, and what it was told to do. */
export function RunPreviewSection(props: RunPreviewSectionProps) {
  const { setup, loading, runId, starting, instruction, pendingNotice, connection, accessory, diagnostics } = props
  const t = useT()
  const [stacked, setStacked] = useState(false)
  // Counts the clicks on refresh. The first click takes it from 0 to 1, which gives
  // runPreviewCameras a new input though the setup and the run stay the same.
  const [revision, setRevision] = useState(0)
  // Null means there is no preference to show: the switch is left out, and so is the refresh
  // button, which also needs a run id.
  const enabled = runSetupPreviewsEnabled(setup)
  // The placeholder comes after the spread so that it replaces the camera's own. While the setup
  // is being read, the loading text takes the place of the camera's text.
  const cameras = runPreviewCameras({ setup, runId, starting, revision }, t).map((camera) => ({
    ...camera,
    placeholder: (
      <>
        <CameraOff aria-hidden />
        {loading ? t('common.loading') : camera.placeholder}
      </>
    ),
  }))

  return (
    <PanelCard className="run-preview">
      <CardHeader title={t('run.status.heading')}>
        <div className="run-preview__controls">
          {accessory}
          {enabled !== null && props.showSwitch && (
            <Switch
              label={t('run.preview.enabled')}
              checked={enabled}
              disabled={props.switchDisabled}
              onChange={props.onEnabledChange}
            />
          )}
          {enabled && runId && (
            <IconButton
              icon={<RefreshCw aria-hidden />}
              label={t('run.preview.refresh')}
              onClick={() => setRevision(revision + 1)}
            />
          )}
          <IconButton
            icon={stacked ? <Columns2 aria-hidden /> : <Rows2 aria-hidden />}
            label={t(stacked ? 'run.preview.layoutSideBySide' : 'run.preview.layoutStack')}
            onClick={() => setStacked(!stacked)}
          />
        </div>
      </CardHeader>
      {instruction && (
        <p className="run-preview__instruction" title={instruction}>
          <span>{t('run.instructionLabel')}</span>
          <strong>{instruction}</strong>
        </p>
      )}
      {pendingNotice && <p role="status">{pendingNotice}</p>}
      <CameraPreviewGrid cameras={cameras} layout={stacked ? 'stack' : 'side-by-side'} />
      {connection}
      {diagnostics}
    </PanelCard>
  )
}
