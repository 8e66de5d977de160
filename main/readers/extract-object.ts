/** Which extractor serves which request. All of them take a whole file and answer what is wrong with it, rather than throw. */
import { extractEncapsulatedPdf } from './document.ts'
import { extractEcgWaveform } from './ecg.ts'
import { extractPresentationState } from './presentation-state.ts'
import { extractKeyObjectRefs, extractReport } from './report.ts'
import { extractEncapsulatedVideo } from './video/video.ts'

export const EXTRACTORS = {
  'dicom:readEncapsulatedDocument': extractEncapsulatedPdf,
  'dicom:readEncapsulatedVideo': extractEncapsulatedVideo,
  'dicom:readWaveform': extractEcgWaveform,
  'dicom:readReport': extractReport,
  'dicom:readKeyObjectRefs': extractKeyObjectRefs,
  'dicom:readPresentationState': extractPresentationState,
}

export type ObjectChannel = keyof typeof EXTRACTORS
export type ObjectReply<C extends ObjectChannel> = Awaited<ReturnType<(typeof EXTRACTORS)[C]>>
