import type { Locator, Page } from 'playwright-core'

/** Shows it in the active cell of the main window. */
export async function chooseSeries(main: Page, name: string, modality = 'CT'): Promise<void> {
  await main.getByText(new RegExp(`^#\\d ${name}$`)).click()
  await main.getByText(`${modality} · ${name} ·`).waitFor()
}

/** The window that a button opens. */
export async function openWindow(button: Locator): Promise<Page> {
  const opened = button.page().context().waitForEvent('page')
  await button.click()
  return opened
}
