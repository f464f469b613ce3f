/*
 * Drives the software update on the settings page: checking, downloading, applying and rolling
 * back. What was loaded with the settings is overlaid with newer answers from checks, pushed
 * events and polling, and buildUpdateViewModel turns the result into what is shown. The same
 * merged state decides whether an action goes to the desktop application or to the release. Every
 * action runs through run, which receives failures as thrown errors, so answers that merely
 * describe a failure are turned into errors first.
 */
import { useEffect, useState } from 'react'
import type { ProductUpdateStatus } from '../../../../contract/webui'
import { api, describeTaskError } from '../../shared/api'
import { writeOrFind } from '../../shared/api/writeOrFind'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { asRecord, type JsonObject } from '../../shared/records/record'
import { str } from '../../shared/records/settingsRecord'
import { useLastingAction } from '../../shared/useLastingAction'
import type { SettingsParts } from './data/useSettingsParts'
import {
  buildUpdateViewModel,
  isShellUpdateActive,
  productTargetVersion,
  shellTargetVersion,
  type UpdateAbilities,
} from './updateViewModel'

const POLL_MS = 750
const NO_PRODUCT_UPDATE = 'Product Update is unavailable outside desktop mode'
/**
 * Stands in for a desktop check that failed. It has no version key, so shellTargetVersion falls
 * back to the version that already waits for a restart.
 */
const NOTHING_OFFERED = { available: false, checked: true }

/** The shell also answers when it could not look, or when a download has ended at once. */
function unlessFailed(status: ProductUpdateStatus): ProductUpdateStatus {
  const { update_phase, error, error_code: code, error_name: name } = status
  // Makes a failure that was answered look like one that was thrown, with its code and name kept
  // for whoever reports it.
  if (update_phase === 'failed') throw Object.assign(new Error(error ?? ''), { code, name })
  return status
}

interface SoftwareUpdateInput {
  parts: Pick<SettingsParts, 'update' | 'shellUpdate' | 'version'>
  action: AsyncAction
  reloadSettings: () => void
}

