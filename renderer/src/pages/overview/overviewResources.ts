import { api } from '../../shared/api'
import { loadOptionalResources } from '../../shared/api/tolerant'

/** Fails without the list of projects: "no projects" must never stand for "not read". */
export async function loadOverviewResources() {
  const [projects, others] = await Promise.all([
    api.getProjects(),
    loadOptionalResources(
      {
        activeProject: api.getActiveProject,
        account: api.getAccount,
        setup: api.getSetup,
        workflowStatus: api.getGlobalWorkflowStatus,
      },
      { activeProject: {}, account: {}, setup: {}, workflowStatus: null },
    ),
  ])
  return { ...others, projects }
}
