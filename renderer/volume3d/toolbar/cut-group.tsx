import { Crop, Layers, PenTool, SquareSplitVertical, Undo2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { reportUsage } from '../../analytics/index.ts'
import { IconButton, Segments } from '../../ui/index.ts'
import { ToolGroup } from '../../volume-window/index.ts'
import { choosePrimaryTool, resetAllCuts, setCutAxis } from '../scene/actions.ts'
import { changeCuts } from '../scene/cut-steps.ts'
import { ANATOMICAL_PRESETS } from '../scene/eye.ts'
import type { SceneSettings } from '../scene/use-scene-settings.ts'
import { changeScene } from '../scene/volume-scene.ts'
import styles from './volume3d-toolbar.module.css'
import { ToolButton } from './tool-button.tsx'

/** The tools that cut parts of the volume away, and the button that brings them back. */
export function CutGroup({ scene }: { readonly scene: SceneSettings }) {
  const { t } = useTranslation('viewer')
  const { tool, cutPlane, isCropOn, isSliceOnCut, isMr, isShown, areGraphicsLost } = scene
  const boxHint = t(!isShown ? 'mpr3d.tools.cropUnavailableVolume' : areGraphicsLost ? 'mpr3d.tools.cropUnavailableWebgl' : 'mpr3d.tools.cropBox')
  const choose = (chosen: 'scalpel' | 'scissors') => () => {
    if (tool !== chosen) reportUsage({ type: 'featureUsed', feature: `volume3d_${chosen}` })
    choosePrimaryTool(chosen)
  }
  const toggleBox = () => {
    if (!isCropOn) reportUsage({ type: 'featureUsed', feature: 'volume_crop' })
    changeCuts({ isCropOn: !isCropOn })
  }
  return (
    <ToolGroup label={t('mpr3d.sections.cut')}>
      <ToolButton tool="scalpel" label={t('mpr3d.tools.scalpel')} caption={t('mpr3d.short.plane')} icon={<SquareSplitVertical />} onClick={choose('scalpel')} />
      <ToolButton tool="scissors" label={t('mpr3d.tools.scissors')} caption={t('mpr3d.short.scalpel')} icon={<PenTool />} onClick={choose('scissors')} />
      <IconButton
        label={t('mpr3d.tools.cropBox')} hint={boxHint} caption={t('mpr3d.short.box')} icon={<Crop />}
        pressed={isCropOn} disabled={!isShown || areGraphicsLost} onClick={toggleBox}
      />
      {tool === 'scalpel' && (
        <div className={styles.axes}>
          <Segments
            label={t('mpr3d.tools.scalpelAxis')}
            options={ANATOMICAL_PRESETS.map((id) => ({ id, name: t(`mpr3d.views.${id}`), content: id }))}
            value={cutPlane.axis}
            onChange={setCutAxis}
          />
        </div>
      )}
      {isMr && (
        <IconButton
          label={t('mpr3d.tools.sliceOnCut')} caption={t('mpr3d.short.slice')} icon={<Layers />}
          pressed={isSliceOnCut} onClick={() => changeScene({ isSliceOnCut: !isSliceOnCut })}
        />
      )}
      <IconButton label={t('mpr3d.tools.scalpelReset')} caption={t('mpr3d.short.reset')} icon={<Undo2 />} onClick={resetAllCuts} />
    </ToolGroup>
  )
}
