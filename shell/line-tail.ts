import { StringDecoder } from 'node:string_decoder'

/** Keeps the last lines of a child process's output, to explain why it ended. */
export function createLineTail(maxLines = 120) {
  const decoder = new StringDecoder('utf8')
  let lines: string[] = []
  let unfinished = ''

  return {
    push(chunk: Buffer | string) {
      const pieces = (unfinished + (typeof chunk === 'string' ? chunk : decoder.write(chunk))).split(/\r?\n/)
      unfinished = pieces.pop() ?? ''
      lines = [...lines, ...pieces.filter((line) => line !== '')].slice(-maxLines)
    },
    text: () => [...lines, ...(unfinished ? [unfinished] : [])].slice(-maxLines).join('\n'),
  }
}
