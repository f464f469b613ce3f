import { useEffect } from 'react'
import { productUpdateFailure } from '../shared/desktop/productUpdateFailure'
import { pushNoticeToast } from '../shared/kit/toast'

/** A download goes on while the operator is elsewhere; the software settings show its failure themselves. */
export function useUpdateFailures(): void {
  useEffect(() => {
    let known = false
    return window.webui?.onProductUpdateStatusChanged?.((status) => {
      const failure = productUpdateFailure(status)
      if (failure && !known && !window.location.hash.includes('section=software')) pushNoticeToast(failure)
      known = failure !== null
    })
  }, [])
}
