/** Writes the texts of all drawings of a viewport at once, after their lines are drawn, so that each can stand where it belongs visibly to its drawing. */
import { state, type Types } from '@cornerstonejs/tools'
import type { Box } from '#shared/geometry/box.ts'
import type { Line } from '#shared/geometry/clip-line.ts'
import type { Point } from '#shared/geometry/view-place.ts'
import { redrawAnnotations } from '../annotations/annotations.ts'
import { arrangeTexts, type PlacedText, type Scene, type Text } from './arrange-texts.ts'
import { coversOn, foldingOn, panelsOn } from './covers.ts'
import type { Drawn } from './drawn-lines.ts'
import { drawingsOn, type Viewport } from './lines-on-screen.ts'
import { linesOf, sizeOfLines } from './text-lines.ts'
import { roomsIn } from './text-room.ts'
import { writeText, type TextStyle } from './write-text.ts'

/** A text as its tool asks for it. */
export type AskedText = Omit<Text, 'inLines'> & { readonly texts: readonly string[]; readonly style: TextStyle }

/** Something that a feature draws by its own means, in px of the cell. */
export type FeatureDrawing = Drawn & { readonly id: string; readonly text?: Pick<AskedText, 'texts' | 'style' | 'at'> }

type Feature = {
  drawings(): readonly FeatureDrawing[]
  /** Whether pictures with measurements show them, too. */
  readonly isInPictures: boolean
}

const features = new Map<string, Set<Feature>>()

/** Writes the texts of a feature on this viewport, and keeps all others off what it draws. Answers the function that ends it. */
export function placeTextsOf(viewportId: string, feature: Feature): () => void {
  const all = features.get(viewportId) ?? new Set()
  features.set(viewportId, all.add(feature))
  redrawAnnotations(viewportId)
  return () => {
    all.delete(feature)
    redrawAnnotations(viewportId)
  }
}

/** What a picture shows, as far as it differs from the screen. */
export type InPicture = {
  /** By the toolkit's names. Absent where all are in the picture. */
  readonly tools?: ReadonlySet<string>
  readonly features: boolean
  /** What will lie on the drawings. Absent where the texts are to stand as they do on screen. */
  readonly covers?: readonly Box[]
  /** Texts are at least this large if there is room. In px of the viewport. */
  readonly textPx?: number
}

const passes = new WeakMap<object, AskedText[]>()

/** The texts that the toolkit's tools ask for while all of them draw. Those of a picture must be told of it before. */
export function textsOf(svg: Types.SVGDrawingHelper, viewport: Viewport, picture?: InPicture): AskedText[] {
  const known = passes.get(svg)
  if (known) return known
  const asked: AskedText[] = []
  passes.set(svg, asked)
  const finish = svg.clearUntouched
  svg.clearUntouched = () => {
    try {
      writeAll(svg, viewport, asked, picture)
    } finally {
      // Otherwise the lines of the slice before would stay on this one.
      finish()
    }
  }
  return asked
}

type SizedText = AskedText & Text

/** The text in its own size or, if that is smaller, in this one. Notes are no wider than the figures above them. */
function sized(text: AskedText, roomPx: number, leastPx = 0): SizedText {
  const { texts, style } = text
  const fontPx = Math.max(style.fontPx, leastPx)
  const sizeOf = (lines: readonly string[]) => sizeOfLines(lines, `${fontPx}px`, style.weight)
  const figures = texts.filter((each) => /\d/.test(each))
  const widthOfNotes = figures.length > 0 ? sizeOf(figures).width : Infinity
  const known = new Map<number, ReturnType<Text['inLines']>>()
  const inLines = (widest: number) => {
    const before = known.get(widest)
    if (before) return before
    const lines = texts.flatMap((each) => linesOf(each, `${fontPx}px`, Math.min(widest * fontPx, roomPx, figures.includes(each) ? Infinity : widthOfNotes)))
    const broken = { lines, size: sizeOf(lines) }
    known.set(widest, broken)
    return broken
  }
  return { ...text, style: { ...style, fontPx }, inLines }
}

/** What a viewport shows since the last pass. */
type Shown = {
  /** Tells whether anything has changed since. Absent where texts have only stayed because of the hand. */
  readonly scene?: string
  readonly texts: ReadonlyMap<string, PlacedText & { readonly drawn: readonly Line[] }>
}

const shown = new WeakMap<Element, Shown>()

