/*
 * Builds the question about a page that hangs, in the language of the given locale; it only
 * returns the options and shows nothing itself.
 */
import type { MessageBoxOptions } from './port'

/**
 * The pressed button comes back as an index, so each language keeps the same order: 0 reloads, 1
 * quits, 2 waits.
 */
const TEXTS = {
  en: {
    message: 'The window does not respond',
    detail:
      'Its buttons, the stop button included, do not work now. If an arm is moving, stop it at the device itself.',
    buttons: ['Reload', 'Quit', 'Keep Waiting'],
  },
  zh: {
    message: '窗口没有响应',
    detail: '窗口中的按钮（包括停止按钮）现在不起作用。如果机械臂正在运动，请直接在设备上停止它。',
    buttons: ['重新加载', '退出应用', '继续等待'],
  },
  ja: {
    message: 'ウィンドウが応答していません',
    detail:
      '停止ボタンを含め、ウィンドウ内のボタンは現在使えません。アームが動いている場合は、アーム本体で直接停止してください。',
    buttons: ['再読み込み', 'アプリを終了', '待機を続ける'],
  },
  fr: {
    message: 'La fenêtre ne répond pas',
    detail:
      'Ses boutons, y compris celui d’arrêt, ne fonctionnent pas en ce moment. Si un bras bouge, arrêtez-le directement sur l’appareil.',
    buttons: ['Recharger', 'Quitter', 'Continuer d’attendre'],
  },
}

/** What is asked about a page that has stopped answering: reload it, quit, or wait. */
export function hangBox(language: string): MessageBoxOptions {
  const [code] = language.toLowerCase().split('-')
  // "zh-CN" has become "zh" here; a language without texts, such as "de", gets the English ones.
  const texts = TEXTS[code as keyof typeof TEXTS] ?? TEXTS.en
  return { type: 'warning', title: 'Vantorel Robotics', ...texts, defaultId: 0, cancelId: 2 }
}
