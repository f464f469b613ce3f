/*
 * Draws the given arms side by side on one ground line, in a view box that grows with their
 * number.
 */
import type { DeviceGuideFamily } from '../../../shared/device/guides'
import { type ArmPose, MovingArmDrawing } from '../drawings/MovingArmDrawing'
import type { PosedArms } from './calibrationStepViewModel'

const ARM_WIDTH = 238
const HEIGHTS: Record<ArmPose, number> = { work: 192, center: 232, zero: 140 }

/** The arms as the operator has to put them. */
export function PoseDrawing({ family, arms, pose }: PosedArms & { family: DeviceGuideFamily }) {
  const width = ARM_WIDTH * arms.length
  // The ground lies 10 above the lower edge. Two arms at zero give a box of 476 by 140, ground at
  // 130, arms at x 86 and 324.
  const ground = HEIGHTS[pose] - 10
  return (
    <svg className="drawing" viewBox={`0 0 ${width} ${HEIGHTS[pose]}`} aria-hidden="true">
      <path d={`M8 ${ground} H${width - 8}`} />
      {arms.map((arm, index) => (
        <MovingArmDrawing key={arm} family={family} arm={arm} x={index * ARM_WIDTH + 86} y={ground} pose={pose} />
      ))}
    </svg>
  )
}
