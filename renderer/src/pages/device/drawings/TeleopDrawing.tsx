import type { DeviceGuideFamily } from '../../../shared/device/guides'
import { MovingArmDrawing } from './MovingArmDrawing'

interface TeleopDrawingProps {
  family: DeviceGuideFamily
  /** What the follower does while the leader moves. */
  follower: 'follows' | 'opposes' | 'rests'
  /** Whether the leader moves at all. */
  moving?: boolean
}

/** Both arms side by side, as the operator sees them during the test. */
export function TeleopDrawing({ family, follower, moving = true }: TeleopDrawingProps) {
  return (
    <svg className="drawing" viewBox="0 0 380 192" aria-hidden="true">
      <path d="M8 182 H372" />
      <MovingArmDrawing family={family} arm="leader" x={66} y={182} moving={moving ? 'elbow_flex' : null} />
      <MovingArmDrawing
        family={family}
        arm="follower"
        x={256}
        y={182}
        moving={moving && follower !== 'rests' ? 'elbow_flex' : null}
        reversed={follower === 'opposes'}
      />
    </svg>
  )
}
