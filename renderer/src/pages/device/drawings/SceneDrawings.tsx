import type { CameraLayoutGuide, DevicePortBindingRole } from '../../../shared/device/deviceGuide'
import type { DeviceGuideFamily } from '../../../shared/device/guides'
import { ArmDrawing } from './ArmDrawing'

/** The arms that are sold together. */
export function PairDrawing({ family, followerOnly }: { family: DeviceGuideFamily; followerOnly: boolean }) {
  return (
    <svg className="drawing" viewBox="0 0 320 176" aria-hidden="true">
      <path d="M10 168 H310" />
      {!followerOnly && <ArmDrawing family={family} arm="leader" x={64} y={168} scale={0.9} />}
      <ArmDrawing family={family} arm="follower" x={followerOnly ? 136 : 206} y={168} scale={0.9} />
    </svg>
  )
}

interface ConnectionDrawingProps {
  family: DeviceGuideFamily
  arm: DevicePortBindingRole
  plugged: boolean
}

/** An arm and the computer, with the cable between them in the one or beside it. */
export function ConnectionDrawing({ family, arm, plugged }: ConnectionDrawingProps) {
  return (
    <svg className="drawing" viewBox="0 0 240 176" aria-hidden="true">
      <path d="M6 168 H234" />
      <ArmDrawing family={family} arm={arm} x={50} y={168} scale={0.9} />
      <path className="drawing__part" d="M176 116 h50 v36 h-50 z M166 168 l8 -12 h54 l8 12 z" />
      <g data-time={plugged ? 'now' : 'done'}>
        <path d={plugged ? 'M74 158 H168' : 'M74 158 H126 m0 -6 h12 v12 h-12 z m12 3 h6 m-6 6 h6'} />
      </g>
    </svg>
  )
}

interface CameraLayoutDrawingProps {
  family: DeviceGuideFamily
  layout: CameraLayoutGuide
  /** Which of the two places have their camera. */
  bound: { front: boolean; secondary: boolean }
}

/** Where the two cameras stand; their numbers are those of the places beside the drawing. */
export function CameraLayoutDrawing({ family, layout, bound }: CameraLayoutDrawingProps) {
  return (
    <svg className="drawing" viewBox="0 0 320 240" aria-hidden="true">
      <path d="M10 226 H312 M304 226 V20 H226" />
      <ArmDrawing family={family} arm="follower" x={70} y={226} scale={0.9} />
      <Camera x={212} y={30} turn={90} number={1} bound={bound.front} />
      {layout === 'front_wrist' ? (
        <Camera x={150} y={86} turn={41} number={2} bound={bound.secondary} />
      ) : (
        <>
          <path d="M276 226 v-30" />
          <Camera x={274} y={184} turn={180} number={2} bound={bound.secondary} />
        </>
      )}
      {/* What both of them film. */}
      <path className="drawing__part" d="M186 226 v-20 h22 v20" />
    </svg>
  )
}

interface CameraProps {
  x: number
  y: number
  /** Where it looks, in degrees from the right. */
  turn: number
  number: number
  bound: boolean
}

function Camera({ x, y, turn, number, bound }: CameraProps) {
  return (
    <g className="drawing__camera" data-bound={bound} transform={`translate(${x} ${y})`}>
      <g transform={`rotate(${turn})`}>
        <path className="drawing__view" d="M18 -6 L52 -26 V26 L18 6 z" />
        <path
          className="drawing__part"
          d="M-16 -13 h26 q4 0 4 4 v18 q0 4 -4 4 h-26 q-4 0 -4 -4 v-18 q0 -4 4 -4 z M14 -7 h6 v14 h-6"
        />
      </g>
      <text>{number}</text>
    </g>
  )
}
