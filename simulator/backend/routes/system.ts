import type { Route } from '../operation'

export const systemRoutes: Route[] = [
  ['GET', '/api/health', () => ({ status: 'ok' })],
  ['GET', '/api/version', getVersion],
  ['GET', '/api/calibration/active', () => ({ job: null })],
]

function getVersion() {
  const version = process.env.WEBUI_PRODUCT_VERSION || '0.0.0'
  return { version, app_version: version, platform: process.platform, build_tag: 'simulated' }
}
