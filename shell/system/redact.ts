const REDACTED = '<redacted>'

const SECRET_WORDS =
  'token|passw(?:or)?d|passphrase|secret|credentials?|dsn|(?:api|access|private)[ _-]?key|pairing[ _-]?code'
/** What a value may look like: quoted up to its closing quote, else up to a blank, comma or semicolon. */
const QUOTED = String.raw`(?<quote>\\*["'])(?<quotedBearer>bearer[ \t]+)?.*?(?<end>(?<!\\)\k<quote>|$)`
const BARE = String.raw`[^\s,;]+`

/**
 * Finds the value after a word: `token=x`, `"token": "x"`, `'token': b'x'` or, inside another text, `\"token\": \"x\"`.
 * Some values, such as lists, take the rest of the line.
 */
function secretAfter(word: string, { wholeLine = '[[({]', scheme = '(?!)' } = {}) {
  const name = String.raw`(?<name>(?:${word})(?:\\*["'])?[ \t]*[:=]>?[ \t]*(?:[bru]{1,2}(?=["']))?)`
  return new RegExp(`${name}(?:${QUOTED}|(?:${wholeLine}).*|(?:(?<bearer>bearer[ \\t]+)|${scheme})?${BARE})`, 'gim')
}

const SECRETS = [
  secretAfter('authorization', {
    wholeLine: String.raw`[[({]|digest[ \t]`,
    // Any scheme but "Bearer" goes with its credentials. A following `name=value` is the next entry of the line.
    scheme: String.raw`[a-z][a-z0-9-]*[ \t]+(?![\w.-]+=[^\s=,;])`,
  }),
  secretAfter('cookie', { wholeLine: '' }),
  secretAfter(`(?:${SECRET_WORDS})(?:(?<=passw(?:or)?d|secret)[\\w-]{0,40})?`),
  // Headers as pairs or in a list: `(b'Set-Cookie', b'sid=x')`, `["x-access-token", "x"]`.
  new RegExp(
    String.raw`(?<name>[[(,][ \t]*[bru]{0,2}\\*["'][\w-]{0,40}(?:authorization|cookie|${SECRET_WORDS})[\w-]{0,40}\\*["'],[ \t]*[bru]{0,2})${QUOTED}`,
    'gim',
  ),
  // On a command line, as text or as a list.
  new RegExp(
    `(?<name>--[\\w-]{0,40}(?:${SECRET_WORDS})(?:\\\\*["'],[ \\t]*|[ \\t]+))(?!-)(?:${QUOTED}|${BARE})`,
    'gim',
  ),
  /(?<name>\bbearer[ \t]+)[^\s,;"'\\]+/gi,
  // What is known by its form: tokens of the hub and of sign-ins, and a pairing code in a sentence.
  /(?<name>)\b(?:hf_\w{10,}|eyJ[\w-]+\.[\w-]+\.[\w-]+)/g,
  /(?<name>[Pp]airing.{0,100}?\b)[A-HJ-NP-Z2-9]{12}\b/g,
  // The user of an address, or its key.
  /(?<name>:\/\/)[^\s/"'<>]+(?<end>@)/g,
]

/** Takes credentials and the names of home folders out of a text. */
export function redact(text: string): string {
  let result = text
  for (const pattern of SECRETS) {
    result = result.replace(pattern, (...match) => {
      const { name, quote = '', quotedBearer = '', bearer = '', end = '' } = match.at(-1) as Record<string, string>
      return `${name}${quote}${quotedBearer}${bearer}${REDACTED}${end}`
    })
  }
  return result
    .replace(/([a-z]:\\+Users\\+)[^\\\r\n]+/gi, '$1<user>')
    .replace(/(\/(?:Users|home)\/)[^/\r\n]+/g, '$1<user>')
}

const SECRET_NAME = new RegExp(`authorization|cookie|${SECRET_WORDS}`, 'i')

const isSecretName = (value: unknown) => typeof value === 'string' && /^[\w-]+$/.test(value) && SECRET_NAME.test(value)

/** Redacts each value on its own, so that the record stays a record. */
export function redactRecord(value: unknown, secret = false): unknown {
  if (typeof value === 'string') return secret && value ? REDACTED : redact(value)
  if (typeof value === 'number') return secret ? REDACTED : value
  if (Array.isArray(value)) {
    // What follows a name may be its value: headers are kept as pairs, or all in one list.
    return value.map((entry, index) => redactRecord(entry, secret || isSecretName(value[index - 1])))
  }
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, entry]) => [redact(name), redactRecord(entry, secret || SECRET_NAME.test(name))]),
  )
}
