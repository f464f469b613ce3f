/*
 * Loads the active project and mounts the device setup for it, under a key that gives each project
 * change fresh state. Change events are counted, and the new count is taken over, together with a
 * new read of the project, once no active task guards navigation. Until the project is read, a
 * placeholder stands beside a stop for arms that may be at work. If that stop reports such arms,
 * the setup is mounted without waiting for the project.
 */
import { useCallback, useEffect, useState } from 'react'
import { api } from '../../shared/api'
import { useActiveTaskNavigation } from '../../shared/arms/activeTaskNavigation'
import { useResource } from '../../shared/hooks/useResource'
import { useT } from '../../shared/i18n'
import { ScreenPlaceholder } from '../../shared/kit/ScreenPlaceholder'
import { NoActiveProject } from '../../shared/project/NoActiveProject'
import { projectPurpose } from '../../shared/project/project'
import { ACTIVE_PROJECT_CHANGED_EVENT } from '../../shared/project/projectEvents'
import { projectRecordId } from '../../shared/project/projectList'
import { asRecord } from '../../shared/records/record'
import { DeviceSetup } from './DeviceSetup'
import { UnseenArmsStop } from './motion/UnseenArmsStop'
import '../../styles/device.css'
import '../../styles/deviceRuntime.css'

/** Knows the project before it shows a step: its purpose decides which arms, cameras and steps there are. */
export function DevicePage() {
  const t = useT()
  const { status, data, error, reload } = useResource(api.getActiveProject, [])
  const [openings, countOpening] = useState(0)
  const [shownOpening, showOpening] = useState(0)
  const [armsAtWork, setArmsAtWork] = useState(false)
  const showArms = useCallback(() => setArmsAtWork(true), [])
  const armsAreHeld = useActiveTaskNavigation().guard !== null

  useEffect(() => {
    const count = () => countOpening((count) => count + 1)
    window.addEventListener(ACTIVE_PROJECT_CHANGED_EVENT, count)
    return () => window.removeEventListener(ACTIVE_PROJECT_CHANGED_EVENT, count)
  }, [])

  // Another project must not take the stop away: its setup begins when the arms rest.
  useEffect(() => {
    // Changes that arrive while the arms are held end in one reload: with openings at 2 and
    // shownOpening at 0, the release sets shownOpening to 2 and reads the project once.
    if (armsAreHeld || shownOpening === openings) return
    showOpening(openings)
    reload()
  }, [armsAreHeld, shownOpening, openings, reload])

  const placeholder = <ScreenPlaceholder title={t('device.title')} error={error} onRetry={reload} />
  // Once armsAtWork is true it stays true, so a later reload or failed read no longer swaps the
  // setup for the placeholder.
  if (status !== 'ready' && !armsAtWork) {
    return (
      <>
        <UnseenArmsStop onArmsAtWork={showArms} />
        {placeholder}
      </>
    )
  }
  const project = asRecord(data)
  return (
    <DeviceSetup
      // Nothing of one project's setup may reach another's.
      key={shownOpening}
      projectId={projectRecordId(project)}
      purpose={projectPurpose(project)}
      withoutProject={status === 'ready' ? <NoActiveProject /> : placeholder}
    />
  )
}
