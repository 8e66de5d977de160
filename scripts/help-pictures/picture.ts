import type { Locator, Page } from 'playwright-core'
import type { ExamName } from './exams.ts'

/** A part of the page, in its pixels. */
export type Box = { readonly x: number; readonly y: number; readonly width: number; readonly height: number }

/** Measures the part of the page to take. Another language may have changed it since the last time. */
export type Area = () => Promise<Box>

/** The smallest box around all parts, with a margin. The parts are found now, by their English names. */
export async function around(parts: readonly Locator[], margin = 0): Promise<Area> {
  const elements = await Promise.all(parts.map((part) => part.elementHandle()))
  return async () => boxAround(await Promise.all(elements.map(async (element) => (await element!.boundingBox())!)), margin)
}

function boxAround(boxes: readonly Box[], margin: number): Box {
  const [x, y] = [Math.min(...boxes.map((box) => box.x)) - margin, Math.min(...boxes.map((box) => box.y)) - margin]
  const right = Math.max(...boxes.map((box) => box.x + box.width)) + margin
  const bottom = Math.max(...boxes.map((box) => box.y + box.height)) + margin
  return { x: Math.max(0, x), y: Math.max(0, y), width: right - Math.max(0, x), height: bottom - Math.max(0, y) }
}

export type Picture = {
  /** What the program opens at its start. When absent, it starts with nothing open. */
  readonly exam?: ExamName
  /** The name of the button that opens the window of the picture. When absent, the picture shows the main window. */
  readonly window?: RegExp
  /** Takes the picture at twice the page's resolution, so that small things can be read. */
  readonly isDense?: true
  /** Does what the picture shows, with the program in English. Answers the part of the page to take, or nothing for the whole page. */
  readonly show: (page: Page) => Promise<Area | void>
}

/** A point in an element, in shares of its width and height. */
export type Place = readonly [x: number, y: number]

/** Presses the mouse at the first place and moves it to the others. `isHeld` leaves it pressed at the last one. */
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
