/** What the host reads from objects that are no images: documents, videos, ECGs, reports, key images and saved marks. */

export type ObjectError =
  /** The file lies outside what the window has open. */
  | 'pathDenied'
  | 'readFailed'
  /** The file holds another object than the one listed. */
  | 'sourceChanged'
  | 'tooLarge'
  | 'notPdf'
  | 'notVideo'
  | 'notEcg'
  /** The samples are of a kind that is known but not decoded. */
  | 'unsupported'
  | 'malformed'
  | 'notReport'
  | 'notPresentationState'

export type ObjectFailure<Error extends ObjectError = ObjectError> = { readonly ok: false; readonly error: Error }
type RoadError = 'pathDenied' | 'readFailed' | 'sourceChanged'

export type EncapsulatedDocumentResult =
  | { readonly ok: true; readonly bytes: Uint8Array }
  | ObjectFailure<RoadError | 'notPdf' | 'tooLarge'>

export type VideoCodec = 'mpeg2' | 'h264' | 'hevc'

export type EncapsulatedVideoResult =
  | { readonly ok: true; readonly bytes: Uint8Array; readonly mimeHint: 'video/mpeg' | 'video/mp4'; readonly codec: VideoCodec }
  | ObjectFailure<RoadError | 'notVideo' | 'tooLarge'>

export type WaveformChannel = {
  readonly label: string
  /** "mV" for a calibrated channel. For any other, the unit as the file states it, which may be empty. */
  readonly unit: string
  readonly calibrated: boolean
  readonly samples: Float32Array
}

/** Channels that were recorded together. */
export type WaveformGroup = {
  readonly samplingFrequencyHz: number
  /** The duration of the samples that were read, which may be fewer than were recorded. */
  readonly durationSeconds: number
  readonly channels: readonly WaveformChannel[]
}

export type EcgWaveform = {
  readonly ok: true
  readonly groups: readonly WaveformGroup[]
  /** The rate that the file states. Nothing is measured on the curves. */
  readonly heartRateBpm?: number
  /** Whether the recording is longer than what was read. */
  readonly truncated: boolean
}

export type EcgWaveformResult = EcgWaveform | ObjectFailure<RoadError | 'notEcg' | 'tooLarge' | 'unsupported' | 'malformed'>

export type ReferenceKind = 'image' | 'composite' | 'waveform' | 'coordinates'

type ReportItem = {
  /** The concept that the item is about. */
  readonly label: string | null
  /** How it belongs to the item above it: CONTAINS, HAS PROPERTIES and so on. */
  readonly relationship: string | null
  /** The sections and values of a container. For any other item, what qualifies it. */
  readonly children: readonly ReportNode[]
}

export type ReportNode = ReportItem &
  (
    | { readonly type: 'container'; readonly continuity: string | null }
    | { readonly type: 'text'; readonly text: string }
    | { readonly type: 'num'; readonly value: string; readonly unit: string }
    | { readonly type: 'reference'; readonly refKind: ReferenceKind; readonly sopInstanceUID?: string; readonly frames?: readonly number[] }
    | { readonly type: 'unsupported'; readonly valueType: string }
  )

export type StructuredReport = {
  readonly ok: true
  readonly title: string | null
  readonly nodes: readonly ReportNode[]
  /** Whether the report has more items than were read. */
  readonly truncated: boolean
}

type ReportFailure = ObjectFailure<RoadError | 'tooLarge' | 'notReport' | 'malformed'>

export type StructuredReportResult = StructuredReport | ReportFailure

/** A frame of an image, counted from 1. */
export type FrameReference = { readonly sopInstanceUID: string; readonly frame: number }

/** An image, or some of its frames, which are counted from 1. */
export type ImageReference = { readonly sopInstanceUID: string; readonly frames?: readonly number[] }

export type KeyObjectRefsResult =
  | {
      readonly ok: true
      /** Each UID appears once. */
      readonly sopInstanceUIDs: readonly string[]
      readonly images: readonly ImageReference[]
      readonly label: string | null
      /** Whether the list names its images because something is wrong with them. */
      readonly isWarning: boolean
    }
  | ReportFailure

export type ImageSelection = {
  /** An empty list means all images that come into question. */
  readonly sopInstanceUIDs: readonly string[]
  /** The numbers of the frames, from 1, for images of which only some frames are meant. */
  readonly frames?: Readonly<Record<string, readonly number[]>>
}

/** One mark on an image. Its points are x, y, x, y and so on, in pixels from the upper left corner of the image. */
export type PresentationGraphic = ImageSelection & {
  readonly kind: 'point' | 'polyline' | 'interpolated' | 'circle' | 'ellipse' | 'text'
  readonly points: readonly number[]
  readonly closed?: true
  readonly filled?: true
  readonly text?: string
  /** The spot on the image that a text belongs to. A text without one has the upper left corner of its box as its point. */
  readonly anchor?: readonly [x: number, y: number]
  readonly layer: string | null
}

export type PresentationLayer = { readonly name: string; readonly colorRgb: readonly [red: number, green: number, blue: number] | null }

/** A part of an image. Its corners are a column and a row, from 1, and belong to it. */
export type DisplayedArea = ImageSelection & { readonly from: readonly [x: number, y: number]; readonly to: readonly [x: number, y: number] }

export type PresentationReference = ImageSelection & { readonly seriesInstanceUID: string }

/** How somebody set up images for viewing, and what they marked on them. */
export type PresentationState = {
  readonly ok: true
  readonly label: string | null
  readonly description: string | null
  readonly creator: string | null
  readonly references: readonly PresentationReference[]
  readonly voi: { readonly windowCenter: number; readonly windowWidth: number } | null
  /** The image is mirrored after it is rotated. */
  readonly flipHorizontal: boolean
  /** In degrees, clockwise. */
  readonly rotation: 0 | 90 | 180 | 270
  readonly layers: readonly PresentationLayer[]
  readonly graphics: readonly PresentationGraphic[]
  /** Whether the file holds something that was left out because the program cannot show it. */
  readonly partial: boolean
  /** The program shows images whole and in their own greys. Whether that is what the file asks for depends on the image. */
  readonly displayedAreas: readonly DisplayedArea[]
  /** Whether white stands for the lowest values. Absent where the file leaves that to the image. */
  readonly isInverted?: boolean
  /** Whether the file holds more than was read. */
  readonly truncated: boolean
}

export type PresentationStateRecord = PresentationState | ObjectFailure<RoadError | 'tooLarge' | 'notPresentationState' | 'malformed'>
