/*
 * Gathers the benchmarks in one table, from a name to the function that measures it. A caller
 * picks an entry, passes it Node's own import and gets a promise of figures to report. The scan
 * benchmark uses that import to load the scanner it has just built.
 */
import { benchBridge } from './bridge.ts'
import { benchCurvedMpr } from './volumes/curved-mpr.ts'
import type { Figure, ImportBuilt } from './figure.ts'
import { benchFilling } from './filling.ts'
import { benchFirstImage } from './first-image.ts'
import { benchLesions } from './volumes/lesions.ts'
import { benchMemory } from './memory.ts'
import { benchMpr } from './volumes/mpr.ts'
import { benchPackage } from './package.ts'
import { benchScan } from './scan.ts'
import { benchScrolling } from './scrolling.ts'
import { benchStart } from './start.ts'
import { benchSurface } from './volumes/surface.ts'
import { benchVolume } from './volumes/volume.ts'
import { benchVolume3d } from './volumes/volume3d.ts'

/**
 * A function without parameters also fits this type, so benchmarks such as benchBridge stand here
 * unchanged and ignore the argument.
 */
export const BENCHES: Readonly<Record<string, (importBuilt: ImportBuilt) => Promise<readonly Figure[]>>> = {
  scan: benchScan,
  bridge: benchBridge,
  start: benchStart,
  package: benchPackage,
  'first-image': benchFirstImage,
  scrolling: benchScrolling,
  filling: benchFilling,
  memory: benchMemory,
  surface: benchSurface,
  volume: benchVolume,
  mpr: benchMpr,
  volume3d: benchVolume3d,
  'curved-mpr': benchCurvedMpr,
  lesions: benchLesions,
}
