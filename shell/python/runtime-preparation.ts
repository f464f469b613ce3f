/*
 * Finds or creates a Python runtime for a development run and returns its interpreter, root,
 * manifest and log path. A Python named by the developer comes first, then the folder prepared by
 * an earlier start, then the payload's folder or archive, and last an environment built from
 * packages. What one start leaves for the next is kept on disk: a ".preparing" file marks
 * unfinished work, and markers written at the end vouch for finished work. A prepared folder that
 * fails its checks is normally filled again, but an abort or a foreign Python ends the call.
 */
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import type { StorageLayout } from '../installation/storage-layout'
import { asRecord, readJson } from '../system/json-record'
import { tryAppendLog } from '../system/log-retention'
import { spawnForOutput } from '../system/spawn-for-output'
import {
  type BundledRuntime,
  bootstrapMarkerMatchesRuntime,
  bundledRuntimeReadyMarkerMatches,
  installerBootstrapMarkerPath,
  type PreparedFolder,
  parseRuntimeVersionFromArchiveName,
  readRuntimeIdentity,
  runtimeIdentitiesMatch,
  writeBundledRuntimeReadyMarker,
  writeInstallerBootstrapMarker,
} from './bundled-runtime'
import { copyDirectorySync } from './copy-runtime-folder'
import { clearRuntimeQuarantine, resignRuntimeForMac } from './mac-runtime-signing'
import { type BackendManifest, type PreparedRuntime, STANDARD_MANIFEST } from './prepared-runtime'
import { createPythonEnvironment, type EnvironmentPackages } from './python-environment'
import { externalPythonPollutionMessage, looksLikeExternalPythonPollution } from './runtime-env'
import { resolveCondaUnpackRunner, resolveRuntimePython, runCondaUnpack } from './runtime-python'

/**
 * The payload's JSON is cast to this type without a check of its fields, so optional ones are
 * tested where they are used.
 */
interface PayloadManifest extends BackendManifest, EnvironmentPackages {
  bundled_runtime?: BundledRuntime | null
  runtime_dir_name?: string
  bootstrap_strategy?: string
}

/** Where the operator sees how far the preparation is. */
interface StartupStatus {
  /**
   * Reported by the archive route, before the extraction and before conda-unpack.
   */
  updateBackendStartupStatus(step: { starting: boolean; phase: string; progress: number; message: string }): void
}

interface Dependencies {
  /**
   * Asked on each call of ensureRuntime, so a changed layout takes effect at the next one.
   */
  layout: () => StorageLayout
  status: StartupStatus
  platform?: NodeJS.Platform
  env?: NodeJS.ProcessEnv
}

/** PowerShell parses whatever follows a command as code, so the paths travel in the environment. */
export function zipExtractionCommand(archive: string, destination: string) {
  // The caller must add env to the environment of the process, or the script finds no paths.
  // LiteralPath keeps square brackets in a file name from acting as wildcards.
  return {
    command: 'powershell.exe',
    args: [
      '-NoProfile',
      '-NonInteractive',
      '-ExecutionPolicy',
      'Bypass',
      '-Command',
      'Expand-Archive -LiteralPath $env:VANTOREL_ARCHIVE -DestinationPath $env:VANTOREL_DESTINATION -Force',
    ],
    env: { VANTOREL_ARCHIVE: archive, VANTOREL_DESTINATION: destination },
  }
}

