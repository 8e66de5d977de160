/** What happens in one cell, and what the others do then. */
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { reportUsage } from '../../analytics/index.ts'
import { cellView, frameOfReferenceOf, viewportIdForSlot } from '../../imaging/index.ts'
import { debugLog, endAll } from '../../ui/index.ts'
import { followedBy, linkedViews, NOTHING_LINKED, withLink, type LinkName, type PatientPoint } from '../../viewer/index.ts'
import { viewportHandles, viewportSlots, visibleSlotCount } from '../cells/viewport-slots.ts'
import { findSeries } from '../source/find-series.ts'
import { scanSession } from '../source/scan-session.ts'
import { withPlacedFrames } from './placed-frames.ts'
import { sliceBeside, sliceThrough } from './peer-slices.ts'

/** 0-based. */
type Slices = (number | undefined)[]

/** Where each cell was last seen. The first slice that a series shows is no move. */
const seen: Slices = []
/** Where each cell was last sent: that it gets there is no move of the user's, however late the image comes. */
const sentTo: Slices = []
/** How many moves of each cell are on their way, which may pass other slices. */
const moving = viewportHandles.map(() => 0)

function seriesIn(slot: number): IndexSeries | undefined {
  const series = findSeries(scanSession.getState().index, viewportSlots.getState().series[slot] ?? null)?.series
  return series && withPlacedFrames(series)
}

async function moveCell(slot: number, slice: number): Promise<void> {
  const handle = viewportHandles[slot]
  if (!handle?.isReady()) return
  debugLog(linkedViews.getState().cursor ? '3d-cursor' : 'linked-scroll', 'peer jump', { slot, slice })
  sentTo[slot] = slice
  moving[slot]! += 1
  try {
    await handle.scrollToSliceIndex0(slice)
  } finally {
    moving[slot]! -= 1
  }
}

/** A later move overtakes an earlier one, so that the cells end where the last one sends them. */
function movePeers(slot: number, sliceOf: (source: IndexSeries, peer: IndexSeries) => number | undefined): void {
  const source = seriesIn(slot)
  const count = visibleSlotCount(viewportSlots.getState().layoutPreset)
  if (!source || source.kind) return
  for (let peer = 0; peer < count; peer++) {
    const series = peer === slot ? undefined : seriesIn(peer)
    const slice = series && !series.kind ? sliceOf(source, series) : undefined
    if (slice !== undefined) void moveCell(peer, slice)
  }
}

const movePeersToPoint = (slot: number, { position }: PatientPoint) =>
  movePeers(slot, (source, peer) => sliceThrough(source, position, peer))

/** To be told of every slice that comes on screen, from 1. */
export function noteSlice(slot: number, sliceIndex: number): void {
  const slice = sliceIndex - 1
  const before = seen[slot]
  seen[slot] = slice
  if (before === undefined || before === slice || moving[slot]! > 0 || sentTo[slot] === slice) return
  sentTo[slot] = undefined
  const views = linkedViews.getState()
  const followed = followedBy(views, slot === viewportSlots.getState().activeSlot)
  if (followed === 'slice') movePeers(slot, (source, peer) => sliceBeside(source, slice, peer))
  else if (followed === 'point') movePeersToPoint(slot, views.point!)
}

/** The user has picked a point in this cell. */
export function pickPoint(slot: number, point: PatientPoint): void {
  linkedViews.setState({ point })
  movePeersToPoint(slot, point)
}

function middleOf(slot: number): PatientPoint | undefined {
  const view = cellView(viewportIdForSlot(slot))
  const position = view?.patientPointInMiddle()
  return position && { position, frameOfReference: frameOfReferenceOf(view?.imageId() ?? '') }
}

const CATEGORIES = { linkedScroll: 'linked-scroll', referenceLines: 'ref-lines', cursor: '3d-cursor' } as const
const FEATURES = { linkedScroll: 'linked_scroll', referenceLines: 'reference_lines', cursor: 'linked_3d_cursor' } as const

export function setLink(name: LinkName, isOn: boolean): void {
  debugLog(CATEGORIES[name], isOn ? 'on' : 'off')
  linkedViews.setState(withLink(linkedViews.getState(), name, isOn), true)
  if (!isOn) return
  reportUsage({ type: 'featureUsed', feature: FEATURES[name] })
  const { activeSlot } = viewportSlots.getState()
  const point = name === 'cursor' ? middleOf(activeSlot) : undefined
  if (point) pickPoint(activeSlot, point)
}

/** Answers the function that ends it. */
export function followLinkedViews(): () => void {
  const unlink = () => linkedViews.setState(NOTHING_LINKED, true)
  return endAll([
    viewportSlots.subscribe((now, before) => {
      if (now.layoutPreset !== before.layoutPreset) unlink()
      for (const [slot, uid] of now.series.entries()) if (uid !== before.series[slot]) seen[slot] = sentTo[slot] = undefined
    }),
    scanSession.subscribe((now, before) => now.epoch !== before.epoch && unlink()),
  ])
}
