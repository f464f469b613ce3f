/*
 * Card for one camera position: it shows what is bound there, the cameras to choose from and the
 * qualities to run them at. What can be picked was settled beforehand in the `CameraPlace` it
 * receives; the card only draws that and reports clicks with its role. `CameraChoice` draws a
 * single camera and knows nothing of the role, which the card adds in its callbacks.
 */
import { Camera } from 'lucide-react'
import { useId } from 'react'
import { useT } from '../../../shared/i18n'
import { Button } from '../../../shared/kit/Button'
import { PanelCard } from '../../../shared/kit/PanelCard'
import type { CameraBindingRole } from '../steps/deviceBindingDraft'
import type { CameraCard, CameraPlace } from './cameraStepViewModel'

export interface DeviceCameraPlaceActions {
  onSelectCamera: (role: CameraBindingRole, cameraId: string) => void
  onClearCamera: (role: CameraBindingRole) => void
  /**
   * Called when the browser cannot load a picture. The card does not swap the picture itself; the
   * icon appears once the caller passes a card without `previewUrl`.
   */
  onPreviewFailed: (cameraId: string) => void
  /**
   * Takes the whole place instead of its role, because the camera step also reads the place's
   * modes and current frame rate to find the matching mode.
   */
  onSelectQuality: (place: CameraPlace, qualityId: string) => void
  onOpenCustomMode: (role: CameraBindingRole) => void
}

interface DeviceCameraPlaceProps {
  place: CameraPlace
  /** As in the drawing of the layout. */
  number: number
  /**
   * Marks the list of cameras as busy for assistive technology but disables nothing; locking is up
   * to `busy`.
   */
  scanning: boolean
  busy: boolean
  actions: DeviceCameraPlaceActions
}

export function DeviceCameraPlace({ place, number, scanning, busy, actions }: DeviceCameraPlaceProps) {
  const t = useT()
  const titleId = useId()
  // An empty `boundTo` means that no camera is bound. A bound camera can also be `missing`: the
  // number then loses its bound mark, yet the camera can still be unbound and its quality buttons
  // stay enabled, since those need only `boundTo`.
  const { role, boundTo, missing, cards, qualities, customMode } = place
  // Repeated as hidden text in the unbind button, so that a screen reader can tell the buttons of
  // several places apart.
  const label = t(place.labelKey)
  return (
    <PanelCard className="camera-place">
      <header>
        <h3 id={titleId}>
          <span className="camera-place__number" data-bound={boundTo !== '' && !missing}>
            {number}
          </span>
          {label}
        </h3>
        {boundTo && (
          <Button variant="secondary" compact disabled={busy} onClick={() => actions.onClearCamera(role)}>
            {t('device.camera.unbind')}
            <span className="visually-hidden"> · {label}</span>
          </Button>
        )}
        <p data-missing={missing}>{boundTo || t(place.promptKey)}</p>
      </header>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset takes no part in the layout. */}
      <div className="camera-place__cameras" role="group" aria-labelledby={titleId} aria-busy={scanning}>
        {cards.map((card) => (
          <CameraChoice
            key={card.key}
            card={card}
            busy={busy}
            onSelect={() => actions.onSelectCamera(role, card.id)}
            onPreviewFailed={() => actions.onPreviewFailed(card.id)}
          />
        ))}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset takes no part in the layout. */}
      <div
        className="camera-place__qualities"
        role="group"
        aria-label={`${label} · ${t('device.camera.qualityAdvanced')}`}
      >
        <span>{t('device.camera.qualityAdvanced')}</span>
        {qualities.map(({ id, key, label: quality, selected }) => (
          <Button
            key={key}
            variant="secondary"
            compact
            aria-pressed={selected}
            disabled={busy || !boundTo}
            onClick={() => actions.onSelectQuality(place, id)}
          >
            {quality}
          </Button>
        ))}
        <Button
          variant="secondary"
          compact
          aria-pressed={customMode}
          disabled={busy || !boundTo}
          onClick={() => actions.onOpenCustomMode(role)}
        >
          {t('device.camera.customOption')}
        </Button>
      </div>
    </PanelCard>
  )
}

interface CameraChoiceProps {
  card: CameraCard
  busy: boolean
  onSelect: () => void
  onPreviewFailed: () => void
}

function CameraChoice({ card, busy, onSelect, onPreviewFailed }: CameraChoiceProps) {
  const t = useT()
  // `state` decides what a click can do: 'taken' and 'unbindable' disable the button, while the
  // 'chosen' camera is shown as pressed and stays clickable. Label and identity are joined for the
  // tooltip, and an empty one is dropped along with its separator.
  const { label, identity, previewUrl, state } = card
  return (
    <button
      type="button"
      className="camera-choice"
      aria-pressed={state === 'chosen'}
      disabled={busy || state === 'taken' || state === 'unbindable'}
      title={[label, identity].filter(Boolean).join(' · ')}
      onClick={onSelect}
    >
      {previewUrl ? (
        <img src={previewUrl} alt="" onError={onPreviewFailed} />
      ) : (
        <span className="camera-choice__missing">
          <Camera aria-hidden />
          {t('device.camera.previewUnavailable')}
        </span>
      )}
      <strong>{label}</strong>
      <small>{identity}</small>
    </button>
  )
}
