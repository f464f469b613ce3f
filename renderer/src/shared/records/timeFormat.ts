const formats = new Map<string, Intl.DateTimeFormat>()

/** Each kind of text is prepared once: that takes longer than writing a hundred times. */
export function timeFormat(locale: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = `${locale} ${JSON.stringify(options)}`
  const known = formats.get(key) ?? new Intl.DateTimeFormat(locale, options)
  formats.set(key, known)
  return known
}
