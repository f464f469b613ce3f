import { BackendError } from '../world/backend-error'

/** Ledger credits in one credit as the product shows it. */
const LEDGER_CREDITS = 684.93

/** The virtual cloud's machines. The speed is that of the smallest policy; prices are in credits as shown. */
export const CLOUD_GPUS = [
  {
    gpuType: 'RTX4090',
    name: 'rtx-4090',
    label: 'RTX 4090 24 GB',
    memory: 24,
    idle: 6,
    total: 16,
    price: 240,
    speed: 18,
  },
  { gpuType: 'A100-80G', name: 'a100-80', label: 'A100 80 GB', memory: 80, idle: 3, total: 8, price: 980, speed: 40 },
  { gpuType: 'H100', name: 'h100', label: 'H100 80 GB', memory: 80, idle: 1, total: 4, price: 1860, speed: 72 },
] as const

/** What the virtual cloud trains: how much memory a policy needs, and how many times slower than the smallest it is. */
export const CLOUD_POLICIES = {
  act: { label: 'ACT (Action Chunking Transformer)', steps: 20_000, memory: 8, effort: 1 },
  pi05: { label: 'π0.5', steps: 5_000, memory: 48, effort: 12 },
  diffusion: { label: '', steps: 30_000, memory: 16, effort: 2 },
  smolvla: { label: '', steps: 20_000, memory: 16, effort: 3 },
  groot: { label: '', steps: 10_000, memory: 48, effort: 14 },
  gr00t_n1_7: { label: '', steps: 10_000, memory: 48, effort: 14 },
} as const

export type CloudPolicy = keyof typeof CLOUD_POLICIES

export const isCloudPolicy = (policy: string): policy is CloudPolicy => Object.hasOwn(CLOUD_POLICIES, policy)

const LARGEST_STEPS = 1_000_000

export const ledgerPrice = (credits: number) => Math.round(credits * LEDGER_CREDITS)

export function findGpu(gpuType: string | null) {
  const gpu = CLOUD_GPUS.find((candidate) => candidate.gpuType === gpuType)
  if (!gpu) throw new BackendError('training.cloud.hardware_catalog_unavailable', 'The cloud has no such GPU.')
  return gpu
}

/** What a training will cost, in ledger credits; null for more steps than the cloud takes on. */
export function trainingPrice(gpuType: string | null, steps: number, policy: CloudPolicy) {
  const { price, speed } = findGpu(gpuType)
  const seconds = Math.ceil((steps * CLOUD_POLICIES[policy].effort) / speed)
  return steps > LARGEST_STEPS ? null : { seconds, credits: ledgerPrice((price * seconds) / 3600) }
}