/** Where the text stood before, if its drawing has not changed. Both may have moved together. */
function keptText({ texts }: Shown, id: string, { lines: now }: Pick<Drawn, 'lines'> = { lines: [] }): PlacedText | undefined {
  const before = texts.get(id)
  if (!before || now.length === 0 || before.drawn.length !== now.length) return undefined
  const [[x, y], [oldX, oldY]] = [now[0]![0], before.drawn[0]![0]]
  const [right, down] = [x - oldX, y - oldY]
  const hasGoneAlong = (point: Point, old: Point) => Math.abs(point[0] - old[0] - right) + Math.abs(point[1] - old[1] - down) < 0.5
  if (!now.every(([from, to], index) => hasGoneAlong(from, before.drawn[index]![0]) && hasGoneAlong(to, before.drawn[index]![1]))) return undefined
  return { ...before, box: { ...before.box, x: before.box.x + right, y: before.box.y + down } }
}

/** Whether a mouse button or a finger is down. */
let isPressed = false

/** Texts stay where they are beside their drawings while the hand does something, and make way when it is done. */
export function keepTextsStill(): void {
  for (const type of ['pointerdown', 'pointerup', 'pointercancel']) {
    globalThis.window?.addEventListener(type, () => {
      isPressed = type === 'pointerdown'
      if (!isPressed) redrawAnnotations()
    }, true)
  }
}

function arrangeOnScreen(scene: Scene, asked: readonly AskedText[], element: Element): ReadonlyMap<SizedText, PlacedText> {
  const texts = asked.map((text) => sized(text, scene.rooms[0]!.width))
  const before = shown.get(element)
  const { cell, covers, panels, folding, drawings } = scene
  // Under the pointer, a drawing changes its colour, and no text has to move for that.
  const now = JSON.stringify([cell, covers, panels, folding, [...drawings], texts.map(({ style, ...text }) => [text, style.fontPx])])
  const isHeld = isPressed || state.isInteractingWithTool
  const kept = ({ id }: SizedText) => (before && (isHeld || before.scene === now) ? keptText(before, id, drawings.get(id)) : undefined)
  const { placed } = arrangeTexts(scene, texts, kept)
  const known = [...placed].map(([{ id }, place]) => [id, { ...place, drawn: drawings.get(id)?.lines ?? [] }] as const)
  shown.set(element, { texts: new Map(known), ...(!isHeld && { scene: now }) })
  return placed
}

/** By how much texts shrink until all have room. */
const SMALLER = 0.85

function arrangeInPicture(scene: Scene, asked: readonly AskedText[], textPx = 0): ReadonlyMap<SizedText, PlacedText> {
  const { width } = scene.rooms[0]!
  const least = Math.min(...asked.map(({ style }) => style.fontPx))
  for (let px = textPx; px > least; px *= SMALLER) {
    const { placed, isCramped } = arrangeTexts(scene, asked.map((text) => sized(text, width, px)))
    if (!isCramped) return placed
  }
  const texts = asked.map((text) => sized(text, width))
  const { placed, isShort } = arrangeTexts(scene, texts)
  // On screen one can make room for a figure. In a picture it would be missing for good.
  return isShort ? arrangeTexts({ ...scene, covers: [] }, texts).placed : placed
}

function writeAll(svg: Types.SVGDrawingHelper, viewport: Viewport, asked: readonly AskedText[], picture: InPicture | undefined): void {
  const { id: viewportId, element } = viewport
  const drawn = [...(features.get(viewportId) ?? [])].filter(({ isInPictures }) => !picture || (picture.features && isInPictures)).flatMap((feature) => feature.drawings())
  const texts = [...asked, ...drawn.flatMap(({ id, text }) => (text ? [{ id, ...text }] : []))]
  if (texts.length === 0) return
  const scene: Scene = {
    cell: { width: element.clientWidth, height: element.clientHeight },
    rooms: roomsIn(element),
    covers: picture?.covers ? [...picture.covers, ...coversOn(viewportId, '[data-on-image="saved"]')] : coversOn(viewportId),
    panels: picture ? [] : panelsOn(viewportId),
    folding: picture ? [] : foldingOn(viewportId),
    drawings: new Map([...drawn.map((each) => [each.id, each] as const), ...drawingsOn(viewport, picture?.tools)]),
  }
  const placed = picture ? arrangeInPicture(scene, texts, picture.textPx) : arrangeOnScreen(scene, texts, element)
  for (const [{ id, style }, place] of placed) writeText(svg, id, place, style)
}
