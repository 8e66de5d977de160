/** Some studies come with lists of images that somebody has found important. This finds those images and shows them. */
import { useCallback } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { getInstanceFrameCount, pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { FrameReference } from '#shared/dicom/object-records.ts'
import type { IndexSeries, IndexStudy } from '#shared/studies/study-index.ts'
import { reportUsage } from '../../analytics/index.ts'
import { changeSlotSeries } from '../cells/change-series.ts'
import { activeCell, grid } from '../cells/grid.ts'
import { followAttachments } from './study-attachments.ts'

const KEY_OBJECT_FILE_CAP = 32
const KEY_IMAGE_REF_CAP = 500

type KeyObjectFileRefs = { readonly label: string; readonly images: readonly FrameReference[] }

export type KeyImage = {
  /** Identifies the image within its study. */
  readonly key: string
  /** The title of the first list that names the image. */
  readonly label: string
  /** The slice that shows the image. Absent if the image was not found. */
  readonly slice?: { readonly series: IndexSeries; readonly sliceIndex0: number }
}

export type KeyImages = {
  readonly images: readonly KeyImage[]
  /** The slices with key images, counted from 0, by the UID of their series in the study list. */
  readonly slicesBySeries: ReadonlyMap<string, ReadonlySet<number>>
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

/** Answers a function that finds the slice on which the series shows a certain frame of an image. */
function slicesIn(series: readonly IndexSeries[]): (image: FrameReference) => KeyImage['slice'] {
  const rows = new Map<string, { readonly series: IndexSeries; readonly start: number; readonly frames: number }>()
  for (const row of series) {
    if (row.kind) continue
    let start = 0
    for (const instance of pickDisplayableInstances(row.instances)) {
      const uid = instance.sopInstanceUID?.trim()
      const frames = getInstanceFrameCount(instance)
      if (uid && !rows.has(uid)) rows.set(uid, { series: row, start, frames })
      start += frames
    }
  }
  return ({ sopInstanceUID, frame }) => {
    const found = rows.get(sopInstanceUID)
    return found && frame >= 1 && frame <= found.frames ? { series: found.series, sliceIndex0: found.start + frame - 1 } : undefined
  }
}

export function resolveKeyImages(series: readonly IndexSeries[], files: readonly KeyObjectFileRefs[]): KeyImages {
  const sliceOf = slicesIn(series)
  const images = new Map<string, KeyImage>()
  const slicesBySeries = new Map<string, Set<number>>()
  for (const { label, images: named } of files) {
    for (const image of named) {
      const key = `${image.sopInstanceUID} ${image.frame}`
      if (images.size === KEY_IMAGE_REF_CAP) break
      if (images.has(key)) continue
      const slice = sliceOf(image)
      images.set(key, { key, label, slice })
      if (!slice) continue
      const row = slice.series.seriesInstanceUID
      slicesBySeries.set(row, (slicesBySeries.get(row) ?? new Set()).add(slice.sliceIndex0))
    }
  }
  // Images that the study does not have are listed last.
  const found = [...images.values()]
  return { images: [...found.filter(({ slice }) => slice), ...found.filter(({ slice }) => !slice)], slicesBySeries }
}

const NONE: KeyImages = { images: [], slicesBySeries: new Map() }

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

export function jumpToKeyImage({ series, sliceIndex0 }: NonNullable<KeyImage['slice']>): void {
  reportUsage({ type: 'featureUsed', feature: 'key_images' })
  reportUsage({ type: 'featureResult', feature: 'key_images', result: 'ok' })
  const cell = activeCell(grid.getState())
  if (cell?.seriesUID === series.seriesInstanceUID) cell.showAcquiredSlice(sliceIndex0)
  else changeSlotSeries(grid.getState().activeSlot, series.seriesInstanceUID, sliceIndex0 + 1)
}
