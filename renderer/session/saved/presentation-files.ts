import type { IndexStudy } from '#shared/studies/study-index.ts'
import { endAll } from '../../ui/index.ts'
import { forgetPresentationChoice, presentations } from '../../viewer/index.ts'
import { scanSession } from '../source/scan-session.ts'
import { followAttachments } from './study-attachments.ts'

const PRESENTATION_FILE_CAP = 16

/** How many presentation states of the study are not read, since it has too many. */
export const countUnreadPresentations = ({ presentationStates }: IndexStudy): number => Math.max(0, presentationStates.length - PRESENTATION_FILE_CAP)

/** Reads the presentation states of each study that is open. Answers the function that ends it. */
export function followPresentations(): () => void {
  return endAll([
    scanSession.subscribe((now, before) => now.epoch !== before.epoch && forgetPresentationChoice()),
    followAttachments({
      store: presentations,
      limit: PRESENTATION_FILE_CAP,
      filesOf: ({ presentationStates }) => presentationStates,
      async read({ filePath, listed }) {
        const reply = await vexa.readPresentationState(filePath, listed)
        return reply.ok ? { ...reply, filePath } : undefined
      },
    }),
  ])
}
