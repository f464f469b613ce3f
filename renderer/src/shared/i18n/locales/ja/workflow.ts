/**
 * Japanese workflow stage names; the settings stage shares its wording with the device setup
 * title.
 */
export const workflow = {
  'workflow.collection': 'データ収集',
  'workflow.playback': 'Action playback',
  'workflow.run': '実行',
  'workflow.settings': 'デバイスセットアップ',
  'workflow.train': '学習',
} as const
