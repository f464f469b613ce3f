import type { Webui } from './webui'

declare global {
  interface Window {
    /** Only in the shell's window, hence every member may be missing. */
    readonly webui?: Partial<Webui>
  }
}
