/**
 * Remembers in a given storage which guides are hidden, with one flag for each scope and robot
 * type. Hiding and reading take a key that `operationGuidePreferenceKey` has built, while the
 * reset finds the keys again by their scope prefix.
 */
export const OPERATION_GUIDE_SCOPES = ['install-guide', 'camera-guide'] as const

export type OperationGuideScope = (typeof OPERATION_GUIDE_SCOPES)[number]

const scopePrefix = (scope: OperationGuideScope) => `vantorel.robotics.${scope}.`

export function operationGuidePreferenceKey(scope: OperationGuideScope, robotType: unknown): string {
  return (
    scopePrefix(scope) +
    (String(robotType ?? '')
      .trim()
      .toLowerCase() || 'unknown')
  )
}

export function operationGuideIsHidden(storage: Storage, key: string): boolean {
  return storage.getItem(key) === 'hidden'
}

export function hideOperationGuide(storage: Storage, key: string): void {
  storage.setItem(key, 'hidden')
}

/** Shows every guide again; returns how many had been hidden. */
export function resetOperationGuidePreferences(storage: Storage): number {
  // The keys are gathered before any is removed, because a removal during the walk would shift the
  // indexes and skip entries.
  const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '').filter((key) =>
    OPERATION_GUIDE_SCOPES.some((scope) => key.startsWith(scopePrefix(scope))),
  )
  for (const key of keys) storage.removeItem(key)
  return keys.length
}
