import type { Camera } from '../world/world'

const START_CODE = Buffer.from([0, 0, 1])
const PICTURE = 1
const KEY_PICTURE = 5

const FILES = {
  front: () => import('./front.h264?url&inline'),
  side: () => import('./side.h264?url&inline'),
}

/** One picture of a camera's film: the settings that stand before it, and the picture itself, as H.264 units. */
export interface FilmPicture {
  isKey: boolean
  units: Buffer[]
}

const films: { [View in Camera['view']]?: Promise<FilmPicture[]> } = {}

/** What a camera films, over and over. */
export function loadFilm(view: Camera['view']): Promise<FilmPicture[]> {
  films[view] ??= FILES[view]().then(({ default: address }) =>
    cutFilm(Buffer.from(address.slice(address.indexOf(',') + 1), 'base64')),
  )
  return films[view]
}

/** Cuts a raw H.264 file, in which each picture is one unit, at its start codes. */
function cutFilm(file: Buffer): FilmPicture[] {
  const film: FilmPicture[] = []
  let units: Buffer[] = []
  for (let at = file.indexOf(START_CODE); at >= 0; ) {
    const end = file.indexOf(START_CODE, at + 3)
    let unit = file.subarray(at + 3, end < 0 ? undefined : end)
    while (unit.at(-1) === 0) unit = unit.subarray(0, -1)
    units.push(unit)
    const type = unit[0]! & 0x1f
    if (type === PICTURE || type === KEY_PICTURE) {
      film.push({ isKey: type === KEY_PICTURE, units })
      units = []
    }
    at = end
  }
  return film
}
