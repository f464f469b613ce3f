import { expect, test } from 'vitest'
import { spawnForOutput } from './spawn-for-output'

const run = (script: string) => spawnForOutput(process.execPath, ['-e', script])

test('a command gives its output, or says why it failed', async () => {
  expect(await run('console.log("ä"); console.error("b")')).toEqual({ stdout: 'ä\n', stderr: 'b\n' })
  const quoted = `"console.log(\\"out\\"); process.exit(2)"`
  await expect(run('console.log("out"); process.exit(2)')).rejects.toThrow(`-e ${quoted} exited with code 2: out`)
  await expect(spawnForOutput('/no/such/program', [])).rejects.toThrow('ENOENT')
})

test('an argument never reaches a command shell', async () => {
  const { stdout } = await spawnForOutput('printf', ['%s', '$(id); `id` "x"'])
  expect(stdout).toBe('$(id); `id` "x"')
})
