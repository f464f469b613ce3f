/**
 * Japanese notification labels: severity names and captions for error details, under the same keys
 * as the French set.
 */
export const toast = {
  'toast.detail.context': 'コンテキスト',
  'toast.detail.diagnostics': '診断情報',
  'toast.detail.domain': '発生領域',
  'toast.detail.name': 'エラーの種類',
  'toast.detail.retryable': '再試行の可否',
  'toast.detail.source': '発生元',
  'toast.type.error': 'エラー',
  'toast.type.info': '情報',
  'toast.type.success': '成功',
  'toast.type.warning': '警告',
} as const
