/*
 * Keeps the operator's preferences for the settings page and writes changes to the backend. Loaded
 * settings are copied into local state, and a change goes into that state first, then to the
 * backend, and is undone if it is not saved. A shared record of running and finished writes keeps
 * older loaded answers from overwriting a newer choice.
 */
import { useEffect, useRef, useState } from 'react'
import { trackAnalyticsEvent } from '../../shared/analytics'
import { api } from '../../shared/api'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { isSupportedLanguage, type Language, setLanguage } from '../../shared/i18n'
import { asRecord } from '../../shared/project'
import { preferenceBoolean, preferenceField } from '../../shared/settingsRecord'
import type { SettingsData } from './settingsData'

export interface Preferences {
  language: Language
  autoDownload: boolean
  /** Empty for an automatic choice, like the next one. */
  trainingHardware: string
  runHardware: string
  cloudEnvironment: 'production' | 'test'
}

/**
 * Maps each field to the name under which the backend stores it.
 */
const KEYS = {
  language: 'language',
  autoDownload: 'auto_download_cloud_assets',
  trainingHardware: 'training_hardware_id',
  runHardware: 'run_hardware_id',
  cloudEnvironment: 'cloud_environment',
} as const

/**
 * Turns an untyped answer into a complete set. An unsupported language keeps the one shown, and
 * any environment but "test" becomes "production".
 */
export function readPreferences(answer: unknown, shownLanguage: Language): Preferences {
  const preferences = asRecord(answer)
  return {
    language: isSupportedLanguage(preferences.language) ? preferences.language : shownLanguage,
    autoDownload: preferenceBoolean(preferences, 'auto_download_cloud_assets', 'autoDownloadCloudAssets') ?? true,
    trainingHardware: preferenceField(preferences, 'training_hardware_id', 'trainingHardwareId'),
    runHardware: preferenceField(preferences, 'run_hardware_id', 'runHardwareId'),
    cloudEnvironment:
      preferenceField(preferences, 'cloud_environment', 'cloudEnvironment') === 'test' ? 'test' : 'production',
  }
}

/** What the operator prefers. A change shows at once, and goes back when the backend does not confirm it. */
export function usePreferences(data: SettingsData | null, action: AsyncAction) {
  const [shown, setShown] = useState(() => readPreferences({}, 'zh'))
  // A ref, so that the effect reads the present count without a new rendering for each write.
  const lastWrite = useRef({ running: 0, endedAt: 0 })

  useEffect(() => {
    // An answer that was under way while something was saved may still hold the earlier value.
    const { running, endedAt } = lastWrite.current
    // readFrom must be on the clock of performance.now(). With a write ended at 500, data read
    // from 400 is dropped and data read from 600 is taken.
    if (!data || running > 0 || data.readFrom < endedAt) return
    setShown((last) => readPreferences(data.preferences, last.language))
  }, [data])

  /** True when the backend holds the new value. */
  async function change<Name extends keyof Preferences>(name: Name, value: Preferences[Name]): Promise<boolean> {
    // Taken before the new value is shown, as it is what a failed save returns to.
    const before = shown[name]
    const show = (next: Preferences[Name]) => {
      setShown((last) => ({ ...last, [name]: next }))
      // The interface language lives outside this state and has to be switched along with it, both
      // ways.
      if (name === 'language') setLanguage(next as Language)
    }
    show(value)
    lastWrite.current.running++
    const saved = await action.run(() => api.updatePreferences({ [KEYS[name]]: value }))
    // The count is read again after the wait, so overlapping writes add up: with two running, the
    // first to end leaves 1 and loaded data is still held off.
    lastWrite.current = { running: lastWrite.current.running - 1, endedAt: performance.now() }
    if (!saved) show(before)
    else if (name === 'language') trackAnalyticsEvent('select_language', { lang: value })
    return saved
  }

  return { ...shown, change }
}

export type PreferencesState = ReturnType<typeof usePreferences>
