import { useStore } from 'zustand'
import { ToolStrip } from '../../tools/index.ts'
import { isViewModified } from '../cell/cell-look.ts'
import type { Cell } from '../cell/cell.ts'
import { copyImage, isCopying } from '../cell/copying.ts'

export function CellStrip({ cell }: { readonly cell: Cell }) {
  const { viewportId, tools, look, reformat, state, lesions } = cell
  const layoutPreset = useStore(cell.grid, (grid) => grid.layoutPreset)
  const modality = useStore(cell.listed, ({ series }) => series.modality)
  const isRebuilt = useStore(state, ({ rebuilt }) => rebuilt !== null)
  const isInverted = useStore(state, ({ presentation }) => presentation?.inverted ?? false)
  const hasWindow = useStore(state, ({ voi }) => voi !== null)
  const isModified = useStore(state, isViewModified)
  const hasStoredWindow = useStore(state, () => look.storedWindow() !== undefined)
  const chosen = useStore(tools.activeTool)
  // A diameter of a lesion is drawn as a length is, so that button is lit.
  const isLineAwaited = useStore(lesions, ({ hand }) => hand.draws !== 'outline')
  const activeTool = chosen === 'lesion' && isLineAwaited ? 'length' : chosen
  return (
    <ToolStrip
      layoutPreset={layoutPreset}
      cell={{
        viewportId,
        modality,
        activeTool,
        selectTool: tools.select,
        isRebuilt,
        isInverted,
        hasWindow,
        isModified,
        resetView: look.reset,
        hasStoredWindow,
        applyStoredWindow: look.applyStoredWindow,
        copyImage,
        isCopying: useStore(isCopying),
        clearWarning() {
          tools.warns.setState(false, true)
          reformat.forgetFailure()
        },
      }}
    />
  )
}
