/**
 * Questions of the host inside a page, for systems without a dialog program of their own. The host runs this in
 * a world that the page's scripts cannot reach, and only the user's own input counts, so no page can answer for him.
 */
import type { PagePrompt, PagePromptAnswer } from './wire.ts'

declare global {
  // oxlint-disable-next-line no-var
  var askInPage: (prompt: PagePrompt) => Promise<PagePromptAnswer>
  // oxlint-disable-next-line no-var
  var pickFileInPage: (accept: string) => Promise<File | undefined>
}

const STYLE = `
dialog { width: 420px; padding: 20px; border: 1px solid var(--border); border-radius: var(--radius-large); background: var(--surface-raised);
  color: var(--text); box-shadow: var(--shadow); font: var(--text-body) var(--font); outline: none }
dialog::backdrop { background: var(--backdrop) }
h2 { margin: 0 0 12px; font-size: var(--text-large) }
p { margin: 0 0 20px; white-space: pre-line }
input { box-sizing: border-box; width: 100%; height: 32px; margin-bottom: 20px; padding: 0 8px; border: 1px solid var(--border-strong);
  border-radius: var(--radius-small); background: var(--field); color: inherit; font: inherit }
footer { display: flex; justify-content: flex-end; gap: 8px }
button { height: 32px; padding: 0 16px; border: 1px solid var(--border-strong); border-radius: var(--radius-small); background: none; color: inherit; font: inherit }
button:first-child { border-color: transparent; background: var(--accent); color: var(--on-accent) }
button:focus-visible, input:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px }`

globalThis.askInPage = ({ title, message, buttons, path }) =>
  new Promise((resolve) => {
    const host = document.createElement('div')
    const dialog = document.createElement('dialog')
    const element = <K extends keyof HTMLElementTagNameMap>(name: K, text: string) =>
      Object.assign(document.createElement(name), { textContent: text })
    const field = Object.assign(document.createElement('input'), { value: path ?? '', spellcheck: false })
    const answer = (event: Event, button: number) => {
      if (!event.isTrusted) return
      host.remove()
      resolve({ button, path: field.value.trim() })
    }
    const row = document.createElement('footer')
    row.append(
      ...buttons.map((label, index) => {
        const button = element('button', label)
        button.addEventListener('click', (event) => answer(event, index))
        return button
      }),
    )
    dialog.append(element('h2', title), element('p', message), ...(path === undefined ? [] : [field]), row)
    dialog.addEventListener('cancel', (event) => answer(event, buttons.length - 1))
    dialog.addEventListener('keydown', (event) => {
      // The page's own keys rest meanwhile.
      event.stopPropagation()
      if (event.key === 'Enter' && event.target === field) answer(event, 0)
    })
    host.attachShadow({ mode: 'closed' }).append(element('style', STYLE), dialog)
    document.body.append(host)
    dialog.showModal()
  })

globalThis.pickFileInPage = (accept) =>
  new Promise((resolve) => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept })
    input.onchange = () => resolve(input.files?.[0])
    input.oncancel = () => resolve(undefined)
    input.click()
  })
