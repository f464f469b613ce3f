/**
 * Chinese texts for toasts: a name for each of the four types and labels for the error details.
 */
export const toast = {
  'toast.detail.context': '上下文',
  'toast.detail.diagnostics': '诊断信息',
  'toast.detail.domain': '所属模块',
  'toast.detail.name': '错误类型',
  'toast.detail.retryable': '可重试',
  'toast.detail.source': '来源',
  'toast.type.error': '错误',
  'toast.type.info': '提示',
  'toast.type.success': '成功',
  'toast.type.warning': '警告',
} as const
