/*
 * Asks how often or how long an action is to be played and then starts it. The dialog keeps no
 * state: mode, duration and error come from the playback workflow, and every choice goes straight
 * back to it. Closing and cancelling take the same way out, and `locked` bars only the start, so
 * the mode can still be chosen while the arm is not available.
 */
import { Play } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button, DeliberateButton } from '../../shared/kit/Button'
import { Notice } from '../../shared/kit/layout'
import { Modal } from '../../shared/kit/Modal'
import type { ActionPlaybackWorkflow } from './useActionPlaybackWorkflow'

/**
 * The radios appear in this order. Each value is also the end of a translation key, so a new mode
 * needs its own text, and `as const` keeps the values as literal types instead of plain strings.
 */
const MODES = ['once', 'continuous', 'timed'] as const

export function ActivityPlaybackModal({ playback, locked }: { playback: ActionPlaybackWorkflow; locked: boolean }) {
  const t = useT()
  const { mode, duration, error } = playback
  // The autofocus mark is `undefined` rather than false on the unchosen modes, so that React
  // leaves the attribute out. The duration goes on as typed text: `min` and `max` guide the number
  // field but do not prevent typing 9000, so the value handed to `changeDuration` can lie outside
  // them or be empty.
  return (
    <Modal
      title={t('activity.playback.mode')}
      onClose={playback.close}
      footer={
        <>
          <Button variant="secondary" onClick={playback.close}>
            {t('common.cancel')}
          </Button>
          <DeliberateButton variant="primary" icon={<Play aria-hidden />} disabled={locked} onClick={playback.start}>
            {t('activity.playback.start')}
          </DeliberateButton>
        </>
      }
    >
      <div className="activity-modes" role="radiogroup" aria-label={t('activity.playback.mode')}>
        {MODES.map((choice) => (
          <label key={choice} className="checkbox-field">
            <input
              type="radio"
              name="playback-mode"
              checked={mode === choice}
              data-autofocus={mode === choice || undefined}
              onChange={() => playback.chooseMode(choice)}
            />
            <span>{t(`activity.playback.mode.${choice}`)}</span>
          </label>
        ))}
      </div>
      {mode === 'timed' && (
        <label className="field">
          <span className="field__label">{t('activity.playback.durationLabel')}</span>
          <input
            type="number"
            min={1}
            max={7200}
            value={duration}
            aria-invalid={error !== ''}
            onChange={(event) => playback.changeDuration(event.currentTarget.value)}
          />
          {error && (
            <span className="activity-modes__error" role="alert">
              {error}
            </span>
          )}
          <small>{t('activity.playback.mode.timedHint')}</small>
        </label>
      )}
      <Notice tone="warning">{t('activity.playback.warning')}</Notice>
    </Modal>
  )
}
