/** Computes an imaginary body from simple shapes, so that no picture of the help shows a patient. */
import { bothSides, ellipsoid, hills, joined, rod, without, type Shape } from './shapes.ts'

/** The value of each tissue, in the units of each kind of scanner. */
const TISSUES = {
  air: { CT: -1000, MR: 0 },
  fat: { CT: -80, MR: 900 },
  muscle: { CT: 55, MR: 380 },
  bone: { CT: 950, MR: 90 },
  marrow: { CT: 420, MR: 420 },
  water: { CT: 6, MR: 130 },
  grey: { CT: 39, MR: 460 },
  white: { CT: 29, MR: 680 },
  blood: { CT: 72, MR: 250 },
  swelling: { CT: 19, MR: 400 },
  vessel: { CT: 320, MR: 300 },
} as const

type Tissue = keyof typeof TISSUES
export type Scanner = 'CT' | 'MR'
/** The value at a point: x to the patient's left, y to the back, z to the head. */
export type Body = (scanner: Scanner) => Shape

/** Later layers cover earlier ones. Their edges are as soft as those in a scanner's images. */
function paint(scanner: Scanner, layers: readonly (readonly [Tissue, Shape])[]): Shape {
  const values = layers.map(([tissue, shape]) => [TISSUES[tissue][scanner], shape] as const)
  return (x, y, z) => {
    let value: number = TISSUES.air[scanner]
    for (const [own, shape] of values) {
      const share = Math.min(1, Math.max(0, 0.5 - shape(x, y, z) / 1.4))
      if (share > 0) value += (own - value) * share
    }
    return value
  }
}

const egg = (grow: number): Shape => {
  const shape = ellipsoid([0, 6, -2], [67 + grow, 86 + grow, 69 + grow])
  // A head is narrower in front, most of all at the temples.
  return (x, y, z) => shape((x / (1 + y / 900)) * (1 + 0.16 * Math.exp(-(((y + 50) / 36) ** 2) - ((z + 14) / 34) ** 2)), y, z)
}

const skullCap = egg(0)
const brainRoom = egg(-7)

const sockets = bothSides(ellipsoid([32, -74, -35], [17, 16, 14]))
const nose = joined(3, ellipsoid([0, -84, -58], [10, 24, 13]), ellipsoid([0, -78, -44], [5, 14, 10]))
const skull = without(
  joined(
    8,
    without(skullCap, brainRoom),
    bothSides(ellipsoid([23, -65, -60], [15, 14, 19])),
    bothSides(ellipsoid([41, -64, -53], [12, 9, 9])),
    bothSides(rod([12, -80, -19], [30, -76, -17], 4.5)), bothSides(rod([30, -76, -17], [47, -64, -25], 4.5)),
    bothSides(rod([46, -60, -26], [48, -58, -50], 5)),
    bothSides(rod([48, -58, -50], [57, -30, -47], 3.5)), bothSides(rod([57, -30, -47], [50, -2, -43], 3.5)),
    rod([-8, -81, -77], [8, -81, -77], 5), bothSides(rod([8, -81, -77], [32, -54, -76], 6)),
    rod([-9, -82, -106], [9, -82, -106], 8),
    bothSides(rod([8, -82, -106], [38, -44, -98], 7)),
    bothSides(rod([38, -44, -98], [47, -10, -50], 6)),
    rod([0, -78, -22], [0, -88, -36], 4), bothSides(rod([4, -80, -24], [16, -74, -62], 4.5)),
  ),
  sockets, nose,
)
const teeth: Shape = (x, y, z) => {
  const row = Math.max(Math.abs(Math.hypot(x, (y + 50) * 0.85) - 31) - 3.5, Math.abs(z + 88) - 8, y + 50)
  return Math.max(row, 0.7 - Math.abs(Math.sin(Math.atan2(x, -50 - y) * 8)) * 4, 0.8 - Math.abs(z + 88))
}
const neck = rod([0, 18, -60], [0, 26, -160], 44)
const head = joined(
  14, egg(7), neck, ellipsoid([0, -42, -62], [66, 55, 52]), rod([0, -94, -44], [0, -108, -62], 7), ellipsoid([0, -74, -104], [26, 24, 18]),
  bothSides(ellipsoid([72, 8, -36], [7, 9, 17])),
)
const spinalCanal = (radius: number) => rod([0, 33, -60], [0, 43, -160], radius)
const neckBones: Shape = (x, y, z) => {
  const disc = Math.abs((((z % 19) + 19) % 19) - 9.5) - 7
  const bones = joined(3, rod([0, 14, -78], [0, 24, -160], 11), spinalCanal(11), rod([0, 48, -82], [0, 58, -160], 5))
  return Math.max(without(bones, spinalCanal(8))(x, y, z), disc, z + 74)
}
/** Fat lies between the muscles of the neck. */
const betweenMuscles: Shape = (x, y, z) => Math.max(neck(x, y, z) + 9, (Math.abs(hills(Math.abs(x) / 13, y / 13 + 3, z / 60)) - 0.05) * 26)

