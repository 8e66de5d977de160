import { reportUsage } from '../../analytics/index.ts'

/** Of work that the user can go on without, or try again. */
export const reportFailure = (error: unknown): void => reportUsage({ type: 'appError', area: 'volume_measure', code: 'other', error })
