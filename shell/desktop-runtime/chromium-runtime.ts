import type { DesktopRuntime } from './port'

export interface ChromiumRuntimeOptions {
  /** Holds package.json. In an installed package it is the folder `app` of the resources folder. */
  applicationFolder: string
}

/** Create it before anything changes the process environment: a relaunch starts from the environment found here. */
export declare function createChromiumRuntime(options: ChromiumRuntimeOptions): DesktopRuntime
