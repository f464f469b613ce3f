/*
 * Reads single fields from a request's JSON object and throws `invalidRequest`, naming the field,
 * when a value does not fit, so operations get checked values.
 */
import { invalidRequest } from '../world/backend-error'

type Body = Record<string, unknown>

/** A trimmed text that must be there and say something. */
export function requiredText(body: Body, field: string): string {
  const text = optionalText(body, field)
  // Blanks alone count as missing too: "  " is trimmed to an empty text.
  if (!text) throw invalidRequest(`"${field}" is missing.`)
  return text
}

export function optionalText(body: Body, field: string): string | undefined {
  const value = body[field]
  if (value === undefined) return undefined
  if (typeof value !== 'string') throw invalidRequest(`"${field}" must be a text.`)
  return value.trim()
}

export function oneOf<Choice extends string>(body: Body, field: string, choices: readonly Choice[]): Choice {
  const value = body[field]
  const choice = choices.find((candidate) => candidate === value)
  if (choice === undefined) throw invalidRequest(`"${field}" must be one of: ${choices.join(', ')}.`)
  return choice
}

export function positiveNumber(body: Body, field: string): number {
  const value = body[field]
  // Written as a negation so that NaN, which fails every comparison, is refused as well.
  if (typeof value !== 'number' || !(value > 0)) throw invalidRequest(`"${field}" must be a number above 0.`)
  return value
}
