/** Datasets, models and their names belong to one project. */
export const ofProject = (projectId: string | null) => (record: { project_id: string | null }) =>
  record.project_id === projectId
