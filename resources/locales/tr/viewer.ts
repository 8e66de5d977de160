import type { enViewer } from '../en/viewer.ts'
import type { Translation } from '../../translation.ts'
import { featureRating } from './viewer/feature-rating.ts'
import { presentationState } from './viewer/presentation-state.ts'
import { toolStrip } from './viewer/tool-strip.ts'
import { sliceScrollBar } from './viewer/slice-scroll-bar.ts'
import { hints } from './viewer/hints.ts'
import { details } from './viewer/details.ts'
import { roiStats } from './viewer/roi-stats.ts'
import { roiHistogram } from './viewer/roi-histogram.ts'
import { shortcuts } from './viewer/shortcuts.ts'
import { phase } from './viewer/phase.ts'
import { cine } from './viewer/cine.ts'
import { colors } from './viewer/colors.ts'
import { arrowSize } from './viewer/arrow-size.ts'
import { leftRail } from './viewer/left-rail.ts'
import { calibration } from './viewer/calibration.ts'
import { viewport } from './viewer/viewport.ts'
import { layout } from './viewer/layout.ts'
import { multiViewportTips } from './viewer/multi-viewport-tips.ts'
import { panels } from './viewer/panels.ts'
import { mpr } from './viewer/mpr.ts'
import { mpr3d } from './viewer/mpr3d.ts'
import { segmentation } from './viewer/segmentation.ts'
import { curvedMpr } from './viewer/curved-mpr.ts'
import { overlays } from './viewer/overlays.ts'
import { volumeMeasure } from './viewer/volume-measure.ts'

export const trViewer: Translation<typeof enViewer> = {
  featureRating,
  presentationState,
  toolStrip,
  sliceScrollBar,
  hints,
  details,
  roiStats,
  roiHistogram,
  shortcuts,
  phase,
  cine,
  colors,
  arrowSize,
  leftRail,
  calibration,
  viewport,
  layout,
  multiViewportTips,
  panels,
  mpr,
  mpr3d,
  segmentation,
  curvedMpr,
  overlays,
  volumeMeasure,
}
