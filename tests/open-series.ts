import type { Locator, Page } from 'playwright-core'

/** Shows the series in the active cell of the main window. */
export async function chooseSeries(main: Page, name: string, modality = 'CT'): Promise<void> {
  await main.getByText(new RegExp(`^#\\d ${name}$`)).click()
  await main.getByText(`${modality} · ${name} ·`).waitFor()
}

/** Presses the button and answers the page of the window that it opens. */
export async function openWindow(button: Locator): Promise<Page> {
  const opened = button.page().context().waitForEvent('page')
  await button.click()
  return opened
}
