import { asRecord, firstPresent } from '../records/record'
import { describeApiError, stringValue } from '.'

/** A part of a screen's data that is missing or degraded; the key is the resource's name, or a dotted one below it. */
export interface ResourceWarning {
  key: string
  message: string
}

type Loaders = Record<string, () => Promise<unknown>>

type LoadedResources<Named extends Loaders, Defaults> = {
  [Name in keyof Named]: Awaited<ReturnType<Named[Name]>> | Defaults[Name & keyof Defaults]
} & { warnings: ResourceWarning[] }

/** Runs all loaders side by side. One that fails gives its default and a warning, and harms no other; never rejects. */
export async function loadOptionalResources<
  Named extends Loaders,
  const Defaults extends { readonly [Name in keyof Named]: unknown },
>(loaders: Named, defaults: Defaults): Promise<LoadedResources<Named, Defaults>> {
  const resources = await Promise.all(
    Object.entries(loaders).map(async ([name, load]) => {
      try {
        return { name, value: await load(), failure: [] }
      } catch (error) {
        console.warn(`[api:${name}] optional backend request failed`, error)
        return { name, value: defaults[name], failure: [{ key: name, message: describeApiError(error) }] }
      }
    }),
  )
  const warnings = resources.flatMap(({ name, value, failure }) => {
    const reported = collectResourceWarnings(name, value)
    logResourceWarnings(name, reported)
    return [...reported, ...failure]
  })
  const values = Object.fromEntries(resources.map(({ name, value }) => [name, value]))
  return { ...values, warnings } as LoadedResources<Named, Defaults>
}

/** The warnings that a payload carries about itself. */
export function collectResourceWarnings(resourceKey: string, value: unknown): ResourceWarning[] {
  const payload = asRecord(value)
  const warnings = [payload.warnings, asRecord(payload[resourceKey]).warnings]
    .flatMap((list) => (Array.isArray(list) ? list : []))
    .map((item) => readWarning(resourceKey, item))
    .filter(({ message }) => message)
  return warnings.filter(
    ({ key, message }, index) =>
      index === warnings.findIndex((other) => other.key === key && other.message === message),
  )
}

function readWarning(resourceKey: string, value: unknown): ResourceWarning {
  const warning = asRecord(value)
  const key = stringValue(warning.key)
  const isWhole = key === resourceKey || key.includes('.')
  return {
    key: isWhole ? key : [resourceKey, key].filter(Boolean).join('.'),
    message: stringValue(firstPresent(warning, 'user_message', 'userMessage', 'message')),
  }
}

/** Whether a resource, or something below it, is degraded: "setup.cameras" answers for "setup" and for "cameras". */
export function hasResourceWarning(warnings: readonly ResourceWarning[] | undefined, resourceKey: string): boolean {
  return (warnings ?? []).some(({ key }) => stringValue(key).split('.').includes(resourceKey))
}

export function logResourceWarnings(scope: string, warnings: readonly ResourceWarning[]): void {
  if (warnings.length > 0) console.warn(`[api:${scope}] backend resource warning`, warnings)
}
