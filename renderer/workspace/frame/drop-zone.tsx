import { FolderOpen, Hourglass } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { isBusy, openDroppedFiles, useScanSession } from '../../session/index.ts'
import styles from './drop-zone.module.css'

const carriesFiles = (event: DragEvent): boolean => event.dataTransfer?.types.includes('Files') ?? false

/**
 * Lets the user drop files from outside anywhere in the window. Drags that begin inside the window are ignored. The
 * browser reports a drag only to the element under the pointer, and the window hears nothing once that element is
 * replaced. So an overlay that is not replaced lies on top of the whole window. It stays in the page when it is hidden:
 * GTK's file managers let go of the pointer just before they drop, and the drop still goes to the overlay.
 */
export function DropZone() {
  const { t } = useTranslation()
  const mustWait = useScanSession(isBusy)
  const [isDropTarget, setIsDropTarget] = useState(false)

  useEffect(() => {
    const end = new AbortController()
    const { signal } = end
    const invite = (event: DragEvent) => {
      if (!event.dataTransfer || !carriesFiles(event)) return
      event.preventDefault()
      event.dataTransfer.dropEffect = 'copy'
      setIsDropTarget(true)
    }
    const take = (event: DragEvent) => {
      setIsDropTarget(false)
      if (!event.dataTransfer || !carriesFiles(event)) return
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
      {mustWait ? <Hourglass /> : <FolderOpen />}
      <strong>{t(mustWait ? 'scan.dropBusy' : 'emptyStart.dropTitle')}</strong>
      {!mustWait && <span>{t('emptyStart.dropSubtitle')}</span>}
    </div>
  )
}
