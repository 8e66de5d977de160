import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { Dialog, Notice } from '../../ui/index.ts'
import { ExportKeys } from './export-keys.tsx'

export function CopyNotice({ isCopied, onClose }: { readonly isCopied: boolean; readonly onClose: () => void }) {
  const { t } = useTranslation()
  const id = useId()
  return (
    <Dialog
      alert={{ titleId: `${id}-title`, textId: id }}
      title={t(isCopied ? 'copyImage.modalTitleSuccess' : 'copyImage.modalTitleFailed')}
      onClose={onClose}
    >
      <ExportKeys />
      <div id={id}>
        <Notice tone={isCopied ? 'success' : 'error'}>{t(isCopied ? 'copyImage.success' : 'copyImage.failed')}</Notice>
      </div>
    </Dialog>
  )
}
