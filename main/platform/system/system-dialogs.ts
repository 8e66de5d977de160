/**
 * Dialogs of the system itself, shown by its own small programs. They get their texts as arguments or in the
 * environment, never through a shell.
 */
import { execFile, type ExecFileException } from 'node:child_process'
import { homedir } from 'node:os'
import path from 'node:path'
import type { FileDialog, MessageBox } from '../../core/desktop.ts'
import { powerShell } from '../../core/windows-tools.ts'
import { keepInFront, ownXWindow, startTimeFrom } from './dialog-owner.ts'

export type DialogRequest =
  | ({ readonly ask: 'folder' | 'file' | 'save' } & FileDialog)
  | ({ readonly ask: 'message' } & MessageBox)

/** A path, the index of a button, or undefined when the user cancelled. */
export type DialogAnswer = string | number | undefined

export const cancelled = (request: DialogRequest): DialogAnswer => (request.ask === 'message' ? request.buttons.length - 1 : undefined)

type Outcome = { readonly code: number; readonly output: string }
type Command = {
  readonly program: string
  readonly args: readonly string[]
  readonly env?: Readonly<Record<string, string>>
  read(outcome: Outcome): DialogAnswer
}
/** `owner` is the X window in front of which the dialog stays, if it is known. */
type CommandFor = (request: DialogRequest, owner: number | undefined) => Command

export class NoDialogTool extends Error {}

const isChosen = ({ code, output }: Outcome) => (code === 0 && output !== '' ? output : undefined)

export const zenity: CommandFor = (request, owner) => {
  const common = [`--title=${request.title}`, ...(owner ? [`--attach=${owner}`, '--modal'] : [])]
  if (request.ask === 'message') {
    const { buttons, kind, message, comesUnasked } = request
    const [first = 'OK', ...others] = buttons
    const last = others.pop()
    const type = last === undefined ? (kind === 'question' ? '--info' : `--${kind}`) : '--question'
    return {
      program: 'zenity',
      args: [
        type, ...common, '--no-markup', `--text=${message}`, `--ok-label=${first}`,
        ...(last === undefined ? [] : [`--cancel-label=${last}`]), ...others.map((button) => `--extra-button=${button}`),
        ...(comesUnasked ? ['--default-cancel'] : []),
      ],
      // For a further button zenity ends with the code of the last one, but prints the button's text.
      read: ({ code, output }) => (code === 0 ? 0 : output ? buttons.indexOf(output) : buttons.length - 1),
    }
  }
  const { ask, defaultPath, filters = [] } = request
  // Without a file name zenity starts in its list of recent files.
  const start = ask === 'save' ? path.resolve(homedir(), defaultPath ?? '') : path.join(defaultPath ?? homedir(), path.sep)
  return {
    program: 'zenity',
    args: [
      '--file-selection', ...common, `--filename=${start}`,
      ...(ask === 'folder' ? ['--directory'] : []), ...(ask === 'save' ? ['--save', '--confirm-overwrite'] : []),
      ...filters.map(({ name, extensions }) => `--file-filter=${name} | ${extensions.map((extension) => `*.${extension}`).join(' ')}`),
    ],
    read: isChosen,
  }
}

export const kdialog: CommandFor = (request, owner) => {
  const common = ['--title', request.title, ...(owner ? ['--attach', String(owner)] : [])]
  if (request.ask === 'message') {
    const { buttons, kind, message } = request
    const last = buttons.length - 1
    if (last > 2) {
      const choices = buttons.slice(0, last).flatMap((button, index) => [String(index), button])
      return { program: 'kdialog', args: [...common, '--menu', message, ...choices], read: ({ code, output }) => (code === 0 ? Number(output) : last) }
    }
    const single = kind === 'error' ? '--error' : '--msgbox'
    const type = [single, '--warningyesno', '--warningyesnocancel'][last] ?? single
    const labels = last > 0 ? buttons.flatMap((button, index) => [['--yes-label', '--no-label', '--cancel-label'][index]!, button]) : []
    return { program: 'kdialog', args: [...common, ...labels, type, message], read: ({ code }) => Math.min(code, last) }
  }
  const { ask, defaultPath, filters = [] } = request
  const type = { folder: '--getexistingdirectory', file: '--getopenfilename', save: '--getsavefilename' }[ask]
  const patterns = filters.map(({ name, extensions }) => `${name} (${extensions.map((extension) => `*.${extension}`).join(' ')})`)
  return { program: 'kdialog', args: [...common, type, path.resolve(homedir(), defaultPath ?? ''), ...(patterns.length ? [patterns.join('\n')] : [])], read: isChosen }
}

