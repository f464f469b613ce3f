/*
 * Reads and changes the preferences kept in the world. An update is checked against a table with
 * one test per key before anything is written, so it is applied whole or not at all. Changing the
 * cloud environment also signs the account out.
 */
import type { Call, Route } from '../http/operation'
import { invalidRequest } from '../world/backend-error'
import type { Preferences } from '../world/world'

export const preferenceRoutes: Route[] = [
  ['GET', '/api/preferences', getPreferences],
  ['PATCH', '/api/preferences', updatePreferences],
  ['DELETE', '/api/preferences/language', resetLanguage],
]

/**
 * Only keys listed here can be set by a client. That leaves out language_configured, which the
 * handlers below manage themselves.
 */
const ALLOWED: { [Key in keyof Preferences]?: (value: unknown) => boolean } = {
  language: (value) => ['zh', 'en', 'ja', 'fr'].includes(value as string),
  auto_download_cloud_assets: (value) => typeof value === 'boolean',
  training_hardware_id: (value) => typeof value === 'string',
  run_hardware_id: (value) => typeof value === 'string',
  cloud_environment: (value) => value === 'production' || value === 'test',
  collection_sampling_defaults_version: (value) => typeof value === 'string',
  collection_sampling_robot_family: (value) => typeof value === 'string',
}

function getPreferences({ world }: Call) {
  return world.preferences
}

function updatePreferences({ world, body }: Call) {
  for (const [key, value] of Object.entries(body)) {
    // Object.hasOwn keeps inherited names such as "constructor" from being taken for a preference.
    const allows = Object.hasOwn(ALLOWED, key) && ALLOWED[key as keyof Preferences]
    if (!allows) throw invalidRequest(`There is no preference "${key}".`)
    if (!allows(value)) throw invalidRequest(`The preference "${key}" can't have this value.`)
  }
  // A session belongs to one cloud environment.
  if ('cloud_environment' in body && body.cloud_environment !== world.preferences.cloud_environment) {
    world.signedInAt = null
  }
  // Merged only after the comparison above, which needs the old environment.
  world.preferences = { ...world.preferences, ...body }
  if ('language' in body) world.preferences.language_configured = true
  return world.preferences
}

function resetLanguage({ world }: Call) {
  // Only the mark is taken back; the language itself keeps its value.
  world.preferences.language_configured = false
  return world.preferences
}
