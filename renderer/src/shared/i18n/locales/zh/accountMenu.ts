/**
 * Chinese texts of the account menu, under flat dotted keys.
 */
export const accountMenu = {
  'accountMenu.contact': '联系我们',
  'accountMenu.label': '账号菜单',
  'accountMenu.logout': '退出登录',
  'accountMenu.profile': '个人资料',
  'accountMenu.website': '访问官网',
} as const
