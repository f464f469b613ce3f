/**
 * Chinese texts for claiming the new user reward; `{credits}` in two of them is a placeholder
 * whose name must not be translated.
 */
export const welcome = {
  'welcome.claimFailed': '新用户奖励领取失败，请稍后重试。',
  'welcome.claimNow': '立即领取',
  'welcome.claimed': '{credits} 积分已存入你的账户。',
  'welcome.claiming': '领取中…',
  'welcome.creditsDescription': '免费领取 {credits} 积分，用于云端训练和推理。每个账号限领一次。',
  'welcome.entry': '新用户奖励',
  'welcome.later': '稍后',
  'welcome.page.providerUnavailableDescription': '当前版本暂不提供新用户奖励和积分服务，请稍后重试。',
  'welcome.page.unavailableTitle': '此奖励暂不可用',
  'welcome.title': '欢迎！请领取新用户奖励。',
} as const
