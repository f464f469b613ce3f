/**
 * Chinese texts that offer to rebuild the local index or skip it; the skip text quotes labels from
 * the settings, which must match.
 */
export const resourceIndexRecovery = {
  'resourceIndexRecovery.description':
    '本地索引缺失、已损坏或与当前版本不兼容。重建会为现有业务文件重新建立索引，不会修改模型、数据集或校准文件。',
  'resourceIndexRecovery.eyebrow': '本地数据维护',
  'resourceIndexRecovery.rebuild': '立即重建',
  'resourceIndexRecovery.rebuilding': '重建中…',
  'resourceIndexRecovery.skip': '暂时跳过',
  'resourceIndexRecovery.skipConsequence':
    '可以暂时跳过，但本次使用期间可能看不到较早的数据。之后如需恢复，请打开“设置”并选择“重建本地索引”。',
  'resourceIndexRecovery.title': '重建本地索引',
} as const
