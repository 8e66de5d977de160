/**
 * Computes where everything in the study list stands, in px from its top. All rows of one kind have the same height. Their
 * order is that of the study index.
 */
import { formatPersonName } from '#shared/dicom/person-name.ts'
import type { DicomIndex, IndexPatient, IndexStudy } from '#shared/studies/study-index.ts'
import type { KeyImage, KeyImages } from '../../session/index.ts'

/** The heights of the list's rows, in px. The same numbers stand in `study-list.module.css`. */
const PATIENT_HEIGHT = 44
const STUDY_HEIGHT = 42
/** The headings that stay at the top of the view above a series. */
const HEADINGS_HEIGHT = PATIENT_HEIGHT + STUDY_HEIGHT
const SERIES_HEIGHT = 62
const KEY_IMAGE_HEIGHT = 30
const GAP_BELOW_PATIENT = 12

export type Place = { readonly start: number; readonly height: number }
/** The first of these rows is the heading of the key images. The others exist only while it is unfolded. */
type KeyImageRow = Place & { readonly key: string; readonly image?: KeyImage }
export type StudyBlock = Place & { readonly key: string; readonly study: IndexStudy; readonly keyImages: readonly KeyImageRow[] }
type PatientBlock = Place & { readonly key: string; readonly patient: IndexPatient; readonly studies: readonly StudyBlock[] }
export type ListLayout = { readonly height: number; readonly patients: readonly PatientBlock[] }

/** A row of any kind: a patient, a study, a series or a key image. */
type ListRow = Place & {
  readonly key: string
  /** The height of the headings that stay at the top of the view while the row is shown. */
  readonly headings: number
}

type ListedKeyImages = Pick<KeyImages, 'images' | 'areRead'> & { readonly isOpen: boolean }

function keyImageRows(key: string, top: number, { images, isOpen }: ListedKeyImages): KeyImageRow[] {
  if (images.length === 0) return []
  const rows = [{ key: `${key} key images` }, ...(isOpen ? images.map((image) => ({ key: `${key} ${image.key}`, image })) : [])]
  return rows.map((row, at) => ({ ...row, start: top + at * KEY_IMAGE_HEIGHT, height: KEY_IMAGE_HEIGHT }))
}

const NO_KEY_IMAGES: ListedKeyImages = { images: [], areRead: true, isOpen: false }

export function layOut({ patients }: DicomIndex, keyImagesOf: (study: IndexStudy) => ListedKeyImages = () => NO_KEY_IMAGES): ListLayout {
  let height = 0
  const blocks = patients.map((patient): PatientBlock => {
    const start = height
    height += PATIENT_HEIGHT
    const studies = patient.studies.map((study): StudyBlock => {
      const start = height
      const key = `${patient.patientKey} ${study.studyInstanceUID}`
      height += STUDY_HEIGHT + study.series.length * SERIES_HEIGHT
      const listed = keyImagesOf(study)
      const keyImages = keyImageRows(key, height, listed)
      // The files that name the key images are read late. Their heading then finds its room, and pushes no study down.
      const isHeadingToCome = study.keyObjects.length > 0 && !listed.areRead
      height += Math.max(keyImages.length, Number(isHeadingToCome)) * KEY_IMAGE_HEIGHT
      return { start, height: height - start, key, study, keyImages }
    })
    height += GAP_BELOW_PATIENT
    return { start, height: height - start, key: patient.patientKey, patient, studies }
  })
  return { height, patients: blocks }
}

export const placeOfSeries = ({ start }: StudyBlock, index: number): Place => ({
  start: start + STUDY_HEIGHT + index * SERIES_HEIGHT,
  height: SERIES_HEIGHT,
})

export function* rowsOf({ patients }: ListLayout): Generator<ListRow, undefined> {
  for (const { key, start, studies } of patients) {
    yield { key, start, height: PATIENT_HEIGHT, headings: 0 }
    for (const block of studies) {
      yield { key: block.key, start: block.start, height: STUDY_HEIGHT, headings: PATIENT_HEIGHT }
      for (const [index, { seriesInstanceUID }] of block.study.series.entries()) {
        yield { key: seriesInstanceUID, ...placeOfSeries(block, index), headings: HEADINGS_HEIGHT }
      }
      for (const row of block.keyImages) yield { ...row, headings: HEADINGS_HEIGHT }
    }
  }
}

export function findRow(layout: ListLayout, isWanted: (row: ListRow) => boolean): ListRow | undefined {
  for (const row of rowsOf(layout)) if (isWanted(row)) return row
  return undefined
}

/** Whether another patient has the same name. Namesakes stand beside each other, since the list is sorted by names. */
export function hasNamesake({ patients }: ListLayout, at: number): boolean {
  const nameAt = (index: number) => formatPersonName(patients[index]?.patient.patientName)?.toUpperCase()
  return nameAt(at) !== undefined && [at - 1, at + 1].some((other) => nameAt(other) === nameAt(at))
}

/** The part of the list that is on screen. */
export type ListView = { readonly top: number; readonly height: number }

/**
 * Where the view must begin so that the row is visible. The view moves as little as possible, but puts a row that was
 * far away in its middle.
 */
function topShowing({ start, height, headings }: ListRow, view: ListView): number {
  const highest = start - headings
  const lowest = start + height - view.height
  if (highest >= view.top && lowest <= view.top) return view.top
  const isFar = start + height <= view.top + headings || start >= view.top + view.height
  if (isFar) return Math.max(0, (highest + lowest) / 2)
  return highest < view.top ? highest : lowest
}

/**
 * Where the view begins after the list has changed. Rows that the user is reading stay where they are while patients
 * are added above them, and a series that is to be shown comes into view.
 */
export function topAfterChange(before: ListLayout, after: ListLayout, view: ListView, shownKey?: string | null): number {
  const shownBefore = findRow(before, ({ key }) => key === shownKey)
  const held = shownBefore ?? findRow(before, ({ start, height, headings }) => start + height > view.top + headings)
  const moved = view.top > 0 && held && findRow(after, ({ key }) => key === held.key)
  const top = moved ? view.top + moved.start - held.start : view.top
  const shown = findRow(after, ({ key }) => key === shownKey)
  return shown ? topShowing(shown, { ...view, top }) : top
}

/**
 * Where the view must begin after a change of the list so that what lies at the height `at` stays on screen where it is. The
 * answer may lie before the beginning of the list or leave a gap behind its end.
 */
export function topHolding(before: ListLayout, after: ListLayout, view: ListView, at: number): number {
  const startOf = new Map(Array.from(rowsOf(after), ({ key, start }) => [key, start]))
  let moved = 0
  // A series may have been split into its phases meanwhile. These begin where it was if the row before it stays in place.
  for (const { key, start } of rowsOf(before)) {
    if (start > at) break
    moved = (startOf.get(key) ?? start + moved) - start
  }
  return view.top + moved
}

/** Where the view must begin so that the study's key images are visible, as many as there is room for. */
export function topShowingKeyImages({ patients }: ListLayout, studyKey: string, view: ListView): number {
  const study = patients.flatMap(({ studies }) => studies).find(({ key }) => key === studyKey)
  const first = study?.keyImages[0]
  if (!first) return view.top
  const height = Math.min(study.start + study.height - first.start, view.height - HEADINGS_HEIGHT)
  return topShowing({ ...first, height, headings: HEADINGS_HEIGHT }, view)
}
