import type { ReactNode } from 'react'
import type { CalibrationMotor } from '../../../shared/device/calibration'
import type { DevicePortBindingRole } from '../../../shared/device/deviceGuide'
import type { DeviceGuideFamily } from '../../../shared/device/guides'

export type ArmPose = 'work' | 'center' | 'zero'

/** How far shoulder, elbow and wrist are bent, in degrees. */
const POSES: Record<ArmPose, [shoulder: number, elbow: number, wrist: number]> = {
  work: [-18, 85, 64],
  center: [-6, 44, 52],
  zero: [-52, 142, 0],
}

interface MovingArmDrawingProps {
  family: DeviceGuideFamily
  arm: DevicePortBindingRole
  /** Where the middle of its foot stands. */
  x: number
  y: number
  pose?: ArmPose
  /** The joint that moves now. */
  moving?: CalibrationMotor | null
  /** Against the direction in which it should. */
  reversed?: boolean
}

/** An arm whose parts hang on each other, so that each joint carries along all that follows it. */
export function MovingArmDrawing({
  family,
  arm,
  x,
  y,
  pose = 'work',
  moving = null,
  reversed = false,
}: MovingArmDrawingProps) {
  const heavy = family === 'k330' && arm === 'follower'
  const [shoulder, elbow, wrist] = POSES[pose]
  // There the gripper gets its zero too.
  const closed = pose === 'zero'
  const joint = (motor: CalibrationMotor) => ({ motor, moving: moving === motor, radius: heavy ? 14 : 10 })
  return (
    <g
      className="drawing__arm"
      data-arm={arm}
      data-heavy={heavy}
      data-reversed={reversed}
      transform={`translate(${x} ${y})`}
    >
      <path className="drawing__part" d="M-24 0 v-18 q0 -8 8 -8 h32 q8 0 8 8 v18 z" />
      <g className="drawing__motion" data-motion={moving === 'shoulder_pan' ? 'pan' : undefined}>
        <Link {...joint('shoulder_lift')} from={-40} bend={shoulder} length={82}>
          <Link {...joint('elbow_flex')} from={-82} bend={elbow} length={80}>
            <Link {...joint('wrist_flex')} from={-80} bend={wrist} length={37}>
              <g transform="translate(0 -37)">
                <g className="drawing__motion" data-motion={moving === 'wrist_roll' ? 'roll' : undefined}>
                  {arm === 'leader' ? (
                    <Handle moving={moving === 'gripper'} closed={closed} />
                  ) : (
                    <Gripper moving={moving === 'gripper'} closed={closed} />
                  )}
                </g>
              </g>
            </Link>
          </Link>
        </Link>
      </g>
    </g>
  )
}

interface LinkProps {
  moving: boolean
  radius: number
  /** Where on the part before it the joint sits. */
  from: number
  bend: number
  length: number
  children: ReactNode
}

function Link({ moving, radius, from, bend, length, children }: LinkProps) {
  return (
    <g transform={`translate(0 ${from}) rotate(${bend})`}>
      <g className="drawing__motion" data-motion={moving ? 'bend' : undefined}>
        <path className="drawing__link-edge" d={`M0 0 V${-length}`} />
        <path className="drawing__link" d={`M0 0 V${-length}`} />
        {children}
        <circle className="drawing__joint" data-moving={moving} r={radius} />
      </g>
    </g>
  )
}

interface GripperProps {
  moving: boolean
  closed: boolean
}

/** Two jaws that close on things. */
function Gripper({ moving, closed }: GripperProps) {
  return (
    <>
      {[1, -1].map((side) => (
        <g key={side} transform={`scale(${side} 1)`}>
          <g className="drawing__motion" data-motion={moving ? 'grip' : undefined}>
            <path data-moving={moving} d={`M0 -8 H17 V-24 L${closed ? 0 : 6} -44`} />
          </g>
        </g>
      ))}
    </>
  )
}

/** What the operator holds, with a trigger in place of the jaws. */
function Handle({ moving, closed }: GripperProps) {
  return (
    <>
      <path className="drawing__part" d="M0 -6 V-22 M-16 -20 h36 v-10 h-36 z" />
      <g className="drawing__motion" data-motion={moving ? 'grip' : undefined}>
        <path data-moving={moving} d={closed ? 'M-4 -30 q2 -7 20 -6' : 'M-4 -30 q0 -14 14 -12'} />
      </g>
    </>
  )
}
