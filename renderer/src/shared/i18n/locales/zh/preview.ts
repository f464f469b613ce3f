/**
 * Chinese texts for a camera preview without a picture and for the steps until live video shows.
 */
export const preview = {
  'preview.noPicture': '暂无画面',
  'preview.startup.collectionTitle': '正在启动采集',
  'preview.startup.connectingBody': '正在建立实时视频连接…',
  'preview.startup.connectingTitle': '正在连接摄像头',
  'preview.startup.handoffBody': '正在移交摄像头，实时画面稍后会自动恢复。',
  'preview.startup.runTitle': '正在启动运行',
  'preview.startup.waitingBody': '正在等待第一帧实时画面…',
  'preview.startup.waitingTitle': '摄像头已连接',
} as const
