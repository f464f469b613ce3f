import { type ChildProcess, spawn } from 'node:child_process'

/** Its input ends with the shell, however the shell ends. */
const WATCH = `
read -r _
kill -TERM "$1" || exit
for _ in 1 2 3 4 5; do sleep 1; kill -0 "$1" || exit; done
kill -KILL "$1"`

/**
 * Ends a program as a quit would, should the shell itself be killed: nobody could stop its arms or watch its work any
 * more. Windows ends the program itself, at once and without asking it, but not what that one has started.
 */
export function endWithShell(program: ChildProcess): void {
  if (process.platform === 'win32' || !program.pid) return
  const watch = spawn('/bin/sh', ['-c', WATCH, 'sh', String(program.pid)], {
    stdio: ['pipe', 'ignore', 'ignore'],
    detached: true, // What ends the shell's process group must not end this first.
  })
  watch.on('error', () => {}) // The next start still ends what was left behind.
  watch.unref()
  // Else the watch would take a later program with the same number for this one.
  program.once('exit', () => watch.kill('SIGKILL'))
}
