;(() => {
  // Texts and tone for the verdicts of the self-check, keyed by the name that the shell answers.
  // The steps are ids of page elements to highlight; a verdict without them, such as ok,
  // highlights none.
  const VERDICTS = {
    ok: {
      tone: 'success',
      english:
        'Self-check passed: the updater component looks healthy, so the failure is elsewhere. Follow the steps above, or share the log with support.',
      chinese: '自检结论：更新组件本身正常，问题在别处。请按上述步骤操作，或将日志反馈给支持人员。',
    },
    binary_missing: {
      tone: 'warning',
      steps: ['step-reinstall'],
      english:
        'Self-check: the updater component file is missing (possibly removed by antivirus software or a cleanup tool). Reinstall the same version from the official site.',
      chinese: '自检结论：更新组件文件缺失（可能被杀毒软件或清理工具删除）。请从官网重新安装同一版本。',
    },
    binary_blocked: {
      tone: 'error',
      steps: ['step-reinstall', 'step-antivirus'],
      english:
        'Self-check: the updater component exists but cannot execute — most likely blocked by antivirus software. Restore it from quarantine, whitelist the install folder, then reopen the app; reinstall if needed.',
      chinese:
        '自检结论：更新组件存在但无法执行，大概率被杀毒软件拦截。请到杀毒软件隔离区恢复并加白名单后重新打开应用；必要时重装。',
    },
    state_error: {
      tone: 'warning',
      steps: ['step-reinstall'],
      english:
        'Self-check: the local update state is corrupted. Reinstall the same version (your data is preserved). If this screen appears again, share the log with support.',
      chinese: '自检结论：本地更新状态损坏。请重装同一版本（数据保留）。若仍出现本页面，请将日志反馈给支持人员。',
    },
  }
  // Tried from the top, and the first match wins: Win32 takes the first entry, and the last
  // pattern accepts any platform text that the others did not.
  const LOG_PLACES = [
    [/win/i, '%LOCALAPPDATA%\\Vantorel Robotics\\logs\\electron-main.log'],
    [/linux/i, '~/.local/share/Vantorel Robotics/logs/electron-main.log'],
    [/./, '~/Library/Application Support/Vantorel Robotics/logs/electron-main.log'],
  ]

  const element = (id) => document.getElementById(id)
  const selfCheck = element('self-check')
  const openLog = element('open-log')

  function showResult(text, tone) {
    element('result').textContent = text
    element('result').dataset.tone = tone
    element('result').hidden = false
  }

  // Own keys alone count as verdicts, so an inherited name such as toString, like an absent one,
  // ends in the failure text. Both steps are set anew on every call, which clears what an earlier
  // check had highlighted.
  function showVerdict(name, failure) {
    const verdict = Object.hasOwn(VERDICTS, name) ? VERDICTS[name] : null
    for (const step of ['step-reinstall', 'step-antivirus']) {
      element(step).toggleAttribute('data-highlighted', verdict?.steps?.includes(step) ?? false)
    }
    if (verdict) showResult(`${verdict.english}\n${verdict.chinese}`, verdict.tone)
    else showResult(`Self-check could not run: ${failure || 'unknown error'}\n自检未能完成`, 'error')
  }

  const query = new URLSearchParams(location.search)
  // Set as text, so markup in an error message is shown literally.
  element('details').textContent = query.get('error') || 'Product Release state is unavailable.'
  // One or the other: whoever stands beside a moving arm has no time for his datasets.
  element('arms').hidden = !query.has('arms')
  element('safe').hidden = query.has('arms')
  // An attempt of 0 shows nothing; from 1 on the user learns that quitting again will force it.
  window.webui?.onQuitBlocked?.(({ attempt }) => {
    if (attempt > 0) showResult('Quit again to force close.\n再次退出将强制关闭。', 'warning')
  })
  element('log-hint').textContent = `Logs: ${LOG_PLACES.find(([system]) => system.test(navigator.platform))?.[1]}`

  // Without the bridge the button would have nothing to call.
  selfCheck.hidden = !window.webui?.diagnoseProductRecovery
  selfCheck.addEventListener('click', async () => {
    const label = selfCheck.textContent
    // Disabled while a check runs, so that a second click cannot save the Checking text as the
    // label to restore.
    selfCheck.disabled = true
    selfCheck.textContent = 'Checking… · 检查中…'
    try {
      const answer = await window.webui.diagnoseProductRecovery()
      showVerdict(answer?.verdict)
    } catch (error) {
      // 'failed' is no key of VERDICTS, so this takes the failure branch with the error's message.
      showVerdict('failed', error?.message)
    }
    selfCheck.textContent = label
    selfCheck.disabled = false
  })

  openLog.hidden = !window.webui?.revealDesktopLog
  openLog.addEventListener('click', async () => {
    try {
      const answer = await window.webui.revealDesktopLog()
      // An answer of undefined or null stays silent; an object counts as a failure unless its ok
      // is exactly true.
      if (answer && answer.ok !== true) showResult('The log file is not available yet.\n日志文件尚未生成。', 'error')
    } catch {
      // The shell is going away; its log stays where the hint says.
    }
  })
})()
