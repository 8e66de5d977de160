import { reportUsage } from '../../analytics/index.ts'

/** Reports an error after which the user can go on or try again. */
export const reportFailure = (error: unknown): void => reportUsage({ type: 'appError', area: 'volume_measure', code: 'other', error })
