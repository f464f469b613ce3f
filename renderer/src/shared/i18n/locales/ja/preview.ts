/**
 * Japanese counterpart of the French preview texts under identical keys, covering camera
 * connection, handover between tasks and the wait for a first frame.
 */
export const preview = {
  'preview.noPicture': '映像なし',
  'preview.startup.collectionTitle': 'データ収集の開始処理中',
  'preview.startup.connectingBody': 'ライブ映像への接続を確立しています…',
  'preview.startup.connectingTitle': 'カメラの接続処理中',
  'preview.startup.handoffBody': 'カメラの制御を切り替えています。ライブ映像は自動的に再開します。',
  'preview.startup.runTitle': '実行の開始処理中',
  'preview.startup.waitingBody': 'ライブ映像の最初のフレームを待っています…',
  'preview.startup.waitingTitle': 'カメラに接続しました',
} as const
