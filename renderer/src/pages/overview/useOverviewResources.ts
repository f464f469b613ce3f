/*
 * Reads the five things the overview needs, each through a usePart of its own, so one that is slow
 * or fails need not hold back the others. The account is read again when the user returns to the
 * window. The revision from the cloud account context goes into the two parts that are read with
 * it as a dependency.
 */
import { useCloudAccount } from '../../app/contexts/CloudAccountContext'
import { api } from '../../shared/api'
import { type Part, usePart } from '../../shared/hooks/usePart'
import { useReturnToWindow } from '../../shared/hooks/useReturnToWindow'
import { asRecord } from '../../shared/records/record'

/** Each thing shows when it is there. */
export function useOverviewResources() {
  const projects = usePart('projects', api.getProjects, asAnswered)
  const activeProject = usePart('activeProject', api.getActiveProject, asAnswered)
  const setup = usePart('setup', api.getSetup, asRecord)
  const { accountRevision } = useCloudAccount()
  const account = usePart('account', api.getAccount, asAnswered, [accountRevision])
  useReturnToWindow(() => void account.reload())
  const workflowStatus = usePart('workflowStatus', api.getGlobalWorkflowStatus, asAnswered, [accountRevision])
  // projects and activeProject also go out as whole parts, while resources carries bare values.
  return {
    projects,
    activeProject,
    resources: {
      projects: projects.value,
      activeProject: activeProject.value,
      setup: setup.value,
      account: settledValue(account),
      workflowStatus: settledValue(workflowStatus),
    },
  }
}

/**
 * Hands the answer on unchanged, where asRecord is used for setup.
 */
const asAnswered = (answer: unknown) => answer

/** Undefined while it is being read, null when it could not be. */
const settledValue = ({ loading, value }: Part<unknown>) => (loading ? undefined : (value ?? null))
