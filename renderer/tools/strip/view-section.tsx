import { Copy, RotateCcw, ZoomIn, ZoomOut } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { isCt } from '#shared/images/modality.ts'
import { hasButton, toolsIn } from '../records/tools.ts'
import { zoomBy } from '../view/view-actions.ts'
import { PresetPopover } from './preset-popover.tsx'
import type { SectionProps } from './section-props.ts'
import { StripButton, ToolButton } from './strip-button.tsx'
import { WindowControl } from './window-control.tsx'

const ZOOM_STEP = 1.1

export function ViewSection(props: SectionProps) {
  const { t } = useTranslation('viewer')
  const { cell } = props
  const { viewportId } = cell
  return (
    <>
      {toolsIn('view').map((tool) => {
        if (tool === 'windowLevel') return <WindowControl key={tool} {...props} />
        if (tool === 'zoom') return <ZoomButtons key={tool} viewportId={viewportId} />
        return hasButton(tool) && <ToolButton key={tool} tool={tool} {...props} />
      })}
      <StripButton
        icon={<Copy />}
        text={t('toolStrip.rows.copyImage')}
        title={t('toolStrip.tools.copyImage')}
        disabled={cell.isCopying}
        onClick={() => void cell.copyImage()}
      />
      {isCt(cell.modality) && <PresetPopover viewportId={viewportId} hasWindow={cell.hasWindow} />}
      {cell.isModified && (
        <StripButton
          icon={<RotateCcw />}
          text={t('toolStrip.rows.resetViewDefault')}
          title={t('toolStrip.tools.resetViewDefault')}
          onClick={cell.resetView}
        />
      )}
    </>
  )
}

function ZoomButtons({ viewportId }: Pick<SectionProps['cell'], 'viewportId'>) {
  const { t } = useTranslation('viewer')
  return (
    <>
      <StripButton
        icon={<ZoomIn />}
        text={t('toolStrip.rows.zoomIn')}
        title={t('toolStrip.tools.zoomIn')}
        onClick={() => zoomBy(viewportId, ZOOM_STEP)}
      />
      <StripButton
        icon={<ZoomOut />}
        text={t('toolStrip.rows.zoomOut')}
        title={t('toolStrip.tools.zoomOut')}
        onClick={() => zoomBy(viewportId, 1 / ZOOM_STEP)}
      />
    </>
  )
}
