import { describe, expect, test } from 'vitest'
import { derivePageViewParams, sanitizeParams } from './analytics-parameters'

const JWT = 'eyJhbGciOiJIUzI1NiIsInR5cCI6IkpXVCJ9.eyJzdWIiOiIxMjM0NTY3ODkwIn0.dozjgNryP4J3jVmNHl0w5N_XgL0n3I9P'

describe('a parameter', () => {
  test.each([
    ['by a harmless name', { logo: 1, paths: 2, error_code: 'E7', success: false }],
    ['that is the page it happened on', { page_path: '#/device/setup' }],
    ['that is a whole id', { order_id: 'a|b~c:1.2-3' }],
  ])('%s is kept', (_, params) => {
    expect(sanitizeParams(params, 25)).toEqual(params)
  })

  test.each([
    ['a sensitive name', { error_message: 'x', log_path: 'x', device_id: 'x', serial_number: 'x', access_token: 'x' }],
    ['a name that the shell owns', { user_id: 'x', app_version: '1', fp: '1', client_id: 'x', ' session_id ': 'x' }],
    ['a malformed name', { Name: 1, _name: 1, 'na-me': 1, ['n'.repeat(41)]: 1, '': 1 }],
    ['no plain value', { a: null, b: Number.NaN, c: [1], d: { e: 1 }, f: '  ', g: undefined }],
    [
      'an address',
      { a: 'by ann.lee+x@mail.example.com today', b: 'https://a', c: 'rtsp://10.0.0.1/a', d: '_@a.example' },
    ],
    [
      'a place in the file system',
      { a: 'C:\\data', b: 'd:/x', c: '\\\\host\\a', d: '/etc', e: '../a', f: '~/a', g: './b' },
    ],
    ['a credential', { a: 'Bearer abc', b: 'bearer\tabc', c: JWT, d: ` ${JWT} ` }],
    ['half an id', { order_id: 'x'.repeat(101), robot_id: 'a b', task_id: 'a/b' }],
    ['a page path that is none', { page: 'device', page_path: '#/device?token=1' }],
  ])('with %s is dropped', (_, params) => {
    expect(sanitizeParams(params, 25)).toEqual({})
  })

  test('that is long is cut, and those beyond the limit are left out', () => {
    const params = { broken: null, first: 'x'.repeat(150), second: 2, third: 3 }
    expect(sanitizeParams(params, 2)).toEqual({ first: 'x'.repeat(100), second: 2 })
  })

  test('of a page that means harm is judged at once', () => {
    const params = { a: 'a.'.repeat(100_000), b: `${'a-'.repeat(100_000)}@`, c: `a@${'a.'.repeat(100_000)}1` }
    const started = performance.now()
    sanitizeParams(params, 25)
    expect(performance.now() - started).toBeLessThan(1000)
  })
})

test.each([
  { path: '#/DEVICE', page: '#/device' },
  { path: '#/remote', page: undefined },
  { path: '#/device/setup', page: undefined },
  { path: true, page: undefined },
])('a view of $path counts for the page $page', ({ path, page }) => {
  expect(derivePageViewParams({ page_path: path }).page).toBe(page)
})
