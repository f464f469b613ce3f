import { StringDecoder } from 'node:string_decoder'

/** Of a line without an end only the last part is kept: some programs write nothing else for hours. */
const MAX_UNFINISHED_LENGTH = 16 * 1024

/** Keeps the last lines of a child process's output, to explain why it ended. */
export function createLineTail(maxLines = 120) {
  const decoder = new StringDecoder('utf8')
  let lines: string[] = []
  let unfinished = ''

  return {
    push(chunk: Buffer | string) {
      const pieces = (typeof chunk === 'string' ? chunk : decoder.write(chunk)).split('\n')
      pieces[0] = unfinished + pieces[0]
      unfinished = (pieces.pop() ?? '').slice(-MAX_UNFINISHED_LENGTH)
      lines = [...lines, ...pieces.map((line) => line.replace(/\r$/, '')).filter(Boolean)].slice(-maxLines)
    },
    text: () => [...lines, ...(unfinished ? [unfinished] : [])].slice(-maxLines).join('\n'),
  }
}
