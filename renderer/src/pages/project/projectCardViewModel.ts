/*
 * Turns the project records of a reply into finished texts and numbers for the cards. Fields may
 * come in snake_case or camelCase, and a missing one gets a fallback, so that a sparse record
 * still makes a card.
 */
import type { Translator } from '../../shared/i18n'
import {
  type ProjectPurpose,
  type ProjectRecord,
  projectActionCount,
  projectCount,
  projectPurpose,
  projectRobotTypeLabel,
} from '../../shared/project/project'
import { projectList, projectRecordId, projectSetupForRow } from '../../shared/project/projectList'
import { firstPresent, str } from '../../shared/records/record'
import { recordTimeText } from '../../shared/records/recordTime'

export interface ProjectCardViewModel {
  /** Empty when the backend sent none; such a project can only be looked at. */
  id: string
  /**
   * Tells cards apart in the list. It is the id where there is one, else a key made up here that
   * means nothing to the backend.
   */
  cardKey: string
  name: string
  /**
   * For display, with a dash where there is none.
   */
  description: string
  /** As an editor starts from it: empty when there is none. */
  descriptionValue: string
  purpose: ProjectPurpose
  /** Empty until the project has arms of its own. */
  robotModel: string
  datasetCount: number
  modelCount: number
  actionCount: number
  /**
   * The sum of all the counts, including recordings, training jobs and runs, which have no field
   * of their own here.
   */
  resourceCount: number
  lastOpenedAt: string
}

/** One card for each project of the reply, in the backend's order. */
export function buildProjectCardViewModels(
  projects: unknown,
  setup: ProjectRecord,
  activeProject: ProjectRecord,
  t: Translator,
): ProjectCardViewModel[] {
  return projectList(projects).map((project, index) => {
    const id = projectRecordId(project)
    // The sum below runs over this whole object, so a count added here raises resourceCount as
    // well.
    const counts = {
      datasets: projectCount(project, ['dataset_count', 'datasetCount']),
      models: projectCount(project, ['model_count', 'modelCount']),
      recordings: projectCount(project, ['recording_count', 'recordingCount']),
      actions: projectActionCount(project),
      trainJobs: projectCount(project, ['train_job_count', 'trainJobCount']),
      runs: projectCount(project, ['run_count', 'runCount']),
    }
    // The index keeps the keys of records without an id apart: two that have only the name Demo,
    // at 1 and 2, become display:Demo:1 and display:Demo:2.
    return {
      id,
      cardKey: id || `display:${displayKey(project, index)}:${index}`,
      name: str(project.name, t('projects.untitled')),
      description: str(project.description),
      descriptionValue: str(project.description, ''),
      purpose: projectPurpose(project),
      robotModel: projectRobotTypeLabel(project, projectSetupForRow(project, setup, activeProject)),
      datasetCount: counts.datasets,
      modelCount: counts.models,
      actionCount: counts.actions,
      resourceCount: Object.values(counts).reduce((sum, count) => sum + count, 0),
      lastOpenedAt: recordTimeText(firstPresent(project, 'lastOpenedAt', 'last_opened_at'), (time) =>
        t('projects.card.today', { time }),
      ),
    }
  })
}

/**
 * Takes the first of these fields that is present, in this order, else the position, such as
 * project-3.
 */
function displayKey(project: ProjectRecord, index: number) {
  const keys = ['slug', 'path', 'name', 'created_at', 'createdAt', 'last_opened_at', 'lastOpenedAt']
  return str(firstPresent(project, ...keys), `project-${index}`)
}
