import { useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { CopyNotice, MessageModal, useKeys, type Copied } from '../../ui/index.ts'
import { copyPicture } from './save-picture.ts'

type PictureExport = {
  readonly isBusy: boolean
  /** Passes the picture to `work`, which answers a message for the user if something went wrong. */
  run(work: (picture: HTMLCanvasElement) => Promise<string | undefined>): Promise<void>
  /** What the user is told about the outcome. It must be rendered beside the button. */
  readonly message: ReactNode
}

/** Takes a picture with `take` for an export, and tells the user if that fails. The shortcut for copying copies the same picture. */
export function usePictureExport(take: () => Promise<HTMLCanvasElement | undefined>): PictureExport {
  const { t } = useTranslation('common')
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string>()
  const [copied, setCopied] = useState<Copied>()
  const run: PictureExport['run'] = async (work) => {
    setBusy(true)
    try {
      const picture = await take()
      setFailure(picture ? await work(picture) : t('exportErrors.captureViewportFailed'))
    } catch (error) {
      console.error('The views could not be exported:', error)
      setFailure(t('exportErrors.captureViewportFailed'))
    } finally {
      setBusy(false)
    }
  }
  const copy = async () => {
    const reply = await take().then((picture) => picture && copyPicture(picture)).catch(() => undefined)
    setCopied({ isCopied: reply?.ok === true })
  }
  useKeys('window', { copyImage: () => void copy() })
  const message = (
    <>
      {copied && <CopyNotice copied={copied} onClose={() => setCopied(undefined)} />}
      {failure !== undefined && (
        <MessageModal tone="error" title={t('scan.exportFailedTitle')} message={failure} onClose={() => setFailure(undefined)} />
      )}
    </>
  )
  return { isBusy, run, message }
}
