/**
 * Runs in every page before the page's own scripts: connects it to the host, and turns off what a browser does and an
 * application does not, such as tabs, reload keys, menus and zoom.
 */
import { connectToHost } from './host-connection.ts'
import { createVexa } from './vexa.ts'

/** The host wraps this script in a function that defines it, so that no other script of the page can see it. */
declare const WINDOW_SECRET: string

/** Keys that would open browser windows, leave the page or change its size. */
function isBrowserKey(event: KeyboardEvent): boolean {
  // The browser knows letters by this code also where the keyboard writes Greek or Cyrillic.
  const key = event.keyCode > 64 && event.keyCode < 91 ? String.fromCharCode(event.keyCode + 32) : event.key.toLowerCase()
  if (['f1', 'f3', 'f5', 'f6', 'f7', 'f9', 'f12'].includes(key)) return true
  if (event.altKey && !isTextField(event.target) && ['arrowleft', 'arrowright', 'home'].includes(key)) return true
  // These keys open the browser's task manager, and a report to its maker that holds a picture of the window.
  if (event.shiftKey && (key === 'escape' || (event.altKey && key === 'i'))) return true
  // AltGr, with which keyboards write signs and letters, counts as Ctrl and Alt together on Windows.
  if (!event.metaKey && (!event.ctrlKey || event.altKey)) return false
  // On a Mac, Cmd+H hides every program, Cmd+W closes its window, and Ctrl+Cmd+F fills the screen.
  if (event.metaKey && !event.shiftKey && (event.ctrlKey ? key === 'f' : 'hw'.includes(key))) return false
  if (key === 'f4') return true
  // These two change the size of the page whatever they write with Shift. Ctrl+0, which takes that back, stays.
  if (event.keyCode === 187 || event.keyCode === 189) return true
  // V and Z are left to text fields, where they paste plain text and do again what was taken back.
  if (event.shiftKey && (key === 'delete' || /^[a-uwxy]$/.test(key))) return true
  return key.length === 1 ? 'defghjklnoprstuw+-=,'.includes(key) : key === 'tab' || key === 'pageup' || key === 'pagedown'
}

function isTextField(target: EventTarget | null): target is HTMLElement {
  return target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
}

/**
 * The browser drops on the element that the drag has entered last. If the page has replaced it since, as it does while it starts or opens
 * a folder, the window would hear nothing.
 */
function dropAnew(event: DragEvent): void {
  const { target, dataTransfer } = event
  if (!(target instanceof Element) || target.isConnected) return
  event.preventDefault()
  document.body.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer }))
}

function keepBrowserHabitsAway(): void {
  addEventListener('keydown', (event) => isBrowserKey(event) && event.preventDefault(), { capture: true })
  addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { capture: true, passive: false })
  addEventListener('contextmenu', (event) => !isTextField(event.target) && event.preventDefault())
  // The browser would store what the user types, which may name a patient, and offer it again later.
  addEventListener('focusin', ({ target }) => isTextField(target) && target.setAttribute('autocomplete', 'off'))
  addEventListener('dragenter', ({ target }) => target?.addEventListener('drop', dropAnew as EventListener), { capture: true })
  // A file dropped beside its target must not replace the page.
  for (const type of ['dragover', 'drop'] as const) {
    addEventListener(type, (event) => {
      if (event.defaultPrevented) return
      event.preventDefault()
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
    })
  }
}

/** When `beforeunload` is prevented, the browser asks whether the window may close, and the host gives the answer. */
function letHostDecideClosing(): void {
  let isNavigating = false
  // `beforeunload` also comes when a page reloads itself or goes to another address, which nobody need decide.
  globalThis.navigation?.addEventListener('navigate', (event) => {
    isNavigating = !event.destination.sameDocument
  })
  addEventListener('beforeunload', (event) => {
    if (!isNavigating) event.preventDefault()
    isNavigating = false
  })
}

if (window === window.top) {
  keepBrowserHabitsAway()
  letHostDecideClosing()
  globalThis.vexa = createVexa(connectToHost(WINDOW_SECRET))
  // To save the battery, browsers freeze a busy page that has been out of sight for minutes. They spare pages that hold a lock.
  void navigator.locks?.request('open', { mode: 'shared' }, () => new Promise(() => {}))
}
