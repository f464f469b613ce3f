export function newBillingIdempotencyKey(prefix: string): string {
  return `${prefix}-${crypto.randomUUID()}`
}

/**
 * One key for each change until it has succeeded, so that a change whose answer was lost is not made twice. A key is
 * built from the scope alone: what the operator typed, such as a code, never gets into one.
 */
export function createBillingMutationKeys() {
  const keys = new Map<string, string>()
  return {
    billingMutationKey(scope: string): string {
      const key = keys.get(scope) ?? newBillingIdempotencyKey(`desktop-${scope.split(':')[0] || 'billing'}`)
      keys.set(scope, key)
      return key
    },
    clearBillingMutationKey(scope: string): void {
      keys.delete(scope)
    },
  }
}

export type BillingMutationKeys = ReturnType<typeof createBillingMutationKeys>
