import type { JsonRecord } from '../../contract/webui'

/** Why a new version of the desktop application was not applied, as the page shows it. */
export interface UpdateError {
  code: unknown
  name: unknown
  user_message: unknown
  debug_message: unknown
  context: JsonRecord
}

/** Names the installers of the platform, next to the updater program. */
export const INSTALLER_MODE = 'installer'

const NOT_STARTED =
  'The downloaded update could not be started. Retry after closing the application, or export logs for support.'

export function applyFailed(
  debug_message: string,
  context: { reason: string; platform: string; applyMode?: string } & JsonRecord,
): UpdateError {
  return {
    code: 1013,
    name: 'system.update.apply_failed',
    user_message: NOT_STARTED,
    debug_message,
    context: { stage: 'apply', applyMode: INSTALLER_MODE, ...context },
  }
}

export class UpdateApplyFailure extends Error {
  constructor(readonly record: UpdateError) {
    super(String(record.user_message))
  }
}
