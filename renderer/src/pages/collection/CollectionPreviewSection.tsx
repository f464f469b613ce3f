/*
 * Shows the camera previews in a card with a switch for turning them on and a button for the
 * layout. Whether they are on belongs to the parent, which hears of a change through a callback;
 * only the layout is kept here. When they are off, the grid still gets the same cameras, each with
 * a text in place of its picture.
 */
import { Columns2, Rows2 } from 'lucide-react'
import { useState } from 'react'
import { CameraPreviewGrid, type CameraPreviewItem } from '../../shared/camera/CameraPreview'
import { useT } from '../../shared/i18n'
import { IconButton } from '../../shared/kit/Button'
import { Notice } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import { Switch } from '../../shared/kit/Switch'
import { leaveFocus } from './useRecordingKeys'

interface CollectionPreviewSectionProps {
  cameras: CameraPreviewItem[]
  enabled: boolean
  /** Why it is not known whether they are wanted; else empty. */
  unknown: string
  /** Why the previews cannot be switched now, or what the switch does. */
  switchTitle: string
  switchDisabled: boolean
  onEnabledChange: (enabled: boolean) => void
  warning: string
}

export function CollectionPreviewSection(props: CollectionPreviewSectionProps) {
  const { cameras, enabled, unknown, switchTitle, switchDisabled, onEnabledChange, warning } = props
  const t = useT()
  // Lives as long as this instance, so a card that is mounted anew begins side by side.
  const [layout, setLayout] = useState<'side-by-side' | 'stack'>('side-by-side')
  const stacked = layout === 'stack'
  // A non-empty unknown takes the place of the "disabled" text, because previews whose setting has
  // not been read must not be presented as switched off.
  const off = unknown || (
    <>
      <strong>{t('collection.preview.disabledTitle')}</strong>
      <span>{t('collection.preview.disabledBody')}</span>
    </>
  )
  // enabled is tested before the placeholder is applied, so unknown has no effect while previews
  // are on. The cameras are copied, not changed, since they belong to the parent.
  return (
    <PanelCard className="collection-preview">
      <header className="collection-preview__head">
        <h2>{t('collection.preview')}</h2>
        <Switch
          label={t('collection.preview.toggleEnabled')}
          title={switchTitle}
          checked={enabled}
          disabled={switchDisabled}
          onChange={onEnabledChange}
        />
        <IconButton
          icon={stacked ? <Columns2 aria-hidden /> : <Rows2 aria-hidden />}
          label={t(stacked ? 'run.preview.layoutSideBySide' : 'run.preview.layoutStack')}
          onMouseDown={leaveFocus}
          onClick={() => setLayout(stacked ? 'side-by-side' : 'stack')}
        />
      </header>
      <CameraPreviewGrid
        cameras={enabled ? cameras : cameras.map((camera) => ({ ...camera, placeholder: off }))}
        layout={layout}
      />
      {warning && <Notice tone="warning">{warning}</Notice>}
    </PanelCard>
  )
}
