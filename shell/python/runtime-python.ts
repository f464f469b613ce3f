import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { tryAppendLog } from '../system/log-retention'
import { spawnForOutput } from '../system/spawn-for-output'
import { buildHermeticRuntimeEnv } from './runtime-env'

function firstExisting(root: string, candidates: readonly string[]) {
  return candidates.map((name) => join(root, name)).find((path) => existsSync(path)) ?? null
}

export function resolveRuntimePython(runtimeRoot: string): string | null {
  return firstExisting(runtimeRoot, ['Scripts/python.exe', 'python.exe', 'bin/python', 'bin/python3'])
}

export function resolveCondaUnpackRunner(runtimeRoot: string): string | null {
  return firstExisting(runtimeRoot, ['Scripts/conda-unpack-script.py', 'Scripts/conda-unpack.exe', 'bin/conda-unpack'])
}

/** On Windows the runner may be a program of its own; elsewhere it is a script of the runtime's Python. */
export function condaUnpackCommand(runner: string, runtimePython: string, targetPlatform: NodeJS.Platform) {
  const isScript = runner.endsWith('.py') || (targetPlatform !== 'win32' && basename(runner) === 'conda-unpack')
  return isScript ? { command: runtimePython, args: [runner] } : { command: runner, args: [] }
}

/** Python source for the prefix of long Windows paths. */
const LONG_PATH_PREFIX = String.raw`\\\\?\\`

export function repairTextRewrites(source: string): string {
  return source
    .replace(/(startswith\()"\\{2,}"(?=\))/g, `$1"${LONG_PATH_PREFIX}"`)
    .replace(/(= )"\\{2,}"(?= \+ os\.path\.abspath)/g, `$1"${LONG_PATH_PREFIX}"`)
    .replace(/(Path\()"\\{2,}"(?= \+ )/g, `$1"${LONG_PATH_PREFIX}"`)
    .replaceAll('using the "" prefix', `using the "${LONG_PATH_PREFIX}" prefix`)
}

/** The relocation takes the prefix of long Windows paths for a path of its own and damages it in one package. */
function repairCondaUnpackTextRewrites(runtimeRoot: string, logPath: string) {
  const packageRoot = join(runtimeRoot, 'Lib', 'site-packages', 'huggingface_hub')
  if (!existsSync(packageRoot)) return
  let repaired = 0
  for (const entry of readdirSync(packageRoot, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile() || !entry.name.endsWith('.py')) continue
    const path = join(entry.parentPath, entry.name)
    const source = readFileSync(path, 'utf8')
    const sound = repairTextRewrites(source)
    if (sound === source) continue
    writeFileSync(path, sound)
    repaired += 1
  }
  if (repaired > 0) tryAppendLog(logPath, `repaired conda-unpack text rewrites in ${repaired} huggingface_hub files`)
}

interface RunOptions {
  targetPlatform?: NodeJS.Platform
  signal?: AbortSignal
}

/** Fits a packed environment to the folder in which it lies. */
export async function runCondaUnpack(
  runtimeRoot: string,
  runtimePython: string,
  logPath: string,
  { targetPlatform = process.platform, signal }: RunOptions = {},
): Promise<void> {
  const runner = resolveCondaUnpackRunner(runtimeRoot)
  if (!runner) throw new Error(`Runtime requires conda-unpack but no runner was found under ${runtimeRoot}`)
  tryAppendLog(logPath, `running conda-unpack with ${runner}`)
  const { command, args } = condaUnpackCommand(runner, runtimePython, targetPlatform)
  const env = buildHermeticRuntimeEnv({ runtimeRoot })
  await spawnForOutput(command, args, { cwd: runtimeRoot, env, logPath, signal })
  repairCondaUnpackTextRewrites(runtimeRoot, logPath)
}
