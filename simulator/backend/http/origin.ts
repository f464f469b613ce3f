import type { IncomingMessage } from 'node:http'

const LOOPBACK = new Set(['127.0.0.1', 'localhost', '[::1]'])

function isLoopback(address: string) {
  return URL.canParse(address) && LOOPBACK.has(new URL(address).hostname)
}

/**
 * Whether a request may come in: from the shell's own pages (files, whose origin is "null"), from a development
 * server on this machine, or from a program that is no page. The host name is checked too, so that a foreign name
 * that was made to point at this machine opens nothing.
 */
export function isWelcome({ headers: { origin, host } }: IncomingMessage) {
  return isLoopback(`https://${host}`) && (origin === undefined || origin === 'null' || isLoopback(origin))
}
