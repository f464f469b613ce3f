/*
 * Dialog in which the user types a camera's width, height and frame rate. The typed texts are the
 * only state; numbers and validity are worked out from them on each render, and the save button
 * follows that result. Submitting hands the mode to the caller, and the dialog closes only once
 * the caller reports that it was saved.
 */
import { type FormEvent, useId, useState } from 'react'
import { useT } from '../../../shared/i18n'
import { Button } from '../../../shared/kit/Button'
import { ProductField } from '../../../shared/kit/layout'
import { Modal } from '../../../shared/kit/Modal'

interface Mode {
  width: number
  height: number
  fps: number
}

/**
 * Order and upper limits of the inputs. The same limits serve the inputs and `isCameraMode`, so a
 * change here reaches both.
 */
const FIELDS = [
  { name: 'width', label: 'device.camera.customWidth', max: 8192 },
  { name: 'height', label: 'device.camera.customHeight', max: 8192 },
  { name: 'fps', label: 'device.camera.customFps', max: 240 },
] as const

/**
 * Accepts whole numbers from 1 up to the limit of the field. 1280 × 720 at 30 passes, while 29.97
 * or 241 frames fail, as does NaN.
 */
export function isCameraMode(mode: Mode): boolean {
  return FIELDS.every(({ name, max }) => Number.isInteger(mode[name]) && mode[name] > 0 && mode[name] <= max)
}

interface DeviceCameraCustomModeModalProps {
  cameraLabel: string
  initialMode: Mode
  busy: boolean
  onClose: () => void
  /** Gives true when the mode was saved. */
  onSave: (mode: Mode) => Promise<boolean>
}

export function DeviceCameraCustomModeModal({
  cameraLabel,
  initialMode,
  busy,
  onClose,
  onSave,
}: DeviceCameraCustomModeModalProps) {
  const t = useT()
  // The submit button sits in the dialog's footer, outside the form, and reaches it through this
  // id.
  const formId = useId()
  // Kept as text so that a field can be emptied while typing. The initial mode is read on the
  // first render only.
  const [texts, setTexts] = useState({
    width: String(initialMode.width),
    height: String(initialMode.height),
    fps: String(initialMode.fps),
  })
  // An emptied field becomes 0, which the lower bound then rejects.
  const mode = { width: Number(texts.width), height: Number(texts.height), fps: Number(texts.fps) }
  const valid = isCameraMode(mode)

  async function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    // When the answer is false the dialog stays open with the typed values.
    if (valid && !busy && (await onSave(mode))) onClose()
  }

  return (
    <Modal
      title={`${cameraLabel} · ${t('device.camera.custom')}`}
      hint={t('device.camera.customHint')}
      onClose={onClose}
      dismissible={!busy}
      footer={
        <>
          <Button variant="secondary" disabled={busy} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button variant="primary" type="submit" form={formId} busy={busy} disabled={!valid}>
            {t('device.camera.customApply')}
          </Button>
        </>
      }
    >
      <form id={formId} className="camera-mode" noValidate onSubmit={submit}>
        {FIELDS.map(({ name, label, max }, index) => (
          <ProductField key={name} label={t(label)}>
            <input
              type="number"
              min={1}
              max={max}
              value={texts[name]}
              data-autofocus={index === 0 || undefined}
              onChange={({ currentTarget }) => setTexts({ ...texts, [name]: currentTarget.value })}
            />
          </ProductField>
        ))}
      </form>
      {!valid && <p role="alert">{t('device.camera.customInvalid')}</p>}
    </Modal>
  )
}
