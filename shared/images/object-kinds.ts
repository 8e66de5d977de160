/** Every kind of object that is no image: how it is known, and where the study list shows it. */

type ObjectKind = {
  /** The classes of the kind. A video has none: it is known by its compression, since its class may hold single pictures too. */
  readonly sopClassUIDs: readonly string[]
  /** An attachment tells something about the images of its study. Everything else is a series of its own. */
  readonly listedAs: 'series' | 'attachment'
}

export const OBJECT_KINDS = {
  /** A PDF document. */
  document: { sopClassUIDs: ['1.2.840.10008.5.1.4.1.1.104.1'], listedAs: 'series' },
  video: { sopClassUIDs: [], listedAs: 'series' },
  /** A 12-lead, a general and an ambulatory ECG. */
  waveform: {
    sopClassUIDs: ['1.2.840.10008.5.1.4.1.1.9.1.1', '1.2.840.10008.5.1.4.1.1.9.1.2', '1.2.840.10008.5.1.4.1.1.9.1.3'],
    listedAs: 'series',
  },
  /** Basic text, enhanced, comprehensive, comprehensive 3D, mammography CAD, chest CAD and radiation dose. */
  report: {
    sopClassUIDs: [
      '1.2.840.10008.5.1.4.1.1.88.11',
      '1.2.840.10008.5.1.4.1.1.88.22',
      '1.2.840.10008.5.1.4.1.1.88.33',
      '1.2.840.10008.5.1.4.1.1.88.34',
      '1.2.840.10008.5.1.4.1.1.88.50',
      '1.2.840.10008.5.1.4.1.1.88.65',
      '1.2.840.10008.5.1.4.1.1.88.67',
    ],
    listedAs: 'series',
  },
  presentationState: { sopClassUIDs: ['1.2.840.10008.5.1.4.1.1.11.1'], listedAs: 'attachment' },
  /** A selection of key images. */
  keyObject: { sopClassUIDs: ['1.2.840.10008.5.1.4.1.1.88.59'], listedAs: 'attachment' },
} as const satisfies Record<string, ObjectKind>

export type InstanceKind = keyof typeof OBJECT_KINDS
type ListedAs<Where extends ObjectKind['listedAs']> = {
  [Kind in InstanceKind]: (typeof OBJECT_KINDS)[Kind]['listedAs'] extends Where ? Kind : never
}[InstanceKind]
export type SeriesRowKind = ListedAs<'series'>
export type StudyAttachmentKind = ListedAs<'attachment'>
