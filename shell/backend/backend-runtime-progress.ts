/*
 * Picks progress reports out of a program's mixed output. The stream parser joins chunks into
 * lines and passes each to the line parser, which yields a checked report or null; only reports
 * reach the callback. The unfinished last line is the state kept between calls, so chunks must
 * arrive in order, with a flush after the last one.
 */
import { asRecord, parseJson } from '../system/json-record'

/** One step of the backend's import of its runtime components. */
export interface RuntimeProgressReport {
  phase: 'runtime-imports'
  module: string
  component: string
  current: number
  total: number
  /** Percent, rounded. */
  progress: number
}

export const STARTUP_PROGRESS_PREFIX = 'WEBUI_BACKEND_STARTUP_PROGRESS '
export const MAX_PROGRESS_LINE_LENGTH = 512
export const MAX_PROGRESS_ITEMS = 256

/**
 * Gives a whole number from 1 to 256, or null. The range is checked before the fraction is cut, so
 * 2.7 becomes 2 but 256.5 is refused; NaN fails both comparisons.
 */
function count(value: unknown) {
  const number = typeof value === 'string' && value.trim() === '' ? Number.NaN : Number(value)
  return number >= 1 && number <= MAX_PROGRESS_ITEMS ? Math.trunc(number) : null
}

function label(value: unknown, maxLength: number) {
  const text = typeof value === 'string' ? value.trim() : ''
  return text.length <= maxLength && /^[A-Za-z0-9_.-]+$/.test(text) ? text : null
}

export function parseBackendRuntimeProgressLine(line: string): RuntimeProgressReport | null {
  const text = line.trim()
  if (text.length > MAX_PROGRESS_LINE_LENGTH || !text.startsWith(STARTUP_PROGRESS_PREFIX)) return null
  // Ordinary output may look like anything.
  const report = asRecord(parseJson(text.slice(STARTUP_PROGRESS_PREFIX.length)))
  const current = count(report.current)
  const total = count(report.total)
  const module = label(report.module, 160)
  const component = label(report.component, 64)
  // A count is never 0, so the falsy checks catch only null. With current at most total, the
  // percentage stays within 0 and 100; 1 of 256 rounds to 0.
  if (report.phase !== 'runtime-imports' || !current || !total || current > total || !module || !component) return null
  return { phase: 'runtime-imports', module, component, current, total, progress: Math.round((current / total) * 100) }
}

/** One for each output stream of the backend. */
export function createBackendRuntimeProgressParser({
  onProgress,
}: {
  onProgress: (report: RuntimeProgressReport) => void
}) {
  let unfinished = ''

  function parse(line: string) {
    const report = parseBackendRuntimeProgressLine(line)
    if (report) onProgress(report)
  }

  return {
    push(chunk: Buffer | string) {
      const lines = (unfinished + String(chunk).replaceAll('\r', '')).split('\n')
      // The last piece has no line end yet; it is empty when the chunk ended with one.
      unfinished = lines.pop() ?? ''
      for (const line of lines) parse(line)
      // A line past the limit can report nothing, and output without line ends must not pile up.
      if (unfinished.length > MAX_PROGRESS_LINE_LENGTH) unfinished = ''
    },
    flush() {
      parse(unfinished)
      unfinished = ''
    },
  }
}
