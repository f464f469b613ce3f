/*
 * Answers what the training screens ask about computing power: the local computer, the wallet, the
 * cloud GPUs, the trainable policies and a price quote. GPUs, policies and prices come from the
 * account tables, the balance from the world. Nothing here changes the world, so a quote reserves
 * no credits.
 */
import { CLOUD_GPUS, CLOUD_POLICIES, findGpu, isCloudPolicy, ledgerPrice, trainingPrice } from '../account/cloud-gpus'
import type { Call, Route } from '../http/operation'
import { invalidRequest } from '../world/backend-error'
import { signedIn } from './cloud'

/**
 * signedIn runs while this table is built, which works because the wrapped functions are hoisted.
 * THIS_COMPUTER is a const declared further down, so it has to stay inside the arrow function,
 * which reads it at request time.
 */
export const computeRoutes: Route[] = [
  ['GET', '/api/account/compute-hardware', () => [THIS_COMPUTER]],
  ['GET', '/api/account/billing/wallet', signedIn(getWallet)],
  ['GET', '/api/cloud/training-gpu-options', signedIn(listGpus)],
  ['GET', '/api/cloud/training-models', listTrainingModels],
  ['GET', '/api/cloud/training-billing-precheck', signedIn(quoteTraining)],
]

const THIS_COMPUTER = {
  hardware_id: 'local',
  hardware_name: 'This computer (simulated)',
  gpu: 'local',
  available: true,
}

function getWallet({ world }: Call) {
  return { credits_remaining: world.account.credits_remaining }
}

function listGpus({ query }: Call) {
  const policy = query.get('policy') ?? ''
  // A missing or unknown policy needs 0 memory and so lists every GPU instead of failing.
  const needed = isCloudPolicy(policy) ? CLOUD_POLICIES[policy].memory : 0
  return CLOUD_GPUS.filter(({ memory }) => memory >= needed).map(({ name, gpuType, label, idle, total, price }) => ({
    name,
    gpu_type: gpuType,
    pretty_name: label,
    available: true,
    idle_gpu_num: idle,
    total_gpu_num: total,
    credits_per_hour: ledgerPrice(price),
  }))
}

function listTrainingModels() {
  return Object.entries(CLOUD_POLICIES).map(([policy_type, { label, steps }]) => ({
    policy_type,
    default_train_steps: steps,
    label,
    description: policy_type === 'pi05' ? 'Follows a task in words; fine-tuned from a large pretrained model.' : '',
    supported_robot_types: policy_type === 'pi05' ? ['so100_follower', 'so101_follower'] : [],
    notice: 'The cloud is simulated: no GPU is rented and no money is spent.',
  }))
}

function quoteTraining({ world, query }: Call) {
  const policy = query.get('policy_type') ?? 'act'
  const steps = Number(query.get('train_steps') ?? 1000)
  if (!isCloudPolicy(policy)) throw invalidRequest('The cloud does not know this policy.')
  // Number turns an empty text into 0 and a word into NaN; both are refused here, as is 2.5. A
  // missing parameter has already become 1000.
  if (!Number.isInteger(steps) || steps < 1) throw invalidRequest('"train_steps" must be a whole number above 0.')
  const { gpuType } = findGpu(query.get('model'))
  const price = trainingPrice(gpuType, steps, policy)
  const balance = world.account.credits_remaining
  // A null price is reported as too many steps, and only a real price can lead to insufficient
  // credits. A balance equal to the price is enough: 50 credits pay for 50, while 49 are refused
  // but still get the estimate.
  const canStart = price !== null && balance >= price.credits
  return {
    model: gpuType,
    train_steps: steps,
    policy_type: policy,
    can_start: canStart,
    reason: canStart ? '' : price ? 'insufficient_credits' : 'train_steps_too_large',
    estimated_credits: price?.credits ?? null,
    duration_seconds: price?.seconds ?? null,
    available_credits: balance,
  }
}
