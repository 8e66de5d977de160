/** Some studies come with lists of images that somebody has found important. This finds those images and shows them. */
import { useCallback } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { ImageReference } from '#shared/dicom/object-records.ts'
import { remember } from '#shared/remember.ts'
import type { IndexSeries, IndexStudy } from '#shared/studies/study-index.ts'
import { reportUsage } from '../../analytics/index.ts'
import { imageIdOfFrame, imageIdsOfInstance, type ImageId } from '../../imaging/index.ts'
import { idsOf, stackFramesOf, type Cell } from '../../viewer/index.ts'
import { changeSlotSeries } from '../cells/change-series.ts'
import { noteMove } from '../linked/follow-linked-views.ts'
import { grid } from '../cells/grid.ts'
import { showNotice } from '../source/window-messages.ts'
import { followAttachments } from './study-attachments.ts'

type KeyObjectFileRefs = {
  readonly label: string
  readonly images: readonly ImageReference[]
  /** Whether the list names its images because something is wrong with them. */
  readonly isWarning: boolean
}

type KeyImagePlace = {
  readonly series: IndexSeries
  readonly imageId: ImageId
  /** The number that the image has in the series now, counted from 1. */
  readonly slice: number
}

export type KeyImage = {
  /** Identifies the image within its study. */
  readonly key: string
  /** What is wrong with the image, or else the title of the first list that names it. */
  readonly label: string
  /** Where the study has the image. Absent if it was not found. */
  readonly place?: KeyImagePlace
}

export type KeyImages = {
  /** Whether the study's files that name such images have been read. */
  readonly areRead: boolean
  readonly images: readonly KeyImage[]
  /** The images that somebody has found important, by the UID of their series in the study list. */
  readonly imageIdsBySeries: ReadonlyMap<string, ReadonlySet<ImageId>>
  /** The images that something is wrong with, and the titles of the lists that say so. */
  readonly warnings: ReadonlyMap<ImageId, string>
}

const keyObjects = createStore<ReadonlyMap<string, readonly KeyObjectFileRefs[]>>(() => new Map())

/** Reads the lists of key images of each study that is open. Answers the function that ends it. */
export function followKeyObjects(): () => void {
  return followAttachments({
    store: keyObjects,
    filesOf: ({ keyObjects }) => keyObjects,
    async read({ filePath, listed }) {
      const reply = await vexa.readKeyObjectRefs(filePath, listed)
      return reply.ok ? { ...reply, label: reply.label?.trim() ?? '' } : undefined
    },
  })
}

/** A file has several rows if its frames are phases. */
type StudyImages = ReadonlyMap<string, readonly { readonly series: IndexSeries; readonly instance: InstanceRecord }[]>

/** The images of a study by the UIDs under which lists name them. */
function imagesOf({ series }: IndexStudy): StudyImages {
  const images = new Map<string, { readonly series: IndexSeries; readonly instance: InstanceRecord }[]>()
  for (const row of series) {
    for (const instance of row.instances) {
      const uid = instance.sopInstanceUID?.trim()
      if (!uid || !isDisplayableInstance(instance)) continue
      const rows = images.get(uid)
      if (rows) rows.push({ series: row, instance })
      else images.set(uid, [{ series: row, instance }])
    }
  }
  return images
}

/** The number that each image has among these, counted from 1. */
const slicesOf = remember((imageIds: readonly ImageId[]) => new Map(imageIds.map((imageId, at) => [imageId, at + 1])))

/** By image, the titles of all lists that name it because something is wrong with it. */
function warningsOf(images: StudyImages, files: readonly KeyObjectFileRefs[]): ReadonlyMap<ImageId, string> {
  const titles = new Map<ImageId, Set<string>>()
  for (const { label, images: named } of files.filter(({ isWarning }) => isWarning)) {
    for (const { sopInstanceUID, frames } of named) {
      for (const { instance } of images.get(sopInstanceUID) ?? []) {
        for (const imageId of frames?.map((frame) => imageIdOfFrame(instance, frame)) ?? imageIdsOfInstance(instance)) {
          if (imageId) titles.set(imageId, (titles.get(imageId) ?? new Set()).add(label))
        }
      }
    }
  }
  return new Map(Array.from(titles, ([imageId, all]) => [imageId, [...all].join(', ')]))
}

export function resolveKeyImages(study: IndexStudy, files: readonly KeyObjectFileRefs[]): KeyImages {
  const inStudy = imagesOf(study)
  const warnings = warningsOf(inStudy, files)
  const placeOf = (uid: string, frame: number): KeyImagePlace | undefined => {
    for (const { series, instance } of inStudy.get(uid) ?? []) {
      const imageId = imageIdOfFrame(instance, frame)
      if (imageId) return { series, imageId, slice: slicesOf(idsOf(stackFramesOf(series.instances))).get(imageId)! }
    }
    return undefined
  }

  const images = new Map<string, KeyImage>()
  const imageIdsBySeries = new Map<string, Set<ImageId>>()
  for (const { label, images: named } of files) {
    // Who names a whole file of many frames is led to the first.
    for (const { sopInstanceUID, frames = [1] } of named) {
      for (const frame of frames) {
        const key = `${sopInstanceUID} ${frame}`
        if (images.has(key)) continue
        const place = placeOf(sopInstanceUID, frame)
        const warning = place && warnings.get(place.imageId)
        images.set(key, { key, label: warning ?? label, place })
        if (!place || warning) continue
        const row = place.series.seriesInstanceUID
        imageIdsBySeries.set(row, (imageIdsBySeries.get(row) ?? new Set()).add(place.imageId))
      }
    }
  }
  // Images that the study does not have are listed last.
  const found = [...images.values()]
  return { areRead: true, images: [...found.filter(({ place }) => place), ...found.filter(({ place }) => !place)], imageIdsBySeries, warnings }
}

const NONE: KeyImages = { areRead: true, images: [], imageIdsBySeries: new Map(), warnings: new Map() }
const UNREAD: KeyImages = { ...NONE, areRead: false }

const resolved = new WeakMap<IndexStudy, { readonly files: readonly KeyObjectFileRefs[]; readonly found: KeyImages }>()

/** Finds the key images again only if the study has changed, since the scan may have found images that were missing. */
function keyImagesOf(study: IndexStudy, files: readonly KeyObjectFileRefs[] | undefined): KeyImages {
  if (!files?.length) return files ? NONE : UNREAD
  const known = resolved.get(study)
  if (known?.files === files) return known.found
  const found = resolveKeyImages(study, files)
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
    return isShown
  }
  const { activeSlot, cells } = grid.getState()
  const cell = cells[activeSlot]
  if (cell?.seriesUID === series.seriesInstanceUID) void lead(cell)
  // The first image of a series leads no other cell, but this one the user has chosen, unless he has gone on to another series.
  else changeSlotSeries(activeSlot, series.seriesInstanceUID, imageId, (changed) => void lead(changed).then((isShown) => isShown && noteMove(changed)))
}
