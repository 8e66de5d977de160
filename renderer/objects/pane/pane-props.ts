import type { InstanceRecord } from '#shared/images/instance-record.ts'

/** What every pane is told: its file, unless there is none, and whether the keys are its own. */
export type PaneProps = { readonly file: InstanceRecord | undefined; readonly seriesUID: string; readonly isActive: boolean }
