/*
 * Tells the operator why a quit or reload was held back. The desktop shell reports each blocked
 * attempt through `window.webui`; a running data migration opens a dialog, and other reasons give
 * a toast. When the quit warning goes away, the shell is told.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useActiveTaskNavigation } from '../shared/arms/activeTaskNavigation'
import { useWindowHolder } from '../shared/arms/useQuitGuard'
import { t, useT } from '../shared/i18n'
import { Button } from '../shared/kit/Button'
import { Modal } from '../shared/kit/Modal'
import { pushToast, useToast } from '../shared/kit/toast'
import { asRecord } from '../shared/records/record'

const QUIT_WARNING = 'quit-blocked'

/** Says why the application did not quit or reload: in a dialog when it must not quit at all, else in a toast. */
export function QuitBlockedDialog() {
  useT()
  const [movingData, setMovingData] = useState(false)

  const task = useActiveTaskNavigation().guard?.reason
  const armWasAtWork = useWindowHolder() !== null
  function quitWarning(reason: unknown) {
    // The order decides the text: training comes before a task in progress, and that before an arm
    // that was at work.
    if (reason === 'local_training') return t('desktop.quit.training')
    if (task) return t('desktop.quit.armAtWork', { task })
    return t(armWasAtWork ? 'desktop.quit.armWasAtWork' : 'desktop.quit.blocked')
  }
  // An effect event sees the current task and holder, though the listener is registered just once.
  const tell = useEffectEvent((payload: unknown) => {
    const { reason, attempt } = asRecord(payload)
    // A missing reason becomes empty text and falls through to the toasts.
    if (String(reason || '').trim() === 'data_migration') {
      setMovingData(true)
    } else if (attempt === 0) {
      pushToast(t('desktop.reload.armAtWork'), 'warning', { key: 'reload-blocked' })
    } else {
      // The next press quits while this is up, so no other notice may take its place.
      pushToast(quitWarning(reason), 'warning', { key: QUIT_WARNING })
    }
  })
  // The value returned by `onQuitBlocked` serves as the effect's cleanup.
  useEffect(() => window.webui?.onQuitBlocked?.((blocked: unknown) => tell(blocked)), [])

  const warned = useToast().some(({ key }) => key === QUIT_WARNING)
  useEffect(() => {
    // The cleanup runs when `warned` turns false or the component goes, so nothing is reported
    // before a warning has been up.
    if (warned) return () => window.webui?.quitWarningClosed?.()
  }, [warned])

  const close = () => setMovingData(false)
  return (
    movingData && (
      <Modal
        title={t('settings.dataLocation.quitBlocked.title')}
        dismissible={false}
        unasked
        onClose={close}
        footer={
          <Button variant="primary" onClick={close}>
            {t('common.close')}
          </Button>
        }
      >
        <p>{t('settings.dataLocation.quitBlocked.body')}</p>
      </Modal>
    )
  )
}
