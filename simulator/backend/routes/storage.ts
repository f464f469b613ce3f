/*
 * Answers requests about storage from the storage folders and from the policy kept in the world.
 * The folders are opened anew for each request that needs them; the library counts, plans and
 * packs, while the code here checks the body and chooses the refusal. A cleanup takes two calls:
 * the first makes a plan, and the second must send back that plan's digest with an explicit
 * confirmation.
 */
import type { Call, Route } from '../http/operation'
import { oneOf, requiredText } from '../http/request-body'
import {
  commandTransaction,
  currentTransaction,
  findPlan,
  openStorageFolders,
  planCleanup,
  saveExport,
  storageOverview,
} from '../library/storage'
import { zip } from '../library/zip'
import { BackendError, invalidRequest } from '../world/backend-error'

export const storageRoutes: Route[] = [
  ['GET', '/api/storage/overview', getOverview],
  ['GET', '/api/storage/policy', ({ world }) => world.storagePolicy],
  ['PUT', '/api/storage/policy', updatePolicy],
  // Every look at the storage counts anew, so a scan has nothing left to do.
  ['POST', '/api/storage/scans', (call) => ({ status: 'completed', partial: getOverview(call).partial })],
  ['POST', '/api/storage/cleanup-plans', createCleanupPlan],
  ['POST', '/api/storage/plans/{planId}/execute', confirmPlan],
  ['GET', '/api/storage/transactions/current', () => currentTransaction(openStorageFolders())],
  ['POST', '/api/storage/transactions/{transactionId}/pause', command('pause')],
  ['POST', '/api/storage/transactions/{transactionId}/resume', command('resume')],
  ['POST', '/api/storage/transactions/{transactionId}/rollback', command('rollback')],
  ['POST', '/api/storage/exports', createExport],
]

function getOverview({ world }: Call) {
  return storageOverview(openStorageFolders(), world.storagePolicy)
}

function updatePolicy({ world, body }: Call) {
  // Takes the record as a parameter because the same check serves the body and the nested
  // warnings.
  const amount = (record: Record<string, unknown>, field: string) => {
    const value = record[field]
    // The comparison is negated so that NaN is refused too; a plain test for less than 0 would let
    // it through.
    if (typeof value !== 'number' || !(value >= 0)) throw invalidRequest(`"${field}" must be a number of at least 0.`)
    return value
  }
  const ratio = amount(body, 'reserve_ratio')
  if (ratio > 1) throw invalidRequest('A disk has no more to reserve than all of it.')
  // A body without this part is still refused: the empty record has no cache, and amount throws on
  // undefined.
  const warnings = (body.zone_warning_bytes ?? {}) as Record<string, unknown>
  // The new object is complete before it is assigned, so a bad field throws while the old policy
  // is still in place. The policy is replaced as a whole, and a field left out is an error, not a
  // wish to keep its old value.
  world.storagePolicy = {
    reserve_ratio: ratio,
    minimum_reserve_bytes: amount(body, 'minimum_reserve_bytes'),
    zone_warning_bytes: {
      cache: amount(warnings, 'cache'),
      logs: amount(warnings, 'logs'),
      diagnostics: amount(warnings, 'diagnostics'),
      temp: amount(warnings, 'temp'),
    },
  }
  return world.storagePolicy
}

function createCleanupPlan({ body }: Call) {
  return planCleanup(openStorageFolders(), oneOf(body, 'level', ['quick', 'recommended']))
}

function confirmPlan({ path, body }: Call) {
  const plan = findPlan(openStorageFolders(), path.planId!)
  const digest = requiredText(body, 'digest')
  // The digest ties the confirmation to the contents the client has seen, not just to the plan's
  // id. Only the boolean true confirms; the text "true" or a 1 is refused with 409.
  if (body.confirmed !== true || digest !== plan.digest) {
    throw new BackendError('system.storage.plan_conflict', 'This is not the plan that was shown.', { status: 409 })
  }
  return { plan_id: plan.plan_id, digest, confirmed: true }
}

/**
 * Returns a handler that remembers its action, so the three transaction routes differ only in that
 * word.
 */
function command(action: string) {
  return ({ path }: Call) => commandTransaction(openStorageFolders(), path.transactionId!, action)
}

function createExport(call: Call) {
  const kind = oneOf(call.body, 'kind', ['storage_report', 'support_bundle'])
  // The zones are split off because the bundle carries nothing else of the overview. The plain
  // report joins both again and keeps each zone's root.
  const { zones, ...overview } = getOverview(call)
  const report = Buffer.from(JSON.stringify({ zones, ...overview }, null, 2))
  if (kind === 'storage_report') return saveExport(openStorageFolders(), kind, 'storage-report.json', report)
  // Whoever gets the bundle learns how much there is, but not where: paths name people.
  const sizes = Object.entries(zones).map(([zone, { root: _, ...size }]) => [zone, size])
  const bundle = zip({
    'storage.json': JSON.stringify(Object.fromEntries(sizes), null, 2),
    'about.json': JSON.stringify({ simulated: true, platform: process.platform, node: process.version }),
  })
  return saveExport(openStorageFolders(), kind, 'support-bundle.zip', bundle)
}
