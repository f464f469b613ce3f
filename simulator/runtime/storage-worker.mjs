// Plays the program that carries out a confirmed cleanup: what the plan names goes to the application's trash, and comes
// back from there when the transaction is rolled back. Each step is written down before the next one begins.
import { cpSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, isAbsolute, join, relative } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { parseArgs } from 'node:util'

const text = { type: 'string' }
const {
  values,
  positionals: [command],
} = parseArgs({
  args: process.argv.slice(4),
  allowPositionals: true,
  options: { manifest: text, 'plan-id': text, digest: text },
})
const planId = values['plan-id']
/** Only these hold what can be made again; a plan that names anything else is refused. */
const CLEANABLE_ZONES = ['cache', 'logs', 'diagnostics', 'temp', 'updates']
/** Tests slow the work down, so that they can interrupt it. */
const STEP_MS = Number(process.env.SIMULATED_STORAGE_STEP_MS) || 0

const read = (path) => JSON.parse(readFileSync(path, 'utf8'))

function write(path, record) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(`${path}.new`, JSON.stringify(record, null, 2))
  renameSync(`${path}.new`, path)
}

const { roots } = read(values.manifest)
const transactionFile = join(roots.state, 'storage-transactions', planId, 'transaction.json')
const commandFile = join(roots.state, 'storage-commands', `${planId}.json`)
const receiptFile = join(roots.state, 'cleanup-receipts', `${planId}.json`)
let transaction = existsSync(transactionFile) ? read(transactionFile) : { moved: [], cursor: 0, copied_bytes: 0 }

function record(changes) {
  transaction = { ...transaction, ...changes, updated_at: new Date().toISOString() }
  write(transactionFile, transaction)
}

/** Also between two disks. */
function move(from, to) {
  mkdirSync(dirname(to), { recursive: true })
  try {
    renameSync(from, to)
  } catch (error) {
    if (error.code !== 'EXDEV') throw error
    // Without a filter Windows loses folders with other than English letters.
    cpSync(from, to, { recursive: true, filter: () => true })
    rmSync(from, { recursive: true })
  }
}

const commanded = () => (existsSync(commandFile) ? read(commandFile).action : '')

function candidates() {
  const plan = read(join(roots.state, 'storage-plans', `${planId}.json`))
  if (plan.plan_id !== planId || plan.digest !== values.digest) throw new Error('The plan is not the confirmed one.')
  return plan.candidates.map(({ zone, path, size = 0 }) => {
    const way = CLEANABLE_ZONES.includes(zone) ? relative(roots[zone], path) : '..'
    if (!way || way.startsWith('..') || isAbsolute(way)) throw new Error(`This may not be cleaned up: ${path}`)
    return { path, size }
  })
}

async function putBack() {
  record({ phase: 'rolling_back' })
  for (const { from, to } of [...transaction.moved].reverse()) {
    if (existsSync(to)) move(to, from)
    await pause(STEP_MS)
  }
  rmSync(receiptFile, { force: true })
  record({ phase: 'rolled_back', moved: [], switch_receipt_path: null })
}

async function cleanUp() {
  const chosen = candidates()
  record({ phase: 'copying' })
  for (const [index, { path, size }] of chosen.entries()) {
    if (index < transaction.cursor) continue
    const action = commanded()
    if (action === 'rollback') return putBack()
    if (action === 'pause') return record({ phase: 'paused' })
    const to = join(roots.trash, planId, `${index}-${basename(path)}`)
    if (existsSync(path)) {
      // Noted first: a step that was cut short is taken back as well.
      record({ moved: [...transaction.moved, { from: path, to }] })
      move(path, to)
    }
    record({ cursor: index + 1, copied_bytes: transaction.copied_bytes + size })
    await pause(STEP_MS)
  }
  write(receiptFile, { transaction_id: planId, moved: transaction.moved })
  record({ phase: 'completed', switch_receipt_path: receiptFile })
}

const commands = { execute: cleanUp, resume: cleanUp, rollback: putBack }
try {
  record({
    transaction_id: planId,
    plan_digest: values.digest,
    worker_pid: process.pid,
    phase: 'scanning',
    error: null,
  })
  await commands[command]()
} catch (error) {
  record({ phase: 'failed', error: error.message })
  console.error(error.message)
  process.exitCode = 1
}
