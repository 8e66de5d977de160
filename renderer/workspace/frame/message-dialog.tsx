import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { exports } from '../../export/index.ts'
import { MessageModal, Notice } from '../../ui/index.ts'
import { useGrid, windowMessages } from '../../session/index.ts'

/** Shows one message at a time: errors first, then that an export has failed, then notices. */
export function MessageDialog() {
  const { t } = useTranslation(['common', 'viewer'])
  const { error, notice } = useStore(windowMessages)
  const exportFailure = useStore(exports, ({ failure }) => failure)
  const isExporting = useGrid((grid) => grid.isExporting)
  if (error) return <MessageModal key="error" tone="error" message={error(t)} onClose={() => windowMessages.setState({ error: null })} />
  if (exportFailure && !isExporting) {
    const close = () => exports.setState({ failure: null })
    return <MessageModal key="export" tone="error" title={t('scan.exportFailedTitle')} message={exportFailure(t)} onClose={close} />
  }
  return notice && <MessageModal key="notice" tone="notice" message={notice(t)} onClose={() => windowMessages.setState({ notice: null })} />
}

/** A message that stays at the top of the window until the user closes it or another source opens. */
export function MessageStrip() {
  const { t } = useTranslation(['common', 'viewer'])
  const strip = useStore(windowMessages, (messages) => messages.strip)
  if (!strip) return null
  return (
    <Notice tone="warning" closeLabel={t('scan.messageOk')} onClose={() => windowMessages.setState({ strip: null })}>
      {strip(t)}
    </Notice>
  )
}
