/** Finds the places of all texts on an image. All places are in px of the cell. */
import { boxAt, isInside, overlap, type Box } from '#shared/geometry/box.ts'
import { pointOn, type Line } from '#shared/geometry/clip-line.ts'
import { distanceInView, type Point, type Size } from '#shared/geometry/view-place.ts'
import { linesInSight, totalOf, wayTo, type Drawn } from './drawn-lines.ts'
import { placeNear } from './free-places.ts'
import { isClearlyOf, placeAnywhere, placeApart, placeBeside, placeClosely, type Rule, type Surroundings } from './place-beside.ts'

export type Text = {
  /** The id of its drawing. */
  readonly id: string
  /** The upper left corner of a text that is a drawing by itself. */
  readonly corner?: Point
  /** The lines of the drawing that it belongs to. Absent where these are all. */
  readonly part?: readonly Line[]
  /** How far it may stand from where each of these lines begins or, if that lies outside, comes into sight. */
  readonly reach?: number
  /** What it stands beside if it can. Absent where that is the whole drawing. */
  readonly at?: Box
  /** What it stands beside if it cannot stand there, or if other drawings meet there. */
  readonly orAt?: Box
  /** What else it must not cover. */
  readonly keepsOff?: readonly Box[]
  /** Where the user has put its middle. */
  readonly wanted?: Point
  /** The drawing is just being made or changed. */
  readonly isInHand?: boolean
  /** Breaks the text into lines that are at most so many times as wide as their letters are high. */
  inLines(widest: number): { readonly lines: readonly string[]; readonly size: Size }
}

export type PlacedText = {
  readonly lines: readonly string[]
  readonly widest: number
  readonly box: Box
  /** The side of the text on which its drawing is. */
  readonly towards: 'start' | 'middle' | 'end'
  /** Leads to its drawing, if it has one. */
  readonly way?: Line
  /** Somebody could take the text for that of another drawing. */
  readonly isDoubtful: boolean
}

export type Scene = {
  readonly cell: Size
  /** The areas for texts, the best one first. */
  readonly rooms: readonly Box[]
  readonly covers: readonly Box[]
  /** What lies under these covers cannot be seen at all. */
  readonly panels: readonly Box[]
  /** Panels that are folded while the pointer is on the image. Only what is drawn beneath them has its text there. */
  readonly folding: readonly Box[]
  /** By their ids. */
  readonly drawings: ReadonlyMap<string, Drawn>
}

type Arrangement<Asked> = {
  readonly placed: ReadonlyMap<Asked, PlacedText>
  /** There is no good place for some text. */
  readonly isCramped: boolean
  /** There is none at all. */
  readonly isShort: boolean
}

/** How wide the lines of a text may be. They are narrow where it has no place otherwise. */
const WIDTHS = [Infinity, 12, 8] as const

/** How a place is looked for, one way after the other. Those at the end are for a crowded image. */
const ATTEMPTS: readonly (readonly [rule: Rule, widest: number, isGood: boolean])[] = [
  ...WIDTHS.flatMap((widest) => [[placeBeside, widest, true], [placeApart, widest, true]] as const),
  ...[placeClosely, placeAnywhere].flatMap((rule) => WIDTHS.map((widest) => [rule, widest, false] as const)),
]

/** Two texts that are closer to each other, side by side or one above the other, read as one. */
const [BESIDE_PX, BELOW_PX] = [12, 8]

const withGap = ({ x, y, width, height }: Box): Box =>
  ({ x: x - BESIDE_PX, y: y - BELOW_PX, width: width + 2 * BESIDE_PX, height: height + 2 * BELOW_PX })

const cutAt = (reach = Infinity) => ([from, to]: Line): Line => [from, pointOn([from, to], Math.min(1, reach / (distanceInView(from, to) || 1)))]

/** Rounded, so that equal ones keep their order. */
const lengthOfPart = ({ part = [], reach }: Text) => Math.round(totalOf(part.map(cutAt(reach))))

/** A text that reached across them would lose some of its digits whenever the panel unfolds. */
const edgesOf = ({ x, y, width, height }: Box): readonly Box[] => [
  { x, y, width, height: 1 }, { x, y: y + height - 1, width, height: 1 }, { x, y, width: 1, height }, { x: x + width - 1, y, width: 1, height },
]

/**
 * Finds a place for each text whose drawing is in sight. Where `kept` answers one, the text stays there if it can. So that nothing jumps
 * while the user draws, a drawing in hand and the others do not make way for each other until it is finished.
 */
