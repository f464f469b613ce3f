import { randomInt } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { asRecord, readJson } from '../system/json-record'
import { replaceFile } from '../system/replace-file'

interface Dependencies {
  packaged: boolean
  resourcesPath: string | null
  /** Holds package.json, and in a development run the folder `edge-agent`. */
  applicationFolder: string
  userDataRoot: () => string
  /** The folder of the packaged backend, if there is one. */
  backendPayloadRoot: () => string | null
  /** Read at each use. */
  env: NodeJS.ProcessEnv
  log: (message: string) => void
}

export type SeedResult = { ok: true; configPath: string } | { ok: false; reason: string }

const ALPHABET = '0123456789abcdefghijklmnopqrstuvwxyz'
const randomText = (length: number) => Array.from({ length }, () => ALPHABET[randomInt(ALPHABET.length)]).join('')

/** The configuration text with the keys that it lacks; a key that is there keeps its value. */
function withIdentityKeys(text: string, deviceSecret: string): string {
  const lines = (text.endsWith('\n') ? text : `${text}\n`).split('\n')
  const keys = [
    ['runMode', 'auto'],
    ['deviceId', `edge-${randomText(6)}`],
    ['deviceSecret', JSON.stringify(deviceSecret || `edge-${randomText(20)}`)],
  ] as const
  const missing = keys.filter(([key]) => !lines.some((line) => line.startsWith(`${key}:`)))
  return missing.length === 0 ? text : [...lines, ...missing.map(([key, value]) => `${key}: ${value}`)].join('\n')
}

/** Keeps this installation's copy of the edge agent's settings, with an identity of its own. */
export function createEdgeAgentConfiguration(dependencies: Dependencies) {
  const { packaged, env } = dependencies
  const setting = (name: string) => (env[name] ?? '').trim()

  function embeddedDesktopEnvironment(): string {
    const root = dependencies.backendPayloadRoot()
    if (!root) return ''
    try {
      const { desktop_environment: name } = asRecord(readJson(join(root, 'desktop-environment.json')))
      return typeof name === 'string' ? name : ''
    } catch {
      return '' // Without that file the build kind decides.
    }
  }

  function resolveEdgeAgentProfile(): string {
    const override = setting('WEBUI_EDGE_AGENT_PROFILE')
    if (override) return override
    const environment = setting('DESKTOP_ENVIRONMENT') || embeddedDesktopEnvironment() || (packaged ? 'prod' : 'test')
    return environment === 'prod' || environment === 'production' ? 'prod' : 'test'
  }

  function edgeAgentConfigDir(): string {
    const override = setting('WEBUI_EDGE_AGENT_ROOT')
    const own = override && join(resolve(override), 'config')
    return own && existsSync(own) ? own : join(dependencies.userDataRoot(), 'edge-agent', 'config')
  }

  function edgeAgentTemplateConfigPath(name: string): string | null {
    if (setting('WEBUI_EDGE_AGENT_ROOT')) return null
    const base = packaged ? dependencies.resourcesPath : dependencies.applicationFolder
    return base && join(base, 'edge-agent', 'config', name)
  }

  return {
    resolveEdgeAgentProfile,
    edgeAgentConfigDir,

    seedEdgeAgentProfile(): SeedResult {
      const name = `${resolveEdgeAgentProfile()}.yaml`
      const configFolder = edgeAgentConfigDir()
      const configPath = join(configFolder, name)
      try {
        const source = [configPath, edgeAgentTemplateConfigPath(name)].find((path) => path && existsSync(path))
        if (!source) return { ok: false, reason: 'no-config-template' }
        const text = readFileSync(source, 'utf8')
        const seeded = withIdentityKeys(text, setting('WEBUI_EDGE_DEVICE_SECRET'))
        if (source !== configPath || seeded !== text) {
          replaceFile(configPath, seeded)
        }
        return { ok: true, configPath }
      } catch (error) {
        const { code = 'unknown', message } = error as NodeJS.ErrnoException
        dependencies.log(`edge-agent seed write failed: [${code}] ${message}`)
        return { ok: false, reason: `seed-write-failed:${code}` }
      }
    },
  }
}

export type EdgeAgentConfiguration = ReturnType<typeof createEdgeAgentConfiguration>
