// Draws what the two virtual cameras see and writes front.mjpeg, front.h264, side.mjpeg and side.h264 beside this file.
// Run it after changing a scene: `node simulator/backend/cameras/draw-pictures.mjs` (needs ffmpeg and a browser).
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright'
import { findBrowser } from '../../../scripts/find-browser.mjs'

const SIZE = { width: 640, height: 480 }
const PICTURES_A_SECOND = 30
const PICTURES = 4 * PICTURES_A_SECOND

/** Runs in the page: one picture of a loop, `time` going from 0 to 1. */
function draw(camera, time) {
  const canvas = document.querySelector('canvas')
  const paint = canvas.getContext('2d')
  const { width, height } = canvas

  // The arm carries a block to and fro, resting a little at both ends.
  const sway = (1 - Math.cos(2 * Math.PI * time)) / 2
  const carried = sway * sway * (3 - 2 * sway)

  function shape(colour, x, y, w, h, radius) {
    paint.fillStyle = colour
    paint.beginPath()
    paint.roundRect(x, y, w, h, radius)
    paint.fill()
  }

  function link(colour, thickness, ...points) {
    paint.strokeStyle = colour
    paint.lineWidth = thickness
    paint.lineCap = 'round'
    paint.lineJoin = 'round'
    paint.beginPath()
    for (const [x, y] of points) paint.lineTo(x, y)
    paint.stroke()
  }

  function joint([x, y], radius) {
    paint.fillStyle = '#27313d'
    paint.beginPath()
    paint.arc(x, y, radius, 0, 2 * Math.PI)
    paint.fill()
    paint.fillStyle = '#8fa3b5'
    paint.beginPath()
    paint.arc(x, y, radius * 0.4, 0, 2 * Math.PI)
    paint.fill()
  }

  /** Where the elbow of a two-part arm is when its hand is at `hand`. */
  function elbow(shoulder, hand, upper, lower, side) {
    const [dx, dy] = [hand[0] - shoulder[0], hand[1] - shoulder[1]]
    const distance = Math.min(Math.hypot(dx, dy), upper + lower - 1)
    const angle = Math.acos((upper ** 2 + distance ** 2 - lower ** 2) / (2 * upper * distance))
    const direction = Math.atan2(dy, dx) + side * angle
    return [shoulder[0] + upper * Math.cos(direction), shoulder[1] + upper * Math.sin(direction)]
  }

  if (camera === 'front') {
    shape('#d9cfc0', 0, 0, width, height, 0)
    shape('#e7dfd3', 40, 96, 560, 350, 18)
    shape('#5d7183', 402, 250, 156, 130, 12)
    shape('#74899b', 414, 262, 132, 106, 8)
    shape('#3f7fc4', 250, 356, 40, 40, 6)
    shape('#3f9d6a', 176, 226, 40, 40, 6)
    const hand = [140 + carried * 340, 330 - carried * 16 - Math.sin(Math.PI * carried) * 70]
    shape('#c8473d', hand[0] - 20, hand[1] - 20, 40, 40, 6)
    const shoulder = [320, 44]
    const bend = elbow(shoulder, hand, 210, 190, 1)
    link('#00000022', 34, [shoulder[0] + 8, shoulder[1] + 14], [bend[0] + 8, bend[1] + 14], [hand[0] + 8, hand[1] + 14])
    link('#f2b134', 30, shoulder, bend)
    link('#f5c35b', 24, bend, hand)
    shape('#27313d', hand[0] - 27, hand[1] - 7, 9, 30, 3)
    shape('#27313d', hand[0] + 18, hand[1] - 7, 9, 30, 3)
    joint(shoulder, 30)
    joint(bend, 19)
    joint(hand, 13)
  } else {
    shape('#cfd8df', 0, 0, width, height, 0)
    shape('#dfe6eb', 0, 0, width, 210, 0)
    shape('#b9a88f', 0, 396, width, 84, 0)
    shape('#a8967c', 0, 396, width, 8, 0)
    shape('#5d7183', 410, 372, 150, 26, 6)
    const hand = [170 + carried * 315, 336 - Math.sin(Math.PI * carried) * 130]
    shape('#c8473d', hand[0] - 20, hand[1] + 16, 40, 40, 5)
    shape('#27313d', 272, 360, 96, 38, 8)
    const shoulder = [320, 336]
    const wrist = [hand[0], hand[1] - 44]
    // The arm turns about its base: seen from the side, the elbow wanders from one hand to the other.
    const [left, right] = [1, -1].map((side) => elbow(shoulder, wrist, 170, 150, side))
    const bend = [0, 1].map((axis) => left[axis] * (1 - carried) + right[axis] * carried)
    link('#f2b134', 30, shoulder, bend)
    link('#f5c35b', 24, bend, wrist)
    link('#8fa3b5', 16, wrist, [hand[0], hand[1] - 8])
    shape('#27313d', hand[0] - 28, hand[1] - 8, 56, 12, 4)
    shape('#27313d', hand[0] - 28, hand[1], 8, 42, 3)
    shape('#27313d', hand[0] + 20, hand[1], 8, 42, 3)
    joint(shoulder, 22)
    joint(bend, 17)
    joint(wrist, 12)
  }

  shape('#16202acc', width - 142, height - 42, 128, 28, 14)
  paint.fillStyle = '#ffffff'
  paint.font = '600 14px sans-serif'
  paint.textAlign = 'center'
  paint.textBaseline = 'middle'
  paint.fillText('SIMULATED', width - 78, height - 27)
  return canvas.toDataURL('image/png')
}

const encoder = (camera) =>
  spawn(
    'ffmpeg',
    [
      ['-y', '-loglevel', 'error', '-f', 'image2pipe', '-framerate', PICTURES_A_SECOND, '-i', '-'],
      ['-c:v', 'mjpeg', '-q:v', 12, '-huffman', 'optimal', '-pix_fmt', 'yuvj420p', '-f', 'mjpeg', `${camera}.mjpeg`],
      // What every browser decodes in a call: no reordered pictures, and each second can be joined at its start.
      ['-c:v', 'libx264', '-profile:v', 'baseline', '-level', 3.1, '-preset', 'veryslow', '-crf', 27],
      ['-pix_fmt', 'yuv420p', '-g', PICTURES_A_SECOND, '-sc_threshold', 0, '-f', 'h264', `${camera}.h264`],
    ]
      .flat()
      .map(String),
    { cwd: fileURLToPath(new URL('.', import.meta.url)), stdio: ['pipe', 'inherit', 'inherit'] },
  )

const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--no-sandbox'] })
const page = await browser.newPage()
await page.setContent(`<canvas width="${SIZE.width}" height="${SIZE.height}"></canvas>`)
await page.addScriptTag({ content: `window.draw = ${draw}` })
for (const camera of ['front', 'side']) {
  const encoding = encoder(camera)
  for (let picture = 0; picture < PICTURES; picture++) {
    const image = await page.evaluate(([name, time]) => window.draw(name, time), [camera, picture / PICTURES])
    encoding.stdin.write(Buffer.from(image.split(',')[1], 'base64'))
  }
  encoding.stdin.end()
  await once(encoding, 'exit')
}
await browser.close()
