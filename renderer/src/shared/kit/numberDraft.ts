/** Null for anything but a whole number above 0 in plain digits. */
export function positiveIntegerDraft(typed: string): number | null {
  const number = /^\d+$/.test(typed.trim()) ? Number(typed) : 0
  return Number.isSafeInteger(number) && number > 0 ? number : null
}
