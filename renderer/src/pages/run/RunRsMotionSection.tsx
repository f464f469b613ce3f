/*
 * Lets the user change the motion settings of the follower from the run page. A new cap is sent as
 * soon as it is selected, while the gains and the gripper speed are kept as drafts until the
 * button is pressed. Both ways go through save, which sends the changes inside the shared action
 * and tells the parent when that has worked.
 */
import { useId } from 'react'
import { api, type JsonObject } from '../../shared/api'
import { RsMitKpFields, RsMotionCapOptions } from '../../shared/device/RsMotionFields'
import {
  rsMitKpApiPayload,
  rsMitKpControlValues,
  rsMotionCapApiPayload,
  rsMotionCapSelectValue,
  rsNativeGripperSpeedApiPayload,
  rsNativeGripperSpeedControlValue,
} from '../../shared/device/rsMotion'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useDraftOf } from '../../shared/hooks/useDraftOf'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { ProductField } from '../../shared/kit/layout'
import { pushToast } from '../../shared/kit/toast'

interface RunRsMotionSectionProps {
  rsMotion: JsonObject
  /** It could not be read: what was typed waits, out of sight. */
  unread: boolean
  /** The arm's own client is used, which has a speed for the gripper. */
  showGripperSpeed: boolean
  action: AsyncAction
  disabled: boolean
  /**
   * Called after a successful save only, since this section does not change rsMotion itself.
   */
  onSaved: () => unknown
}

/** How the K330 RS follower moves. These belong to the arm, and are saved at once. */
export function RunRsMotionSection(props: RunRsMotionSectionProps) {
  const { rsMotion, unread, showGripperSpeed, action, disabled, onSaved } = props
  const t = useT()
  const kpHintId = useId()
  // Both drafts get false as their second argument while the settings are unread, because rsMotion
  // then does not tell what the arm has.
  const [gains, setGains] = useDraftOf(rsMitKpControlValues(rsMotion), !unread)
  const [gripperSpeed, setGripperSpeed] = useDraftOf(rsNativeGripperSpeedControlValue(rsMotion), !unread)
  // No draft is kept for the cap. The select shows what rsMotion holds, so a refused choice does
  // not stay on screen.
  const cap = rsMotionCapSelectValue(rsMotion)

  /** The values are checked within the action, so that a refusal shows like any other. */
  async function save(changes: () => JsonObject) {
    // The payload is built inside the async callback, so a throw while building it becomes a
    // rejection that the action receives, and nothing is sent. A falsy result ends here, without
    // the toast and without onSaved.
    if (!(await action.run(async () => api.updateRsFollowerMotion(changes())))) return
    pushToast(t('run.rsMotion.updated'))
    onSaved()
  }

  // The button sends the gains, and the gripper speed only if its field is shown: spreading false
  // adds no key. The limits of 0.1 and 720 on the input do not stop other text from being typed,
  // so the draft can hold a value outside them.
  return (
    <details hidden={unread}>
      <summary>{t('run.rsMotion.title')}</summary>
      <fieldset className="run-rs-motion" disabled={disabled}>
        <ProductField label={t('run.rsMotion.title')}>
          <select value={cap} onChange={({ currentTarget }) => save(() => rsMotionCapApiPayload(currentTarget.value))}>
            <RsMotionCapOptions screen="run" cap={cap} />
          </select>
        </ProductField>
        <small>{t('run.rsMotion.hint')}</small>
        <strong>{t('run.rsMotion.mitKpTitle')}</strong>
        <div className="run-rs-motion__gains" aria-describedby={kpHintId}>
          <RsMitKpFields screen="run" draft={gains} onChange={setGains} />
        </div>
        <small id={kpHintId}>{t('run.rsMotion.mitKpHint')}</small>
        {showGripperSpeed && (
          <>
            <ProductField label={t('run.rsMotion.nativeGripperSpeed')}>
              <input
                type="number"
                min={0.1}
                max={720}
                step={0.1}
                value={gripperSpeed}
                onChange={({ currentTarget }) => setGripperSpeed(currentTarget.value)}
              />
            </ProductField>
            <small>{t('run.rsMotion.nativeGripperSpeedHint')}</small>
          </>
        )}
        <Button
          variant="secondary"
          onClick={() =>
            save(() => ({
              ...rsMitKpApiPayload(gains),
              ...(showGripperSpeed && rsNativeGripperSpeedApiPayload(gripperSpeed)),
            }))
          }
        >
          {t('run.rsMotion.saveMitKp')}
        </Button>
      </fieldset>
    </details>
  )
}
