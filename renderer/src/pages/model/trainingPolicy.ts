/*
 * Settles which policy can be trained in a given place and which catalog model stands behind it.
 * composeTrainingPolicy builds the options from the models it is given, falls back to the first
 * when the wanted policy is not among them, and looks up the model and its default steps. The
 * label and the description are then made from that policy and model.
 */
import { robotTypeKey } from '../../shared/device/normalization'
import { type Translator, translateOptional } from '../../shared/i18n'
import { firstPresent, type JsonObject, str } from '../../shared/records/record'
import { type TrainingMode, toNumber } from './trainingJob'

/** What this computer can train; also what remains when the cloud offers nothing. */
export const localTrainingPolicyOptions: readonly string[] = ['act']

/**
 * Outside debug this list decides both what is offered and in which order, whatever the catalog
 * holds.
 */
const PRODUCT_POLICIES = ['act', 'pi05']
const VIRTUAL_TYPE_PREFIX = 'vantorel_virtual_'

export function cloudTrainingModelPolicy(model: JsonObject): string {
  return str(firstPresent(model, 'policy_type', 'policyType'), '').toLowerCase()
}

function cloudTrainingModelDefaultSteps(model: JsonObject | null | undefined): number | null {
  const steps = toNumber(firstPresent(model ?? {}, 'default_train_steps', 'defaultTrainSteps'))
  // Zero, negative and unreadable values all become null, meaning that the catalog names no
  // default.
  return Number.isFinite(steps) && steps > 0 ? steps : null
}

/** The models that can learn from demonstrations of this arm. Testers get all. */
export function filterCloudModelsForRobotType(
  models: readonly JsonObject[],
  robotType: unknown,
  debug = false,
): readonly JsonObject[] {
  const type = str(robotType, '').toLowerCase()
  if (debug || !type) return models
  // Without the prefix a virtual arm has the same key as the real one and so gets the same models.
  const wanted = robotTypeKey(type.startsWith(VIRTUAL_TYPE_PREFIX) ? type.slice(VIRTUAL_TYPE_PREFIX.length) : type)
  return models.filter(({ supported_robot_types: supported }) => {
    // A model that names no arms is open to all of them.
    const isOpenToAll = !Array.isArray(supported) || supported.length === 0
    return isOpenToAll || supported.some((entry) => robotTypeKey(entry) === wanted)
  })
}

/** Never empty. */
function trainingPolicyOptionsForMode(
  mode: TrainingMode | null,
  models: readonly JsonObject[],
  debug: boolean,
): readonly string[] {
  if (mode === 'local') return localTrainingPolicyOptions
  const here = mode === null ? localTrainingPolicyOptions : []
  // The Set keeps the first of equal policies. With mode null and models for pi05, act and x, this
  // gives act, pi05, x; debug offers all three, otherwise x is dropped.
  const listed = [...new Set([...here, ...models.map(cloudTrainingModelPolicy).filter(Boolean)])]
  const options = debug ? listed : PRODUCT_POLICIES.filter((policy) => listed.includes(policy))
  // A cloud without usable models ends up here with ['act'].
  return options.length > 0 ? options : localTrainingPolicyOptions
}

/** The wanted policy as far as it can be had there, or anywhere, with what the catalog says of it. */
export function composeTrainingPolicy(
  wanted: string,
  mode: TrainingMode | null,
  models: readonly JsonObject[],
  debug: boolean,
) {
  const options = trainingPolicyOptionsForMode(mode, models, debug)
  // The assertion rests on the options never being empty.
  const policy = options.includes(wanted) ? wanted : options[0]!
  const cloudModel =
    (mode !== 'local' && models.find((model) => cloudTrainingModelPolicy(model) === policy)) || undefined
  // Local training has no cloudModel, and therefore no default steps either.
  return { policy, cloudModel, options, defaultTrainSteps: cloudTrainingModelDefaultSteps(cloudModel) }
}

export function trainingPolicyLabel(policy: string, model: JsonObject | undefined, t: Translator): string {
  // The catalog's label comes before the translation.
  return str(model?.label, '') || t(`model.policy.${policy}`)
}

export function trainingPolicyDescription(policy: string, model: JsonObject | undefined): string {
  // Here the translation comes first, and the catalog only fills in where there is none.
  return translateOptional(`model.policy.${policy}.hint`) ?? str(model?.description, '')
}
