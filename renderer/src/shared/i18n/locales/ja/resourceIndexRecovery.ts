/**
 * Japanese wording for rebuilding or postponing the local index. It states that models, datasets
 * and calibration files are unchanged, and that skipping may leave older data out of view until a
 * later rebuild from 「設定」.
 */
export const resourceIndexRecovery = {
  'resourceIndexRecovery.description':
    'ローカルインデックスがないか、破損しているか、このバージョンに対応していません。再構築では既存の作業ファイルのインデックスを作り直します。モデル、データセット、キャリブレーションファイルは変更されません。',
  'resourceIndexRecovery.eyebrow': 'ローカルデータのメンテナンス',
  'resourceIndexRecovery.rebuild': '今すぐ再構築',
  'resourceIndexRecovery.rebuilding': '再構築しています…',
  'resourceIndexRecovery.skip': '今はスキップ',
  'resourceIndexRecovery.skipConsequence':
    '今はスキップできますが、このまま使用すると以前のデータが表示されないことがあります。後で再構築するには、「設定」を開いて「ローカルインデックスを再構築」を選択してください。',
  'resourceIndexRecovery.title': 'ローカルインデックスの再構築',
} as const
