/**
 * Chinese names for the steps of the workflow.
 */
export const workflow = {
  'workflow.collection': '采集',
  'workflow.playback': '动作回放',
  'workflow.run': '运行',
  'workflow.settings': '设备配置',
  'workflow.train': '训练',
} as const
