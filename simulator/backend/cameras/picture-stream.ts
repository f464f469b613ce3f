import type { ServerResponse } from 'node:http'
import type { Camera } from '../world/world'
import { type ArmView, followArm } from './arm-view'

export const PICTURE_SIZE = { width: 640, height: 480 }
export const PICTURES_A_SECOND = 30

const BOUNDARY = 'picture'
const START_OF_PICTURE = Buffer.from([0xff, 0xd8, 0xff])

const FILES = {
  front: () => import('./front.mjpeg?url&inline'),
  side: () => import('./side.mjpeg?url&inline'),
}

export async function picturesOf(view: Camera['view']): Promise<Buffer[]> {
  loaded[view] ??= FILES[view]().then(({ default: address }) => {
    const file = Buffer.from(address.slice(address.indexOf(',') + 1), 'base64')
    const starts: number[] = []
    for (let at = 0; at >= 0; at = file.indexOf(START_OF_PICTURE, at + 1)) starts.push(at)
    return starts.map((start, index) => file.subarray(start, starts[index + 1]))
  })
  return loaded[view]
}
const loaded: { [View in Camera['view']]?: Promise<Buffer[]> } = {}

/** Sends what the camera sees until the receiver leaves or the camera is taken away. They are ready-made: none is encoded here. */
export async function streamPictures(
  response: ServerResponse,
  camera: Camera['view'],
  picturesASecond: number,
  look: () => ArmView,
) {
  const pictures = await picturesOf(camera)
  response.writeHead(200, {
    'Content-Type': `multipart/x-mixed-replace; boundary=${BOUNDARY}`,
    'Cache-Control': 'no-store',
  })
  response.write(`--${BOUNDARY}\r\n`)

  const view = followArm(look)
  const timer = setInterval(() => {
    const arm = view()
    if (!arm) return response.end()
    // A receiver that can't keep up misses pictures instead of getting them late.
    if (response.writableNeedDrain) return
    const picture = pictures[Math.floor((arm.movedMs * PICTURES_A_SECOND) / 1000) % pictures.length]!
    response.cork()
    response.write(`Content-Type: image/jpeg\r\nContent-Length: ${picture.length}\r\n\r\n`)
    response.write(picture)
    // The next boundary at once: a browser shows a picture only when it has seen its end.
    response.write(`\r\n--${BOUNDARY}\r\n`)
    response.uncork()
  }, 1000 / picturesASecond)
  response.on('close', () => clearInterval(timer))
}