const WINDOWS_SCRIPT = `
$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = New-Object Text.UTF8Encoding $false
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
[Windows.Forms.Application]::EnableVisualStyles()
$r = $env:ORVELLE_DIALOG | ConvertFrom-Json
# Dialogs open beside their owner: on the screen where the user has just clicked.
$place = [Windows.Forms.Screen]::FromPoint([Windows.Forms.Control]::MousePosition).WorkingArea.Location
$owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true; ShowInTaskbar = $false; Opacity = 0; StartPosition = 'Manual'; Location = $place }
# A program whose console stays hidden has its first window hidden, too. That is this one, so that the dialog is seen.
$owner.Show(); $owner.Hide()
if ($r.ask -eq 'message') {
  $form = New-Object Windows.Forms.Form -Property @{ Text = $r.title; TopMost = $true; StartPosition = 'CenterScreen'; FormBorderStyle = 'FixedDialog'; MaximizeBox = $false; MinimizeBox = $false; AutoSize = $true; AutoSizeMode = 'GrowAndShrink' }
  $rows = New-Object Windows.Forms.FlowLayoutPanel -Property @{ FlowDirection = 'TopDown'; WrapContents = $false; AutoSize = $true; Padding = 16 }
  $rows.Controls.Add((New-Object Windows.Forms.Label -Property @{ Text = $r.message; AutoSize = $true; MaximumSize = (New-Object Drawing.Size 420, 0) }))
  $row = New-Object Windows.Forms.FlowLayoutPanel -Property @{ AutoSize = $true }
  $script:answer = $r.buttons.Count - 1
  for ($i = 0; $i -lt $r.buttons.Count; $i++) {
    $button = New-Object Windows.Forms.Button -Property @{ Text = $r.buttons[$i]; AutoSize = $true; Tag = $i }
    $button.Add_Click({ $script:answer = $this.Tag; $form.Close() })
    $row.Controls.Add($button)
  }
  $form.AcceptButton = $row.Controls[0]
  $form.CancelButton = $row.Controls[$r.buttons.Count - 1]
  $rows.Controls.Add($row); $form.Controls.Add($rows)
  if ($r.comesUnasked) { $form.ActiveControl = $form.CancelButton }
  [void]$form.ShowDialog()
  Write-Output $script:answer
} elseif ($r.ask -eq 'folder') {
  $d = New-Object Windows.Forms.FolderBrowserDialog -Property @{ Description = if ($r.message) { $r.message } else { $r.title }; SelectedPath = $r.defaultPath }
  if ($d.ShowDialog($owner) -eq 'OK') { Write-Output $d.SelectedPath }
} else {
  $d = if ($r.ask -eq 'save') { New-Object Windows.Forms.SaveFileDialog } else { New-Object Windows.Forms.OpenFileDialog }
  $d.Title = $r.title
  $d.Filter = (@($r.filters | Where-Object { $_ } | ForEach-Object { $_.name + '|' + (($_.extensions | ForEach-Object { '*.' + $_ }) -join ';') }) -join '|')
  if ($r.defaultPath -and $r.ask -eq 'save') { $d.InitialDirectory = [IO.Path]::GetDirectoryName($r.defaultPath); $d.FileName = [IO.Path]::GetFileName($r.defaultPath) }
  elseif ($r.defaultPath) { $d.InitialDirectory = $r.defaultPath }
  if ($d.ShowDialog($owner) -eq 'OK') { Write-Output $d.FileName }
}`

