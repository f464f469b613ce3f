/*
 * Builds an MP4 in memory from a film's few H.264 pictures. `filmFile` turns the takes into a list
 * of picture indexes, stores the bytes of each film picture once in `mdat`, and lets `movie` write
 * the `moov` tables that point to them. The tables stand before the data, so they are built twice:
 * first to learn their size, then with the real offsets.
 */
import type { Camera } from '../world/world'
import { type FilmPicture, loadFilm } from './film'
import { PICTURE_SIZE } from './picture-stream'

const SEQUENCE_SETTINGS = 7
const PICTURE_SETTINGS = 8
const UNIT_MATRIX = [0x10000, 0, 0, 0, 0x10000, 0, 0, 0, 0x40000000]

/** A stretch of the film; the loop turns as often as it must. */
export interface Take {
  /** Which of the film's key pictures it begins with. */
  start: number
  pictures: number
}

/**
 * An MP4 file of a camera's film in which the takes follow one another. The file may be hours long and stays small: its
 * table of pictures names the film's few over and over.
 */
export async function filmFile(view: Camera['view'], fps: number, takes: readonly Take[]): Promise<Buffer> {
  const film = await loadFilm(view)
  const keys = film.flatMap(({ isKey }, index) => (isKey ? [index] : []))
  // Both indexes wrap. In a film of 120 pictures with keys at 0, 30, 60 and 90, a take with start
  // 5 and 100 pictures shows 30 to 119 and then 0 to 9.
  const shown = takes.flatMap(({ start, pictures }) =>
    Array.from({ length: pictures }, (_, index) => (keys[start % keys.length]! + index) % film.length),
  )

  // The low five bits of a unit's first byte are its type. The settings go into `avcC` once for
  // the whole file and are left out of the picture data.
  const settings = (type: number) => film[0]!.units.find(([first]) => (first! & 0x1f) === type)!
  // The picture is the last unit of its entry. MP4 puts a length before a unit instead of a start
  // code; the 0xff in `avcC` announces four bytes for it.
  const pictures = film.map(({ units }) => Buffer.concat([u32(units.at(-1)!.length), units.at(-1)!]))
  const type = box('ftyp', text('isom'), u32(0), text('isomavc1'))
  const place = (dataStart: number) => {
    const starts = pictures.map(
      (_, index) => dataStart + pictures.slice(0, index).reduce((sum, { length }) => sum + length, 0),
    )
    return movie(film, fps, shown, pictures, starts, settings(SEQUENCE_SETTINGS), settings(PICTURE_SETTINGS))
  }
  // The tables name places in the file behind themselves, but their own size does not depend on those.
  const dataStart = type.length + place(0).length + 8
  return Buffer.concat([type, place(dataStart), box('mdat', ...pictures)])
}

function movie(
  film: FilmPicture[],
  fps: number,
  shown: number[],
  pictures: Buffer[],
  starts: number[],
  sequence: Buffer,
  picture: Buffer,
) {
  const { width, height } = PICTURE_SIZE
  const duration = shown.length
  // `stss` counts pictures from 1, not from 0.
  const keys = shown.flatMap((index, place) => (film[index]!.isKey ? [place + 1] : []))
  const decoder = box(
    'avcC',
    Buffer.from([1, ...sequence.subarray(1, 4), 0xff, 0xe1]),
    u16(sequence.length),
    sequence,
    Buffer.from([1]),
    u16(picture.length),
    picture,
  )
  const description = box(
    'avc1',
    ...[u32(0), u16(0, 1), u32(0, 0, 0, 0), u16(width, height), u32(0x480000, 0x480000, 0), u16(1)],
    ...[Buffer.alloc(32), u16(24, 0xffff), decoder],
  )
  // With one picture in each chunk, `stco` gives every shown picture its own offset, and the same
  // offset may return. A shown picture costs 8 bytes here, 4 for its size and 4 for its place,
  // plus 4 if it is a key: three hours at 30 a second take about 2.6 MB.
  const table = box(
    'stbl',
    fullBox('stsd', u32(1), description),
    fullBox('stts', u32(1, duration, 1)),
    fullBox('stss', u32(keys.length), u32List(keys)),
    fullBox('stsc', u32(1, 1, 1, 1)),
    fullBox('stsz', u32(0, duration), u32List(shown.map((index) => pictures[index]!.length))),
    fullBox('stco', u32(duration), u32List(shown.map((index) => starts[index]!))),
  )
  const media = box(
    'mdia',
    fullBox('mdhd', u32(0, 0, fps, duration), u16(0x55c4, 0)),
    fullBox('hdlr', u32(0), text('vide'), u32(0, 0, 0), text('\0')),
    box('minf', fullBox('vmhd', u16(0, 0, 0, 0)), box('dinf', fullBox('dref', u32(1), fullBox('url ', 1))), table),
  )
  const track = fullBox(
    'tkhd',
    3,
    u32(0, 0, 1, 0, duration, 0, 0, 0, 0, ...UNIT_MATRIX, width * 0x10000, height * 0x10000),
  )
  const header = fullBox(
    'mvhd',
    u32(0, 0, fps, duration, 0x10000, 0x1000000, 0, 0, ...UNIT_MATRIX, 0, 0, 0, 0, 0, 0, 2),
  )
  return box('moov', header, box('trak', track, media))
}

function box(name: string, ...content: Buffer[]) {
  const body = Buffer.concat(content)
  return Buffer.concat([u32(body.length + 8), text(name), body])
}

/** A box with flags. */
function fullBox(name: string, ...[flags, ...content]: [number | Buffer, ...Buffer[]]) {
  return typeof flags === 'number' ? box(name, u32(flags), ...content) : box(name, u32(0), flags, ...content)
}

const text = (value: string) => Buffer.from(value, 'latin1')

const u32 = (...values: number[]) => u32List(values)

function u32List(values: number[]) {
  const bytes = Buffer.alloc(values.length * 4)
  for (const [index, value] of values.entries()) bytes.writeUInt32BE(value, index * 4)
  return bytes
}

function u16(...values: number[]) {
  const bytes = Buffer.alloc(values.length * 2)
  for (const [index, value] of values.entries()) bytes.writeUInt16BE(value, index * 2)
  return bytes
}
