/** Reads each kind of object. All extractors take a whole file, and answer what is wrong with it instead of throwing. */
import type { InstanceKind } from '#shared/images/object-kinds.ts'
import { extractEncapsulatedPdf } from './document.ts'
import { extractEcgWaveform } from './ecg.ts'
import { extractPresentationState } from './presentation-state.ts'
import { extractKeyObjectRefs, extractReport } from './report.ts'
import { extractEncapsulatedVideo } from './video/video.ts'

export const EXTRACTORS = {
  document: extractEncapsulatedPdf,
  video: extractEncapsulatedVideo,
  waveform: extractEcgWaveform,
  report: extractReport,
  keyObject: extractKeyObjectRefs,
  presentationState: extractPresentationState,
} satisfies Record<InstanceKind, (bytes: Uint8Array) => unknown>

export type ObjectReply<Kind extends InstanceKind> = Awaited<ReturnType<(typeof EXTRACTORS)[Kind]>>
