/** Takes reports of how features are used. Where the build has a key, anonymous statistics are made of them. */
export {
  reportUsage, type ContentMix, type ErrorArea, type GpuFacts, type ObjectFeature, type OpenedContents, type RatedFeature, type RoiType,
  type TiltAngleBucket, type UsageReport, type UsedFeature, type VolumeMeasureStep,
} from './collect/usage-reports.ts'
export { mapDecodeError } from './events/classify-failure.ts'
export { getGpuClass } from './device/gpu-class.ts'
export { checkAcceptance, DISCLAIMER_ACCEPTED_KEY } from './service/notice-accepted.ts'
export { resetInstallId } from './service/install-id.ts'
export { flushAnalyticsBeforeAppClose, isAnalyticsEnabled, keepPrivate, startAnalytics } from './start-analytics.ts'
