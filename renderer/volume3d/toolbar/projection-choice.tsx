import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Segments } from '../../ui/index.ts'
import { changeScene, volumeScene } from '../scene/volume-scene.ts'

/** Chooses between everything that is opaque (VR) and only the brightest point on each line of sight (MIP). */
export function ProjectionChoice() {
  const { t } = useTranslation('viewer')
  const projection = useStore(volumeScene, ({ scene }) => scene?.mr.projection)
  return (
    <Segments
      label={t('mpr3d.projection.label')}
      options={[
        { id: 'vr', name: t('mpr3d.tools.vr'), content: 'VR' },
        { id: 'mip', name: t('mpr3d.tools.mip'), content: 'MIP' },
      ]}
      value={projection}
      onChange={(next) => changeScene(({ mr }) => ({ mr: { ...mr, projection: next } }))}
    />
  )
}
