import type { ProductUpdateStatus } from '../../../../contract/webui'
import { describeTaskErrorNotice, type ErrorNoticeData } from '../api'

/** Why the last check or download of a release failed; null when it did not. */
export function productUpdateFailure(status: Partial<ProductUpdateStatus>): ErrorNoticeData | null {
  const { update_phase, error, error_code, error_name } = status
  return update_phase === 'failed'
    ? describeTaskErrorNotice({ code: error_code, name: error_name, message: error })
    : null
}
