import { spawn } from 'node:child_process'
import { basename, dirname, win32 } from 'node:path'
import { pathToFileURL } from 'node:url'

/** One way to ask the operating system for something. Texts of others travel as arguments or variables, never inside a script. */
export interface SystemCommand {
  file: string
  args: string[]
  environment?: Record<string, string>
  /** Windows only: the arguments carry their own quotes. */
  verbatim?: boolean
}

type Platform = NodeJS.Platform

function powerShell(script: string, environment: Record<string, string>): SystemCommand {
  const utf8 = '[Console]::OutputEncoding = [Text.Encoding]::UTF8; Add-Type -AssemblyName System.Windows.Forms; '
  // A dialog without an owner opens behind the workbench.
  const onTop = '$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }; '
  return {
    file: 'powershell.exe',
    args: ['-NoProfile', '-NonInteractive', '-STA', '-WindowStyle', 'Hidden', '-Command', utf8 + onTop + script],
    environment,
  }
}

function appleScript(statement: string, ...values: string[]): SystemCommand {
  return { file: 'osascript', args: ['-e', 'on run argv', '-e', statement, '-e', 'end run', ...values] }
}

/** Each prints the chosen path; the first one that is installed is asked. */
export function folderDialog(platform: Platform, title: string, startFolder: string): SystemCommand[] {
  if (platform === 'win32') {
    const script =
      '$d = New-Object System.Windows.Forms.FolderBrowserDialog; $d.Description = $env:VANTOREL_TITLE; ' +
      "if ($d.ShowDialog($owner) -ne 'OK') { exit 2 }; [Console]::Out.Write($d.SelectedPath)"
    return [powerShell(script, { VANTOREL_TITLE: title })]
  }
  if (platform === 'darwin') return [appleScript('POSIX path of (choose folder with prompt (item 1 of argv))', title)]
  return [
    { file: 'zenity', args: ['--file-selection', '--directory', `--title=${title}`, `--filename=${startFolder}/`] },
    { file: 'kdialog', args: ['--title', title, '--getexistingdirectory', startFolder] },
  ]
}

export function saveFileDialog(
  platform: Platform,
  defaultPath: string,
  { name, extension }: { name: string; extension: string },
): SystemCommand[] {
  const folder = dirname(defaultPath)
  if (platform === 'win32') {
    const script =
      '$d = New-Object System.Windows.Forms.SaveFileDialog; $d.InitialDirectory = $env:VANTOREL_FOLDER; ' +
      '$d.FileName = $env:VANTOREL_FILE; $d.Filter = $env:VANTOREL_FILTER; ' +
      "if ($d.ShowDialog($owner) -ne 'OK') { exit 2 }; [Console]::Out.Write($d.FileName)"
    return [
      powerShell(script, {
        VANTOREL_FOLDER: folder,
        VANTOREL_FILE: basename(defaultPath),
        VANTOREL_FILTER: `${name}|*.${extension}`,
      }),
    ]
  }
  if (platform === 'darwin') {
    const statement =
      'POSIX path of (choose file name default name (item 2 of argv) default location (POSIX file (item 1 of argv)))'
    return [appleScript(statement, folder, basename(defaultPath))]
  }
  return [
    {
      file: 'zenity',
      args: [
        '--file-selection',
        '--save',
        '--confirm-overwrite',
        '--title=Vantorel Robotics',
        `--filename=${defaultPath}`,
        `--file-filter=${name} | *.${extension}`,
      ],
    },
    { file: 'kdialog', args: ['--getsavefilename', defaultPath, `${name} (*.${extension})`] },
  ]
}

/** For the moment when no browser can draw the box. */
export function errorDialog(platform: Platform, title: string, text: string): SystemCommand[] {
  if (platform === 'win32') {
    const script =
      "[void][System.Windows.Forms.MessageBox]::Show($owner, $env:VANTOREL_TEXT, $env:VANTOREL_TITLE, 'OK', 'Error')"
    return [powerShell(script, { VANTOREL_TITLE: title, VANTOREL_TEXT: text })]
  }
  if (platform === 'darwin') {
    return [appleScript('display alert (item 1 of argv) message (item 2 of argv) as critical', title, text)]
  }
  return [
    { file: 'zenity', args: ['--error', '--no-markup', `--title=${title}`, `--text=${text}`] },
    { file: 'kdialog', args: ['--title', title, '--error', text] },
    { file: 'xmessage', args: ['-center', '-title', title, text] },
  ]
}

