import type { ReactNode } from 'react'
import type { DiagnosticReasonCode } from '#shared/errors/diagnostic-reasons.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { SeriesLoadProgress } from '#shared/studies/series-queries.ts'
import type { VoiWindow } from '#shared/windows/window-records.ts'
import type { ToolId } from '../../tools/index.ts'
import type { PatientPoint } from './linked-views.ts'
import type { Live, SlicePosition } from './slot-runtime.ts'

/** Counted in displayable instances; null once loading of the series has ended. */
export type StackLoadProgress = SeriesLoadProgress | null

export type LayoutPreset = '1x1' | '2x1' | '2x2' | '1x3'

export type PatientTexts = {
  readonly patientName?: string
  readonly patientId?: string
  readonly patientBirthDate?: string
  readonly patientSex?: string
  readonly studyDate?: string
  readonly studyTime?: string
  readonly studyDescription?: string
  readonly accessionNumber?: string
  readonly institutionName?: string
  readonly seriesNumber?: number
  readonly seriesDescription?: string
  readonly modality?: string
}

export type StackViewportCallbacks = {
  /** Once per load, after the first image is shown. */
  readonly onViewerReady?: (voi: VoiWindow) => void
  /** 1-based slice and slice total; silent while cine plays. */
  readonly onSliceChange?: (sliceIndex: number, sliceTotal: number) => void
  /** A point was picked in the active cell. */
  readonly onPatientCursorChange?: (point: PatientPoint) => void
  readonly onStackLoadProgress?: (progress: StackLoadProgress) => void
  readonly onSeriesIssues?: (counts: Readonly<Partial<Record<DiagnosticReasonCode, number>>>) => void
  readonly onCopyFeedback?: (outcome: 'success' | 'failed') => void
  /** 1-based. */
  readonly onPhaseChange?: (phaseIndex: number) => void
}

/** What a control in the cell's top-left corner may do with the cell. */
export type TopLeftControlCell = {
  readonly viewportId: string
  /** Changes with each picture of a film: only for those who show or use it. */
  readonly slices: Live<SlicePosition>
  readonly activeTool: ToolId
  readonly selectTool: (tool: ToolId) => void
  readonly setVolumePanelOpen: (open: boolean) => void
  /** 1-based. */
  readonly scrollToSlice: (sliceIndex: number) => void
  readonly isReformattedPlane: boolean
  /** The plane was rebuilt with the gantry's tilt taken out. */
  readonly isTiltCorrected: boolean
  readonly restoreOriginalPlane: () => void
  readonly copyImageWithOverlays: () => Promise<{ readonly ok: boolean }>
}

export type StackViewportProps = {
  readonly slot: number
  readonly viewportId: string
  readonly isActive: boolean
  readonly seriesInstanceUID: string
  readonly studyInstanceUID: string
  /** A new list each time a scan adds records. */
  readonly instances: readonly InstanceRecord[]
  readonly renderTopLeftControl?: (cell: TopLeftControlCell) => ReactNode
  readonly patient: PatientTexts
  readonly overlays: {
    readonly exportLocked: boolean
    readonly fileOverlaysEnabled?: boolean
    readonly scaleOverlayEnabled: boolean
    readonly patientOnViewportEnabled: boolean
    readonly cursorValueEnabled?: boolean
    /** 0-based. */
    readonly keyImageSliceIndexes?: ReadonlySet<number>
  }
  readonly coordination: {
    readonly layoutPreset: LayoutPreset
    readonly activeViewportId: string
  }
  readonly callbacks: StackViewportCallbacks
  readonly opticalExclusive: boolean
  readonly phase: { readonly phaseIndex: number; readonly phaseCount: number; readonly availableCount: number } | null
}
