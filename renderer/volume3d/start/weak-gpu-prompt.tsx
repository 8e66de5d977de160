import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, Dialog } from '../../ui/index.ts'
import styles from './weak-gpu-prompt.module.css'
import type { RenderMode } from './weak-gpu.ts'

type WeakGpu3dPromptModalProps = { readonly onChoose: (choice: RenderMode, dontAskAgain: boolean) => void }

/** Asks how to open a volume on weak graphics. Closing the question means the light view. */
export function WeakGpu3dPromptModal({ onChoose }: WeakGpu3dPromptModalProps) {
  const { t } = useTranslation('viewer')
  const [dontAskAgain, setDontAskAgain] = useState(false)
  return (
    <Dialog
      alert={{ titleId: 'weak-gpu-title', textId: 'weak-gpu-text' }}
      title={t('mpr3d.weakGpuPrompt.title')}
      onClose={() => onChoose('light', dontAskAgain)}
      closesOnBackdrop={false}
      actions={
        <>
          <Button onClick={() => onChoose('normal', dontAskAgain)}>{t('mpr3d.weakGpuPrompt.openNormal')}</Button>
          <Button variant="primary" data-first-stop onClick={() => onChoose('light', dontAskAgain)}>
            {t('mpr3d.weakGpuPrompt.openLight')}
          </Button>
        </>
      }
    >
      <p id="weak-gpu-text">{t('mpr3d.weakGpuPrompt.body')}</p>
      <label className={styles.choice}>
        <input type="checkbox" checked={dontAskAgain} onChange={({ target }) => setDontAskAgain(target.checked)} />
        {t('mpr3d.weakGpuPrompt.dontAskAgain')}
      </label>
    </Dialog>
  )
}
