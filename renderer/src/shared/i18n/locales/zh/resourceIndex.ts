/**
 * Chinese texts shown while old data is indexed and the page has to wait.
 */
export const resourceIndex = {
  'resourceIndex.bootstrap.completed': '历史数据索引已完成',
  'resourceIndex.bootstrap.hint': '请保持应用打开。索引完成后，页面会自动恢复。',
  'resourceIndex.bootstrap.progress': '处理中',
  'resourceIndex.bootstrap.stage': '建立本地索引',
  'resourceIndex.bootstrap.title': '正在为历史数据建立索引',
} as const
