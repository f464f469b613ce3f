/*
 * Builds the fold-out section of the collection form for the sampling rate, the video encoder and,
 * for one robot family, the motion limits. It shows what `settings` and `parts` hand in and keeps
 * no state of its own; a choice goes back through a function of `settings` and returns as new
 * props. The encoder and motion groups appear in expert mode, the latter also just for a robot
 * type that `isK330RsFollower` accepts. `NeedsPart` stands around whatever depends on data that is
 * read separately, and the motion group sits in a second one inside the first.
 */
import { useId } from 'react'
import { isK330RsFollower } from '../../shared/device/profiles'
import { RsMitKpFields, RsMotionCapOptions } from '../../shared/device/RsMotionFields'
import { rsMotionCapSelectValue } from '../../shared/device/rsMotion'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { ProductField } from '../../shared/kit/layout'
import { NeedsPart } from '../../shared/kit/NeedsPart'
import { firstPresent, type JsonObject, str } from '../../shared/records/record'
import { collectionDatasetFpsOptions, collectionRsSamplingLocked } from './collectionSampling'
import {
  type CollectionRecordingEncoderSettings,
  collectionRecordingEncoderSettings,
  ENCODER_BUFFERS,
  ENCODER_THREADS,
} from './collectionSettings'
import type { CollectionParts } from './useCollectionParts'
import type { CollectionSettings } from './useCollectionSettings'

interface AdvancedSettingsProps {
  settings: CollectionSettings
  /** The present rate. */
  fps: number | null
  parts: CollectionParts
  busy: boolean
  /** The hidden switch for options that only a developer needs. */
  expert: boolean
}

/**
 * JSX children are evaluated before `NeedsPart` decides what to show. The helpers that take
 * `setup`, and the read of `parts.rsMotion.value`, therefore also run while the part is not there
 * yet, and must cope with that.
 */
export function AdvancedSettings({ settings, fps, parts, busy, expert }: AdvancedSettingsProps) {
  const t = useT()
  const { setup, samplingStatus } = settings
  // While a rate is pending or being saved, no other can be picked, so two writes cannot overtake
  // each other. The present rate is locked by itself just when the status is `ready`; in a status
  // outside these three it can be pressed again.
  const unsettled = samplingStatus === 'pending' || samplingStatus === 'saving'
  const robotType = str(firstPresent(setup, 'robot_type', 'robotType'), '')
  return (
    <details className="collection-advanced">
      <summary>{t('collection.form.advanced')}</summary>
      <NeedsPart title={t('collection.form.advanced')} part={parts.setup}>
        <fieldset>
          <legend>{t('collection.form.sampling')}</legend>
          {collectionDatasetFpsOptions(setup).map((rate) => (
            <Button
              key={rate}
              variant="secondary"
              compact
              aria-pressed={rate === fps}
              disabled={
                busy || unsettled || collectionRsSamplingLocked(setup) || (rate === fps && samplingStatus === 'ready')
              }
              onClick={() => settings.setDatasetFps(rate)}
            >
              {rate} FPS
            </Button>
          ))}
        </fieldset>
        {expert && (
          <EncoderSettings
            encoder={collectionRecordingEncoderSettings(setup)}
            disabled={busy}
            onChange={settings.changeRecordingEncoderSettings}
          />
        )}
        {expert && isK330RsFollower(robotType) && (
          <NeedsPart title={t('collection.rsMotion.title')} part={parts.rsMotion}>
            <RsMotionControls settings={settings} rsMotion={parts.rsMotion.value} disabled={busy} />
          </NeedsPart>
        )}
      </NeedsPart>
    </details>
  )
}

interface EncoderSettingsProps {
  encoder: CollectionRecordingEncoderSettings
  disabled: boolean
  /**
   * Gets just the setting that was changed, such as `{ threads: 4 }`, so the receiver has to merge
   * it with the others.
   */
  onChange: (change: Partial<CollectionRecordingEncoderSettings>) => void
}

/**
 * Pairs of the stored value and the key of its label, in the order in which the menu shows them.
 */
const CODECS = [
  ['auto', 'collection.encoder.vcodec.auto'],
  ['h264_videotoolbox', 'collection.encoder.vcodec.hardwareH264'],
  ['h264', 'collection.encoder.vcodec.softwareH264'],
  ['hevc', 'collection.encoder.vcodec.hevc'],
] as const

function EncoderSettings({ encoder, disabled, onChange }: EncoderSettingsProps) {
  const t = useT()
  // Both settings may be null, which a select cannot hold. Null is shown as the empty option, and
  // picking that gives null again, while "4" becomes the number 4. The test for the empty string
  // comes first because `Number('')` would be 0.
  const numbers = [
    ['queueMaxsize', 'collection.encoder.queue', ENCODER_BUFFERS],
    ['threads', 'collection.encoder.threads', ENCODER_THREADS],
  ] as const
  return (
    <fieldset disabled={disabled}>
      <legend>{t('collection.encoder.title')}</legend>
      <ProductField label={t('collection.encoder.vcodec')}>
        <select
          value={encoder.vcodec}
          onChange={({ currentTarget }) =>
            onChange({ vcodec: currentTarget.value as CollectionRecordingEncoderSettings['vcodec'] })
          }
        >
          {CODECS.map(([codec, label]) => (
            <option key={codec} value={codec}>
              {t(label)}
            </option>
          ))}
        </select>
      </ProductField>
      {numbers.map(([setting, label, values]) => (
        <ProductField key={setting} label={t(label)}>
          <select
            value={encoder[setting] ?? ''}
            onChange={({ currentTarget: { value } }) => onChange({ [setting]: value === '' ? null : Number(value) })}
          >
            <option value="">{t('collection.encoder.auto')}</option>
            {values.map((value) => (
              <option key={value}>{value}</option>
            ))}
          </select>
        </ProductField>
      ))}
    </fieldset>
  )
}

interface RsMotionControlsProps {
  settings: CollectionSettings
  rsMotion: JsonObject
  disabled: boolean
}

/**
 * The two groups save differently: a new cap is passed on as soon as it is picked, whereas the Kp
 * fields change a draft that goes out with the save button. The draft lives in `settings`, so it
 * does not depend on this component staying mounted.
 */
function RsMotionControls({ settings, rsMotion, disabled }: RsMotionControlsProps) {
  const t = useT()
  // Ties the hint to its fieldset for screen readers; a generated id cannot clash with another on
  // the page.
  const kpHintId = useId()
  const { rsMitKpDraft: draft, setRsMitKpDraft: setDraft } = settings
  const cap = rsMotionCapSelectValue(rsMotion)
  return (
    <>
      <fieldset disabled={disabled}>
        <legend>{t('collection.rsMotion.title')}</legend>
        <ProductField label={t('collection.rsMotion.cap')}>
          <select value={cap} onChange={({ currentTarget }) => settings.setRsMotionCap(currentTarget.value)}>
            <RsMotionCapOptions screen="collection" cap={cap} />
          </select>
        </ProductField>
        <small>{t('collection.rsMotion.hint')}</small>
      </fieldset>
      <fieldset disabled={disabled} aria-describedby={kpHintId}>
        <legend>{t('collection.rsMotion.mitKpTitle')}</legend>
        <RsMitKpFields screen="collection" draft={draft} onChange={setDraft} />
        <small id={kpHintId}>{t('collection.rsMotion.mitKpHint')}</small>
        <Button variant="secondary" compact onClick={settings.saveRsMitKp}>
          {t('collection.rsMotion.saveMitKp')}
        </Button>
      </fieldset>
    </>
  )
}
