/*
 * Draws a row of arms in one pose as an SVG, giving each arm its own MovingArmDrawing on a shared
 * base line.
 */
import type { DeviceGuideFamily } from '../../shared/device/guides'
import type { PosedArms } from './calibrationStepViewModel'
import { MovingArmDrawing } from './MovingArmDrawing'

const ARM_WIDTH = 190

/** The arms as the operator has to put them. */
export function PoseDrawing({ family, arms, pose }: PosedArms & { family: DeviceGuideFamily }) {
  // Two arms give a 380 wide view box, with the arms at x 70 and 260.
  const width = ARM_WIDTH * arms.length
  return (
    <svg className="drawing" viewBox={`0 0 ${width} 232`} aria-hidden="true">
      <path d={`M8 222 H${width - 8}`} />
      {arms.map((arm, index) => (
        <MovingArmDrawing key={arm} family={family} arm={arm} x={index * ARM_WIDTH + 70} y={222} pose={pose} />
      ))}
    </svg>
  )
}
