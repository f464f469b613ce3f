import { Check } from 'lucide-react'
import { useT } from '../../../shared/i18n'
import { ProgressBar } from '../../../shared/kit/ProgressBar'
import { MovingArmDrawing } from '../drawings/MovingArmDrawing'
import type { CalibrationRow } from './calibrationStepViewModel'

/** The joints of each SO arm that is being measured; the one that moves, or is to be moved, moves in the drawing too. */
export function CalibrationJoints({ rows }: { rows: CalibrationRow[] }) {
  const t = useT()
  const arms = (['leader', 'follower'] as const)
    .map((arm) => ({ arm, joints: rows.filter(({ device }) => device === arm) }))
    .filter(({ joints }) => joints.length > 0)
  // The arm that moves stands above the one that is done: below it, a window's edge would hide its joints.
  if (arms[0]?.joints.every(({ state }) => state === 'complete')) arms.reverse()
  return arms.map(({ arm, joints }) => (
    <section key={arm} className="calibration-joints">
      <h2>{t(`device.calibration.${arm}`)}</h2>
      <svg className="drawing" viewBox="0 0 190 192" aria-hidden="true">
        <path d="M8 182 H182" />
        <MovingArmDrawing
          family="so-arm"
          arm={arm}
          x={66}
          y={182}
          moving={joints.find(({ state }) => state === 'active')?.motor}
        />
      </svg>
      <ol ref={joints.some(({ travel }) => travel) ? bringIntoView : null}>
        {joints.map((joint) => (
          <JointRow key={joint.id} joint={joint} />
        ))}
      </ol>
    </section>
  ))
}

/** Once, as it appears: the operator has both hands on the arm, and a later movement would take the stop along. */
function bringIntoView(list: HTMLElement | null) {
  list?.scrollIntoView({ block: 'nearest' })
}

function JointRow({ joint: { jointIndex, labelKey, state, travel } }: { joint: CalibrationRow }) {
  const t = useT()
  const name = t(labelKey)
  return (
    <li data-state={state}>
      <span className="calibration-joints__name">
        {jointIndex}. {name}
      </span>
      {travel ? (
        <div className="calibration-joints__travel">
          <ProgressBar
            label={`${name} ${travel.travel} / ${travel.required}`}
            percent={travel.percent}
            count={{ now: Math.min(travel.travel, travel.required), first: 0, last: travel.required }}
          />
          {travel.travel} / {travel.required}
        </div>
      ) : null}
      <span className="calibration-joints__state">
        {state === 'complete' && <Check aria-hidden />}
        {t(`device.calibration.jointState.${state}`)}
      </span>
    </li>
  )
}
