import type { Page } from 'playwright-core'

/**
 * Lets the pointer rest on everything in the page that has a tooltip, and answers which tooltips cover another control of
 * the same bar or panel, or their own, as "Undo covers Redo". Also answers how many tooltips appeared.
 */
export async function coveredControls(page: Page): Promise<{ readonly seen: number; readonly faults: readonly string[] }> {
  await page.mouse.move(0, 0)
  return page.evaluate(async () => {
    const STEP_PX = 8
    /** The names in the study list have theirs beside the list. */
    const FARTHEST_PX = 200
    const CONTROLS = 'button, input, select, textarea, a, [role=slider], [role=menuitem], [role=radio], [data-tooltip]'
    const BARS = 'nav, aside, footer, [role=toolbar], [role=group], [role=radiogroup], [role=dialog], [role=menu]'
    const tip = document.querySelector<HTMLElement>('[role=tooltip][popover]')!
    const nameOf = (element: Element) => element.ariaLabel || (element as HTMLElement).dataset.tooltip || element.textContent || element.tagName
    /** Some controls can be pressed a little beside what one sees of them. */
    const under = (x: number, y: number) => {
      const control = document.elementFromPoint(x, y)?.closest(CONTROLS)
      const { left = 0, right = 0, top = 0, bottom = 0 } = control?.getBoundingClientRect() ?? {}
      return x >= left && x < right && y >= top && y < bottom ? control : undefined
    }
    /** Bars may lie in other bars or panels. */
    const isInBarOf = (element: Element, other: Element): boolean => {
      const bar = element.closest(BARS)
      return bar !== null && (bar.contains(other) || isInBarOf(bar.parentElement!, other))
    }
    /** Answers whether the tooltip has appeared. */
    const rest = async (on: Element, text: string) => {
      on.dispatchEvent(new PointerEvent('pointerover', { bubbles: true }))
      const isShown = () => tip.matches(':popover-open') && tip.firstChild?.textContent === text
      const end = performance.now() + 1000
      while (performance.now() < end && !isShown()) await new Promise(requestAnimationFrame)
      return isShown()
    }
    /** What shows all that its tooltip says has none. */
    const isReadable = ({ scrollWidth, clientWidth, innerText, dataset }: HTMLElement) =>
      scrollWidth <= clientWidth && innerText === dataset.tooltip && !dataset.shortcut
    const faults = new Set<string>()
    let seen = 0
    for (const owner of document.querySelectorAll<HTMLElement>('[data-tooltip]')) {
      if (isReadable(owner)) continue
      const { left, right, top, bottom } = owner.getBoundingClientRect()
      // The pointer must reach the element itself, which may lie beneath others or out of sight.
      const reached = [(left + right) / 2, left + 2, right - 2].map((x) => document.elementFromPoint(x, (top + bottom) / 2)).find((hit) => hit?.closest('[data-tooltip]') === owner)
      if (!reached || !(await rest(reached, owner.dataset.tooltip!))) continue
      seen++
      const box = tip.getBoundingClientRect()
      const away = Math.max(left - box.right, box.left - right, top - box.bottom, box.top - bottom)
      if (away > FARTHEST_PX) faults.add(`${nameOf(owner)} has its tooltip ${Math.round(away)} px away`)
      if (box.left < 0 || box.top < 0 || box.right > innerWidth || box.bottom > innerHeight) faults.add(`${nameOf(owner)} leaves the window`)
      // The tooltip itself lets the pointer through.
      for (let x = box.left; x < box.right; x += STEP_PX) {
        for (let y = box.top; y < box.bottom; y += STEP_PX) {
          const covered = under(x, y)
          if (covered && (owner.contains(covered) || isInBarOf(owner, covered))) faults.add(`${nameOf(owner)} covers ${nameOf(covered)}`)
        }
      }
    }
    document.documentElement.dispatchEvent(new PointerEvent('pointerleave'))
    return { seen, faults: [...faults] }
  })
}
