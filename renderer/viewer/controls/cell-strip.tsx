import { useStore } from 'zustand'
import { ToolStrip } from '../../tools/index.ts'
import { isViewModified } from '../cell/cell-look.ts'
import type { StackCell } from '../cell/stack-cell.ts'
import { slotRuntime } from '../state/slot-runtime.ts'
import type { StackViewportProps } from '../state/stack-viewport-props.ts'
import { keepKeysOn } from './keep-keys-on.ts'

type CellStripProps = Pick<StackViewportProps, 'slot' | 'patient' | 'coordination' | 'callbacks'> & {
  readonly cell: StackCell
  readonly element: HTMLElement
  readonly copyImage: () => Promise<{ readonly ok: boolean }>
}

/** The tool strip, told of its cell. */
export function CellStrip({ slot, cell, element, patient, coordination, callbacks, copyImage }: CellStripProps) {
  const { viewportId, tools, look } = cell
  const shown = slotRuntime(slot)
  const isRebuilt = useStore(shown, ({ rebuilt }) => rebuilt !== null)
  const isInverted = useStore(shown, ({ presentation }) => presentation?.inverted ?? false)
  const hasWindow = useStore(shown, ({ voi }) => voi !== null)
  const isModified = useStore(shown, isViewModified)
  const activeTool = useStore(tools.activeTool)
  return (
    <ToolStrip
      layoutPreset={coordination.layoutPreset}
      keepKeys={keepKeysOn(element)}
      cell={{
        viewportId,
        modality: patient.modality,
        activeTool,
        selectTool: tools.select,
        isRebuilt,
        isInverted,
        hasWindow,
        isModified,
        resetView: look.reset,
        resetMrWindow: look.applyStoredWindow,
        async copyImage() {
          const { ok } = await copyImage()
          callbacks.onCopyFeedback?.(ok ? 'success' : 'failed')
        },
      }}
    />
  )
}
