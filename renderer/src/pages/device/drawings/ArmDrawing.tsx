import type { DevicePortBindingRole } from '../../../shared/device/deviceGuide'
import type { DeviceGuideFamily } from '../../../shared/device/guides'

interface ArmDrawingProps {
  family: DeviceGuideFamily
  arm: DevicePortBindingRole
  /** Where the middle of its foot stands. */
  x: number
  y: number
  scale?: number
  /** Looks to the left instead of to the right. */
  mirrored?: boolean
}

// From the foot up, in the drawing's own units.
const SHOULDER = [0, -40]
const ELBOW = [-26, -118]
const WRIST = [48, -150]
const HAND = [76, -126]

/** Leader and follower differ by what ends them: a handle for the operator's hand, or a gripper. */
export function ArmDrawing({ family, arm, x, y, scale = 1, mirrored = false }: ArmDrawingProps) {
  const heavy = family === 'k330' && arm === 'follower'
  const links = `M${SHOULDER} L${ELBOW} L${WRIST} L${HAND}`
  return (
    <g
      className="drawing__arm"
      data-arm={arm}
      data-heavy={heavy}
      transform={`translate(${x} ${y}) scale(${mirrored ? -scale : scale} ${scale})`}
    >
      <g transform="translate(76 -126) rotate(41)">
        {arm === 'leader' ? (
          <path className="drawing__part" d="M6 0 h16 m-2 -16 h10 v36 h-10 z M30 -4 q14 0 12 14" />
        ) : (
          <path className="drawing__part" d="M8 -17 h16 l20 11 M8 17 h16 l20 -11 M10 -17 v34" />
        )}
      </g>
      <path className="drawing__link-edge" d={links} />
      <path className="drawing__link" d={links} />
      <path className="drawing__part" d="M-24 0 v-18 q0 -8 8 -8 h32 q8 0 8 8 v18 z" />
      {[SHOULDER, ELBOW, WRIST].map(([cx, cy]) => (
        <circle key={cy} className="drawing__joint" cx={cx} cy={cy} r={heavy ? 14 : 10} />
      ))}
    </g>
  )
}
