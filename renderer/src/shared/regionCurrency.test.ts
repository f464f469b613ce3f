/*
 * Runs the region lookup against a faked service and checks that every outcome settles on a
 * currency, with USD for anything but China. The module keeps its result for as long as it is
 * loaded, so each row loads a fresh copy after the stubs are in place.
 */
import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
})

test.each<[string, () => Promise<Response>, string]>([
  ['China', async () => Response.json({ country: ' cn ' }), 'CNY'],
  ['another country', async () => Response.json({ country: 'FR' }), 'USD'],
  ['no text', async () => Response.json({ country: 86 }), 'USD'],
  ['an error', async () => Response.json({ country: 'CN' }, { status: 500 }), 'USD'],
  ['a page of HTML', async () => new Response('<html>'), 'USD'],
  ['no reply', () => Promise.reject(new TypeError('Failed to fetch')), 'USD'],
])('a region service that answers %s, asked once', async (_, answer, currency) => {
  vi.stubEnv('VITE_REGION_SERVICE_URL', 'https://region.example')
  const ask = vi.fn(answer)
  vi.stubGlobal('fetch', ask)
  // Without this, the second row would get the module of the first, with its currency already
  // detected.
  vi.resetModules()
  const region = await import('./regionCurrency')
  expect([region.currentRegionCurrency(), region.isRegionCurrencyReady()]).toEqual(['USD', false])
  // Both calls start before the answer is there and must share one request.
  expect(await Promise.all([region.detectRegionCurrency(), region.detectRegionCurrency()])).toEqual([
    currency,
    currency,
  ])
  expect([region.currentRegionCurrency(), region.isRegionCurrencyReady()]).toEqual([currency, true])
  expect(ask).toHaveBeenCalledExactlyOnceWith(
    'https://region.example/timezone',
    expect.objectContaining({ credentials: 'omit' }),
  )
})

test('credits have one scale in every region', async () => {
  const { billingCreditsToDesktop } = await import('./regionCurrency')
  // 68493 ledger credits make 100 on display, so 136986 make 200.
  expect([68493, 136986, 0].map((credits) => billingCreditsToDesktop(credits, 'USD'))).toEqual([100, 200, 0])
})