/** Finds, fetches and installs a newer application, by whichever of the two ways has one. */
export function useSoftwareUpdate({ parts, action, reloadSettings }: SoftwareUpdateInput) {
  const t = useT()
  const { run } = useLastingAction(action)
  // Newer answers are kept apart from the loaded parts and laid over them at each rendering, so
  // fields they lack still come from the loaded ones.
  const [productOffer, setProductOffer] = useState<Partial<ProductUpdateStatus>>({})
  const [shellOffer, setShellOffer] = useState<JsonObject>({})
  const [lastShellStatus, setLastShellStatus] = useState<JsonObject>({})
  const [applying, setApplying] = useState(false)
  const webui = window.webui

  const product: Partial<ProductUpdateStatus> = { ...asRecord(parts.update.value), ...productOffer }
  const readShellStatus = asRecord(parts.shellUpdate.value)
  // Later spreads win: the loaded status, then the one that came with the last check, then the
  // latest from a check, a poll or a download.
  const shellStatus = { ...readShellStatus, ...asRecord(shellOffer.status), ...lastShellStatus }
  const channels = { product, shellOffer, shellStatus }
  const shellActive = isShellUpdateActive(channels)
  const shellDownloading = { ...readShellStatus, ...lastShellStatus }.downloading === true

  // Each pushed status replaces the earlier offer as a whole. What the subscription returns serves
  // as the cleanup of the effect.
  useEffect(() => window.webui?.onProductUpdateStatusChanged?.(setProductOffer), [])

  // Asks at once and then every 750 ms while the desktop application downloads. The answer that no
  // longer says downloading turns shellDownloading false, which ends the polling. The effect
  // depends on that flag alone, so new status objects do not restart the timer.
  useEffect(() => {
    if (!shellDownloading) return
    let ended = false
    async function ask() {
      // A failed poll is skipped: the last known status stays and the next tick asks again.
      const status = await api.getDesktopUpdateStatus().catch(() => null)
      // An answer that arrives after the cleanup is dropped, so it cannot overwrite a newer
      // status.
      if (status && !ended) setLastShellStatus(asRecord(status))
    }
    void ask()
    const timer = setInterval(ask, POLL_MS)
    return () => {
      ended = true
      clearInterval(timer)
    }
  }, [shellDownloading])

  // Each ability follows from whether the shell offers the matching function; without window.webui
  // all are false.
  const abilities: UpdateAbilities = {
    checkProduct: Boolean(webui?.checkProductUpdate),
    downloadProduct: Boolean(webui?.startProductUpdateDownload ?? webui?.downloadProductUpdate),
    applyProduct: Boolean(webui?.restartToApplyProductUpdate),
    rollBackProduct: Boolean(webui?.rollbackProductUpdate),
    applyShell: Boolean(webui?.restartToApplyDesktopUpdate),
  }

  async function checkCurrentDesktopUpdate() {
    const done = await run(async () => {
      if (!webui?.checkProductUpdate) throw new Error(NO_PRODUCT_UPDATE)
      // Both ways are asked together, and allSettled keeps the answer of one when the other fails.
      const [shell, release] = await Promise.allSettled([
        api.checkDesktopUpdate(),
        webui.checkProductUpdate().then(unlessFailed),
      ])
      // A way that could not be asked offers nothing, and the other one counts alone.
      const offer = shell.status === 'fulfilled' ? asRecord(shell.value) : NOTHING_OFFERED
      setShellOffer(offer)
      // What is downloaded already can still be installed.
      if (shell.status === 'fulfilled') setLastShellStatus(asRecord(asRecord(shell.value).status))
      if (release.status === 'fulfilled') setProductOffer(release.value)
      // Nobody has said that there is nothing newer.
      const unanswered = [release, shell].find(({ status }) => status === 'rejected')
      const answered = release.status === 'fulfilled' && release.value.checked
      // A failure is told only if the release did not answer with checked and the desktop
      // application offers nothing. If the desktop check fails but the release was checked, the
      // check counts as done; if both fail, the release's reason is thrown, as it stands first in
      // the list. The offers set above stay either way.
      if (unanswered?.status === 'rejected' && !answered && offer.available !== true) throw unanswered.reason
    }, t('settings.software.checkUpdateDone'))
    if (done) reloadSettings()
  }

  const downloadCurrentDesktopUpdate = () =>
    run(async () => {
      if (shellActive) {
        const version = shellTargetVersion(channels)
        // The second function recognises a download that is already under way or complete. A
        // finished one counts only for the wanted version: with 3.0 wanted, a pending 2.0 gives
        // undefined.
        const status = await writeOrFind(
          async () => asRecord(asRecord(await api.downloadDesktopUpdate()).status),
          async () => {
            const now = asRecord(await api.getDesktopUpdateStatus())
            return now.downloading === true || (now.update_pending === true && now.pending_version === version)
              ? now
              : undefined
          },
        )
        setLastShellStatus(status)
        return
      }
      const start = webui?.startProductUpdateDownload ?? webui?.downloadProductUpdate
      if (!start) throw new Error(NO_PRODUCT_UPDATE)
      const answer = unlessFailed(await start())
      // Statuses may have been pushed during the wait, and latest holds them. They lie over the
      // product known at the click, and the answer lies over both, so a field that the answer
      // leaves out is not lost.
      setProductOffer((latest) => ({ ...product, ...latest, ...answer }))
    }, t('settings.software.downloadUpdateStarted'))

  async function confirmApplyUpdate() {
    const done = await run(async () => {
      if (!shellActive) {
        if (!webui?.restartToApplyProductUpdate) throw new Error(NO_PRODUCT_UPDATE)
        await webui.restartToApplyProductUpdate()
        return
      }
      if (!webui?.restartToApplyDesktopUpdate) throw new Error('Desktop Update is unavailable outside desktop mode')
      const { applied, error } = asRecord(await webui.restartToApplyDesktopUpdate())
      // Only an explicit false is a refusal; an answer without the field counts as applied.
      if (applied !== false) return
      const { reason } = asRecord(asRecord(error).context)
      // Both reasons mean that the downloaded installer did not pass verification, and they share
      // one translated text.
      if (reason === 'manifest_verification_failed' || reason === 'artifact_verification_failed') {
        throw new Error(t('settings.software.installerVerificationFailed'))
      }
      // With the record's code and its details for support.
      throw Object.assign(new Error(describeTaskError(error, 'Desktop Update could not be applied')), asRecord(error))
    }, t('settings.update.applyDone'))
    // After a failure applying stays true, so the confirmation remains open for another try.
    if (!done) return
    setApplying(false)
    reloadSettings()
  }

  // Concerns the release channel only, whichever channel is active. The answer is not read, so a
  // failure has to come as a rejection.
  async function rollbackCurrentDesktopUpdate() {
    const done = await run(async () => {
      if (!webui?.rollbackProductUpdate) throw new Error(NO_PRODUCT_UPDATE)
      await webui.rollbackProductUpdate()
    }, t('settings.software.rollbackUpdateDone'))
    if (done) reloadSettings()
  }

  // The target version follows the same choice of channel as the view model, and an empty one is
  // shown as "dev".
  return {
    ...buildUpdateViewModel(channels, abilities, t),
    installedVersion: str(asRecord(parts.version.value).version, 'unknown'),
    targetVersion: (shellActive ? shellTargetVersion(channels) : productTargetVersion(product)) || 'dev',
    applying,
    openApply: () => setApplying(true),
    closeApply: () => setApplying(false),
    checkCurrentDesktopUpdate,
    downloadCurrentDesktopUpdate,
    confirmApplyUpdate,
    rollbackCurrentDesktopUpdate,
  }
}

export type SoftwareUpdate = ReturnType<typeof useSoftwareUpdate>