const MAC_SCRIPT = `
function run([text]) {
  try {
    return ask(JSON.parse(text))
  } catch (error) {
    const CANCELLED = -128
    if (error.errorNumber === CANCELLED) return ''
    throw error
  }
}
function ask(r) {
  const app = Application.currentApplication()
  app.includeStandardAdditions = true
  app.activate()
  if (r.ask === 'message') {
    const last = r.buttons.length - 1
    if (last > 2) {
      // A message has room for three buttons.
      const chosen = app.chooseFromList(r.buttons.slice(0, last), { withTitle: r.title, withPrompt: r.message })
      return String(chosen ? r.buttons.indexOf(chosen[0]) : last)
    }
    const shown = app.displayDialog(r.message, {
      withTitle: r.title, buttons: [...r.buttons].reverse(), defaultButton: r.buttons[r.comesUnasked ? last : 0],
      ...(last > 0 && { cancelButton: r.buttons[last] }), withIcon: r.kind === 'error' ? 'stop' : 'note',
    })
    return String(r.buttons.indexOf(shown.buttonReturned))
  }
  const slash = (r.defaultPath || '').lastIndexOf('/')
  const folder = r.ask === 'save' ? (r.defaultPath || '').slice(0, Math.max(slash, 0)) : r.defaultPath
  const options = { withPrompt: r.message || r.title, ...(folder && { defaultLocation: Path(folder) }) }
  if (r.ask === 'folder') return app.chooseFolder(options).toString()
  if (r.ask === 'save') return app.chooseFileName({ ...options, defaultName: (r.defaultPath || '').slice(slash + 1) }).toString()
  const types = (r.filters || []).flatMap((filter) => filter.extensions)
  return app.chooseFile({ ...options, ...(types.length && { ofType: types }) }).toString()
}`

const readScript =
  (request: DialogRequest) =>
  (outcome: Outcome): DialogAnswer => {
    // The scripts also end well when the user cancels, so a failure means that this computer does not allow them.
    if (outcome.code !== 0) throw new NoDialogTool('The system does not let the program show its dialogs')
    if (request.ask !== 'message') return isChosen(outcome)
    return outcome.output === '' ? request.buttons.length - 1 : Number(outcome.output)
  }

export const powershell: CommandFor = (request) => ({
  program: powerShell(),
  args: ['-NoProfile', '-STA', '-Command', WINDOWS_SCRIPT],
  env: { ORVELLE_DIALOG: JSON.stringify(request) },
  read: readScript(request),
})

export const osascript: CommandFor = (request) => ({
  program: 'osascript',
  args: ['-l', 'JavaScript', '-e', MAC_SCRIPT, JSON.stringify(request)],
  read: readScript(request),
})

/** When the system's language is not set or not installed, zenity accepts ASCII alone and refuses Turkish texts and paths with accents. */
const zenityInAnyLetters: CommandFor = (request, owner) => ({ ...zenity(request, owner), env: { LC_ALL: 'C.UTF-8' } })

const TOOLS: Partial<Record<NodeJS.Platform, readonly CommandFor[]>> = {
  win32: [powershell],
  darwin: [osascript],
  linux: [zenity, zenityInAnyLetters, kdialog],
}

/** The exit code of a program that does not understand its arguments. */
const NOT_UNDERSTOOD = 255

type RunOptions = {
  readonly env: Readonly<Record<string, string>> | undefined
  readonly signal: AbortSignal | undefined
  readonly owner: number | undefined
}

/** Runs a program that shows a dialog. Answers undefined if it is missing, may not run, does not understand, crashes or is ended. */
function run(program: string, args: readonly string[], { env, signal, owner }: RunOptions): Promise<Outcome | undefined> {
  return new Promise((resolve) => {
    // A dialog goes with the host, which alone could take its answer.
    const leave = () => void tool.kill()
    const options = { env: { ...process.env, ...env }, encoding: 'utf8', windowsHide: true, signal } as const
    const tool = execFile(program, args, options, (error: ExecFileException | null, output) => {
      process.off('exit', leave)
      if (typeof error?.code === 'string' || error?.signal || error?.code === NOT_UNDERSTOOD) return resolve(undefined)
      // The program adds a line end. Blanks may belong to the name of the file.
      resolve({ code: error ? Number(error.code ?? 1) : 0, output: output.replace(/\r?\n$/, '') })
    })
    process.once('exit', leave)
    // A dialog without an owner works as well, so a failure is not worth a word.
    if (owner !== undefined) keepInFront(tool, owner).catch(() => {})
  })
}

/** Rejects with `NoDialogTool` where the system has none. The signal closes the dialog as the user does who cancels it. */
export async function showSystemDialog(request: DialogRequest, signal?: AbortSignal): Promise<DialogAnswer> {
  const owner = await ownXWindow()
  const startTime = owner === undefined ? {} : await startTimeFrom(owner)
  for (const commandFor of TOOLS[process.platform] ?? []) {
    const { program, args, env, read } = commandFor(request, owner)
    // Where a policy forbids the program, Windows says so at once, and Node throws.
    const outcome = await run(program, args, { env: { ...startTime, ...env }, signal, owner }).catch(() => undefined)
    if (signal?.aborted) return cancelled(request)
    if (outcome) return read(outcome)
  }
  throw new NoDialogTool('The system has no program for dialogs')
}
