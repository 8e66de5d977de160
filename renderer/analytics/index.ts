/** What features report of their use, and the anonymous statistics that are made of it where the build has a key. */
export {
  reportUsage, type ContentMix, type ErrorArea, type GpuFacts, type ObjectFeature, type OpenedContents, type RatedFeature, type RoiType,
  type TiltAngleBucket, type UsageReport, type UsedFeature, type VolumeMeasureStep,
} from './collect/usage-reports.ts'
export { getGpuClass } from './device/gpu-class.ts'
export { resetInstallId } from './service/install-id.ts'
export { flushAnalyticsBeforeAppClose, isAnalyticsEnabled, keepPrivate, startAnalytics } from './start-analytics.ts'
