/**
 * Japanese texts for the new-user credit offer, limited to once per account. {credits} is followed
 * by the unit word, so the value should be the bare amount: 500 gives "500 クレジット".
 */
export const welcome = {
  'welcome.claimFailed': '新規ユーザー特典を受け取れませんでした。しばらくしてからもう一度お試しください。',
  'welcome.claimNow': '今すぐ受け取る',
  'welcome.claimed': '{credits} クレジットがアカウントに追加されました。',
  'welcome.claiming': '受け取り処理中…',
  'welcome.creditsDescription':
    'クラウド学習と推論に使える {credits} クレジットを無料で受け取れます。1 アカウントにつき 1 回限りです。',
  'welcome.entry': '新規ユーザー特典',
  'welcome.later': '後で',
  'welcome.page.providerUnavailableDescription':
    'このバージョンでは、新規ユーザー特典とクレジットサービスを利用できません。しばらくしてからもう一度お試しください。',
  'welcome.page.unavailableTitle': 'この特典は利用できません',
  'welcome.title': 'ようこそ！新規ユーザー特典を受け取りましょう。',
} as const
