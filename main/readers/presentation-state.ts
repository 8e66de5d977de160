/** Reads presentation states: files that name images and say how they are to be shown and what is marked on them. */
import { eachItem, firstItem, type DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { getBytes, getNumberArray, getString, getUint16, getUint16Array } from '#shared/dicom/dicom-values.ts'
import { kindOfSopClass } from '#shared/images/instance-predicates.ts'
import { MAX_GSPS_LAYERS, MAX_GSPS_REFERENCED_IMAGES } from '#shared/settings/limits.ts'
import type { PresentationLayer, PresentationReference, PresentationState, PresentationStateRecord } from '#shared/dicom/object-records.ts'
import { formatPersonName } from '#shared/dicom/person-name.ts'
import { parseObject } from './parse-object.ts'
import { rgbFromLab } from './presentation/lab-colour.ts'
import { readDisplayedAreas } from './presentation/displayed-areas.ts'
import { cappedText, readMarks } from './presentation/marks.ts'
import { referencedImages, type Reading } from './presentation/referenced-images.ts'

/**
 * A tag holds the group in its upper 16 bits and the element in its lower ones: 0x00700041 is
 * (0070,0041).
 */
const SOP_CLASS = 0x00080016
const REFERENCED_SERIES = 0x00081115
const SHUTTER_SHAPE = 0x00181600
const SERIES_UID = 0x0020000e
const WINDOW_CENTER = 0x00281050
const WINDOW_WIDTH = 0x00281051
const VOI_TABLES = 0x00283010
const WINDOWS = 0x00283110
const LAYER_NAME = 0x00700002
const FLIP = 0x00700041
const ROTATION = 0x00700042
const DISPLAYED_AREAS = 0x0070005a
const LAYERS = 0x00700060
const LABEL = 0x00700080
const DESCRIPTION = 0x00700081
const CREATOR = 0x00700084
const COMPOUND_GRAPHICS = 0x00700209
const LAB_COLOUR = 0x00700401
const BLENDING = 0x00700402
const OPACITY = 0x00700403
const GREY_TABLES = 0x20500010
const GREY_SHAPE = 0x20500020

/**
 * A file that cannot be parsed and a readable file of another class get different codes. After
 * these two checks nothing refuses the file any more: what cannot be used is left out, in many
 * cases with a flag in reading.
 */
export function extractPresentationState(bytes: Uint8Array): PresentationStateRecord {
  const dataSet = parseObject(bytes)
  if (!dataSet) return { ok: false, error: 'readFailed' }
  if (kindOfSopClass(getString(dataSet, SOP_CLASS)) !== 'presentationState') return { ok: false, error: 'notPresentationState' }
  // One object is shared by the readers below, which set its flags and count images in it. The
  // fields of state are evaluated from top to bottom, so the references draw on the image limit
  // first and the marks get what remains.
  const reading: Reading = { partial: holdsWhatNothingShows(dataSet), truncated: false, images: 0 }
  const description = cappedText(dataSet, DESCRIPTION) ?? null
  const state = {
    label: cappedText(dataSet, LABEL) ?? description,
    description,
    creator: formatPersonName(cappedText(dataSet, CREATOR)) ?? null,
    references: readReferences(dataSet, reading),
    voi: readWindow(dataSet, reading),
    ...readTurn(dataSet, reading),
    layers: readLayers(dataSet, reading),
    graphics: readMarks(dataSet, reading),
    displayedAreas: readDisplayedAreas(dataSet, DISPLAYED_AREAS),
    ...readGreyShape(dataSet, reading),
  }
  // The flags are copied only here, after each reader has run; copied earlier, they would miss
  // what the readers found.
  return { ok: true, ...state, partial: reading.partial, truncated: reading.truncated }
}

/**
 * For these the presence of the element is enough to make the state partial; its value is not
 * looked at.
 */
const NOT_SHOWN = [SHUTTER_SHAPE, VOI_TABLES, COMPOUND_GRAPHICS, OPACITY, GREY_TABLES]

function holdsWhatNothingShows(dataSet: DicomDataSet): boolean {
  // Overlay data can lie in several groups: 0x60003000 and 0x60023000 both have 0x60 as their top
  // byte and 0x3000 as their lower half. An overlay element without bytes does not count.
  const hasOverlay = [...dataSet.elements.keys()].some(
    (tag) => tag >>> 24 === 0x60 && (tag & 0xffff) === 0x3000 && getBytes(dataSet, tag) !== undefined,
  )
  return hasOverlay || firstItem(dataSet, BLENDING) !== undefined || NOT_SHOWN.some((tag) => dataSet.elements.has(tag))
}

/** Every state has to say it. Any other shape than these two belongs to printers. */
function readGreyShape(dataSet: DicomDataSet, reading: Reading): Pick<PresentationState, 'isInverted'> {
  const shape = getString(dataSet, GREY_SHAPE)?.toUpperCase()
  // Leaves isInverted out altogether, so a file that says nothing differs from one that says
  // IDENTITY.
  if (shape === undefined) return {}
  if (shape !== 'IDENTITY' && shape !== 'INVERSE') reading.partial = true
  return { isInverted: shape === 'INVERSE' }
}

function readReferences(dataSet: DicomDataSet, reading: Reading): PresentationReference[] {
  const references: PresentationReference[] = []
  for (const item of eachItem(dataSet, REFERENCED_SERIES)) {
    // Series need a limit of their own: one that names no images stands for all of them and adds
    // nothing to reading.images.
    if (references.length === MAX_GSPS_REFERENCED_IMAGES) {
      reading.truncated = true
      break
    }
    const seriesInstanceUID = getString(item, SERIES_UID)
    // Without a series UID the item is skipped before its images are read, so they do not use up
    // the limit.
    const images = seriesInstanceUID && referencedImages(item, reading)
    if (images) references.push({ seriesInstanceUID, ...images })
  }
  return references
}

/** The viewer gives all images one window. A state that has different ones for different images is shown in part. */
function readWindow(dataSet: DicomDataSet, reading: Reading): PresentationState['voi'] {
  let voi: PresentationState['voi'] = null
  for (const item of eachItem(dataSet, WINDOWS)) {
    // Stands before the check of the window, so a table counts even in an item that has no usable
    // window.
    if (firstItem(item, VOI_TABLES)) reading.partial = true
    const [windowCenter] = getNumberArray(item, WINDOW_CENTER) ?? []
    // A missing width becomes 0 and is rejected together with widths that are zero or negative.
    const [windowWidth = 0] = getNumberArray(item, WINDOW_WIDTH) ?? []
    if (windowCenter === undefined || windowWidth <= 0) continue
    // The first usable window stays. After 1/9, a window of 40/400 only sets partial; a second 1/9
    // changes nothing.
    if (voi && (voi.windowCenter !== windowCenter || voi.windowWidth !== windowWidth)) reading.partial = true
    voi ??= { windowCenter, windowWidth }
  }
  return voi
}

const isQuarterTurn = (degrees: number): degrees is PresentationState['rotation'] => [0, 90, 180, 270].includes(degrees)

/** Some writers state flip and rotation in the item of the displayed area. */
function readTurn(dataSet: DicomDataSet, reading: Reading): Pick<PresentationState, 'flipHorizontal' | 'rotation'> {
  // Decided for each tag separately, so the flip may come from the top level and the rotation from
  // the displayed area. Only the first area is asked. Without one the lookup ends at the top
  // level, finds nothing, and the defaults apply: no flip, rotation 0.
  const holderOf = (tag: number) => (dataSet.elements.has(tag) ? dataSet : (firstItem(dataSet, DISPLAYED_AREAS) ?? dataSet))
  const degrees = getUint16(holderOf(ROTATION), ROTATION) ?? 0
  const rotation = isQuarterTurn(degrees) ? degrees : 0
  if (rotation !== degrees) reading.partial = true
  return { flipHorizontal: getString(holderOf(FLIP), FLIP)?.toUpperCase() === 'Y', rotation }
}

function readLayers(dataSet: DicomDataSet, reading: Reading): PresentationLayer[] {
  const layers: PresentationLayer[] = []
  for (const item of eachItem(dataSet, LAYERS)) {
    const name = cappedText(item, LAYER_NAME)
    // Nameless layers are skipped before the limit is checked, so they neither take a place nor
    // cause truncated.
    if (!name) continue
    if (layers.length === MAX_GSPS_LAYERS) {
      reading.truncated = true
      break
    }
    layers.push({ name, colorRgb: readColour(item) })
  }
  return layers
}

function readColour(layer: DicomDataSet): PresentationLayer['colorRgb'] {
  const [l, a, b] = getUint16Array(layer, LAB_COLOUR)
  // Compares with undefined because 0 is a valid value, such as the lightness of black. Fewer than
  // three numbers give no colour.
  return l === undefined || a === undefined || b === undefined ? null : rgbFromLab(l, a, b)
}
