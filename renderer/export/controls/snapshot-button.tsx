import { Camera } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useGrid } from '../../session/index.ts'
import { IconButton } from '../../ui/index.ts'
import { useHasImages } from '../job/exportable.ts'
import { takeSnapshot } from '../run/exports.ts'

export function SnapshotButton() {
  const { t } = useTranslation('viewer')
  const canTakeSnapshot = useHasImages()
  const isRunning = useGrid(({ isExporting }) => isExporting)
  return (
    <IconButton
      label={t('layout.takeSnapshot')}
      hint={t(canTakeSnapshot ? 'layout.takeSnapshotTitle' : 'layout.takeSnapshotDisabled')}
      icon={<Camera />}
      disabled={!canTakeSnapshot || isRunning}
      onClick={() => void takeSnapshot()}
    />
  )
}
