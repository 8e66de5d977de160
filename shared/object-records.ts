/** What the host answers of objects that are no images: documents, videos, ECGs, reports and selections of key images. */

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
    | { readonly type: 'reference'; readonly refKind: ReferenceKind; readonly sopInstanceUID?: string }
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

export type KeyObjectRefsResult =
  | { readonly ok: true; readonly sopInstanceUIDs: readonly string[]; readonly label: string | null }
  | ReportFailure
