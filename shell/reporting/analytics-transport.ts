import { request as requestHttps } from 'node:https'

const MAX_ANSWER_BYTES = 4096

export interface AnalyticsAnswer {
  /** A status from 200 to 299. */
  ok: boolean
  status: number
  /** Its beginning, when it is long. */
  body: string
}

/** Posts one batch. Its errors never name the address, which holds the secret. */
export function sendAnalyticsRequest({
  endpoint,
  payload,
  timeoutMs,
}: {
  endpoint: string
  payload: object
  timeoutMs: number
}): Promise<AnalyticsAnswer> {
  return new Promise((resolve, reject) => {
    const options = { method: 'POST', headers: { 'Content-Type': 'application/json' } }
    const request = requestHttps(endpoint, options, (response) => {
      const { statusCode: status = 0 } = response
      let kept = Buffer.alloc(0)
      response.on('data', (chunk: Buffer) => {
        if (kept.length < MAX_ANSWER_BYTES) kept = Buffer.concat([kept, chunk]).subarray(0, MAX_ANSWER_BYTES)
      })
      response.on('end', () => resolve({ ok: status >= 200 && status < 300, status, body: kept.toString('utf8') }))
      response.on('error', reject)
    })
    const timer = setTimeout(() => {
      reject(new Error('analytics request timed out'))
      request.destroy()
    }, timeoutMs).unref()
    request.on('error', reject)
    request.on('close', () => clearTimeout(timer))
    request.end(JSON.stringify(payload))
  })
}
