import { type ChildProcess, spawn } from 'node:child_process'

/**
 * Its input ends with the shell, however the shell ends. The time of birth tells the program from a later one with the
 * same number.
 */
const WATCH = `
birth=$(ps -o lstart= -p "$1")
read -r _
end() { [ "$(ps -o lstart= -p "$2")" = "$birth" ] && kill "$1" "$2" || exit; }
end -TERM "$1"
for _ in 1 2 3 4 5; do sleep 1; end -0 "$1"; done
end -KILL "$1"`

/**
 * Ends a program as a quit would, should the shell itself be killed: nobody could stop its arms or watch its work any
 * more. Windows does so by itself.
 */
export function endWithShell(program: ChildProcess): void {
  if (process.platform === 'win32' || !program.pid) return
  const watch = spawn('/bin/sh', ['-c', WATCH, 'sh', String(program.pid)], {
    stdio: ['pipe', 'ignore', 'ignore'],
    detached: true, // What ends the shell's process group must not end this first.
  })
  watch.on('error', () => {}) // The next start still ends what was left behind.
  watch.unref()
  program.once('exit', () => watch.kill('SIGKILL'))
}
