/** What the host answers of objects that are no images: documents, videos, ECGs, reports, key images and saved marks. */

export type ObjectError =
  /** Outside what the window has open. */
  | 'pathDenied'
  | 'readFailed'
  | 'tooLarge'
  | 'notPdf'
  | 'notVideo'
  | 'notEcg'
  /** A kind of samples that is known but not decoded. */
  | 'unsupported'
  | 'malformed'
  | 'notReport'
  | 'notPresentationState'

export type ObjectFailure<Error extends ObjectError = ObjectError> = { readonly ok: false; readonly error: Error }
type RoadError = 'pathDenied' | 'readFailed'

export type EncapsulatedDocumentResult =
  | { readonly ok: true; readonly bytes: Uint8Array }
  | ObjectFailure<RoadError | 'notPdf' | 'tooLarge'>

export type VideoCodec = 'mpeg2' | 'h264' | 'hevc'

export type EncapsulatedVideoResult =
  | { readonly ok: true; readonly bytes: Uint8Array; readonly mimeHint: 'video/mpeg' | 'video/mp4'; readonly codec: VideoCodec }
  | ObjectFailure<RoadError | 'notVideo' | 'tooLarge'>

export type WaveformChannel = {
  readonly label: string
  /** "mV" when calibrated; else as the file has it, or empty. */
  readonly unit: string
  readonly calibrated: boolean
  readonly samples: Float32Array
}

/** Channels that were recorded together. */
export type WaveformGroup = {
  readonly samplingFrequencyHz: number
  /** Of the samples that are here, which may be fewer than were recorded. */
  readonly durationSeconds: number
  readonly channels: readonly WaveformChannel[]
}

export type EcgWaveform = {
  readonly ok: true
  readonly groups: readonly WaveformGroup[]
  /** As the file states it. */
  readonly heartRateBpm?: number
  /** The recording is longer than what is here. */
  readonly truncated: boolean
}

export type EcgWaveformResult = EcgWaveform | ObjectFailure<RoadError | 'notEcg' | 'tooLarge' | 'unsupported' | 'malformed'>

export type ReferenceKind = 'image' | 'composite' | 'waveform' | 'coordinates'

type ReportItem = {
  /** The concept that the item is about. */
  readonly label: string | null
  /** How it belongs to the item above it: CONTAINS, HAS PROPERTIES and so on. */
  readonly relationship: string | null
  /** The sections and values of a container; what qualifies any other item. */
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
  /** The report has more than is here. */
  readonly truncated: boolean
}

type ReportFailure = ObjectFailure<RoadError | 'tooLarge' | 'notReport' | 'malformed'>

export type StructuredReportResult = StructuredReport | ReportFailure

/** From 1 on; the first where the whole image is meant. */
export type FrameReference = { readonly sopInstanceUID: string; readonly frame: number }

export type KeyObjectRefsResult =
  | {
      readonly ok: true
      /** Each once. */
      readonly sopInstanceUIDs: readonly string[]
      readonly images: readonly FrameReference[]
      readonly label: string | null
    }
  | ReportFailure

export type ImageSelection = {
  /** None stands for all that there are. */
  readonly sopInstanceUIDs: readonly string[]
  /** From 1 on, of the images of which only some are meant. */
  readonly frames?: Readonly<Record<string, readonly number[]>>
}

/** One mark. Its points are x, y, x, y and so on in pixels of the image, whose upper left corner is at 0, 0. */
export type PresentationGraphic = ImageSelection & {
  readonly kind: 'point' | 'polyline' | 'interpolated' | 'circle' | 'ellipse' | 'text'
  readonly points: readonly number[]
  readonly closed?: true
  readonly filled?: true
  readonly text?: string
  /** Of a text that belongs to a place; any other has the upper left corner of its box as its point. */
  readonly anchor?: readonly [x: number, y: number]
  readonly layer: string | null
}

export type PresentationLayer = { readonly name: string; readonly colorRgb: readonly [red: number, green: number, blue: number] | null }

export type PresentationReference = ImageSelection & { readonly seriesInstanceUID: string }

/** How somebody looked at images, and what they marked on them. */
export type PresentationState = {
  readonly ok: true
  readonly label: string | null
  readonly description: string | null
  readonly creator: string | null
  readonly references: readonly PresentationReference[]
  readonly voi: { readonly windowCenter: number; readonly windowWidth: number } | null
  /** After the rotation. */
  readonly flipHorizontal: boolean
  /** Clockwise. */
  readonly rotation: 0 | 90 | 180 | 270
  readonly layers: readonly PresentationLayer[]
  readonly graphics: readonly PresentationGraphic[]
  /** The file holds something that is not here because nothing shows it. */
  readonly partial: boolean
  /** The file holds more than is here. */
  readonly truncated: boolean
}

export type PresentationStateRecord = PresentationState | ObjectFailure<RoadError | 'tooLarge' | 'notPresentationState' | 'malformed'>
