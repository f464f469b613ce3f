import { tryAppendLog } from '../system/log-retention'
import { type RunOptions, spawnForOutput } from '../system/spawn-for-output'
import { resolveRuntimePython } from './runtime-python'

export interface EnvironmentPackages {
  /** Brought up to date before anything is installed. */
  pip_bootstrap_dependencies?: string[]
  backend_dependencies?: string[]
  runtime_dependencies?: string[]
}

interface Host extends RunOptions {
  logPath: string
  env: NodeJS.ProcessEnv
  platform: NodeJS.Platform
}

export function hostPythonCandidates(platform: NodeJS.Platform): { command: string; args: string[] }[] {
  const plain = (command: string) => ({ command, args: [] })
  if (platform !== 'win32') return [plain('python3'), plain('python')]
  const launcher = ['-3.12', '-3.11', '-3.10'].map((version) => ({ command: 'py', args: [version] }))
  return [...launcher, plain('py'), plain('python'), plain('python3')]
}

async function findBootstrapPython({ platform, ...options }: Host) {
  const log = (message: string) => tryAppendLog(options.logPath, message)
  const override = options.env.WEBUI_DESKTOP_BOOTSTRAP_PYTHON
  if (override) return { command: override, args: [] }
  for (const candidate of hostPythonCandidates(platform)) {
    const name = [candidate.command, ...candidate.args].join(' ')
    try {
      await spawnForOutput(candidate.command, [...candidate.args, '--version'], options)
      log(`bootstrap python selected: ${name}`)
      return candidate
    } catch (error) {
      options.signal?.throwIfAborted()
      log(`bootstrap python unavailable: ${name} :: ${(error as Error).message}`)
    }
  }
  throw new Error('No suitable Python installation was found. Install Python 3.10+ and relaunch the app.')
}

/** Creates an environment with a Python of this computer and installs the packages. Returns its Python. */
export async function createPythonEnvironment(
  folder: string,
  packages: EnvironmentPackages,
  host: Host,
): Promise<string> {
  const { platform, ...options } = host
  const log = (message: string) => tryAppendLog(options.logPath, message)
  const { command, args } = await findBootstrapPython(host)
  log(`creating runtime at ${folder}`)
  await spawnForOutput(command, [...args, '-m', 'venv', folder], options)
  const python = resolveRuntimePython(folder)
  if (!python) throw new Error(`Runtime created at ${folder} but python executable was not found.`)

  const install = (...targets: string[]) => spawnForOutput(python, ['-m', 'pip', 'install', ...targets], options)
  log(`bootstrapping pip toolchain with ${python}`)
  await install('--upgrade', ...(packages.pip_bootstrap_dependencies ?? ['pip', 'setuptools', 'wheel']))
  const targets = [...(packages.backend_dependencies ?? []), ...(packages.runtime_dependencies ?? [])]
  log(`installing runtime dependencies: ${targets.join(', ')}`)
  if (targets.length > 0) await install(...targets)
  log(`runtime ready: ${python}`)
  return python
}
