import { useEffect, useEffectEvent, useState } from 'react'
import { trackAnalyticsEvent } from '../../shared/desktop/analytics'
import { useAdvancedSettingsVisible } from '../../shared/desktop/useAdvancedSettingsVisible'
import { type SettingsSection, settingsSectionFromHash } from './settingsSection'

/** The section on the screen. The address leads to it, and follows it. */
export function useSettingsSection() {
  const advanced = useAdvancedSettingsVisible()
  const [section, setSection] = useState(settingsSectionFromHash)

  useEffect(() => {
    const follow = () => setSection(settingsSectionFromHash())
    window.addEventListener('hashchange', follow)
    // The address may have changed since the first rendering, while nobody listened.
    follow()
    return () => window.removeEventListener('hashchange', follow)
  }, [])

  function select(next: SettingsSection) {
    setSection(next)
    window.location.hash = `#/settings?section=${next}`
  }

  const leaveStorage = useEffectEvent(() => section === 'storage' && select('software'))
  useEffect(() => {
    if (!advanced) leaveStorage()
  }, [advanced])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each section begins at its top.
  useEffect(() => {
    window.scrollTo({ top: 0, behavior: 'instant' })
  }, [section])

  useEffect(() => {
    if (section === 'software' || section === 'storage') return
    trackAnalyticsEvent('view_user_center', { section })
  }, [section])

  return { section, select, advanced }
}
