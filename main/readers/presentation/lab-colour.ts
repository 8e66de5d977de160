/** Colours as devices agree on them: CIELab, seen under the light D50, as the red, green and blue of a screen. */

const D50_WHITE = [0.96422, 1, 0.82521] as const

/** From XYZ under D50 to the linear light of sRGB, whose white is D65. */
const TO_LINEAR_SRGB = [
  [3.1338561, -1.6168667, -0.4906146],
  [-0.9787684, 1.9161415, 0.033454],
  [0.0719453, -0.2289914, 1.4052427],
] as const

/** Undoes the curve by which CIELab follows the eye; the result is in proportion to the light. */
const toLight = (value: number) => (value > 6 / 29 ? value ** 3 : 3 * (6 / 29) ** 2 * (value - 4 / 29))

function toEightBits(linear: number): number {
  const light = Math.min(1, Math.max(0, linear))
  return Math.round(255 * (light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055))
}

/** From the three numbers of 16 bits that a file holds. */
export function rgbFromLab(l: number, a: number, b: number): readonly [number, number, number] {
  const y = ((l * 100) / 65535 + 16) / 116
  const x = y + ((a * 255) / 65535 - 128) / 500
  const z = y - ((b * 255) / 65535 - 128) / 200
  const xyz = [x, y, z].map((value, at) => D50_WHITE[at]! * toLight(value))
  const [red, green, blue] = TO_LINEAR_SRGB.map((row) => toEightBits(row.reduce((sum, part, at) => sum + part * xyz[at]!, 0)))
  return [red!, green!, blue!]
}
