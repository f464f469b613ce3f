/*
 * Asks the operator, through message boxes and a folder picker, what to do when the data folder
 * cannot simply be used. promptForDataRoot alternates between explaining the problem and picking a
 * folder until a choice passes validation, is confirmed where needed and is committed, or until
 * the operator quits. confirmReturn asks one separate question and only reports the answer,
 * leaving the return to its caller. Both take their wording from one table by locale, and reach
 * the screen solely through the functions passed in.
 */
import type { DesktopRuntime } from '../desktop-runtime/port'
import {
  type ConfirmedRoot,
  commitReselectedRoot,
  type Reselection,
  type UnavailableRoot,
  validateReselectedRoot,
} from './confirm-data-location'
import type { DataLocationFiles, MoveJournal } from './data-location'

const TITLE = 'Vantorel Robotics'

/**
 * Pairs hold the bold message first and the longer detail second. The strings may contain {path},
 * and the detail of notStarting also {old}; these are filled in just before a box is shown.
 */
interface Texts {
  chooseAgain: string
  quit: string
  accept: string
  pickerTitle: string
  /**
   * Keyed by the reason union, so a reason added there does not compile until both languages have
   * a text for it. The same holds for rejected below.
   */
  unavailable: Record<UnavailableRoot['reason'], [message: string, detail: string]>
  rejected: Record<Extract<Reselection, { ok: false }>['reason'], string>
  confirm: [message: string, detail: string]
  notStarting: [message: string, detail: string]
  stay: string
  goBack: string
}

/** Shown before any page is, so they do not come from its dictionaries. */
const TEXT: Record<'zh' | 'en', Texts> = {
  zh: {
    chooseAgain: '重新选择',
    quit: '退出',
    accept: '是，使用此目录',
    pickerTitle: '选择数据目录',
    unavailable: {
      location_missing: [
        '找不到数据位置记录',
        '记录数据保存位置的文件丢失了。请重新选择数据目录（例如上次迁移到的“Vantorel Robotics”文件夹）。',
      ],
      location_invalid: [
        '数据位置记录已损坏',
        '记录数据保存位置的文件已损坏。请重新选择数据目录（例如上次迁移到的“Vantorel Robotics”文件夹）。',
      ],
      root_missing: [
        '找不到数据目录',
        '数据目录不存在：{path}\n可能是外置硬盘没有连接、盘符变了或目录被删除。请连接硬盘后重新选择，或选择数据所在的新位置。',
      ],
      not_writable: ['数据目录无法写入', '没有权限写入数据目录：{path}\n请检查文件夹权限后重新选择。'],
      marker_missing: ['无法确认数据目录', '{path} 里缺少数据目录标记，无法确认它是当前使用的数据目录。请重新选择。'],
      marker_invalid: [
        '无法确认数据目录',
        '{path} 里的数据目录标记已损坏，无法确认它是当前使用的数据目录。请重新选择。',
      ],
      marker_mismatch: ['数据目录不一致', '{path} 不是当前使用的数据目录。请重新选择。'],
    },
    rejected: {
      marker_missing: '所选文件夹不是 Vantorel Robotics 的数据目录：{path}',
      old_root: '这是迁移前旧位置的数据，迁移后新增的数据集、模型都不在里面。请选择当前的数据目录。',
      marker_mismatch: '所选文件夹不是当前使用的数据目录（可能是迁移前的旧目录）：{path}',
      not_writable: '没有权限写入所选文件夹：{path}',
    },
    confirm: [
      '请确认数据目录',
      '请确认这是你最近一次使用的数据目录：\n{path}\n\n如果选到了迁移前的旧目录，迁移后新增的数据将看不到。',
    ],
    notStarting: [
      '本地服务无法在新数据目录中启动',
      '你的数据已迁移到：{path}\n\n可以先回到迁移前的目录：{old}\n迁移后新增的数据不在里面。新目录会原样保留。',
    ],
    stay: '继续使用新目录',
    goBack: '回到旧目录',
  },
  en: {
    chooseAgain: 'Choose Again',
    quit: 'Quit',
    accept: 'Yes, Use This Folder',
    pickerTitle: 'Choose Data Folder',
    unavailable: {
      location_missing: [
        'Data location record not found',
        'The file that records where your data is stored is missing. Please choose your data folder again (for example, the "Vantorel Robotics" folder you last moved data to).',
      ],
      location_invalid: [
        'Data location record is damaged',
        'The file that records where your data is stored is damaged. Please choose your data folder again (for example, the "Vantorel Robotics" folder you last moved data to).',
      ],
      root_missing: [
        'Data folder not found',
        'The data folder does not exist: {path}\nThe external drive may be disconnected, its drive letter may have changed, or the folder was deleted. Reconnect the drive and choose again, or choose the new location of your data.',
      ],
      not_writable: [
        'Data folder is not writable',
        'No permission to write to the data folder: {path}\nCheck the folder permissions and choose again.',
      ],
      marker_missing: [
        'Cannot verify data folder',
        '{path} has no data folder marker, so it cannot be verified as your current data folder. Please choose again.',
      ],
      marker_invalid: [
        'Cannot verify data folder',
        'The data folder marker in {path} is damaged, so it cannot be verified as your current data folder. Please choose again.',
      ],
      marker_mismatch: ['Data folder mismatch', '{path} is not your current data folder. Please choose again.'],
    },
    rejected: {
      marker_missing: 'The selected folder is not a Vantorel Robotics data folder: {path}',
      old_root:
        'This is the old location from before the data was moved. Datasets and models added after the move are not in it. Please choose your current data folder.',
      marker_mismatch:
        'The selected folder is not your current data folder (it may be the old location from before the move): {path}',
      not_writable: 'No permission to write to the selected folder: {path}',
    },
    confirm: [
      'Confirm data folder',
      'Please confirm this is the data folder you used most recently:\n{path}\n\nIf this is the old location from before a move, data added after the move will not be visible.',
    ],
    notStarting: [
      'The local service does not start on the new data folder',
      'Your data was moved to: {path}\n\nYou can go back to the folder from before the move: {old}\nData added after the move is not in it. The new folder is kept as it is.',
    ],
    stay: 'Stay with New Folder',
    goBack: 'Go Back to Old Folder',
  },
}

