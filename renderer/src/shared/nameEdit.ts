import { ApiError } from './api'

const CONFLICT_CODES = [1103, 5033, 6102, 7118]
const CONFLICT_NAMES = [
  'project.name.duplicate',
  'recording.action.name_exists',
  'model.rename.conflict',
  'dataset.name.duplicate',
]

/** The message when the backend refused a name as taken, else nothing: other failures are not the field's. */
export function inlineNameConflictMessage(error: unknown, message: string): string {
  if (!(error instanceof ApiError)) return ''
  const conflict = CONFLICT_CODES.includes(error.code ?? 0) || CONFLICT_NAMES.includes(error.errorName)
  return conflict ? message : ''
}
