import { FolderOpen } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { isBusy, openDroppedFiles, scanSession } from '../../session/index.ts'
import { isTypingTarget } from '../../ui/index.ts'
import { isSeriesDrag } from '../study-list/series-drag.ts'
import styles from './drop-zone.module.css'

const isScanning = () => isBusy(scanSession.getState())

/** While a scan runs, texts and links are taken too, so that whoever drops them is told to wait. */
function isWanted({ dataTransfer, target }: DragEvent): boolean {
  if (!dataTransfer || isSeriesDrag(dataTransfer)) return false
  return dataTransfer.types.includes('Files') || (isScanning() && !isTypingTarget(target))
}

/**
 * Lets the user drop files from outside anywhere in the window. Drags that begin inside the window are ignored. The
 * browser reports a drag only to the element under the pointer, and the window hears nothing once that element is
 * replaced. So an overlay that is not replaced lies on top of the whole window. It stays in the page when it is hidden:
 * GTK's file managers let go of the pointer just before they drop, and the drop still goes to the overlay.
 */
export function DropZone() {
  const { t } = useTranslation()
  const [isDropTarget, setIsDropTarget] = useState(false)

  useEffect(() => {
    const end = new AbortController()
    const { signal } = end
    const invite = (event: DragEvent) => {
      if (!event.dataTransfer || !isWanted(event)) return
      event.preventDefault()
      event.dataTransfer.dropEffect = 'copy'
      setIsDropTarget(!isScanning())
    }
    const take = (event: DragEvent) => {
      setIsDropTarget(false)
      if (!event.dataTransfer || !isWanted(event)) return
      event.preventDefault()
      void openDroppedFiles([...event.dataTransfer.files])
    }
    window.addEventListener('dragenter', invite, { signal })
    window.addEventListener('dragover', invite, { signal })
    window.addEventListener('drop', take, { signal })
    // Without a `relatedTarget` the pointer has left the window.
    window.addEventListener('dragleave', ({ relatedTarget }) => relatedTarget ?? setIsDropTarget(false), { signal })
    return () => end.abort()
  }, [])

  return (
    // During a drag the browser reports no pointer movements, so the first one means that the drag is ending or has ended.
    <div aria-hidden hidden={!isDropTarget} className={styles.overlay} onPointerMove={() => setIsDropTarget(false)}>
      <FolderOpen />
      <strong>{t('emptyStart.dropTitle')}</strong>
      <span>{t('emptyStart.dropSubtitle')}</span>
    </div>
  )
}
