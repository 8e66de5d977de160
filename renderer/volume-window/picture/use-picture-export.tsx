import { useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { MessageModal } from '../../ui/index.ts'

type PictureExport = {
  readonly isBusy: boolean
  /** Passes the picture to `work`, which answers a message for the user if something went wrong. */
  run(work: (picture: HTMLCanvasElement) => Promise<string | undefined>): Promise<void>
  /** The message about a failure. It must be rendered beside the button. */
  readonly failure: ReactNode
}

/** Takes a picture with `take` for an export, and tells the user if that fails. */
export function usePictureExport(take: () => Promise<HTMLCanvasElement | undefined>): PictureExport {
  const { t } = useTranslation('common')
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string>()
  return {
    isBusy,
    async run(work) {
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
    },
    failure: failure !== undefined && (
      <MessageModal tone="error" title={t('scan.exportFailedTitle')} message={failure} onClose={() => setFailure(undefined)} />
    ),
  }
}
