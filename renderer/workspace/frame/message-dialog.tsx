import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { MessageModal, Notice } from '../../ui/index.ts'
import { windowMessages } from '../../session/index.ts'

/** Shows an error first. A notice that came with it is shown once the error is closed. */
export function MessageDialog() {
  const { t } = useTranslation(['common', 'viewer'])
  const { error, notice } = useStore(windowMessages)
  const message = error ?? notice
  if (!message) return null
  const close = () => windowMessages.setState(error ? { error: null } : { notice: null })
  return <MessageModal key={error ? 'error' : 'notice'} tone={error ? 'error' : 'notice'} message={message(t)} onClose={close} />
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
