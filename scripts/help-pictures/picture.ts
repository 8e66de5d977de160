import type { Locator, Page } from 'playwright-core'
import type { ExamName } from './exams.ts'

/** In pixels of the page. */
export type Box = { readonly x: number; readonly y: number; readonly width: number; readonly height: number }

/** All that the boxes hold, and a margin around it. */
export async function around(places: readonly (Locator | Box)[], margin = 0): Promise<Box> {
  const boxes = await Promise.all(places.map(async (place) => ('x' in place ? place : (await place.boundingBox())!)))
  const [x, y] = [Math.min(...boxes.map((box) => box.x)) - margin, Math.min(...boxes.map((box) => box.y)) - margin]
  const right = Math.max(...boxes.map((box) => box.x + box.width)) + margin
  const bottom = Math.max(...boxes.map((box) => box.y + box.height)) + margin
  return { x: Math.max(0, x), y: Math.max(0, y), width: right - Math.max(0, x), height: bottom - Math.max(0, y) }
}

export type Picture = {
  /** Without one the program starts with nothing open. */
  readonly exam?: ExamName
  /** The name of the button that opens the window to show; the main window without it. */
  readonly window?: RegExp
  /** Two pixels for each one of the page, where small things must be read. */
  readonly isDense?: true
  /** Brings about what there is to see; answers what to cut out, or nothing for all of it. */
  readonly show: (page: Page) => Promise<Box | void>
}

/** In shares of an element's size. */
export type Place = readonly [x: number, y: number]

/** Presses and moves through the places, in shares of the element's size; the last one may be kept held. */
export async function drag(page: Page, element: Locator, places: readonly Place[], isHeld = false): Promise<void> {
  const { x, y, width, height } = (await element.boundingBox())!
  const at = ([across, down]: Place) => [x + across * width, y + down * height] as const
  await page.mouse.move(...at(places[0]!))
  await page.mouse.down()
  for (const place of places.slice(1)) await page.mouse.move(...at(place), { steps: 6 })
  if (isHeld) return
  await page.mouse.up()
  // The imaging toolkit takes presses that follow each other faster for a double click.
  await page.waitForTimeout(450)
}

export async function press(page: Page, element: Locator, ...places: readonly Place[]): Promise<void> {
  for (const place of places) await drag(page, element, [place])
}
