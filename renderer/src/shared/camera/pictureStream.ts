/** The pictures of a camera's endless image stream, one by one. Ends when the stream does. */
export async function* readPictures(address: string, signal: AbortSignal): AsyncGenerator<Blob> {
  const response = await fetch(address, { signal })
  const boundary = /boundary="?([^";]+)/i.exec(response.headers.get('Content-Type') ?? '')?.[1]
  if (!response.ok || !boundary || !response.body) throw new Error(`No image stream: ${response.status}`)
  // Some servers name the boundary with its dashes.
  const delimiter = new TextEncoder().encode(`--${boundary.replace(/^--/, '')}`)
  const endOfHeaders = new TextEncoder().encode('\r\n\r\n')

  const reader = response.body.getReader()
  // Holds what came after the last delimiter. A delimiter cut in two, such as "--fr" and "ame", is
  // found once the next chunk has been joined on.
  let bytes = new Uint8Array()
  for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
    bytes = joined(bytes, chunk.value)
    for (let end = indexOf(bytes, delimiter); end >= 0; end = indexOf(bytes, delimiter)) {
      const start = indexOf(bytes, endOfHeaders)
      // What precedes the first delimiter has no headers and is skipped. The blank line must also
      // lie before the delimiter, or it would belong to the next part.
      if (start >= 0 && start < end) yield new Blob([bytes.subarray(start + endOfHeaders.length, end)])
      bytes = bytes.slice(end + delimiter.length)
    }
  }
}

function joined(left: Uint8Array, right: Uint8Array) {
  const bytes = new Uint8Array(left.length + right.length)
  bytes.set(left)
  bytes.set(right, left.length)
  return bytes
}

function indexOf(bytes: Uint8Array, pattern: Uint8Array) {
  const [first = 0] = pattern
  let at = bytes.indexOf(first)
  // Past the end of the bytes the comparison meets undefined and fails, so a pattern that is only
  // partly there gives -1.
  while (at >= 0 && !pattern.every((byte, offset) => bytes[at + offset] === byte)) at = bytes.indexOf(first, at + 1)
  return at
}
