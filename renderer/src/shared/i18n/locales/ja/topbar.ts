/**
 * Japanese top bar labels, with the help entry and its sub-entries stored side by side as flat
 * keys.
 */
export const topbar = {
  'topbar.backToProjects': 'すべてのプロジェクト',
  'topbar.help': 'ヘルプ',
  'topbar.help.faq': 'よくある質問',
  'topbar.help.hardwareSetup': 'ハードウェアの設置',
  'topbar.help.userManual': 'ユーザーマニュアル',
  'topbar.language': '言語',
  'topbar.login': 'ログイン',
} as const
