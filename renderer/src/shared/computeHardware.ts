/*
 * Reads the identity of compute hardware from a record that may be absent, and derives from it the
 * id by which jobs refer to it.
 */
import { firstPresent, type JsonObject, str } from './records/record'

type MaybeHardware = JsonObject | null | undefined

const read = (hardware: MaybeHardware, ...names: string[]) => str(firstPresent(hardware ?? {}, ...names), '')

export const computeHardwareId = (hardware: MaybeHardware) => read(hardware, 'hardware_id', 'hardwareId', 'id')

/**
 * Either the id or the first present of gpu and device may say "local", in any case.
 */
export const isLocalComputeHardware = (hardware: MaybeHardware) =>
  [computeHardwareId(hardware), read(hardware, 'gpu', 'device')].some((text) => text.toLowerCase() === 'local')

/** What jobs, runs and the preferences name it by. */
export const computeHardwareTargetId = (hardware: MaybeHardware) =>
  computeHardwareId(hardware) || (isLocalComputeHardware(hardware) ? 'local' : '')
