/*
 * Prepares the choice of hardware for a training and the request that starts it. Cloud flavors are
 * first brought into the shape of a hardware record, then filtered by price and listed behind the
 * local hardware. Three kinds run through the code: this computer, the automatic cloud choice and
 * a named cloud GPU. Only the last has a GPU type and must have a price. A job that already runs
 * is matched back to an option by the text of its GPU.
 */
import { computeHardwareId, computeHardwareTargetId, isLocalComputeHardware } from '../../shared/computeHardware'
import { hourlyPriceText, nonNegativeNumber } from '../../shared/credits'
import type { Translator } from '../../shared/i18n'
import { firstPresent, type JsonObject, str } from '../../shared/records/record'
import { type TrainingMode, toNumber } from './trainingJob'
import { localTrainingPolicyOptions } from './trainingPolicy'

type MaybeHardware = JsonObject | null | undefined

const CLOUD_AUTO_ID = 'cloud:auto'

export function computeHardwareDisplayName(hardware: JsonObject, fallback = ''): string {
  return str(firstPresent(hardware, 'hardware_name', 'hardwareName', 'name', 'label'), fallback)
}

const isCloudAutoHardware = (hardware: MaybeHardware) => computeHardwareTargetId(hardware) === CLOUD_AUTO_ID

/**
 * This rules out the other two kinds and does not prove that there is a record, so callers that
 * may have none check for it as well.
 */
const isNamedGpu = (hardware: MaybeHardware) => !isLocalComputeHardware(hardware) && !isCloudAutoHardware(hardware)

export function trainingHardwareGpuType(hardware: MaybeHardware): string {
  return hardware && isNamedGpu(hardware) ? str(firstPresent(hardware, 'gpu_type', 'gpuType', 'gpu'), '') : ''
}

/** In ledger credits. */
function trainingHardwareCreditsPerHour(hardware: JsonObject): number | null {
  const names = ['credits_per_hour', 'creditsPerHour', 'credit_rate_per_hour', 'creditRatePerHour']
  return nonNegativeNumber(firstPresent(hardware, ...names))
}

function trainingHardwareCnyPerHour(hardware: JsonObject): number | null {
  const price = nonNegativeNumber(firstPresent(hardware, 'unit_cost_cny_per_hour', 'unitCostCnyPerHour'))
  if (price !== null) return price
  // Asked only when there is no direct price: 2500 thousandths are 2.5.
  const thousandths = nonNegativeNumber(firstPresent(hardware, 'price_milli_per_hour', 'priceMilliPerHour'))
  return thousandths === null ? null : thousandths / 1000
}

/** A cloud GPU without a price is never offered. */
export function trainingHardwareAvailable(hardware: JsonObject): boolean {
  if (!isNamedGpu(hardware)) return true
  // Compared with null and not by truth, so that a price of 0 would still count as one.
  const hasPrice = trainingHardwareCreditsPerHour(hardware) !== null || trainingHardwareCnyPerHour(hardware) !== null
  // Only an explicit false makes the GPU unavailable; a missing flag does not.
  return hardware.available !== false && hasPrice
}

function cloudHardware(flavor: JsonObject): JsonObject {
  const gpuType = str(firstPresent(flavor, 'gpu_type', 'gpuType'), '')
  const idle = firstPresent(flavor, 'idle_gpu_num', 'idleGpuNum')
  // The flavor is spread first so that the fields below replace its own. A flavor named 'a100'
  // gets the id 'cloud:a100'; without a name its GPU type takes that place, then 'gpu'. The idle
  // count is added only if the flavor has one, because the label tells a missing count from 0.
  return {
    ...flavor,
    hardware_id: `cloud:${str(flavor.name, gpuType || 'gpu')}`,
    hardware_name: str(firstPresent(flavor, 'pretty_name', 'prettyName'), gpuType || 'GPU'),
    gpu_type: gpuType,
    ...(idle !== undefined && { idle_gpu_num: nonNegativeNumber(idle) }),
  }
}

/** This computer, if it can train the policy, then what the cloud has at a known price. */
export function trainingHardwareOptions(
  computeHardware: readonly JsonObject[],
  flavors: readonly JsonObject[],
  policy = '',
): JsonObject[] {
  // Without a policy nothing is ruled out yet, so the local hardware stays in the list.
  const trainsHere = !policy || localTrainingPolicyOptions.includes(policy)
  return [
    ...(trainsHere ? computeHardware.filter(isLocalComputeHardware) : []),
    ...flavors.map(cloudHardware).filter(trainingHardwareAvailable),
  ]
}

/** Stands for the GPU of a running job that is no longer offered. */
export function trainingJobHardwareOption(gpuText: string): JsonObject {
  const gpu = gpuText.trim()
  // The price source 'job' makes trainingHardwareLabel show the bare name, without price or idle
  // count.
  return { hardware_id: `cloud:job:${gpu}`, hardware_name: gpu, gpu_type: gpu, available: true, price_source: 'job' }
}

/** The option that a job's GPU is offered under; empty when it is not. */
export function trainingHardwareIdForJobGpu(options: readonly JsonObject[], gpuText: string): string {
  const gpu = gpuText.trim()
  const option = options.filter(isNamedGpu).find((candidate) => {
    const id = computeHardwareTargetId(candidate)
    // The job may name its GPU by type, by id with or without the prefix, or by display name. The
    // comparison is exact, upper and lower case included.
    const names = [
      trainingHardwareGpuType(candidate),
      id,
      id.replace(/^cloud:/, ''),
      computeHardwareDisplayName(candidate),
    ]
    // An option without a GPU type has an empty text among its names, which an empty gpu would
    // otherwise match.
    return gpu && names.includes(gpu)
  })
  return computeHardwareTargetId(option)
}

export const trainingHardwarePriceText = (hardware: JsonObject, t: Translator) =>
  hourlyPriceText(trainingHardwareCreditsPerHour(hardware), trainingHardwareCnyPerHour(hardware), t)

export function trainingHardwareLabel(hardware: JsonObject, t: Translator): string {
  if (isLocalComputeHardware(hardware)) return t('model.hardware.localFree')
  if (isCloudAutoHardware(hardware)) return t('model.hardware.cloudAuto')
  const name = computeHardwareDisplayName(hardware) || computeHardwareId(hardware) || 'Compute'
  if (firstPresent(hardware, 'price_source', 'priceSource') === 'job') return name
  const idle = firstPresent(hardware, 'idle_gpu_num', 'idleGpuNum')
  // Without an idle count that part is left out; a count that is no number is shown as 0.
  return [
    name,
    ...(idle === undefined ? [] : [t('model.hardware.available', { count: toNumber(idle) || 0 })]),
    trainingHardwarePriceText(hardware, t),
  ].join(' · ')
}

interface TrainingStart {
  mode: TrainingMode
  datasetId: string
  policy: string
  trainSteps: number
  hardwareId: string
  hardware: JsonObject
  /**
   * Sent for cloud jobs only; null or 0 leaves the field out of the request.
   */
  batchSize: number | null
}

export function trainingStartPayload({ mode, datasetId, policy, trainSteps, ...start }: TrainingStart) {
  const job = { dataset_id: datasetId, policy_type: policy, train_steps: trainSteps }
  // A local job is addressed by its hardware id and a cloud job by its GPU type; the local one
  // sends the type as an empty text.
  if (mode === 'local') return { ...job, hardware_id: start.hardwareId, gpu_type: '' }
  return {
    ...job,
    gpu_type: trainingHardwareGpuType(start.hardware),
    ...(start.batchSize && { batch_size: start.batchSize }),
  }
}
