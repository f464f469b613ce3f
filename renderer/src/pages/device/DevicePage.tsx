import { useEffect } from 'react'
import { api } from '../../shared/api'
import { useResource } from '../../shared/hooks/useResource'
import { useT } from '../../shared/i18n'
import { asRecord, projectPurpose } from '../../shared/project'
import { ACTIVE_PROJECT_CHANGED_EVENT } from '../../shared/projectEvents'
import { projectRecordId } from '../../shared/projectList'
import { ScreenPlaceholder } from '../../shared/ScreenPlaceholder'
import { DeviceSetup } from './DeviceSetup'
import { UnseenArmsStop } from './UnseenArmsStop'

/** Knows the project before it shows a step: its purpose decides which arms, cameras and steps there are. */
export function DevicePage() {
  const t = useT()
  const { status, data, error, reload } = useResource(api.getActiveProject, [])

  useEffect(() => {
    const readAgain = () => reload()
    window.addEventListener(ACTIVE_PROJECT_CHANGED_EVENT, readAgain)
    return () => window.removeEventListener(ACTIVE_PROJECT_CHANGED_EVENT, readAgain)
  }, [reload])

  if (status !== 'ready') {
    return (
      <>
        <UnseenArmsStop />
        <ScreenPlaceholder title={t('device.title')} error={error} onRetry={reload} />
      </>
    )
  }
  const project = asRecord(data)
  return <DeviceSetup projectId={projectRecordId(project)} purpose={projectPurpose(project)} />
}