/** Makes a runtime ready for a development run, from the payload or from a Python of this computer. */
export function createRuntimePreparation({
  layout,
  status,
  platform = process.platform,
  env = process.env,
}: Dependencies) {
  /** The signal ends a preparation under way; the next start begins it again. */
  async function ensureRuntime(payloadRoot: string, logsDir: string, signal?: AbortSignal): Promise<PreparedRuntime> {
    const logPath = join(logsDir, 'runtime-bootstrap.log')
    const log = (message: string) => tryAppendLog(logPath, message)

    const explicitPython = env.WEBUI_DESKTOP_RUNTIME_PYTHON?.trim()
    // A blank value counts as unset. Otherwise this route ends here: the payload's manifest is not
    // read and no marker is written.
    if (explicitPython) {
      const runtimePython = resolve(explicitPython)
      if (!existsSync(runtimePython)) throw new Error(`Development runtime Python does not exist: ${runtimePython}`)
      log(`using development runtime: ${runtimePython}`)
      // The root is taken to be two levels above the interpreter, so /mine/bin/python gives /mine.
      return { manifest: STANDARD_MANIFEST, runtimeRoot: dirname(dirname(runtimePython)), runtimePython, logPath }
    }

    // Fields of the payload replace the standard ones, and those it leaves out keep the standard
    // value.
    const manifest = {
      ...STANDARD_MANIFEST,
      ...asRecord(readJson(join(payloadRoot, 'manifest.json'))),
    } as PayloadManifest
    const bundle = manifest.bundled_runtime
    const requiresCondaUnpack = bundle?.requires_conda_unpack === true
    const payloadFolder =
      bundle?.type === 'directory' ? join(payloadRoot, bundle.relative_path?.trim() || 'runtime') : null
    const identity = payloadFolder === null ? null : readRuntimeIdentity(payloadFolder)
    // Checked before anything on disk is touched. Without an identity, a later start could not
    // tell whether its prepared copy still belongs to this payload.
    if (payloadFolder && !identity) {
      throw new Error(`Bundled Runtime directory is missing a valid runtime identity: ${payloadFolder}`)
    }
    const archiveVersion =
      bundle?.type === 'archive' ? parseRuntimeVersionFromArchiveName(bundle.archive_name?.trim() ?? '') : ''
    // An archive such as runtime-linux-x64-1.2.0-rc1.tar.gz gives ".runtime-1.2.0-rc1", so each
    // version has its own folder. An empty version adds no suffix, and those runtimes share one
    // folder.
    const folderName = [manifest.runtime_dir_name || '.runtime', archiveVersion].filter(Boolean).join('-')
    const { runtimesRoot, shellRoot } = layout()
    const preparedRoot = join(runtimesRoot, folderName)
    // Describes the folder to the bootstrap marker. The marker is written from and compared with
    // this one object, so a change of bundle or version shows as a mismatch.
    const prepared: PreparedFolder = {
      shellRoot,
      version: identity?.version ?? archiveVersion,
      runtimeRoot: preparedRoot,
      bundle: payloadFolder
        ? bundle?.relative_path?.trim() || 'runtime'
        : (bundle?.type === 'archive' && bundle.archive_name?.trim()) || '',
      identity,
    }

    // Lies beside the folder and not in it, because the work may delete the folder while the mark
    // has to stay.
    const preparingPath = `${preparedRoot}.preparing`

    /** A folder that is being filled looks like a finished one from its first files on, also to the next start. */
    async function fill(work: () => Promise<string>): Promise<PreparedRuntime> {
      mkdirSync(runtimesRoot, { recursive: true })
      // Written before the work touches the folder, so that even a killed process leaves the mark
      // behind.
      writeFileSync(preparingPath, `${new Date().toISOString()}\n`)
      // The old marker must go first, or it would vouch for the new, half-filled content.
      rmSync(installerBootstrapMarkerPath(prepared), { force: true })
      const runtimePython = await work()
      // Reached only if the work succeeded. After an error or an abort the file stays, and the
      // next start refuses to reuse the folder.
      rmSync(preparingPath)
      return { manifest, runtimeRoot: preparedRoot, runtimePython, logPath }
    }

    const condaUnpack = (runtimeRoot: string, runtimePython: string) =>
      runCondaUnpack(runtimeRoot, runtimePython, logPath, { targetPlatform: platform, signal })

    function requirePython(runtimeRoot: string, otherwise: string) {
      const runtimePython = resolveRuntimePython(runtimeRoot)
      if (!runtimePython) throw new Error(otherwise)
      return runtimePython
    }

    async function reusePrepared(runtimePython: string): Promise<PreparedRuntime> {
      // Not the end of the call: ensureRuntime catches this error and the next one, logs them and
      // prepares the runtime anew.
      if (existsSync(preparingPath)) throw new Error('the last preparation of this runtime did not finish')
      // Applies to payload folders alone, since identity is null for archives and packages.
      if (identity && !runtimeIdentitiesMatch(readRuntimeIdentity(preparedRoot), identity)) {
        throw new Error('cached Runtime identity does not match packaged Runtime identity')
      }
      const complete = bootstrapMarkerMatchesRuntime(prepared)
      // The step is skipped only if the marker matches and the conda-unpack runner can be found.
      // If either is missing, it runs again.
      if (requiresCondaUnpack && !(complete && resolveCondaUnpackRunner(preparedRoot))) {
        await condaUnpack(preparedRoot, runtimePython)
      }
      // Written after conda-unpack has succeeded, never before. An environment built from packages
      // has no bundle and so gets no marker.
      if (bundle && !complete) {
        writeInstallerBootstrapMarker(prepared)
        log('wrote installer bootstrap marker after successful runtime preparation')
      }
      log(`runtime already present: ${runtimePython}`)
      return { manifest, runtimeRoot: preparedRoot, runtimePython, logPath }
    }

    function copyRuntime(source: string) {
      return fill(async () => {
        log(`copying bundled runtime to writable userData location: ${source} -> ${preparedRoot}`)
        // The copy is synchronous, so an abort cannot interrupt it.
        copyDirectorySync(source, preparedRoot, platform)
        const runtimePython = requirePython(
          preparedRoot,
          `Copied bundled runtime is missing python executable: ${preparedRoot}`,
        )
        // On macOS the quarantine is cleared before conda-unpack starts the copied interpreter.
        // Signing comes afterwards, because conda-unpack rewrites files and a signature made
        // earlier would no longer match them.
        if (platform === 'darwin') await clearRuntimeQuarantine(preparedRoot, logPath, { signal })
        if (requiresCondaUnpack) await condaUnpack(preparedRoot, runtimePython)
        if (platform === 'darwin') await resignRuntimeForMac(preparedRoot, logPath, { signal })
        // Last, so the marker stands for a runtime that has passed every step.
        writeInstallerBootstrapMarker(prepared)
        log('wrote runtime bootstrap marker after successful directory runtime preparation')
        log(`using copied bundled runtime: ${runtimePython}`)
        return runtimePython
      })
    }

    // Uses the payload folder itself, without a copy and so without fill. A separate ready marker
    // in the shell's folder records that conda-unpack has run for this root.
    async function runInPlace(runtimeRoot: string, runtimePython: string): Promise<PreparedRuntime> {
      if (requiresCondaUnpack) {
        const readyMarker = join(shellRoot, bundle?.ready_marker_name || 'bundled-runtime-ready.json')
        const ready = bundledRuntimeReadyMarkerMatches(readyMarker, runtimeRoot)
        if (!ready || !resolveCondaUnpackRunner(runtimeRoot)) {
          await condaUnpack(runtimeRoot, runtimePython)
          // Follows the step it records: if conda-unpack fails, no marker is written and the next
          // start tries again.
          writeBundledRuntimeReadyMarker(readyMarker, runtimeRoot)
        }
      }
      log(`using bundled runtime in place: ${runtimePython}`)
      return { manifest, runtimeRoot, runtimePython, logPath }
    }

    async function restoreArchive({ archive_name, format = 'unknown' }: BundledRuntime): Promise<PreparedRuntime> {
      // The checks of name, file and format come before fill, so a faulty payload leaves an
      // earlier prepared folder and its marker untouched.
      const archive = archive_name && join(payloadRoot, archive_name.trim())
      if (!archive || !existsSync(archive)) {
        throw new Error(`Bundled runtime archive not found: ${archive || '<missing archive name>'}`)
      }
      if (format !== 'zip' && format !== 'tar.gz') throw new Error(`Unsupported bundled runtime format: ${format}`)
      return fill(async () => {
        // Files left from a partial extraction would otherwise mix with the new ones. The empty
        // folder is made again because tar does not create its target.
        rmSync(preparedRoot, { recursive: true, force: true })
        mkdirSync(preparedRoot)
        status.updateBackendStartupStatus({
          starting: true,
          phase: 'extract-runtime',
          progress: 35,
          message: 'Extracting bundled runtime...',
        })
        log(`extracting bundled runtime ${archive} -> ${preparedRoot}`)
        const extraction =
          format === 'zip'
            ? zipExtractionCommand(archive, preparedRoot)
            : { command: 'tar', args: ['-xzf', archive, '-C', preparedRoot], env: {} }
        // The full environment is passed along with the two paths, since tar and PowerShell have
        // to be found through PATH.
        await spawnForOutput(extraction.command, extraction.args, {
          signal,
          cwd: dirname(archive),
          env: { ...env, ...extraction.env },
          logPath,
        })
        // An archive can unpack without an error and still hold no interpreter where one is
        // expected.
        const runtimePython = requirePython(
          preparedRoot,
          `Bundled runtime extracted to ${preparedRoot} but python executable was not found.`,
        )
        if (requiresCondaUnpack) {
          status.updateBackendStartupStatus({
            starting: true,
            phase: 'conda-unpack',
            progress: 65,
            message: 'Initializing runtime paths...',
          })
          await condaUnpack(preparedRoot, runtimePython)
        }
        // After conda-unpack, so that a failure there leaves no marker behind.
        writeInstallerBootstrapMarker(prepared)
        log(`bundled runtime restored: ${runtimePython}`)
        return runtimePython
      })
    }

    function createEnvironment() {
      return fill(() => {
        // Starts from nothing, so packages of an earlier, interrupted installation cannot remain.
        rmSync(preparedRoot, { recursive: true, force: true })
        return createPythonEnvironment(preparedRoot, manifest, { signal, cwd: payloadRoot, env, logPath, platform })
      })
    }

    const presentPython = resolveRuntimePython(preparedRoot)
    // The interpreter's presence is merely a reason to try. It is among the first files to arrive,
    // so reusePrepared decides whether the folder is complete.
    if (presentPython) {
      try {
        // The await is needed: a promise returned without it would reject outside this try block,
        // and nothing would be reinstalled.
        return await reusePrepared(presentPython)
      } catch (error) {
        // An abort also arrives as an error here. Without this line it would pass for a damaged
        // folder and start a new installation.
        signal?.throwIfAborted()
        const { message } = error as Error
        const culprit = looksLikeExternalPythonPollution(message, preparedRoot)
        // Preparing the folder again would not remove the foreign Python, so the user is told what
        // to change instead.
        if (culprit) throw new Error(externalPythonPollutionMessage(culprit, preparedRoot))
        log(`runtime preparation failed, reinstalling: ${message}`)
      }
    }
    if (payloadFolder) {
      const payloadPython = requirePython(
        payloadFolder,
        `Bundled runtime directory is missing python executable: ${payloadFolder}`,
      )
      // Windows runs the payload where it lies, while other platforms work on a copy in the
      // runtimes folder.
      return platform === 'win32' ? runInPlace(payloadFolder, payloadPython) : copyRuntime(payloadFolder)
    }
    // Whatever is not a directory is treated as an archive, so an unknown type fails there if it
    // names no archive file.
    if (bundle) return restoreArchive(bundle)
    // A missing strategy counts as the strict one, so building from packages has to be allowed by
    // naming another.
    if ((manifest.bootstrap_strategy ?? 'bundled-runtime-only') === 'bundled-runtime-only') {
      throw new Error(
        `This ${platform} package requires a bundled LeRobot runtime, but no bundled runtime was found in desktop-sidecar.`,
      )
    }
    return createEnvironment()
  }

  return { ensureRuntime }
}
