/** A camera's source as the backend keeps it: device numbers are numbers, paths are texts. */
export function cameraBindingPayload<Empty extends string | null>(
  source: string,
  emptyValue: Empty,
): string | number | Empty {
  const text = source.trim()
  if (!text) return emptyValue
  return /^-?\d+$/.test(text) ? Number(text) : text
}

export function cameraStableBindingPayload(stableId: string): string | null {
  return stableId.trim() || null
}
