import type { InstanceRecord } from '#shared/images/instance-record.ts'

/** What every pane gets: the file to show, if there is one, and whether its shortcuts work. */
export type PaneProps = { readonly file: InstanceRecord | undefined; readonly seriesUID: string; readonly isActive: boolean }
