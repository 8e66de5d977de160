/**
 * Gives the values of an MR volume colours and opacities. MR values have no fixed scale, so everything is relative to
 * the range that was measured in the volume.
 */
import type { Colouring } from '../../../workers/volume3d/messages.ts'
import type { MrIntensityRange } from '../../../workers/volume3d/mr-range.ts'

export const MR_3D_INTENSITY_MIN = 0
export const MR_3D_INTENSITY_MAX = 100
export const MR_3D_VESSEL_INTENSITY_MAX = 120
const MR_3D_DEFAULT_INTENSITY = 5
/** At this intensity the window of the brightest points starts where it was measured. */
const MR_3D_DEFAULT_MIP_INTENSITY = 35
const MR_3D_DEFAULT_VESSEL_INTENSITY = 100
export const MR_3D_BRIGHTNESS_MIN = 0
export const MR_3D_BRIGHTNESS_MAX = 100
const MR_3D_DEFAULT_BRIGHTNESS = 50
/** At this brightness the window of the brightest points ends where it was measured. */
const MR_3D_DEFAULT_VESSEL_BRIGHTNESS = 68

export const MR_VESSEL_COLORS = ['silver', 'red', 'gold'] as const
export const MR_SURFACE_COLORS = ['skin', 'gray'] as const
type MrVesselColor = (typeof MR_VESSEL_COLORS)[number]
type MrSurfaceColor = (typeof MR_SURFACE_COLORS)[number]
/** `vr` shows everything that is opaque, `mip` only the brightest point on each line of sight. */
export type Projection = 'vr' | 'mip'

export type MrTuning = {
  readonly projection: Projection
  readonly intensity: number
  readonly brightness: number
  readonly color: MrSurfaceColor
  /** `head` is a surface that hides what lies behind it, `cloud` a transparent haze. */
  readonly appearance: 'head' | 'cloud'
  readonly vesselColor: MrVesselColor
}

export const intensityFor = (isAngio: boolean, projection: Projection): number =>
  !isAngio ? MR_3D_DEFAULT_INTENSITY : projection === 'mip' ? MR_3D_DEFAULT_MIP_INTENSITY : MR_3D_DEFAULT_VESSEL_INTENSITY

export function startingMrTuning(isAngio: boolean): MrTuning {
  const projection = isAngio ? 'mip' : 'vr'
  return {
    projection,
    intensity: intensityFor(isAngio, projection),
    brightness: isAngio ? MR_3D_DEFAULT_VESSEL_BRIGHTNESS : MR_3D_DEFAULT_BRIGHTNESS,
    color: isAngio ? 'gray' : 'skin',
    appearance: 'head',
    vesselColor: 'silver',
  }
}

type Tone = readonly [share: number, red: number, green: number, blue: number]

const SKIN_TONES: readonly Tone[] = [
  [0, 0.25, 0.1, 0.05], [0.08, 0.55, 0.33, 0.2], [0.35, 0.8, 0.62, 0.45], [0.7, 0.93, 0.86, 0.78], [1, 1, 1, 1],
]
const GRAY_TONES: readonly Tone[] = [[0, 0.08, 0.08, 0.08], [1, 1, 1, 1]]
const VESSEL_COLOR_RGB = { red: [0.85, 0.18, 0.15], gold: [0.95, 0.75, 0.35] } as const

const between = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))
const least = (value: number, floor: number) => Math.max(value, floor)

export function buildMrSurfacePreset(range: MrIntensityRange, { intensity, brightness, color, appearance }: MrTuning): Colouring {
  const { floor, high, colorHigh } = range
  const span = high - floor
  const start = floor + (between(intensity, 0, MR_3D_INTENSITY_MAX) / 100) * 0.6 * span
  const brighter = 2 ** ((MR_3D_DEFAULT_BRIGHTNESS - between(brightness, 0, 100)) / 50)
  const top = least(floor + least(colorHigh - floor, 0.001) * brighter, floor + 0.001)
  const colours = top - floor
  const [partial, edge] = [start + least(0.06 * colours, 0.001), start + least(0.2 * colours, 0.002)]
  const [lowest, highest] = [Math.min(start, floor) - span, Math.max(high, top, edge) + 10 * span]
  const isCloud = appearance === 'cloud'
  const tones = isCloud || color === 'gray' ? GRAY_TONES : SKIN_TONES
  const [, ...first] = tones[0]!
  return {
    opacity: isCloud
      ? [[lowest, 0], [start, 0], [partial, 0.035], [edge, 0.08], [highest, 0.12]]
      : [[lowest, 0], [start, 0], [partial, 0.4], [edge, 1], [highest, 1]],
    colours: [[lowest, ...first], ...tones.map(([share, ...rgb]) => [floor + share * colours, ...rgb] as const), [highest, 1, 1, 1]],
    light: isCloud ? null : { ambient: 0.75, diffuse: 0.4, specular: 0.05, specularPower: 10 },
    ...(isCloud && { steepness: [[0, 0.04], [255, 0.18]] }),
  }
}

