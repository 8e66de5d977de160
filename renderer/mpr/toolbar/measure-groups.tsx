import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { clearDrawings } from '../../tools/index.ts'
import {
  DeleteMenu, HistoryButtons, LabelsToggle, MeasureToolButton, MoreMeasurements, ToolGroup,
} from '../../volume-window/index.ts'
import { mprControls, chooseMprTool } from '../engine/controls.ts'
import { MPR_VIEWPORT_IDS } from '../engine/mpr-view.ts'
import { StyleMenu } from './style-menu.tsx'

const OFTEN = ['length', 'angle'] as const
const SELDOM = ['rect', 'ellipse', 'arrow'] as const

/** All planes show the same volume and share its drawings, so the id of any of them will do. */
const clearAll = () => clearDrawings(MPR_VIEWPORT_IDS.axial, [...OFTEN, ...SELDOM])

/** Folded, the colours of all tools and the choice of labels share one menu. */
export function MeasureGroups({ isFolded }: { readonly isFolded: boolean }) {
  const { t } = useTranslation('viewer')
  const primary = useStore(mprControls, ({ tool }) => tool)
  return (
    <>
      <ToolGroup label={t('mpr.sections.measure')}>
        {OFTEN.map((tool) => (
          <MeasureToolButton key={tool} tool={tool} hasStyle={!isFolded} isActive={tool === primary} onSelect={() => chooseMprTool(tool)} />
        ))}
        <MoreMeasurements tools={SELDOM} activeTool={primary} onSelect={chooseMprTool} />
        <HistoryButtons />
        <DeleteMenu warning={t('mpr.measure.clearAllConfirm')} onClearAll={clearAll} />
      </ToolGroup>
      <ToolGroup label={t('mpr.sections.style')}>
        {isFolded ? <StyleMenu tools={[...OFTEN, ...SELDOM]} /> : <LabelsToggle />}
      </ToolGroup>
    </>
  )
}
