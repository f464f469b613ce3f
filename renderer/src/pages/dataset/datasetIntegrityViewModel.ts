/*
 * Reads the job of a dataset integrity check for the button that starts it and for the window that
 * shows its report. The raw status is first reduced to a known one, and both views branch on that.
 * The report is read field by field with a default for what is absent, so a null job or a partial
 * report still gives a complete view.
 */
import { isRecord, type JsonObject, stringValue } from '../../shared/api'
import { asRecord, num } from '../../shared/records/record'

/**
 * These groups decide how the button and the window behave, and the status type is derived from
 * them. A new status belongs in one of them; otherwise it is read as 'idle'.
 */
const ACTIVE = ['pending', 'running', 'cancelling'] as const
const TERMINAL = ['ready', 'failed', 'cancelled'] as const
const STATUSES = ['idle', ...ACTIVE, ...TERMINAL] as const

export type DatasetIntegrityJobStatus = (typeof STATUSES)[number]

/** A status that this version does not know is no status. */
export function normalizeIntegrityStatus(value: unknown): DatasetIntegrityJobStatus {
  // Case doesn't matter: 'PENDING' is read as 'pending'.
  const status = stringValue(value).toLowerCase()
  return STATUSES.find((known) => known === status) ?? 'idle'
}

/** A job with an unknown status may still be at work. */
export function isTerminalIntegrityStatus(value: unknown): boolean {
  return TERMINAL.some((status) => status === stringValue(value).toLowerCase())
}

/** What a press on the button does, and what it is called. */
export function datasetIntegrityButtonState(job: JsonObject | null) {
  const status = normalizeIntegrityStatus(job?.status)
  // While a check is being cancelled it still counts as active, so no second one is offered until
  // it is over.
  if (ACTIVE.some((active) => active === status)) {
    return { state: 'active', labelKey: 'data.datasetCheck.button.checking' } as const
  }
  if (status === 'ready') return { state: 'report', labelKey: 'data.datasetCheck.button.viewReport' } as const
  // A failed check opens the report too, since the window has the error message to show.
  if (status === 'failed') return { state: 'report', labelKey: 'data.datasetCheck.button.failed' } as const
  // Reached without a job, after a cancelled one and for an unknown status.
  return { state: 'idle', labelKey: 'data.datasetCheck.button.check' } as const
}

export interface DatasetIntegrityReportSectionView {
  id: string
  title: string
  status: string
  /**
   * Issues that are more than information, reduced to two severities.
   */
  problems: { severity: 'fail' | 'warn'; message: string }[]
  infos: string[]
}

export function buildDatasetIntegrityModalViewModel(job: JsonObject | null) {
  const status = normalizeIntegrityStatus(job?.status)
  const report = asRecord(job?.report)
  const sections = (Array.isArray(report.sections) ? report.sections : []).map(readSection)
  // Either the section's status or a single problem is enough. Both lists use this same test, so
  // each section lands in exactly one of them, in the report's order.
  const isProblem = ({ status, problems }: DatasetIntegrityReportSectionView) =>
    status === 'fail' || status === 'warn' || problems.length > 0
  // The counts are null when the report has no overall record, which keeps "not told" apart from
  // zeros.
  return {
    status,
    checking: ACTIVE.some((active) => active === status),
    progressMessage: stringValue(job?.progress_message),
    error: stringValue(asRecord(job?.error).message),
    counts: isRecord(report.overall) ? readCounts(report.overall) : null,
    problemSections: sections.filter(isProblem),
    cleanSections: sections.filter((section) => !isProblem(section)),
  }
}

function readCounts({ pass, warn, fail, skipped }: JsonObject) {
  return { pass: num(pass ?? 0), warn: num(warn ?? 0), fail: num(fail ?? 0), skipped: num(skipped ?? 0) }
}

function readSection(value: unknown): DatasetIntegrityReportSectionView {
  const section = asRecord(value)
  // Entries that are no records are dropped before their fields are read.
  const issues = (Array.isArray(section.issues) ? section.issues : []).filter(isRecord).map((issue) => ({
    severity: stringValue(issue.severity),
    message: stringValue(issue.message),
  }))
  // Any severity but 'info' makes a problem, and any but 'fail' becomes 'warn', so an unknown or
  // missing one is shown rather than lost.
  return {
    id: stringValue(section.id),
    title: stringValue(section.title),
    status: stringValue(section.status) || 'skipped',
    problems: issues
      .filter(({ severity }) => severity !== 'info')
      .map(({ severity, message }) => ({ severity: severity === 'fail' ? 'fail' : 'warn', message })),
    infos: issues.filter(({ severity }) => severity === 'info').map(({ message }) => message),
  }
}
