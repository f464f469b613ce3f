/*
 * Pins down the code, the retry flag and the network details that a failure reason leads to, and
 * how the diagnostic excerpt is cut or filled in.
 */
import { expect, test } from 'vitest'
import { classifyBackendStartupError } from './backend-startup-error'

const wait = 'timed out waiting for https://127.0.0.1:18100'

// ECONNREFUSED with backend-process-exited still gives 1000, because the message decides only for
// backend-unreachable. There the lower-case econnrefused wins over "timed out" in the same text,
// while the message with status 503 matches the timeout alone.
test.each([
  { reason: 'backend-port-in-use-incompatible', message: '', code: 1020, retryable: true },
  { reason: 'stale-sidecar-port-reclaim-failed', message: '', code: 1020, retryable: true },
  { reason: 'data-folder-in-use', message: '', code: null, retryable: true },
  { reason: 'backend-process-exited', message: 'ECONNREFUSED', code: 1000, retryable: true },
  { reason: 'ensure-backend-exception', message: '', code: 1000, retryable: false },
  { reason: 'backend-incompatible', message: '', code: 1000, retryable: false },
  {
    reason: 'backend-unreachable',
    message: `${wait}: connect econnrefused 127.0.0.1:18100`,
    code: 1039,
    retryable: true,
    failure: 'connect_failed',
  },
  {
    reason: 'backend-unreachable',
    message: `${wait}: health check returned status 503`,
    code: 1040,
    retryable: true,
    failure: 'timeout',
  },
  { reason: 'backend-unreachable', message: 'bad record', code: 1039, retryable: true, failure: 'network' },
] as const)('$reason "$message" is code $code', ({ reason, message, code, retryable, ...expected }) => {
  const context = { base_url: 'http://127.0.0.1:1', pid: 7 }
  const error = classifyBackendStartupError({ reason, debugMessage: message, context })
  expect(error).toMatchObject({ code, retryable, context })
  // Rows without a failure expect network to be undefined. The http in the context's address
  // differs from the https fallback, so a match proves that the protocol was read from the
  // context.
  expect(error.context.network).toEqual(
    'failure' in expected ? expect.objectContaining({ failure: expected.failure, protocol: 'http' }) : undefined,
  )
})

test('the excerpt is bounded and says when something is missing', () => {
  const excerptOf = (debugMessage?: string) =>
    classifyBackendStartupError({ reason: 'ensure-backend-exception', debugMessage }).diagnostics
  expect(excerptOf('x'.repeat(5000))).toEqual({
    excerpt: 'x'.repeat(1200),
    key_lines: ['x'.repeat(1200)],
    truncated: true,
  })
  expect(excerptOf()).toMatchObject({ excerpt: 'No diagnostic message was recorded.', truncated: false })
})