/**
 * The value from which vessels are seen. Above 100 the slider is finer than below, for there it chooses among the
 * brightest vessels only.
 */
function vesselStart({ floor, high }: MrIntensityRange, intensity: number): number {
  const value = between(intensity, 0, MR_3D_VESSEL_INTENSITY_MAX)
  const share = value <= 100 ? (value / 100) * 0.92 : 0.92 + ((value - 100) / 20) * 0.08
  return floor + share * (high - floor)
}

export function buildMrVesselPreset(range: MrIntensityRange, { intensity, brightness, vesselColor }: MrTuning): Colouring {
  const span = least(range.high - range.floor, 0.001)
  const start = vesselStart(range, intensity)
  const soft = least(0.04 * span, 0.001)
  const [mid, edge, solid] = [start + soft, start + 2.5 * soft, start + 5 * soft]
  const [lowest, highest] = [start - span, least(range.high, solid) + 10 * span]
  const bright = between(brightness, 0, 100) / 100
  const low = 0.22 + 0.18 * bright
  const [middle, peak] = [0.55 + 0.28 * bright, 0.78 + 0.18 * bright]
  const rgb = (level: number, blue = 1): readonly [number, number, number] => {
    if (vesselColor === 'silver') return [level, level, level * blue]
    const [r, g, b] = VESSEL_COLOR_RGB[vesselColor]
    return [r * level, g * level, b * level]
  }
  return {
    opacity: [[lowest, 0], [start, 0], [mid, 0.35], [edge, 0.88], [solid, 1], [highest, 1]],
    colours: [
      // The edge of a silver vessel is a little warmer than its middle.
      [lowest, 0, 0, 0], [start, ...rgb(0.4 * low, 0.95)], [mid, ...rgb(low, 0.97)], [edge, ...rgb(middle)], [solid, ...rgb(peak)], [highest, ...rgb(peak)],
    ],
    light: { ambient: 0.36, diffuse: 0.78, specular: 0.16, specularPower: 16 },
  }
}

/** The values shown black and white among the brightest points. */
function mipWindow(mipLo: number, mipHi: number, intensity: number, brightness: number): readonly [number, number] {
  const neutral = MR_3D_DEFAULT_MIP_INTENSITY
  const value = between(intensity, 0, MR_3D_VESSEL_INTENSITY_MAX)
  const share = value <= neutral ? -0.5 + (0.5 * value) / neutral : (0.9 * (value - neutral)) / (MR_3D_VESSEL_INTENSITY_MAX - neutral)
  const lo = mipLo + share * least(mipHi - mipLo, 0.001)
  const bright = between(brightness, 0, 100)
  const own = MR_3D_DEFAULT_VESSEL_BRIGHTNESS
  const factor = bright <= own ? 1.4 - (0.4 * bright) / own : 1 - (0.4 * (bright - own)) / (100 - own)
  return [lo, least(lo + factor * least(mipHi - lo, 0.001), lo + 0.001)]
}

export function buildMrMipPreset(range: MrIntensityRange, { intensity, brightness }: Pick<MrTuning, 'intensity' | 'brightness'>): Colouring {
  const { floor, high, mipLo, mipHi } = range
  if (mipLo !== undefined && mipHi !== undefined && mipHi > mipLo) {
    const [lo, hi] = mipWindow(mipLo, mipHi, intensity, brightness)
    const pad = Math.max(hi - lo, mipHi - mipLo, 0.001)
    return {
      opacity: [[lo - pad, 0], [lo - 0.001 * pad, 0], [lo, 1], [hi + pad, 1]],
      colours: [[lo - pad, 0, 0, 0], [lo, 0, 0, 0], [hi, 1, 1, 1], [hi + pad, 1, 1, 1]],
      light: null,
    }
  }
  const span = high - floor
  const start = vesselStart(range, intensity)
  const top = least(high, start + 0.001)
  const soft = least(0.1 * (top - start), 0.001)
  const [lowest, highest] = [start - span, top + 10 * span]
  const bright = between(brightness, 0, 100) / 100
  const [middle, peak] = [0.03 + 0.16 * bright, 0.32 + 0.38 * bright]
  return {
    opacity: [[lowest, 0], [start, 0], [start + soft, 0.55], [start + 2 * soft, 1], [highest, 1]],
    colours: [
      [lowest, 0, 0, 0], [start, 0, 0, 0], [start + 0.85 * (top - start), middle, middle, middle], [top, peak, peak, peak], [highest, peak, peak, peak],
    ],
    light: null,
  }
}

/**
 * The values shown black and white in images that cut through the volume. White lies above the measured range, since
 * tissue near the coil is brighter.
 */
export const mrSliceGreys = ({ floor, high }: MrIntensityRange): readonly [number, number] => [floor, floor + Math.max(1.2 * (high - floor), 1)]
