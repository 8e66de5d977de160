import type { Locator, Page } from 'playwright-core'

/** Shows the series in the active cell of the main window. */
export async function chooseSeries(main: Page, name: string, modality = 'CT'): Promise<void> {
  await main.getByText(new RegExp(`^#\\d ${name}$`)).click()
  await main.getByText(`${modality} · ${name} ·`).waitFor()
}

/** Shows the series in the cells, one after the other. Which one a scan shows by itself depends on the file that it reads first. */
export async function fillCells(main: Page, names: readonly string[]): Promise<void> {
  for (const [index, name] of [...names.entries()].toReversed()) {
    const cell = main.getByRole('region', { name: `Viewport ${index + 1}` })
    await cell.press('Enter')
    // Each phase of a series has an entry.
    await main.getByText(new RegExp(`^#\\d ${name}$`)).first().click()
    await cell.getByText(`· ${name} ·`).waitFor()
  }
}

/** Presses a plane or a button that a small cell shows only once the pointer is there. */
export async function pressThere(control: Locator): Promise<void> {
  await control.hover({ force: true })
  await control.click()
}

/** Presses the button and answers the page of the window that it opens. */
export async function openWindow(button: Locator): Promise<Page> {
  const opened = button.page().context().waitForEvent('page')
  await button.click()
  return opened
}

/**
 * Presses a key as briefly as a person does. Playwright's own press lets go only once the page has answered, and on a busy machine a key that
 * lasts so long scrolls on.
 */
export async function tapKey(page: Page, key: string, times = 1): Promise<void> {
  for (let tap = 0; tap < times; tap++) await Promise.all([page.keyboard.down(key), page.keyboard.up(key)])
}

/** Until a cell has drawn its scale, what the user presses on it or with its keys may be lost. */
export const untilReady = (cell: Locator) => cell.locator('.ov-stack-viewport .svg-layer text').filter({ hasText: /^\d+ [cm]m$/ }).first().waitFor()

/** Waits in the page's own time. Whatever was due there by then is on screen afterwards, also on a busy machine, where a page falls behind. */
export async function pauseIn(page: Page, ms: number): Promise<void> {
  await page.evaluate((ms) => new Promise<void>((resolve) => setTimeout(() => requestAnimationFrame(() => resolve()), ms)), ms)
}
