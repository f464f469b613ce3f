/*
 * Renders the folded advanced block of the software settings: language, automatic download,
 * operation guides, sign-in validity, compute hardware, motion and the terminal accessory. It
 * reads nothing itself: values come in through `parts` and `preferences`, and changes go out
 * through callbacks, the shared `action` or the API. After a terminal command `reloadSettings`
 * fetches the settings again, so what is shown follows the backend and not a local guess. The same
 * function serves as the retry of rows whose value could not be read.
 */
import { api, describeTaskError } from '../../shared/api'
import { FennTerminalAccessorySection } from '../../shared/device/FennTerminalAccessorySection'
import { fennStatusLabel } from '../../shared/device/fennAccessory'
import { resetOperationGuidePreferences } from '../../shared/device/operationGuidePreferences'
import { isK330RsFollower } from '../../shared/device/profiles'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { pushToast } from '../../shared/kit/toast'
import { asRecord, firstPresent } from '../../shared/records/record'
import type { PreferencesState } from './data/usePreferences'
import { type SettingsParts, unreadPart } from './data/useSettingsParts'
import { SettingsComputeHardware } from './SettingsComputeHardware'
import { SettingsLanguage } from './SettingsLanguage'
import { SettingsRow } from './SettingsRow'
import { SettingsRsMotion } from './SettingsRsMotion'
import { TokenValidityRow } from './TokenValidityRow'
import { UnreadSettingsRow } from './UnreadSettingsRow'

interface SettingsHardwareSectionProps {
  parts: SettingsParts
  /**
   * Decides only whether the row on token validity is shown.
   */
  signedIn: boolean
  preferences: PreferencesState
  /**
   * Held by the page, since this section is unmounted whenever another one is chosen or the
   * advanced switch goes off.
   */
  fennPort: string
  onFennPortChange: (path: string) => void
  /**
   * Shared with the page's other local work, so its `busy` disables buttons here while something
   * else runs.
   */
  action: AsyncAction
  reloadSettings: () => void
}

/** What few operators ever need, shown with the advanced switch only. */
export function SettingsHardwareSection(props: SettingsHardwareSectionProps) {
  // The port and its setter are not taken out here; they reach `SettingsTerminal` through the
  // spread of all props.
  const { parts, signedIn, preferences, action, reloadSettings } = props
  const t = useT()
  // If the preferences could not be read, a row with a retry takes the place of the download
  // switch, as a switch would have to claim on or off. Records are asked for both spellings of a
  // key, such as `robot_type` and `robotType`, and the motion settings appear only when that robot
  // type passes `isK330RsFollower`.
  return (
    <details className="settings-advanced">
      <summary>{t('settings.software.advanced')}</summary>
      <SettingsLanguage preferences={preferences} action={action} />
      {preferences.error ? (
        <UnreadSettingsRow
          title={t('settings.software.autoDownload')}
          error={preferences.error}
          onRetry={reloadSettings}
        />
      ) : (
        <SettingsRow
          as="label"
          title={t('settings.software.autoDownload')}
          description={t('settings.software.autoDownloadDesc')}
        >
          <input
            type="checkbox"
            role="switch"
            aria-checked={preferences.autoDownload}
            checked={preferences.autoDownload}
            onChange={({ currentTarget }) => preferences.change('autoDownload', currentTarget.checked)}
          />
        </SettingsRow>
      )}
      <SettingsRow
        title={t('settings.software.operationGuidesTitle')}
        description={t('settings.software.operationGuidesDescription')}
      >
        <Button
          variant="secondary"
          compact
          disabled={action.busy}
          onClick={() => {
            // Touches only the browser's storage, so it bypasses `action` and has to push its own
            // toast.
            resetOperationGuidePreferences(window.localStorage)
            pushToast(t('settings.software.operationGuidesResetDone'))
          }}
        >
          {t('settings.software.operationGuidesReset')}
        </Button>
      </SettingsRow>
      {signedIn && (
        <TokenValidityRow
          expiresAt={firstPresent(asRecord(parts.cloud.value), 'access_expires_at', 'accessExpiresAt')}
          busy={action.busy}
          onRefresh={reloadSettings}
        />
      )}
      <SettingsComputeHardware parts={parts} preferences={preferences} busy={action.busy} onRetry={reloadSettings} />
      {isK330RsFollower(firstPresent(asRecord(parts.setup.value), 'robot_type', 'robotType')) && (
        <SettingsRsMotion
          rsMotion={parts.rsMotion.value}
          error={unreadPart(parts, 'rsMotion', t)}
          action={action}
          reloadSettings={reloadSettings}
        />
      )}
      <SettingsTerminal {...props} />
    </details>
  )
}

/**
 * Takes the same props as the section around it, because they are handed on whole.
 */
function SettingsTerminal(props: SettingsHardwareSectionProps) {
  const { parts, fennPort, onFennPortChange, action, reloadSettings } = props
  const t = useT()

  // All three terminal commands pass through here. Connecting and changing the mode wrap their
  // argument in a closure, while disconnecting needs none and is passed as it is.
  async function change(send: () => Promise<unknown>, doneText: string) {
    // Awaited, so that the reading that follows shows the terminal as the command left it.
    await action.run(send, doneText)
    // Also after a failure: the terminal may have been unplugged.
    reloadSettings()
  }

  // The status may not have been read yet, so `asRecord` stands between it and each look at its
  // fields.
  return (
    <section className="settings-form">
      <div className="settings-heading">
        <h3>{t('settings.fenn.title')}</h3>
        <p>{t('settings.fenn.desc')}</p>
      </div>
      <FennTerminalAccessorySection
        status={parts.fennStatus.value}
        ports={parts.fennPorts.value}
        selectedPort={fennPort}
        screenStatusFallback={fennStatusLabel(asRecord(parts.fennStatus.value), t)}
        error={describeTaskError(asRecord(parts.fennStatus.value).error)}
        busy={action.busy}
        onPortChange={onFennPortChange}
        onConnect={(path) => change(() => api.connectFennTerminal(path), t('settings.fenn.connectDone'))}
        onDisconnect={() => change(api.disconnectFennTerminal, t('settings.fenn.disconnectDone'))}
        onModeChange={(mode) => change(() => api.setFennMode(mode), t('settings.fenn.modeChanged'))}
      />
    </section>
  )
}
