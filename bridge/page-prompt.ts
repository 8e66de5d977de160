/**
 * Questions of the host inside a page, for systems without a dialog program of their own. The host runs this in
 * a world that the page's scripts cannot reach, and only the user's own input counts, so no page can answer for him.
 */
import type { FolderChoice, PagePrompt, PagePromptAnswer } from './wire.ts'

declare global {
  // oxlint-disable-next-line no-var
  var askInPage: (prompt: PagePrompt) => Promise<PagePromptAnswer>
  // oxlint-disable-next-line no-var
  var pickFileInPage: (accept: string) => Promise<File | undefined>
  // oxlint-disable-next-line no-var
  var shownPrompt: { remove(): void } | undefined
  // TypeScript's own types of the browser lack these two settings.
  interface IntersectionObserverInit {
    readonly trackVisibility?: boolean
    readonly delay?: number
  }
  interface IntersectionObserverEntry {
    readonly isVisible: boolean
  }
}

const icon = (path: string) =>
  `url("data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24' fill='none' stroke='black' stroke-width='1.75' stroke-linecap='round' stroke-linejoin='round'><path d='${path}'/></svg>")`
const FOLDER_ICON = icon('M3 6a2 2 0 0 1 2-2h4l2 3h8a2 2 0 0 1 2 2v9a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2z')
const UP_ICON = icon('M12 19V5M6 11l6-6 6 6')

/** The page's own styles must not apply here: they could hide the question or make it seem another one. */
const STYLE = `
:host { all: initial !important; display: block !important }
dialog {
  --raised: #ffffff; --field: #ffffff; --line: #d3d7dc; --edge: #8b949e; --text: #1b2127; --muted: #56606b; --accent: #1f6f94; --on-accent: #ffffff;
  --hover: rgb(27 33 39 / 7%); --problem: #b3332c; --backdrop: rgb(20 26 32 / 45%);
  box-sizing: border-box; width: 420px; padding: 20px; border: 1px solid var(--line); border-radius: 10px; background: var(--raised); color: var(--text);
  box-shadow: 0 8px 28px rgb(0 0 0 / 35%); color-scheme: light; font: 13px/1.45 system-ui, sans-serif; outline: none }
dialog.dark {
  --raised: #1c2024; --field: #0f1214; --line: #282d32; --edge: #59636d; --text: #ced4da; --muted: #929ba4; --accent: #6cb0cf; --on-accent: #081319;
  --hover: rgb(206 212 218 / 8%); --problem: #e58880; --backdrop: rgb(0 0 0 / 60%); color-scheme: dark }
dialog.folders { width: 520px }
dialog::backdrop { background: var(--backdrop, rgb(0 0 0 / 50%)) }
h2 { margin: 0 0 8px; font-size: 15px; font-weight: 600 }
p { margin: 0 0 16px; white-space: pre-line }
.folders p { color: var(--muted) }
input { box-sizing: border-box; width: 100%; height: 32px; padding: 0 8px; border: 1px solid var(--edge); border-radius: 4px; background: var(--field); color: inherit; font: inherit }
.problem { min-height: 19px; margin: 4px 0; color: var(--problem) }
ul { height: 240px; margin: 0 0 20px; padding: 4px; overflow: auto; scrollbar-width: thin; border: 1px solid var(--line); border-radius: 4px; list-style: none }
button { font: inherit; color: inherit; background: none }
li button { display: block; width: 100%; height: 28px; padding: 0 8px; border: 0; border-radius: 4px; overflow: hidden; text-align: start; text-overflow: ellipsis; white-space: nowrap }
li button:hover { background: var(--hover) }
li button::before { content: ''; display: inline-block; width: 16px; height: 16px; margin-inline-end: 8px; vertical-align: -3px; background: var(--muted); mask: ${FOLDER_ICON} }
li button.above { color: var(--muted) }
li button.above::before { mask: ${UP_ICON} }
footer { display: flex; justify-content: flex-end; gap: 8px }
footer button { height: 32px; padding: 0 16px; border: 1px solid var(--edge); border-radius: 6px; font-weight: 500 }
footer button:hover { background: var(--hover) }
footer button:first-child { border-color: transparent; background: var(--accent); color: var(--on-accent) }
footer button:disabled { opacity: 0.45 }
button:focus-visible, input:focus-visible { outline: 2px solid var(--accent); outline-offset: 1px }`

function element<K extends keyof HTMLElementTagNameMap>(name: K, properties: Readonly<Record<string, unknown>>, ...children: Node[]): HTMLElementTagNameMap[K] {
  const made = document.createElement(name)
  Object.assign(made, properties).append(...children)
  return made
}

