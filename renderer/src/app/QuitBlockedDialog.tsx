import { useEffect, useState } from 'react'
import { isRecord } from '../shared/api'
import { t, useT } from '../shared/i18n'
import { Button } from '../shared/kit/Button'
import { Modal } from '../shared/kit/Modal'
import { pushToast } from '../shared/kit/toast'

/** Says why the application did not quit: in a dialog when it must not at all, else in a toast. */
export function QuitBlockedDialog() {
  useT()
  const [movingData, setMovingData] = useState(false)

  useEffect(
    () =>
      window.webui?.onQuitBlocked?.((blocked: unknown) => {
        const reason = isRecord(blocked) ? String(blocked.reason || '').trim() : ''
        if (reason === 'data_migration') setMovingData(true)
        else pushToast(t('desktop.quit.blocked'), 'warning')
      }),
    [],
  )

  const close = () => setMovingData(false)
  return (
    movingData && (
      <Modal
        title={t('settings.dataLocation.quitBlocked.title')}
        dismissible={false}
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