/** The folds of the brain reach in from its surface. They hold water, grey matter lines them, and white matter lies between. */
const folds = (x: number, y: number, z: number) => Math.abs(hills(x / 11 + 40, y / 11, z / 11) + hills(x / 6, y / 6 + 9, z / 6) * 0.35)
const brain: Shape = (x, y, z) => Math.max(brainRoom(x, y, z) + 3, 0.9 - Math.abs(x + hills(0, y / 20, z / 20)) - Math.max(0, 18 - z) / 4)
const inFolds: Shape = (x, y, z) => Math.max((folds(x, y, z) - 0.09) * 22, -17 - brainRoom(x, y, z))
const whiteMatter: Shape = (x, y, z) => Math.max(brainRoom(x, y, z) + 8, (0.34 - folds(x, y, z)) * 16 - Math.max(0, -20 - brainRoom(x, y, z)))
const deepGrey = bothSides(joined(2, ellipsoid([14, 16, 2], [8, 13, 9]), ellipsoid([23, -4, 4], [7, 18, 10])))
const ventricles = joined(
  2,
  bothSides(rod([6, -26, 14], [11, 22, 20], 5)),
  bothSides(rod([11, 22, 20], [24, 42, 4], 5.5)),
  ellipsoid([0, 6, 4], [2, 13, 9]),
)
const roughly = (shape: Shape, size: number): Shape => (x, y, z) => shape(x, y, z) + hills(x / 7, y / 7, z / 7) * size
/** The bleeding that the pictures measure lies on the patient's left. */
export const bleeding = roughly(ellipsoid([36, 12, 26], [13, 17, 12]), 2.5)
const swelling = roughly(ellipsoid([36, 13, 26], [20, 25, 18]), 4)

export const HEAD: Body = (scanner) => {
  const outside = paint(scanner, [
    ['fat', head],
    ['muscle', (x, y, z) => head(x, y, z) + 5],
    ['fat', betweenMuscles],
    ['muscle', rod([0, -4, -100], [0, 2, -160], 10)],
    ['air', joined(4, nose, rod([0, -60, -62], [0, -22, -72], 8), rod([0, -22, -72], [0, -4, -104], 7), rod([0, -4, -104], [0, 2, -160], 7))],
    ['bone', skull],
    ['marrow', (x, y, z) => Math.max(Math.abs(skullCap(x, y, z) + 3.5) - 1.2, -20 - z)],
    ['bone', teeth],
    ['bone', neckBones],
    ['water', spinalCanal(8)],
    ['grey', spinalCanal(5)],
    ['water', bothSides(ellipsoid([31, -74, -34], [12, 12, 12]))],
  ])
  const inside = paint(scanner, [
    ['water', brainRoom],
    ['grey', brain],
    ['white', whiteMatter],
    ['water', inFolds],
    ['grey', deepGrey],
    ['swelling', swelling],
    ['water', ventricles],
    ['blood', bleeding],
  ])
  return (x, y, z) => {
    if (head(x, y, z) > 2) return TISSUES.air[scanner]
    return brainRoom(x, y, z) < -1 ? inside(x, y, z) : outside(x, y, z)
  }
}

/** The spine bends to the patient's left, and the aorta runs in front of it. */
const bend = (z: number) => 24 * Math.sin(z / 62)
const slope = (z: number) => (24 / 62) * Math.cos(z / 62)
const hollow = (z: number) => 4 * Math.sin(z / 80 + 1)
export const BACK: Body = (scanner) => {
  /** Places a shape along the bent spine, so that each vertebra leans with it. */
  const straight = (shape: Shape): Shape => (x, y, z) => {
    const [aside, lean] = [x - bend(z), slope(z)]
    const along = z + (lean * aside) / (1 + lean * lean)
    return shape(aside / Math.hypot(1, lean), y - hollow(along), along)
  }
  const level = (z: number) => (((z % 34) + 34) % 34) - 17
  const column = (rx: number, ry: number, cy: number): Shape => (x, y) => (Math.hypot(x / rx, (y - cy) / ry) - 1) * Math.min(rx, ry)
  const body = joined(2, column(21, 16, 0), (x, y, z) => Math.max(column(24, 18, 0)(x, y, z), 9 - Math.abs(level(z))))
  const bones: Shape = (x, y, z) => Math.max(body(x, y, z), Math.abs(level(z)) - 13)
  const arch: Shape = (x, y, z) => {
    const ring = Math.abs(Math.hypot(x, y - 26) - 13) - 3
    const wings = Math.max(Math.abs(y - 24) - 4, Math.abs(x) - 36, 12 - Math.abs(x))
    const spine = Math.max(Math.abs(x) - 3, Math.abs(y - 52) - 15)
    return Math.max(Math.min(ring, wings, spine), Math.abs(level(z) + 3) - 9)
  }
  return paint(scanner, [
    ['fat', column(125, 88, -22)],
    ['muscle', column(112, 74, -24)],
    ['fat', column(92, 40, -48)],
    ['muscle', straight(bothSides(column(18, 15, 40)))],
    ['muscle', bothSides((x, y, z) => column(20, 20, 4)(x - 46, y, z))],
    ['muscle', straight(body)],
    ['bone', straight(bones)],
    ['marrow', straight((x, y, z) => bones(x, y, z) + 2.2)],
    ['bone', straight(arch)],
    ['water', straight(column(9, 8, 26))],
    ['grey', straight(column(5, 4.5, 26))],
    ['vessel', straight((x, y, z) => column(10, 10, -30)(x + 6 + 5 * Math.sin(z / 25), y, z))],
  ])
}
