/*
 * Lays out the software card from a SoftwareUpdate object that the caller passes in. The object
 * supplies both what is shown (versions, status, error, progress) and the handlers behind the
 * buttons, so the card keeps no state and decides only what is visible or disabled. Applying takes
 * two steps: the button calls openApply, and once update.applying is set a modal asks for
 * confirmation before confirmApplyUpdate runs.
 */
import type { ReactNode } from 'react'
import { websiteUrl } from '../../shared/desktop/makerAddresses'
import { getLanguage, useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { CardHeader } from '../../shared/kit/CardHeader'
import { ErrorNotice, Notice } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import { ProgressBar } from '../../shared/kit/ProgressBar'
import { SettingsApplyUpdateModal } from './SettingsApplyUpdateModal'
import { SettingsRow } from './SettingsRow'
import type { SoftwareUpdate } from './useSoftwareUpdate'

interface SettingsSoftwareSectionProps {
  /**
   * Its status text is used in up to three places: the version row, where role="status" lets
   * screen readers announce changes, the label of the progress bar, and the modal. Its downloadUrl
   * may be empty, in which case the link leads to the website in the current language.
   */
  update: SoftwareUpdate
  /**
   * Disables check, download, apply and rollback together, on top of the update's own flags: a
   * button works only when busy is false and its own flag allows it. The download link stays
   * usable throughout.
   */
  busy: boolean
  /**
   * Affects the rollback button only, which also needs update.canRollBack; with either one false
   * it is left out and not just disabled.
   */
  advanced: boolean
  /** Stands first. */
  hub: ReactNode
  /** The other settings of the card. */
  children: ReactNode
}

/** The installed version, and the way to a newer one. */
export function SettingsSoftwareSection({ update, busy, advanced, hub, children }: SettingsSoftwareSectionProps) {
  const t = useT()
  return (
    <PanelCard className="settings-card">
      <CardHeader title={t('settings.software.title')} />
      <div>
        {hub}
        <SettingsRow title={t('settings.software.version')}>
          <span>{update.installedVersion}</span>
        </SettingsRow>
        <SettingsRow title={t('settings.software.updateVersion')}>
          <span role="status">{update.status}</span>
        </SettingsRow>
        <div className="settings-update">
          {update.installerRequired && <Notice tone="warning">{t('settings.software.installerRequired')}</Notice>}
          {update.error && <ErrorNotice error={update.error} />}
          {update.progress && (
            <div className="settings-update__progress">
              <ProgressBar label={update.status} percent={update.progress.percent} />
              <small>{update.progress.label}</small>
            </div>
          )}
          <div className="button-row">
            <Button
              variant="secondary"
              disabled={busy || update.checkDisabled}
              onClick={update.checkCurrentDesktopUpdate}
            >
              {t('settings.software.checkUpdate')}
            </Button>
            <Button
              variant="secondary"
              disabled={busy || update.downloadDisabled}
              onClick={update.downloadCurrentDesktopUpdate}
            >
              {t('settings.software.downloadUpdate')}
            </Button>
            <Button variant="primary" disabled={busy || update.applyDisabled} onClick={update.openApply}>
              {t('settings.software.applyUpdate')}
            </Button>
            {advanced && update.canRollBack && (
              <Button variant="secondary" disabled={busy} onClick={update.rollbackCurrentDesktopUpdate}>
                {t('settings.software.rollbackUpdate')}
              </Button>
            )}
            <a href={update.downloadUrl || websiteUrl(getLanguage())} target="_blank" rel="noopener noreferrer">
              {t('settings.software.downloadLink')}
            </a>
          </div>
        </div>
        {children}
      </div>
      {update.applying && (
        <SettingsApplyUpdateModal
          version={update.targetVersion}
          status={update.status}
          busy={busy}
          onClose={update.closeApply}
          onConfirm={update.confirmApplyUpdate}
        />
      )}
    </PanelCard>
  )
}
