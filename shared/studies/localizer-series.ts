import type { InstanceRecord } from '../images/instance-record.ts'

const IN_DESCRIPTION = /(?<![A-Z0-9])(?:LOCALI[SZ]ER|SCOUT|TOPOGRAM|TOPO)(?![A-Z0-9])/
const IMAGE_TYPES: ReadonlySet<string> = new Set(['LOCALIZER', 'SCOUT'])

/** Whether these images are an overview on which the real scan was planned. */
export function isScoutOrLocalizerSeries(
  series: { readonly seriesDescription?: string },
  instances: readonly InstanceRecord[],
): boolean {
  const description = series.seriesDescription || instances.find((instance) => instance.seriesDescription)?.seriesDescription
  if (description && IN_DESCRIPTION.test(description.toUpperCase())) return true
  return instances.some(({ imageType }) => imageType?.some((value) => IMAGE_TYPES.has(value.trim().toUpperCase())))
}
