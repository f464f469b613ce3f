/**
 * Japanese labels for the account menu's entries, plus the name of the menu itself.
 */
export const accountMenu = {
  'accountMenu.contact': 'お問い合わせ',
  'accountMenu.label': 'アカウントメニュー',
  'accountMenu.logout': 'ログアウト',
  'accountMenu.profile': 'プロフィール',
  'accountMenu.website': 'Web サイトを開く',
} as const
