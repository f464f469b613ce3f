/*
 * Draws a running recording: its stop, episode, countdown, guidance, controls, quality and
 * previews. A timer renders it anew several times a second; each time the view model is computed
 * from the active record and the current time, so the countdown moves between answers. If answers
 * fail for too long, the figures that would be out of date are withheld. The commands themselves
 * belong to the work object, which also tells which one is in progress.
 */
import { FastForward, Keyboard, RotateCcw } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { ARM_TONES } from '../../shared/arms/armTones'
import { StopButton } from '../../shared/arms/StopButton'
import { useT } from '../../shared/i18n'
import { Button, onFirstClick } from '../../shared/kit/Button'
import { ErrorNotice } from '../../shared/kit/layout'
import { buildActiveCollectionRecordingView } from './activeRecordingViewModel'
import { leaveFocus } from './useRecordingKeys'
import { CONTROLS, type RecordingWork } from './useRecordingWork'

/**
 * Gives five renders a second. It also bounds how late a lapse is noticed: a failure past the 2500
 * ms limit shows at the next tick, about 200 ms later at most.
 */
const TICK_MS = 200
/** Without an answer, what is shown counts as the present for so long. */
const PRESENT_MS = 2500

interface RecordingStageProps {
  work: RecordingWork
  preview: ReactNode
}

/** A recording under way, for reading from across the cell. The stop comes first, so that it is always in one place. */
export function RecordingStage({ work, preview }: RecordingStageProps) {
  const t = useT()
  const now = useTime()
  const { state, held, stopping, command, controlling, stop, control } = work
  // The clock offset is added for the view only, as the record's times are measured on another
  // clock. The age check below uses plain page time, the scale of state.asOf. An empty object
  // stands in when there is an active id but no record.
  const view = buildActiveCollectionRecordingView(state.active ?? {}, now + work.clockAhead(), t)
  const { quality } = view
  // Answers that only take their time are no reason.
  const failure = now - state.asOf > PRESENT_MS ? state.failure : null
  // Needs both an old answer and a failure. With an answer as of 10000, a failure at 12400 is 2400
  // ms on and still ignored; at 12600 it is 2600 ms on and counts. The countdown then turns to
  // dots, the tone to unknown, and the quality figures go.
  const unobserved = failure !== null
  // The names are the commands that control() takes, and they are compared with controlling to
  // find the busy button. The keys are only displayed from here; editing them changes no key
  // binding.
  const controls = [
    {
      name: 'advance',
      offered: view.canAdvance,
      icon: <FastForward aria-hidden />,
      label: t('collection.next'),
      keys: ['→', t('collection.key.space')],
      hint: t('collection.stage.keyhint.skip'),
    },
    {
      name: 'rerecord',
      offered: view.canRerecord,
      icon: <RotateCcw aria-hidden />,
      label: t('collection.rerecord'),
      keys: ['←'],
      hint: t('collection.stage.keyhint.rerecord'),
    },
  ] as const
  // The buttons and the key hints both draw from this list, so no key is advertised for a step
  // that is not offered.
  const offered = controls.filter((candidate) => candidate.offered)
  // A command in progress shows its own text; after that the last message of the command returns.
  // The text is also the paragraph's key, so a new text mounts a new element, while the same text
  // leaves it in place.
  const sent = controlling ? t(CONTROLS[controlling].sentKey) : command.message

  // While the arms are held, the stop, the command error and the controls are all left out, since
  // the page then shows its release dialog. With one control in progress both buttons are
  // disabled, so a second command cannot be clicked in the meantime.
  return (
    <section className="recording" data-stage={view.stage} data-near-end={view.nearEnd} data-unobserved={unobserved}>
      <div className="arms-bar recording__bar">
        {!held && <StopButton leavesKeysFree label={t('collection.stop')} stopping={stopping} onStop={() => stop()} />}
        <strong className="readout" data-tone={unobserved ? ARM_TONES.unknown : ARM_TONES.live} role="status">
          {view.statusLabel}
        </strong>
      </div>
      {failure && <ErrorNotice error={failure} />}

      {/* Not as a toast, which would cover the state. */}
      {!held && command.errorNotice && <ErrorNotice error={command.errorNotice} />}

      <div className="recording__now">
        <dl>
          <div>
            <dt>{t('collection.stage.episode')}</dt>
            <dd>
              {view.episode} / {view.episodes}
            </dd>
          </div>
          <div className="recording__countdown">
            <dt>{t('collection.stage.remaining')}</dt>
            <dd>{view.countdownVisible && !unobserved ? view.remaining : <span aria-hidden>•••</span>}</dd>
          </div>
        </dl>
        <div>
          {view.guidance && <strong>{view.guidance}</strong>}
          {view.nextStep && <p className="recording__next">{view.nextStep}</p>}
        </div>
      </div>

      <div className="recording__columns">
        <div className="recording__stage">
          {!held && (
            <div className="recording__controls">
              {offered.map(({ name, icon, label }) => (
                <Button
                  key={name}
                  variant="secondary"
                  icon={icon}
                  busy={controlling === name}
                  disabled={controlling !== null}
                  onMouseDown={leaveFocus}
                  // The second press of a double click would end the next phase as soon as it has begun.
                  onClick={onFirstClick(() => control(name))}
                >
                  {label}
                </Button>
              ))}
              <ul className="recording__keys" aria-label={t('collection.stage.keyhints')}>
                <li aria-hidden>
                  <Keyboard />
                </li>
                {offered.map(({ name, keys, hint }) => (
                  <li key={name}>
                    {keys.map((key) => (
                      <kbd key={key}>{key}</kbd>
                    ))}
                    {hint}
                  </li>
                ))}
                <li>
                  <kbd>Esc</kbd>
                  {t('collection.stage.keyhint.finish')}
                </li>
              </ul>
              <p key={sent} className="recording__sent" data-busy={controlling !== null} role="status">
                {sent}
              </p>
            </div>
          )}

          {/* Old figures would pass for a recording that goes well. */}
          {!unobserved && (
            <section className="recording__quality" aria-label={t('collection.quality.details')}>
              <span className="status-badge" data-tone={quality.tone}>
                {quality.label}
              </span>
              <dl>
                <div>
                  <dt>{t('collection.stage.frames')}</dt>
                  <dd>{quality.frames}</dd>
                </div>
                <div>
                  <dt>FPS</dt>
                  <dd>
                    {quality.actualFps} / {quality.targetFps}
                  </dd>
                </div>
                <div>
                  <dt>{t('collection.quality.drop')}</dt>
                  <dd>{quality.drop}</dd>
                </div>
                <div>
                  <dt>{t('collection.quality.latency')}</dt>
                  <dd>{quality.latency}</dd>
                </div>
              </dl>
            </section>
          )}
        </div>
        {preview}
      </div>
    </section>
  )
}

/** Milliseconds since the page was opened. */
function useTime(): number {
  // performance.now() does not jump when the system clock is set, so neither the countdown nor the
  // age check is thrown off. The initializer is passed as a function and so runs only on mount.
  const [time, setTime] = useState(() => performance.now())
  useEffect(() => {
    const timer = setInterval(() => setTime(performance.now()), TICK_MS)
    // Without this the timer would go on setting state after the stage has gone.
    return () => clearInterval(timer)
  }, [])
  return time
}
