/**
 * What the host needs of a desktop: windows, dialogs, notices of the system. Which browser provides them is known in
 * main/platform alone.
 */
import type { FileFilter } from '#bridge/channels.ts'

export type WindowOptions = {
  /** The address fragment that tells the page which kind of window it is; empty for a main window. */
  readonly fragment: string
  readonly width: number
  readonly height: number
  readonly minWidth: number
  readonly minHeight: number
  readonly maximised: boolean
  /** The upper left corner of the window on the desktop. If it is left out, the system chooses one. */
  readonly position?: { readonly x: number; readonly y: number }
}

export type WorkArea = { readonly x: number; readonly y: number; readonly width: number; readonly height: number }

export type DesktopWindow = {
  readonly id: number
  readonly isClosed: boolean
  readonly isFocused: boolean
  /** A page that has crashed may come back without the host: the browser shows a button for it in the window. */
  readonly isCrashed: boolean
  /** Answers false when the window has no page that could receive it. */
  send(channel: string, payload: unknown): boolean
  focus(): void
  reload(): void
  /** Closes at once, without asking `mayClose`. */
  close(): void
  /** The process in which the page runs, if the browser tells. */
  processId(): Promise<number | undefined>
}

export type WindowEvents = {
  /** The page has loaded (again); `send` reaches it from now on. */
  ready(window: DesktopWindow): void
  /** 'fs:grantDroppedPaths' carries real paths that the desktop found itself; a page's own text never comes as one. */
  request(window: DesktopWindow, channel: string, args: readonly unknown[]): Promise<unknown>
  /** The user asked to close the window. False keeps it open; `close` may follow later. */
  mayClose(window: DesktopWindow): boolean
  closed(window: DesktopWindow): void
  /** The process of the page has ended for this reason, which the browser gives in its own words. */
  crashed(window: DesktopWindow, reason: string): void
  hung(window: DesktopWindow): void
  responsive(window: DesktopWindow): void
  /** The page could not be loaded, for this reason; the window shows the browser's own error page. */
  loadFailed(window: DesktopWindow, reason: string): void
  console(window: DesktopWindow, level: 'log' | 'warn' | 'error', text: string): void
  /** The page wanted to leave for this address, or to open it in a new window; both were refused. */
  refusedNavigation(window: DesktopWindow, address: string): void
}

export type MessageBox = {
  readonly kind: 'error' | 'question'
  readonly title: string
  readonly message: string
  /** The first is the default, the last the answer to Escape. */
  readonly buttons: readonly string[]
  /** Nobody waits for it, and the user may be typing in another program. What he types there presses the last button, too. */
  readonly comesUnasked?: boolean
}

export type FileDialog = {
  readonly title: string
  /** A text inside the dialog. Some systems have no room for one and show the title alone. */
  readonly message?: string
  /** Folder to start in, or the suggested file when saving. */
  readonly defaultPath?: string
  readonly filters?: readonly FileFilter[]
}

export type Desktop = {
  /** Answers before the page can send its first request, so that the window can be registered in time. */
  openWindow(options: WindowOptions): Promise<DesktopWindow>
  /** The part of the window's screen that bars, docks and the frame around a window leave free. */
  workArea(near: DesktopWindow | undefined): Promise<WorkArea>
  /** Each answers the chosen path, or undefined when the user cancelled. */
  pickFolder(owner: DesktopWindow | undefined, dialog: FileDialog): Promise<string | undefined>
  pickFile(owner: DesktopWindow | undefined, dialog: FileDialog): Promise<string | undefined>
  pickSaveFile(owner: DesktopWindow | undefined, dialog: FileDialog, ending?: AbortController): Promise<string | undefined>
  /** Answers the index of the chosen button. Whoever ends the message answers with the last one. */
  showMessage(owner: DesktopWindow | undefined, box: MessageBox, ending?: AbortController): Promise<number>
  /** Answers false when the image cannot be decoded. Fails when the clipboard cannot be written. */
  writeImageToClipboard(owner: DesktopWindow, png: Uint8Array): Promise<boolean>
  openExternal(address: string): Promise<boolean>
  /** Resident and private bytes of each of the desktop's own processes, by process id. */
  processMemory(): Promise<ReadonlyMap<number, { rss: number; private: number }>>
  onGpuLost(callback: () => void): void
  /** Power and session notices, as far as the system gives them. */
  onPower(callback: (notice: 'suspend' | 'resume' | 'shutdown') => void): void
  /** Calls back once, when the last window has closed or the desktop has ended by itself. */
  onAllClosed(callback: () => void): void
  /** Answers true when the desktop ends in good order, and false when it has crashed. */
  quit(): Promise<boolean>
}
