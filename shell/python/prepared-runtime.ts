/** What the shell reads of the payload's manifest when it starts the backend. */
export interface BackendManifest {
  backend_entry_module: string
  /** Without them the backend is told to "serve". */
  backend_entry_args?: string[]
  polvoarm_control_py?: { relative_path?: string } | null
}

/** Of every runtime that comes without a payload manifest. */
export const STANDARD_MANIFEST: BackendManifest = {
  backend_entry_module: 'backend.desktop_entry',
  backend_entry_args: ['serve'],
}

/** A Python environment that is ready to run the backend. */
export interface PreparedRuntime {
  manifest: BackendManifest
  runtimeRoot: string
  runtimePython: string
  /** The log of the preparation. */
  logPath: string
}
