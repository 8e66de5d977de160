/** Some studies come with lists of images that somebody has found important. This finds those images and shows them. */
import { useCallback } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { FrameReference } from '#shared/dicom/object-records.ts'
import type { IndexSeries, IndexStudy } from '#shared/studies/study-index.ts'
import { reportUsage } from '../../analytics/index.ts'
import { imageIdOfFrame, type ImageId } from '../../imaging/index.ts'
import { idsOf, stackFramesOf, type Cell } from '../../viewer/index.ts'
import { changeSlotSeries } from '../cells/change-series.ts'
import { grid } from '../cells/grid.ts'
import { showNotice } from '../source/window-messages.ts'
import { followAttachments } from './study-attachments.ts'

const KEY_OBJECT_FILE_CAP = 32
const KEY_IMAGE_REF_CAP = 500

type KeyObjectFileRefs = { readonly label: string; readonly images: readonly FrameReference[] }

type KeyImagePlace = {
  readonly series: IndexSeries
  readonly imageId: ImageId
  /** The number that the image has in the series now, counted from 1. */
  readonly slice: number
}

export type KeyImage = {
  /** Identifies the image within its study. */
  readonly key: string
  /** The title of the first list that names the image. */
  readonly label: string
  /** Where the study has the image. Absent if it was not found. */
  readonly place?: KeyImagePlace
}

export type KeyImages = {
  readonly images: readonly KeyImage[]
  /** The key images by the UID of their series in the study list. */
  readonly imageIdsBySeries: ReadonlyMap<string, ReadonlySet<ImageId>>
}

const keyObjects = createStore<ReadonlyMap<string, readonly KeyObjectFileRefs[]>>(() => new Map())

/** Reads the lists of key images of each study that is open. Answers the function that ends it. */
export function followKeyObjects(): () => void {
  return followAttachments({
    store: keyObjects,
    limit: KEY_OBJECT_FILE_CAP,
    filesOf: ({ keyObjects }) => keyObjects,
    async read({ filePath, listed }) {
      const reply = await vexa.readKeyObjectRefs(filePath, listed)
      return reply.ok ? { label: reply.label?.trim() ?? '', images: reply.images } : undefined
    },
  })
}

/** Answers a function that finds a certain frame of an image in the series. */
function placesIn(series: readonly IndexSeries[]): (image: FrameReference) => KeyImagePlace | undefined {
  // A file has several rows if its frames are phases.
  const rows = new Map<string, { readonly series: IndexSeries; readonly instance: InstanceRecord }[]>()
  for (const row of series) {
    if (row.kind) continue
    for (const instance of pickDisplayableInstances(row.instances)) {
      const uid = instance.sopInstanceUID?.trim()
      if (uid) rows.set(uid, [...(rows.get(uid) ?? []), { series: row, instance }])
    }
  }
  return ({ sopInstanceUID, frame }) => {
    for (const { series, instance } of rows.get(sopInstanceUID) ?? []) {
      const imageId = imageIdOfFrame(instance, frame)
      if (imageId) return { series, imageId, slice: idsOf(stackFramesOf(series.instances)).indexOf(imageId) + 1 }
    }
    return undefined
  }
}

export function resolveKeyImages(series: readonly IndexSeries[], files: readonly KeyObjectFileRefs[]): KeyImages {
  const placeOf = placesIn(series)
  const images = new Map<string, KeyImage>()
  const imageIdsBySeries = new Map<string, Set<ImageId>>()
  for (const { label, images: named } of files) {
    for (const image of named) {
      const key = `${image.sopInstanceUID} ${image.frame}`
      if (images.size === KEY_IMAGE_REF_CAP) break
      if (images.has(key)) continue
      const place = placeOf(image)
      images.set(key, { key, label, place })
      if (!place) continue
      const row = place.series.seriesInstanceUID
      imageIdsBySeries.set(row, (imageIdsBySeries.get(row) ?? new Set()).add(place.imageId))
    }
  }
  // Images that the study does not have are listed last.
  const found = [...images.values()]
  return { images: [...found.filter(({ place }) => place), ...found.filter(({ place }) => !place)], imageIdsBySeries }
}

const NONE: KeyImages = { images: [], imageIdsBySeries: new Map() }

const resolved = new WeakMap<IndexStudy, { readonly files: readonly KeyObjectFileRefs[]; readonly found: KeyImages }>()

/** Finds the key images again only if the study has changed, since the scan may have found images that were missing. */
function keyImagesOf(study: IndexStudy, files: readonly KeyObjectFileRefs[] | undefined): KeyImages {
  if (!files?.length) return NONE
  const known = resolved.get(study)
  if (known?.files === files) return known.found
  const found = resolveKeyImages(study.series, files)
  resolved.set(study, { files, found })
  return found
}

/** Answers a function that finds the key images of a study. It is a new function whenever more lists have been read. */
export function useKeyImages(): (study: IndexStudy) => KeyImages {
  const files = useStore(keyObjects)
  return useCallback((study) => keyImagesOf(study, files.get(study.key)), [files])
}

export function jumpToKeyImage({ series, imageId, slice }: KeyImagePlace): void {
  reportUsage({ type: 'featureUsed', feature: 'key_images' })
  reportUsage({ type: 'featureResult', feature: 'key_images', result: 'ok' })
  const lead = async (cell: Cell) => {
    const isShown = await cell.goTo({ imageId })
    if (!isShown && cell.loader.state.getState().broken.has(imageId)) showNotice((t) => t('keyImages.unreadable', { n: slice }))
  }
  const { activeSlot, cells } = grid.getState()
  const cell = cells[activeSlot]
  if (cell?.seriesUID === series.seriesInstanceUID) void lead(cell)
  else changeSlotSeries(activeSlot, series.seriesInstanceUID, imageId, (changed) => void lead(changed))
}
