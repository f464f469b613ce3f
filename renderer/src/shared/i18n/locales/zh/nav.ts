/**
 * Chinese labels for navigation; `as const` keeps each text as a literal type and read-only.
 */
export const nav = {
  'nav.activity': '动作回放',
  'nav.data': '数据集',
  'nav.device': '设备配置',
  'nav.home': '首页',
  'nav.model': '训练',
  'nav.models': '模型',
  'nav.projects': '项目',
  'nav.remote': '远程遥操作',
  'nav.run': '运行',
  'nav.sessions': '会话记录',
  'nav.settings': '设置',
  'nav.workspace': '概览',
} as const