/** Opens an address, a folder or a file with the program that the system has for it. */
export function openCommand(platform: Platform, target: string): SystemCommand {
  // In a bare path Explorer would take a comma for the end of it.
  if (platform === 'win32' && win32.isAbsolute(target)) {
    return { file: 'explorer.exe', args: [`"${target}"`], verbatim: true }
  }
  if (platform === 'win32') return { file: 'rundll32.exe', args: ['url.dll,FileProtocolHandler', target] }
  return { file: platform === 'darwin' ? 'open' : 'xdg-open', args: [target] }
}

/** Shows a file selected in its folder, or at least the folder. */
export function revealCommands(platform: Platform, path: string): SystemCommand[] {
  if (platform === 'win32') return [{ file: 'explorer.exe', args: [`/select,"${path}"`], verbatim: true }]
  if (platform === 'darwin') return [{ file: 'open', args: ['-R', path] }]
  // The address stands in quotes within the argument.
  const address = pathToFileURL(path).href.replaceAll("'", '%27')
  return [
    {
      file: 'gdbus',
      args: [
        ...['call', '--session', '--timeout', '5', '--dest', 'org.freedesktop.FileManager1'],
        ...['--object-path', '/org/freedesktop/FileManager1'],
        ...['--method', 'org.freedesktop.FileManager1.ShowItems', `['${address}']`, ''],
      ],
    },
    openCommand(platform, dirname(path)),
  ]
}

/** Starts a program that may stay open, and gives the empty text or what went wrong. */
export function launch({ file, args, verbatim }: SystemCommand, environment: NodeJS.ProcessEnv): Promise<string> {
  return new Promise((resolve) => {
    const child = spawn(file, args, {
      env: environment,
      stdio: 'ignore',
      detached: true,
      windowsVerbatimArguments: verbatim,
    })
    child.unref()
    child.on('error', (error) => resolve(error.message))
    // Explorer ends with 1 when all is well.
    child.on('exit', (code) => resolve(code === 0 || file === 'explorer.exe' ? '' : `${file} ended with code ${code}`))
    // Some openers live as long as the program that they start.
    setTimeout(resolve, 3_000, '').unref()
  })
}

/** Launches the first that works. */
export async function launchFirst(commands: SystemCommand[], environment: NodeJS.ProcessEnv) {
  for (const command of commands) if ((await launch(command, environment)) === '') return
}

/** How a dialog program says that the operator has dismissed it. PowerShell itself ends with 1 when it fails. */
const DISMISSED = process.platform === 'win32' ? 2 : 1

/** Asks with the first dialog program that works: its answer, or null when the operator dismissed it. */
export async function askWithDialog(commands: SystemCommand[]): Promise<string | null> {
  for (const { file, args, environment } of commands) {
    const answer = await new Promise<string | null | undefined>((resolve) => {
      const child = spawn(file, args, {
        env: { ...process.env, ...environment },
        stdio: ['ignore', 'pipe', 'ignore'],
        windowsHide: true,
      })
      // A dialog without its application would ask for nothing.
      const endDialog = () => void child.kill()
      process.once('exit', endDialog)
      let output = ''
      child.stdout.setEncoding('utf8').on('data', (text) => {
        output += text
      })
      child.on('error', () => resolve(undefined))
      child.on('close', (code) => {
        process.off('exit', endDialog)
        if (code === 0) resolve(output.replace(/\r?\n$/, ''))
        else resolve(code === DISMISSED ? null : undefined)
      })
    })
    if (answer !== undefined) return answer
  }
  throw new Error(`No program for dialogs works here (${commands.map(({ file }) => file).join(', ')}).`)
}
