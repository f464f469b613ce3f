/*
 * Puts a button on the run page that opens a modal for connecting the terminal, disconnecting it
 * and changing its mode. Opening starts load, which reads status and ports; each command goes
 * through change, which sends it and then loads again, so the modal shows what the terminal
 * reports and not what was asked of it. The action belongs to the caller, so its busy state also
 * covers whatever else the caller runs with it.
 */
import { Plug } from 'lucide-react'
import { useState } from 'react'
import { api, describeApiError } from '../../shared/api'
import { FennTerminalAccessorySection } from '../../shared/device/FennTerminalAccessorySection'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { Modal } from '../../shared/kit/Modal'
import { pushToast } from '../../shared/kit/toast'

/** Connects the handheld terminal without leaving the run. */
export function RunFennTerminalAccessory({ action }: { action: AsyncAction }) {
  const t = useT()
  const [open, setOpen] = useState(false)
  const [error, setError] = useState('')
  // Null means not asked yet and shows the loading text; an empty object means asked without a
  // usable answer. As load never sets null, reopening the modal shows the last state until the new
  // one arrives.
  const [status, setStatus] = useState<unknown>(null)
  const [ports, setPorts] = useState<unknown>({})
  const [selectedPort, setSelectedPort] = useState('')

  async function load() {
    // With allSettled, one failed read does not discard the other, and a rejected request does not
    // make load reject.
    const [statusRead, portsRead] = await Promise.allSettled([api.getFennStatus(), api.getFennPorts()])
    // A terminal that cannot be asked is not "ready", whatever it was before.
    setStatus(statusRead.status === 'fulfilled' ? (statusRead.value ?? {}) : {})
    // Unlike the status, the last known ports survive a failed read.
    if (portsRead.status === 'fulfilled') setPorts(portsRead.value)
    // If both reads fail, only the status error is shown, as it comes first. With no failure the
    // old error is cleared.
    const failure = [statusRead, portsRead].find((read) => read.status === 'rejected')
    setError(failure ? describeApiError(failure.reason) : '')
  }

  async function change(send: () => Promise<unknown>, doneText: string) {
    if (await action.run(send)) pushToast(doneText)
    // Also after a failure: the terminal may have been unplugged.
    await load()
  }

  return (
    <>
      <Button
        variant="secondary"
        compact
        icon={<Plug aria-hidden />}
        onClick={() => {
          // The modal opens at once and does not wait for the reads.
          setOpen(true)
          void load()
        }}
      >
        {t('settings.fenn.title')}
      </Button>
      {open && (
        <Modal
          title={t('settings.fenn.title')}
          hint={t('settings.fenn.desc')}
          onClose={() => setOpen(false)}
          footer={
            <Button variant="secondary" onClick={() => setOpen(false)}>
              {t('common.close')}
            </Button>
          }
        >
          {status === null ? (
            <p role="status">{t('common.loading')}</p>
          ) : (
            <FennTerminalAccessorySection
              status={status}
              ports={ports}
              selectedPort={selectedPort}
              error={error}
              busy={action.busy}
              onPortChange={setSelectedPort}
              onConnect={(port) => change(() => api.connectFennTerminal(port), t('settings.fenn.connectDone'))}
              onDisconnect={() => change(api.disconnectFennTerminal, t('settings.fenn.disconnectDone'))}
              onModeChange={(mode) => change(() => api.setFennMode(mode), t('settings.fenn.modeChanged'))}
            />
          )}
        </Modal>
      )}
    </>
  )
}
