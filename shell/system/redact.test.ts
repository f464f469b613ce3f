import { expect, test } from 'vitest'
import { redact, redactRecord } from './redact'

test.each([
  ['Authorization: Bearer eyJ.x.y next', 'Authorization: Bearer <redacted> next'],
  ['authorization=abc123 status=401', 'authorization=<redacted> status=401'],
  ['Authorization: Basic Zm9vYg==, x', 'Authorization: <redacted>, x'],
  [`{'Authorization': 'Bearer a', 'Accept': '*'}`, `{'Authorization': 'Bearer <redacted>', 'Accept': '*'}`],
  ['password=abc, rest; more', 'password=<redacted>, rest; more'],
  ['"access_token": "eyJ", "n": 1}', '"access_token": "<redacted>", "n": 1}'],
  [`'password': 'two words, one; secret' end`, `'password': '<redacted>' end`],
  [`'token': b'two words' end`, `'token': b'<redacted>' end`],
  ['token: ["first", "second"]', 'token: <redacted>'],
  ['AWS_SECRET_ACCESS_KEY=abc dsn=https://key@host/1', 'AWS_SECRET_ACCESS_KEY=<redacted> dsn=<redacted>'],
  [String.raw`"{\"token\": \"a b\", \"n\": 1}"`, String.raw`"{\"token\": \"<redacted>\", \"n\": 1}"`],
  [String.raw`D:\Users\Ann Lee\x`, String.raw`D:\Users\<user>\x`],
  [String.raw`'c:\\users\\ann\\x'`, String.raw`'c:\\users\\<user>\\x'`],
  ['/home/ann/x and /Users/bob/y', '/home/<user>/x and /Users/<user>/y'],
  ['api_key=abc x-api-key: def; ok', 'api_key=<redacted> x-api-key: <redacted>; ok'],
  ['Cookie: session=abc; theme=dark', 'Cookie: <redacted>'],
  [`{'Cookie': 'a=b; c=d', 'n': 1}`, `{'Cookie': '<redacted>', 'n': 1}`],
  ['GET https://ann:abc@host:80/x and http://key@host', 'GET https://<redacted>@host:80/x and http://<redacted>@host'],
  ['passwd=abc', 'passwd=<redacted>'],
  ['run --password abc --hf-token "a b" --fast', 'run --password <redacted> --hf-token "<redacted>" --fast'],
  [`['run', '--token', 'abc', '--fast']`, `['run', '--token', '<redacted>', '--fast']`],
  ['sent bearer abc, then', 'sent bearer <redacted>, then'],
  ['Authorization: Digest username="ann", response="abc"', 'Authorization: <redacted>'],
  ['pairing code: 123-456 deviceSecret=abc', 'pairing code: <redacted> deviceSecret=<redacted>'],
  ['private_key=abc credential: def', 'private_key=<redacted> credential: <redacted>'],
  ['Invalid user hf_abcdefghijkl (eyJhbG.eyJz-dWI.ab_c)', 'Invalid user <redacted> (<redacted>)'],
  ['Pairing code is AB23CD45EF67, waiting', 'Pairing code is <redacted>, waiting'],
  [`[(b'Set-Cookie', b'sid=a; Path=/'), (b'Date', b'x')]`, `[(b'Set-Cookie', b'<redacted>'), (b'Date', b'x')]`],
  [`("x-access-token", "abc"), ('n', 'x')`, `("x-access-token", "<redacted>"), ('n', 'x')`],
  [`('Authorization', 'Bearer abc')`, `('Authorization', 'Bearer <redacted>')`],
  [
    `['Host', 'x', 'Cookie', 'a=b', 'X-Api-Key','c']`,
    `['Host', 'x', 'Cookie', '<redacted>', 'X-Api-Key','<redacted>']`,
  ],
  [String.raw`"[(\"Proxy-Authorization\", \"Basic abc\")]"`, String.raw`"[(\"Proxy-Authorization\", \"<redacted>\")]"`],
  [`Map(1) { 'x-access-token' => 'abc' }`, `Map(1) { 'x-access-token' => '<redacted>' }`],
  [`{"error": "no token", "code": "x"}`, `{"error": "no token", "code": "x"}`],
  ['open file:///a/b@c and ann@host', 'open file:///a/b@c and ann@host'],
  ['tokenizer: llama, 5 tokens', 'tokenizer: llama, 5 tokens'],
])('%s', (text, expected) => {
  expect(redact(text)).toBe(expected)
})

test('a record keeps no header that lies in it as a pair', () => {
  expect(redactRecord([['Set-Cookie', 'sid=a'], ['n', 'x'], 'X-Api-Key', 'b'])).toEqual([
    ['Set-Cookie', '<redacted>'],
    ['n', 'x'],
    'X-Api-Key',
    '<redacted>',
  ])
})

// The shell reads along while an arm moves. One that looks back from every word takes a hundred times as long.
test('a very long line does not hold the shell up', () => {
  const started = performance.now()
  redact('pairing secret token=" https:// '.repeat(20_000))
  redact(`('token', "`.repeat(20_000))
  expect(performance.now() - started).toBeLessThan(2000)
})