export function arrangeTexts<Asked extends Text>(scene: Scene, asked: readonly Asked[], kept: (text: Asked) => PlacedText | undefined = () => undefined): Arrangement<Asked> {
  const { rooms, panels, folding, drawings } = scene
  const cell = { x: 0, y: 0, ...scene.cell }
  const seen = new Map([...drawings].map(([id, { lines }]) => [id, linesInSight(lines, cell, panels)]))
  const inHand = new Set(asked.filter(({ isInHand }) => isInHand).map(({ id }) => id))
  const texts: Box[] = []
  const ways: Line[] = []
  const placed = new Map<Asked, PlacedText>()
  let [isCramped, isShort] = [false, false]

  const linesBeside = ({ id, part = [], reach }: Text) => [linesInSight(part, cell, panels).map(cutAt(reach)), seen.get(id) ?? []].find(({ length }) => length > 0)
  // This is asked for each text several times, and outlines drawn by hand have hundreds of lines.
  const besideFolding = new Set(folding.length === 0 ? [] : [...seen.keys()].filter((id) => linesInSight(seen.get(id)!, cell, folding).length > 0))
  const [coversBeside, coversBeneath] = [folding, folding.flatMap(edgesOf)].map((boxes) => [...scene.covers, ...boxes])
  const coversOf = ({ id }: Text) => (besideFolding.has(id) ? coversBeside! : coversBeneath!)
  const aroundOf = (text: Text): Surroundings => {
    const { id, keepsOff = [], isInHand } = text
    const others = isInHand ? [] : [...drawings.keys()].filter((other) => other !== id && !inHand.has(other))
    return {
      covers: [...coversOf(text), ...keepsOff],
      texts,
      ways,
      drawings: others.map((other) => seen.get(other)!).filter(({ length }) => length > 0),
      regions: others.flatMap((other) => drawings.get(other)!.regions),
    }
  }
  const put = (text: Asked, widest: number, box: Box) => {
    const own = linesBeside(text)
    const way = own && wayTo(own, box)
    const towards = !way || way[1][0] <= box.x ? 'start' : way[1][0] >= box.x + box.width ? 'end' : 'middle'
    const isDoubtful = own !== undefined && !isClearlyOf(own, box, aroundOf(text))
    placed.set(text, { lines: text.inLines(widest).lines, widest, box, towards, isDoubtful, ...(way && { way }) })
    texts.push(withGap(box))
    if (way && isDoubtful) ways.push(way)
  }
  /** Where the user has put the text, or as near to it as one can read it. */
  const chosenFor = (text: Text) => {
    const { corner, wanted, inLines } = text
    const { size } = inLines(Infinity)
    const place = corner ? { x: corner[0], y: corner[1], ...size } : wanted && boxAt(wanted, size)
    // After zooming in, that may lie outside while the drawing is still in sight.
    return place && overlap(place, cell) ? placeNear(place, rooms[0]!, coversOf(text)) : undefined
  }
  const inSight = ({ at, orAt }: Text) => ({ ...(at && isInside(at, cell) && { at }), ...(orAt && isInside(orAt, cell) && { orAt }) })
  const find = (text: Asked) => {
    const owner = { lines: linesBeside(text)!, whole: seen.get(text.id) ?? [], ...inSight(text) }
    const around = aroundOf(text)
    for (const [rule, widest, isGood] of ATTEMPTS) {
      const box = rule(owner, text.inLines(widest).size, rooms, around)
      isCramped ||= !isGood
      if (box) return put(text, widest, box)
    }
    isShort = true
  }

  const isReadable = (text: Text, box: Box) => rooms.some((room) => isInside(box, room)) && !coversOf(text).some((other) => overlap(other, box))
  // The text of what is in hand makes way for all others. Of several angles at one joint, the one with a short side has the fewest places.
  const inOrder = asked.filter((text) => text.corner ?? linesBeside(text))
    .toSorted((a, b) => Number(inHand.has(a.id)) - Number(inHand.has(b.id)) || lengthOfPart(a) - lengthOfPart(b))
  for (const text of inOrder) {
    const chosen = chosenFor(text)
    const before = chosen ? undefined : kept(text)
    if (chosen) put(text, Infinity, chosen)
    else if (before && isReadable(text, before.box)) put(text, before.widest, before.box)
  }
  for (const text of inOrder) if (!text.corner && !placed.has(text)) find(text)
  return { placed, isCramped, isShort }
}
