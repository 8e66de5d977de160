import { expect, test } from 'vitest'
import { boxAround } from '#shared/geometry/box.ts'
import { arrangeTexts, type PlacedText, type Scene, type Text } from './arrange-texts.ts'
import { distanceTo, lineThrough, type Drawn } from './drawn-lines.ts'

const upright = (x: number, from = 100, to = 300): Drawn => lineThrough([[x, from], [x, to]])
const SIZE = { width: 60, height: 20 }
const text = (id: string, more: Partial<Text> = {}): Text => ({ id, inLines: () => ({ lines: [id], size: SIZE }), ...more })

const sceneOf = (drawings: Readonly<Record<string, Drawn>>, more: Partial<Scene> = {}): Scene => ({
  cell: { width: 800, height: 600 }, rooms: [{ x: 0, y: 0, width: 800, height: 600 }], covers: [], panels: [], folding: [], drawings: new Map(Object.entries(drawings)), ...more,
})

/** Where the texts stand, by the ids of their drawings. */
function places(scene: Scene, asked: readonly Text[], kept?: (text: Text) => PlacedText | undefined) {
  return Object.fromEntries([...arrangeTexts(scene, asked, kept).placed].map(([{ id }, { box, isDoubtful }]) => [id, [box.x, box.y, isDoubtful]]))
}

test('each figure stands on its own side of two lines that are close together', () => {
  expect(places(sceneOf({ a: upright(300), b: upright(320) }), [text('a'), text('b')])).toEqual({ a: [232, 190, false], b: [328, 190, false] })
})

test('a text between lines stands apart from them, and a line leads to its drawing', () => {
  const lines = Object.fromEntries([260, 280, 300, 320, 340].map((x) => [String(x), upright(x, 0, 600)]))
  expect(places(sceneOf(lines), [text('300')])['300']).toEqual([expect.any(Number), expect.any(Number), true])
})

test('the text of a long line that slants stays there when something is drawn elsewhere', () => {
  const slanting = lineThrough([[200, 400], [500, 120]])
  const alone = places(sceneOf({ a: slanting }), [text('a')])
  expect(places(sceneOf({ a: slanting, b: upright(20) }), [text('a')])).toEqual(alone)
})

test('the text of an angle at a knee stands beside its short side, where that of the whole leg would have a place, too', () => {
  const [hip, knee, ankle] = [[205, 75], [210, 310], [206, 540]] as const
  const angles = { leg: [hip, knee, ankle], above: [[227, 305], [210, 304], [204.5, 82.5]], below: [[193, 317], [209, 316], [206, 532.5]] } as const
  const drawings = { femur: lineThrough([hip, [210, 297]]), tibia: lineThrough([[210, 323], ankle]), ...Object.fromEntries(Object.entries(angles).map(([id, points]) => [id, lineThrough(points)])) }
  const beside = (id: keyof typeof angles): Partial<Text> => {
    const [from, vertex, to] = angles[id]
    return { part: [[vertex, from], [vertex, to]], reach: 90, at: boxAround([vertex]), ...(id !== 'leg' && { orAt: boxAround([from]) }) }
  }
  const asked = [text('femur'), text('tibia'), ...(['leg', 'above', 'below'] as const).map((id) => text(id, beside(id)))]
  const cell = { width: 440, height: 670 }
  expect(places(sceneOf(drawings, { cell, rooms: [{ x: 0, y: 0, ...cell }] }), asked).above).toEqual([235, 295, false])
  // Alone it stands at its vertex.
  expect(places(sceneOf({ above: lineThrough(angles.above) }), [text('above', beside('above'))]).above).toEqual([142, 294, false])
})

test('the text of an angle whose vertex lies outside stands where its lines come into sight', () => {
  const ankle = { part: [[[300, 900], [300, 100]], [[300, 900], [330, 900]]], reach: 90 } as const
  const [, y] = places(sceneOf({ a: lineThrough([[300, 100], [300, 900], [330, 900]]) }), [text('a', ankle)]).a as [number, number, boolean]
  expect(y).toBeGreaterThan(500)
})

test('a text that has no place at its own drawing stands at no other one', () => {
  const scene = sceneOf(Object.fromEntries(Array.from({ length: 7 }, (_, index) => [String(index), upright(300 + index * 14, 270, 330)])))
  const { placed } = arrangeTexts(scene, [...scene.drawings.keys()].map((id) => text(id)))
  for (const [{ id }, { box }] of placed) {
    const own = distanceTo(scene.drawings.get(id)!.lines, box)
    const others = [...scene.drawings].filter(([other]) => other !== id).map(([, { lines }]) => distanceTo(lines, box))
    expect(Math.min(...others), id).toBeGreaterThanOrEqual(Math.min(own, 32))
  }
})

test.each<readonly [string, Drawn, Partial<Scene>]>([
  ['beside the view', upright(-20), {}],
  ['under a panel', upright(300), { panels: [{ x: 200, y: 50, width: 200, height: 400 }] }],
  ['all but beside the view', upright(300, -200, 5), {}],
])('a drawing %s has no text there, also if the user had moved it', (_, drawn, more) => {
  expect(places(sceneOf({ a: drawn }, more), [text('a', { wanted: [500, 300] })])).toEqual({})
})

test.each([
  ['beside it stands there, too', 300, 232], ['beneath it stands there', 400, 408], ['beneath it does not stand across its edge', 480, 412],
])('while a panel is folded, the text of what is drawn %s', (_, x, left) => {
  const folding = [{ x: 305, y: 50, width: 200, height: 400 }]
  expect(places(sceneOf({ a: upright(x) }, { folding }), [text('a')])).toEqual({ a: [left, 190, false] })
})

test('a text that the user has moved comes back when its place lies outside', () => {
  expect(places(sceneOf({ a: upright(300) }), [text('a', { wanted: [400, 900] })])).toEqual({ a: [308, 190, false] })
})

test('what is being drawn moves no text, and makes way itself', () => {
  const drawings = { a: upright(300), b: upright(320) }
  expect(places(sceneOf(drawings), [text('b', { isInHand: true }), text('a')])).toEqual({ a: [308, 190, false], b: [expect.any(Number), expect.any(Number), false] })
})

test('a text stays where it was unless something covers it now', () => {
  const before: PlacedText = { lines: ['a'], widest: Infinity, box: { x: 200, y: 50, ...SIZE }, towards: 'end', isDoubtful: false }
  const scene = sceneOf({ a: upright(300) })
  expect(places(scene, [text('a')], () => before)).toEqual({ a: [200, 50, false] })
  expect(places({ ...scene, covers: [before.box] }, [text('a')], () => before)).toEqual({ a: [308, 190, false] })
})
