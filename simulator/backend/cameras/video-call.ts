import { BackendError } from '../world/backend-error'
import type { Camera } from '../world/world'
import { type ArmView, followArm } from './arm-view'
import { type FilmPicture, loadFilm } from './film'
import { PICTURES_A_SECOND } from './picture-stream'

const CLOCK_RATE = 90_000
const LARGEST_PAYLOAD = 1180
/** A page that receives says so every second. */
const SILENCE_MS = 15_000
const FRAGMENT = 28
/** Of a still arm a third of the pictures are enough. */
const STILL_EVERY = 3

/**
 * Answers a page's offer to receive a camera's video and sends what the camera sees until the page hangs up or the
 * camera is taken away.
 */
export async function answerCall(view: Camera['view'], offer: { type: 'offer'; sdp: string }, look: () => ArmView) {
  if (!/H264\/90000/i.test(offer.sdp)) {
    throw new BackendError('media.offer.unsupported', 'The offer has no H.264 video.', { status: 422 })
  }
  const [{ MediaStreamTrack, RTCPeerConnection, RtpHeader, RtpPacket, useH264: h264 }, film] = await Promise.all([
    import('werift'),
    loadFilm(view),
  ])
  const connection = new RTCPeerConnection({
    codecs: { video: [h264()], audio: [] },
    // Else it asks a public server for its own address, and waits for the answer where there is no internet.
    iceLite: true,
    // The only address of a computer without a network.
    iceAdditionalHostAddresses: ['127.0.0.1'],
  })
  const track = new MediaStreamTrack({ kind: 'video' })

  const arm = followArm(look)
  let next = 0
  let ticks = 0
  let sequenceNumber = 0
  let timestamp = 0
  let heardAt = performance.now()
  const sending = setInterval(() => {
    const seen = arm()
    if (!seen || performance.now() - heardAt > SILENCE_MS) return void connection.close()
    if (connection.connectionState !== 'connected') return
    timestamp = (timestamp + CLOCK_RATE / PICTURES_A_SECOND) >>> 0
    // Only a picture that needs no earlier one can be sent again and again: an arm comes to rest at the nearest one.
    const moves = seen.moves || picturesSinceKey(film, next) > PICTURES_A_SECOND / 2
    if (!moves) {
      next -= picturesSinceKey(film, next)
      if (++ticks % STILL_EVERY !== 0) return
    }
    const payloads = film[next]!.units.flatMap(fragments)
    for (const [index, payload] of payloads.entries()) {
      const header = new RtpHeader({ sequenceNumber, timestamp, marker: index === payloads.length - 1 })
      track.writeRtp(new RtpPacket(header, payload))
      sequenceNumber = (sequenceNumber + 1) & 0xffff
    }
    if (moves) next = (next + 1) % film.length
  }, 1000 / PICTURES_A_SECOND)

  connection.connectionStateChange.subscribe((state) => {
    if (state === 'failed' || state === 'disconnected') connection.close()
    if (state === 'closed') clearInterval(sending)
  })

  try {
    await connection.setRemoteDescription(offer)
    const [transceiver] = connection.getTransceivers()
    if (!transceiver) throw new Error('The offer has no video.')
    await transceiver.sender.replaceTrack(track)
    transceiver.setDirection('sendonly')
    transceiver.sender.onRtcp.subscribe(() => {
      heardAt = performance.now()
    })
    // A receiver that lost its picture joins again at a picture that needs no earlier one.
    transceiver.sender.onPictureLossIndication.subscribe(() => {
      next -= picturesSinceKey(film, next)
    })
    await connection.setLocalDescription(await connection.createAnswer())
    return { type: 'answer', sdp: connection.localDescription!.sdp }
  } catch (error) {
    clearInterval(sending)
    await connection.close()
    throw new BackendError('media.offer.invalid', 'The offer could not be answered.', {
      status: 422,
      context: { reason: String(error) },
    })
  }
}

function picturesSinceKey(film: FilmPicture[], at: number) {
  let count = 0
  while (!film[at - count]!.isKey) count++
  return count
}

/** A unit as the payloads of its packets. */
function fragments(unit: Buffer): Buffer[] {
  if (unit.length <= LARGEST_PAYLOAD) return [unit]
  const [first] = unit
  const parts: Buffer[] = []
  for (let at = 1; at < unit.length; at += LARGEST_PAYLOAD) {
    const isFirst = at === 1 ? 0x80 : 0
    const isLast = at + LARGEST_PAYLOAD >= unit.length ? 0x40 : 0
    const header = Buffer.from([(first! & 0xe0) | FRAGMENT, isFirst | isLast | (first! & 0x1f)])
    parts.push(Buffer.concat([header, unit.subarray(at, at + LARGEST_PAYLOAD)]))
  }
  return parts
}