/** A row for each folder, which opens it. The arrow keys move from row to row. */
function listFolders({ above, names }: FolderChoice, openFolder: (event: Event, name: string | null) => void): HTMLUListElement {
  const row = (name: string | null, properties: Readonly<Record<string, unknown>>) => {
    const button = element('button', { type: 'button', ...properties })
    button.addEventListener('click', (event) => openFolder(event, name))
    return element('li', {}, button)
  }
  const list = element('ul', {}, ...(above === null ? [] : [row(null, { className: 'above', textContent: above })]), ...names.map((name) => row(name, { textContent: name })))
  list.addEventListener('keydown', (event) => {
    const step = { ArrowDown: 'nextElementSibling', ArrowUp: 'previousElementSibling' }[event.key] as 'nextElementSibling' | undefined
    const next = step && (event.target as HTMLElement).parentElement?.[step]?.firstElementChild
    if (!(next instanceof HTMLElement)) return
    event.preventDefault()
    next.focus()
  })
  return list
}

/** A page can make the browser write into the field that has the focus. Only when the user writes does `beforeinput` come first. */
function keepOthersFromWriting(field: HTMLInputElement): void {
  let written = field.value
  let isAnnounced = false
  field.addEventListener('beforeinput', (event) => {
    event.stopPropagation()
    isAnnounced = true
  })
  field.addEventListener('input', () => {
    if (isAnnounced) written = field.value
    else field.value = written
    isAnnounced = false
  })
}

/** After a page has hidden the question, the user needs this long to see what he clicks on. */
const RECOGNISED_MS = 1000

/** A page can cover the question with a picture that lets clicks through. Answers whether the question has been in sight for long enough. */
function watchSight(dialog: HTMLElement): () => Promise<boolean> {
  let hiddenUntil = -Infinity
  const isWatching = new Promise<void>((resolve) => {
    const note = (entries: readonly IntersectionObserverEntry[]) => {
      if (!entries.at(-1)?.isVisible) hiddenUntil = Infinity
      else if (hiddenUntil === Infinity) hiddenUntil = performance.now()
      resolve()
    }
    new IntersectionObserver(note, { trackVisibility: true, delay: 100 }).observe(dialog)
  })
  return async () => {
    await isWatching
    return performance.now() - hiddenUntil > RECOGNISED_MS
  }
}

globalThis.askInPage = ({ title, message, buttons, folder }) =>
  new Promise((resolve) => {
    const host = document.createElement('div')
    const field = element('input', { value: folder?.path ?? '', placeholder: folder?.hint ?? '', ariaLabel: folder?.hint ?? '', spellcheck: false })
    let isAnswered = false
    const answer = async (event: Event, reply: Omit<PagePromptAnswer, 'path'>) => {
      if (!event.isTrusted || (folder && reply.button === 0 && !(await isInSight())) || isAnswered) return
      isAnswered = true
      // When the user only goes to another folder, this question stays until the next one is shown, so that nothing flickers.
      if (reply.button !== null) host.remove()
      resolve({ ...reply, path: field.value.trim() })
    }
    const choices = buttons.map((textContent, index) => {
      const button = element('button', { type: 'button', textContent })
      button.addEventListener('click', (event) => answer(event, { button: index }))
      return button
    })
    const dialog = element('dialog', {}, element('h2', { textContent: title }), element('p', { textContent: message }))
    dialog.classList.toggle('dark', document.documentElement.classList.contains('dark'))
    dialog.classList.toggle('folders', folder !== undefined)
    if (folder) {
      const list = listFolders(folder, (event, name) => answer(event, { button: null, name }))
      dialog.append(field, element('div', { className: 'problem', textContent: folder.problem, role: 'alert' }), list)
      // An empty field means that the user has not chosen a folder yet.
      const allow = () => Object.assign(choices[0] ?? {}, { disabled: field.value.trim() === '' })
      keepOthersFromWriting(field)
      field.addEventListener('input', allow)
      allow()
    }
    dialog.append(element('footer', {}, ...choices))
    // A press beside the buttons must not take the focus, and with it the keys, from the one that has it.
    dialog.addEventListener('mousedown', (event) => (event.target as Element).closest('button, input') ?? event.preventDefault())
    dialog.addEventListener('close', (event) => answer(event, { button: buttons.length - 1 }))
    dialog.addEventListener('keydown', (event) => {
      // Keys do not reach the page while the question is shown.
      event.stopPropagation()
      if (event.key === 'Enter' && event.target === field && field.value.trim() !== '') void answer(event, { button: 0 })
    })
    host.attachShadow({ mode: 'closed' }).append(element('style', { textContent: STYLE }), dialog)
    document.documentElement.append(host)
    dialog.showModal()
    const isInSight = watchSight(dialog)
    globalThis.shownPrompt?.remove()
    // Another question may take the place of this one, which then counts as cancelled.
    globalThis.shownPrompt = {
      remove() {
        host.remove()
        resolve({ button: buttons.length - 1, path: '' })
      },
    }
  })

globalThis.pickFileInPage = (accept) =>
  new Promise((resolve) => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept })
    input.onchange = () => resolve(input.files?.[0])
    input.oncancel = () => resolve(undefined)
    input.click()
  })