/**
 * After zh there must be the end or a non-word character, in either case of letters: zh and ZH-tw
 * give zh, while zhuang gives en because u continues the word. Every other locale falls back to
 * English.
 */
export const dialogLanguage = (locale: string) => (/^zh(?:\W|$)/i.test(locale) ? 'zh' : 'en')

/** Whether the operator would rather work on the folder from before a move than on one where no backend starts. */
export async function confirmReturn(
  { source_root, target_root }: Pick<MoveJournal, 'source_root' | 'target_root'>,
  { messageBox, locale }: Pick<DesktopRuntime, 'messageBox' | 'locale'>,
): Promise<boolean> {
  const { notStarting, stay, goBack } = TEXT[dialogLanguage(locale)]
  const [message, detail] = notStarting
  // Button 0 stays and button 1 goes back. Default and cancel are both 0, so pressing Enter or
  // dismissing the box keeps the new folder. The roots are inserted through functions because a
  // string replacement would interpret sequences such as $& inside a path.
  const button = await messageBox({
    type: 'warning',
    title: TITLE,
    message,
    detail: detail.replace('{path}', () => target_root).replace('{old}', () => source_root),
    buttons: [stay, goBack],
    defaultId: 0,
    cancelId: 0,
  })
  return button === 1
}

/**
 * The desktop functions are injected, so the dialog flow can run without real windows. The record
 * paths in files are needed only once a choice is committed.
 */
interface Dependencies extends Pick<DesktopRuntime, 'messageBox' | 'chooseFolder' | 'locale'> {
  files: DataLocationFiles
  log: (message: string) => void
}

/** Asks until the operator has named the right folder; null when they would rather quit. Writes only an accepted choice. */
export async function promptForDataRoot(
  unavailable: UnavailableRoot,
  { messageBox, chooseFolder, locale, files, log }: Dependencies,
): Promise<ConfirmedRoot | null> {
  const text = TEXT[dialogLanguage(locale)]
  // A function, since a path may hold what stands for a match in a replacement.
  const withPath = (template: string, path: string | null) => template.replace('{path}', () => path || '-')

  // The reason and last known folder come from the original failure and stay the same in every
  // round, even after other folders were rejected. An unknown folder appears as a dash; texts
  // without {path} pass through unchanged.
  async function choosesAgain() {
    const [message, detail] = text.unavailable[unavailable.reason]
    const button = await messageBox({
      type: 'warning',
      title: TITLE,
      message,
      detail: withPath(detail, unavailable.lastKnownRoot),
      buttons: [text.chooseAgain, text.quit],
      defaultId: 0,
      cancelId: 1,
    })
    // Dismissing the box yields the cancel index 1, the same as Quit, so it ends the prompt rather
    // than opening the picker.
    return button === 0
  }

  // Asked only for a choice that validated but is flagged needsConfirmation. Unlike the first box,
  // the default here is button 1, so a hasty Enter or Escape does not accept a folder that may be
  // outdated.
  async function confirms(path: string) {
    const [message, detail] = text.confirm
    const button = await messageBox({
      type: 'question',
      title: TITLE,
      message,
      detail: withPath(detail, path),
      buttons: [text.accept, text.chooseAgain],
      defaultId: 1,
      cancelId: 1,
    })
    return button === 0
  }

  // Two loops, because a cancelled picker and an unsuitable folder lead to different places: the
  // first returns to this explanation, where quitting is possible, and the second goes straight
  // back to the picker.
  while (await choosesAgain()) {
    for (;;) {
      const picked = await chooseFolder({ title: text.pickerTitle })
      // Leaves the inner loop only. Cancelling the picker is therefore not yet quitting; the
      // operator sees the explanation again.
      if (!picked) break
      // Each pick is checked afresh against the original failure. From here on the messages, the
      // confirmation and the commit use choice.dataRoot, not the raw pick.
      const choice = validateReselectedRoot(picked, unavailable)
      if (!choice.ok) {
        log(`重新选择的数据目录被拒绝 reason=${choice.reason} path=${choice.dataRoot}`)
        // There is a single button, so the answer is ignored. Awaiting it still matters, since
        // otherwise the next picker would open on top of the message.
        await messageBox({
          type: 'error',
          title: TITLE,
          message: withPath(text.rejected[choice.reason], choice.dataRoot),
          buttons: [text.chooseAgain],
          defaultId: 0,
          cancelId: 0,
        })
      } else if (!choice.needsConfirmation || (await confirms(choice.dataRoot))) {
        // Runs before the log line and the return. If it throws, the promise rejects, and the
        // caller never receives a folder whose acceptance was not recorded.
        commitReselectedRoot(files, choice, unavailable)
        log(`用户重新选择了数据目录 path=${choice.dataRoot}`)
        return choice
      }
    }
  }
  // Reached only by declining the first box, since a failed or unconfirmed pick stays inside the
  // loops. Nothing has been written by then.
  log(`数据目录不可用，用户选择退出 reason=${unavailable.reason}`)
  return null
}
