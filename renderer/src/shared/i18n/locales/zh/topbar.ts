/**
 * Chinese texts for the top bar, its help entries included.
 */
export const topbar = {
  'topbar.backToProjects': '全部项目',
  'topbar.help': '帮助',
  'topbar.help.faq': '常见问题',
  'topbar.help.hardwareSetup': '硬件安装',
  'topbar.help.userManual': '用户手册',
  'topbar.language': '语言',
  'topbar.login': '登录',
} as const
