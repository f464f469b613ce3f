import { stringValue } from './apiError'

const BACKEND_PORT = 18100

/** The backend's base address, read afresh each time: the shell may give another one after a reload. */
export function getBackendBaseUrl(): string {
  const configured = stringValue(window.webui?.backendBaseUrl)
  if (configured) return configured
  const { protocol, hostname } = window.location
  if (protocol === 'file:') return `https://127.0.0.1:${BACKEND_PORT}`
  const scheme = /^(127\.0\.0\.1|localhost|\[::1\])$/.test(hostname) ? 'https:' : protocol
  return `${scheme}//${hostname}:${BACKEND_PORT}`
}

export function joinBackendUrl(base: string, path: string): string {
  return base.replace(/\/$/, '') + path
}

export function backendWebSocketUrl(path: string): string {
  const url = new URL(path, getBackendBaseUrl())
  url.protocol = url.protocol === 'https:' ? 'wss:' : 'ws:'
  return url.href
}

/** The https form of a plain loopback address, or null: there the backend may speak TLS, which plain http cannot see. */
export function httpsFormOf(base: string): string | null {
  return /^http:\/\/(127\.0\.0\.1|localhost|\[::1\])(?=[:/]|$)/i.test(base) ? base.replace(/^http:/i, 'https:') : null
}
