import { expect, test } from 'vitest'
import { condaUnpackCommand, repairTextRewrites } from './runtime-python'

test.each([
  { runner: 'C:\\r\\Scripts\\conda-unpack-script.py', platform: 'win32', byPython: true },
  { runner: 'C:\\r\\Scripts\\conda-unpack.exe', platform: 'win32', byPython: false },
  { runner: '/r/bin/conda-unpack', platform: 'darwin', byPython: true },
] as const)('$runner is run by Python: $byPython', ({ runner, platform, byPython }) => {
  const expected = byPython ? { command: 'python', args: [runner] } : { command: runner, args: [] }
  expect(condaUnpackCommand(runner, 'python', platform)).toEqual(expected)
})

test('the prefix of long Windows paths is put back where the relocation damaged it', () => {
  const prefix = String.raw`\\\\?\\`
  const sound = [
    `if not path.startswith("${prefix}"):`,
    `path = "${prefix}" + os.path.abspath(path)`,
    `return Path("${prefix}" + path)`,
    `# using the "${prefix}" prefix`,
    String.raw`unrelated = "\\\\"`,
  ].join('\n')
  const damaged = sound.replaceAll(`"${prefix}" prefix`, '"" prefix').replaceAll(prefix, String.raw`\\\\`)
  expect(repairTextRewrites(damaged)).toBe(sound)
  expect(repairTextRewrites(sound)).toBe(sound)
})
