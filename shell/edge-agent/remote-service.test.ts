import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import type { PortHolder } from '../system/port-holder'
import type { EnsureResult } from './edge-agent-supervisor'
import { createRemoteService } from './remote-service'

const AGENT_CODE = 'AGENTCHSE234'
const REJECTED = { code: 1007, message: 'not this code' }

/** An agent and a backend behind one port; `answer` decides, and undefined never answers. */
async function setUp(
  answer: (path: string, body: unknown) => unknown,
  {
    reason = 'spawned',
    foreign = false,
    holder = 'own',
    stopTimeoutMs,
  }: { holder?: PortHolder['whose']; reason?: EnsureResult['reason']; foreign?: boolean; stopTimeoutMs?: number } = {},
) {
  const userData = mkdtempSync(join(tmpdir(), 'remote-'))
  const asked: [path: string, body: unknown][] = []
  const server = createServer(async (request, response) => {
    const path = request.url!.split('/').slice(-2).join('/')
    const body = request.method === 'POST' ? await json(request) : undefined
    if (!path.endsWith('identity')) asked.push([path, body])
    const reply = answer(path, body)
    if (reply !== undefined) response.end(typeof reply === 'string' ? reply : JSON.stringify(reply))
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const close = () => {
    server.close()
    server.closeAllConnections()
  }
  onTestFinished(() => {
    close()
    rmSync(userData, { recursive: true, force: true })
  })
  const ended: string[] = []
  const service = createRemoteService({
    edgeAgent: {
      edgeAgentHttpBase: () => address,
      whoAnswers: async () => holder,
      ensure: async () => ({ started: false, reason }),
      endAtOnce: async () => !foreign && ended.push('agent') > 0,
    },
    configuration: { seedEdgeAgentProfile: () => ({ ok: true, configPath: '' }) },
    userDataRoot: () => userData,
    backendBaseUrl: () => address,
    log: (line) => expect(line).not.toMatch(/[A-HJ-NP-Z2-9]{12}/),
    stopTimeoutMs,
  })
  return { service, asked, ended, close, userData, codeFile: join(userData, 'edge-pairing-code.txt') }
}

test('the pairing code that the agent gave first serves every later start, until the operator draws a new one', async () => {
  const { service, asked, codeFile, close } = await setUp((path, body) => {
    if (path.endsWith('identity')) return { result: { user_id: ' ada ', project_id: '' } }
    const { pairingCode = AGENT_CODE } = (body ?? {}) as { pairingCode?: string }
    return { code: 0, result: { pairingCode } }
  })
  writeFileSync(codeFile, 'lower-case12')
  expect(await service.edgeAgentStart()).toEqual({ ok: true, pairingCode: AGENT_CODE })
  expect(statSync(codeFile).mode & 0o777).toBe(0o600)
  await service.edgeAgentStart()
  const refreshed = await service.edgeAgentRefreshIdentity()
  expect(refreshed).toEqual({ ok: true, pairingCode: expect.stringMatching(/^[A-HJ-NP-Z2-9]{12}$/) })
  const { pairingCode } = refreshed as { pairingCode: string }
  expect(await service.edgeAgentStart()).toEqual({ ok: true, pairingCode })
  const request = { audience: 'private', userId: 'ada' }
  expect(asked).toEqual([
    ['remote/start', request],
    ['remote/start', { ...request, pairingCode: AGENT_CODE }],
    ['remote/stop', {}],
    ['remote/start', { ...request, pairingCode }],
  ])

  close()
  const unknown = { runMode: '', remoteEnabled: false, phase: '', deviceId: '' }
  expect(await service.edgeAgentIdentity()).toEqual({ ...unknown, pairingCode })
})

test('a stored code that the agent rejects is replaced, once', async () => {
  let rejectAll = false
  const { service, asked, codeFile } = await setUp((_, body) =>
    rejectAll || (body as { pairingCode?: string })?.pairingCode
      ? REJECTED
      : { code: 200, result: { pairingCode: AGENT_CODE } },
  )
  writeFileSync(codeFile, 'STALECDE2345')
  expect(await service.edgeAgentStart()).toEqual({ ok: true, pairingCode: AGENT_CODE })
  expect(asked).toHaveLength(2)
  rejectAll = true
  expect(await service.edgeAgentStart()).toEqual({ ok: false, ...REJECTED })
  expect(asked).toHaveLength(4)
})

test('without its program the service says so, and asks nobody', async () => {
  const { service, asked } = await setUp(() => ({ code: 0 }), { reason: 'bundle-missing' })
  expect(await service.edgeAgentStart()).toEqual({ ok: false, reason: 'bundle-missing' })
  expect(asked).toEqual([])
})

test('an agent that is not ours gets no pairing code and no order, and the operator hears whose it is', async () => {
  const { service, asked, codeFile } = await setUp(() => ({ code: 0 }), { holder: 'another-workbench' })
  writeFileSync(codeFile, AGENT_CODE)
  expect(await service.edgeAgentStart()).toMatchObject({ ok: false, reason: 'another-workbench' })
  expect(await service.edgeAgentIdentity()).toMatchObject({ remoteEnabled: false, pairingCode: AGENT_CODE })
  expect(await service.edgeAgentStop()).toEqual({ ok: true })
  expect(asked).toEqual([])
})

test.each([
  { agent: 'that stops', reply: { code: 200 }, answer: { ok: true } },
  { agent: 'that refuses', reply: { code: 15003, message: '' }, answer: { ok: true }, ended: ['agent'] },
  { agent: 'that hangs', reply: undefined, answer: { ok: true }, ended: ['agent'] },
  { agent: 'that is not there', closed: true, answer: { ok: true } },
  { agent: 'that crashes over it', crashes: true, foreign: true, answer: { ok: true } },
  {
    agent: 'that refuses and cannot be ended',
    reply: { code: 15003, message: '' },
    foreign: true,
    answer: { ok: false, code: 15003, message: 'edge error 15003' },
  },
])('closing the service with an agent $agent', async ({ reply, closed, crashes, foreign, answer, ended = [] }) => {
  const agent = await setUp(() => (crashes ? agent.close() : reply), {
    foreign,
    stopTimeoutMs: reply ? undefined : 100,
  })
  if (closed) agent.close()
  expect(await agent.service.edgeAgentStop()).toMatchObject(answer)
  expect(agent.ended).toEqual(ended)
})

test('a new code that cannot be kept is not shown, because the old one still counts', async () => {
  const { service, userData } = await setUp(() => ({ code: 0 }))
  rmSync(userData, { recursive: true })
  writeFileSync(userData, '')
  expect(await service.edgeAgentRefreshIdentity()).toEqual({ ok: false, reason: 'pairing-code-not-stored' })
})
