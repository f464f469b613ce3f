/*
 * Tests the video tile, its fallback to images and its restarts against a fake peer connection and
 * a fetch that stays pending until a test answers it. Rendering through showCamera leads to
 * entries in FakeConnection.all and offers, and the tests steer the negotiation through the latest
 * of each. Timeouts run on a fake clock, so deadlines pass without waiting. The element on the
 * page tells the outcome: VIDEO while video is tried or shown, CANVAS once images have taken over.
 */
import { StrictMode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { isRemoteHttpOriginBlocked, WEBRTC_NEGOTIATION_TIMEOUT_MS } from './useWebRtcPreview'
import { WebRtcVideo } from './WebRtcVideo'

/** A connection that does what the test says. */
class FakeConnection extends EventTarget {
  static all: FakeConnection[] = []
  static gathering = 'complete'
  /**
   * Copied when the connection is made, so a test has to set the static value before it renders
   * the camera.
   */
  iceGatheringState = FakeConnection.gathering
  connectionState = 'new'
  localDescription: RTCSessionDescriptionInit | null = null
  remoteDescription: RTCSessionDescriptionInit | null = null

  constructor() {
    super()
    FakeConnection.all.push(this)
  }
  addTransceiver = () => ({ setCodecPreferences() {} })
  createOffer = async () => ({ type: 'offer', sdp: 'a=rtpmap:102 H264/90000' })
  setLocalDescription = async (description: RTCSessionDescriptionInit) => {
    this.localDescription = description
  }
  setRemoteDescription = async (description: RTCSessionDescriptionInit) => {
    this.remoteDescription = description
  }
  close = () => {
    this.connectionState = 'closed'
  }

  bringTrack() {
    // A real MediaStream is needed, because a video element's srcObject refuses a plain object
    // that merely looks like one.
    const stream = document.createElement('canvas').captureStream()
    this.dispatchEvent(Object.assign(new Event('track'), { streams: [stream], track: stream.getTracks()[0] }))
  }
  become(state: string) {
    // The state changes before the event goes out, so that a listener reading connectionState
    // finds the new one.
    this.connectionState = state
    this.dispatchEvent(new Event('connectionstatechange'))
  }
}

type Answer = (reply: Response) => void

const answered = { code: 200, msg: 'success', result: { type: 'answer', sdp: 'H264/90000' }, detail: null }
let offers: { answer: Answer; signal: AbortSignal }[] = []

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.stubGlobal('RTCPeerConnection', FakeConnection)
  FakeConnection.all = []
  FakeConnection.gathering = 'complete'
  offers = []
  vi.spyOn(window, 'fetch').mockImplementation((address, init) => {
    return new Promise((answer) => {
      // Only offers are kept for an answer. A request for the fallback's image stream stays
      // pending, so the canvas neither fails nor gets a picture during a test.
      if (String(address).includes('/offer')) offers.push({ answer, signal: init!.signal! })
    })
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

async function showCamera() {
  const tile = (resetKey: number) => (
    <WebRtcVideo camera="front" fallbackSrc="/stream" alt="Front" resetKey={resetKey} ready={false} />
  )
  const { container, rerender, unmount } = await render(tile(0), { wrapper: StrictMode })
  const pass = vi.advanceTimersByTimeAsync
  // Lets zero-delay timers and settled promises run, so that the negotiation is under way before
  // the test goes on.
  await pass(0)
  return {
    pass,
    unmount,
    reset: async (resetKey: number) => {
      await rerender(tile(resetKey))
      await pass(0)
    },
    shown: () => container.firstElementChild?.tagName,
    video: () => container.querySelector('video'),
  }
}

/**
 * Looked up at each call, because a reset brings a new connection and a new offer.
 */
const connection = () => FakeConnection.all.at(-1)!
const accept = () => offers.at(-1)!.answer(Response.json(answered))

async function acceptAndConnect() {
  accept()
  // A remote description shows that the answer has been taken in; a track brought earlier would
  // come before the negotiation got that far.
  await expect.poll(() => connection().remoteDescription).not.toBeNull()
}

test('shows the video of one negotiation', async () => {
  const { pass, shown, video, unmount } = await showCamera()
  await acceptAndConnect()
  connection().bringTrack()
  // A minute without a second connection or offer shows that no deadline is still running once the
  // track is there.
  await pass(60_000)
  expect([FakeConnection.all.length, offers.length, shown(), video()?.srcObject]).toEqual([
    1,
    1,
    'VIDEO',
    expect.any(MediaStream),
  ])
  await unmount()
  expect(connection().connectionState).toBe('closed')
})

type Camera = Awaited<ReturnType<typeof showCamera>>

test.each<[string, (camera: Camera) => unknown]>([
  ['the offer is refused', () => offers[0]!.answer(Response.json({ code: 8003, msg: 'refused' }, { status: 400 }))],
  ['the negotiation takes too long', ({ pass }) => pass(WEBRTC_NEGOTIATION_TIMEOUT_MS)],
  [
    'no video follows the answer',
    async ({ pass }) => {
      await acceptAndConnect()
      await pass(8000)
    },
  ],
  ['the connection fails during the negotiation', () => connection().become('failed')],
  [
    'the connection drops later',
    async ({ pass }) => {
      await acceptAndConnect()
      connection().bringTrack()
      await pass(30_000)
      connection().become('disconnected')
    },
  ],
])('falls back to images once and for all when %s', async (_, goWrong) => {
  const camera = await showCamera()
  await goWrong(camera)
  await expect.poll(camera.shown).toBe('CANVAS')

  // An answer and a track that come too late may not bring the video back, nor may a minute's wait
  // lead to another offer. Only the new reset key below starts a second negotiation.
  accept()
  connection().bringTrack()
  await camera.pass(60_000)
  expect([camera.shown(), offers.length]).toEqual(['CANVAS', 1])

  await camera.reset(1)
  expect([camera.shown(), offers.length]).toEqual(['VIDEO', 2])
  connection().bringTrack()
  expect(camera.video()?.srcObject).toBeInstanceOf(MediaStream)
})

test('a computer without any network shows images after a second', async () => {
  FakeConnection.gathering = 'gathering'
  const { pass, shown } = await showCamera()
  // Gathering never completes here. At 900 ms the video is still being tried, at 1000 ms images
  // take over, and no offer has been sent.
  await pass(900)
  expect(shown()).toBe('VIDEO')
  await pass(100)
  await expect.poll(shown).toBe('CANVAS')
  expect(offers).toEqual([])
})

test('asks nobody for video that the browser could not show', async () => {
  vi.spyOn(RTCRtpReceiver, 'getCapabilities').mockReturnValue({
    codecs: [{ mimeType: 'video/VP8', clockRate: 90_000 }],
    headerExtensions: [],
  })
  const { shown } = await showCamera()
  await expect.poll(shown).toBe('CANVAS')
  expect([FakeConnection.all.length, offers.length]).toEqual([0, 0])
})

test('a restart ends the negotiation under way', async () => {
  const { pass, reset, shown } = await showCamera()
  await reset(1)
  expect([offers.length, offers[0]!.signal.aborted, offers[1]!.signal.aborted]).toEqual([2, true, false])
  // The first connection and its offer belong to the ended negotiation. Neither its failure nor
  // its late refusal may push the second one into the fallback.
  FakeConnection.all[0]!.become('failed')
  offers[0]!.answer(Response.json({}, { status: 500 }))
  await pass(0)
  expect(shown()).toBe('VIDEO')
})

// Only plain http from a host other than this computer is blocked, whatever the case of the
// scheme. An opaque origin, written "null", and an empty one are not.
test.each([
  ['https://robot.example', false],
  ['http://localhost:5173', false],
  ['HTTP://127.0.0.1:80', false],
  ['http://robot.example', true],
  ['null', false],
  ['', false],
])('a page from "%s" may not use video: %s', (origin, blocked) => {
  expect(isRemoteHttpOriginBlocked(origin)).toBe(blocked)
})
