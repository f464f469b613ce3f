/**
 * English labels for toasts: `toast.type.` names the kind of message, `toast.detail.` the fields
 * of an error's details.
 */
export const toast = {
  'toast.detail.context': 'Context',
  'toast.detail.diagnostics': 'Diagnostics',
  'toast.detail.domain': 'Domain',
  'toast.detail.name': 'Error type',
  'toast.detail.retryable': 'Retryable',
  'toast.detail.source': 'Source',
  'toast.type.error': 'Error',
  'toast.type.info': 'Info',
  'toast.type.success': 'Success',
  'toast.type.warning': 'Warning',
} as const
