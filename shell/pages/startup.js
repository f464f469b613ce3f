;(() => {
  const element = (id) => document.getElementById(id)
  const opened = performance.now()

  setInterval(() => {
    // Measured from the clock, not counted in ticks, so late timers do not add up to an error.
    // 3907 seconds give 65:07, since minutes do not roll over into hours.
    const seconds = Math.max(0, Math.floor((performance.now() - opened) / 1000))
    const twoDigits = (value) => String(value).padStart(2, '0')
    element('elapsed').textContent = `已耗时 ${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`
  }, 1000)

  /** Called by the shell; a field that does not fit leaves its place as it was. */
  window.setShellStartupStatus = ({ message, progress, detail } = {}) => {
    if (typeof message === 'string' && message) element('message').textContent = message
    if (typeof detail === 'string') element('detail').textContent = detail
    // Null, NaN and numeric strings are not finite numbers and leave bar and counter alone; 150
    // becomes 100.
    if (Number.isFinite(progress)) {
      const percent = Math.min(100, Math.max(0, progress))
      element('fill').style.width = `${percent}%`
      element('bar').setAttribute('aria-valuenow', String(percent))
      element('counter').textContent = `启动进度 ${Math.round(percent)}%`
    }
  }
})()
