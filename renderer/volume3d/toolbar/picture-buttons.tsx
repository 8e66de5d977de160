import { Camera, Copy } from 'lucide-react'
import { useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, Dialog, IconButton, useKeys } from '../../ui/index.ts'
import { ToolGroup } from '../../volume-window/index.ts'
import { copyVolume3dSnapshot, saveVolume3dSnapshot } from './snapshot.ts'

type Way = 'save' | 'copy'

/** The messages for a picture that was to be copied. */
const COPIED = { saved: 'copied', savedWithoutFaint: 'copiedWithoutFaint', saveFailed: 'copyFailed' } as const

type PictureButtonsProps = {
  /** An MR volume of a head shows the face. The user is warned before such a picture leaves the program. */
  readonly mayShowFace: boolean
  readonly disabled: boolean
  readonly onMessage: (text: string) => void
}

/** Saves or copies the picture that is on screen. */
export function PictureButtons({ mayShowFace, disabled, onMessage }: PictureButtonsProps) {
  const { t } = useTranslation('viewer')
  const [isBusy, setBusy] = useState(false)
  const [waiting, setWaiting] = useState<Way>()

  const run = async (way: Way) => {
    setWaiting(undefined)
    setBusy(true)
    try {
      const outcome = await (way === 'save' ? saveVolume3dSnapshot() : copyVolume3dSnapshot())
      if (outcome !== 'canceled') onMessage(t(`mpr3d.export.${way === 'save' ? outcome : COPIED[outcome]}`))
    } finally {
      setBusy(false)
    }
  }
  const ask = (way: Way) => () => (mayShowFace ? setWaiting(way) : void run(way))
  useKeys('window', { copyImage: disabled ? () => onMessage(t('mpr3d.export.copyFailed')) : ask('copy') }, !isBusy)
  const button = (way: Way, icon: React.ReactNode) => (
    <IconButton
      label={t(`mpr3d.export.${way}`)} hint={isBusy ? t('mpr3d.export.busy') : undefined} caption={t(`mpr3d.short.${way}`)}
      icon={icon} disabled={disabled || isBusy} onClick={ask(way)}
    />
  )
  return (
    <ToolGroup label={t('mpr3d.sections.image')}>
      {button('save', <Camera />)}
      {button('copy', <Copy />)}
      {waiting && <FacePrivacyWarning onContinue={() => void run(waiting)} onCancel={() => setWaiting(undefined)} />}
    </ToolGroup>
  )
}

function FacePrivacyWarning({ onContinue, onCancel }: { readonly onContinue: () => void; readonly onCancel: () => void }) {
  const { t } = useTranslation('viewer')
  const id = useId()
  return (
    <Dialog
      alert={{ titleId: `${id}-title`, textId: `${id}-text` }}
      title={t('mpr3d.export.faceWarningTitle')}
      onClose={onCancel}
      closesOnBackdrop={false}
      actions={
        <>
          <Button onClick={onCancel}>{t('mpr3d.export.cancel')}</Button>
          <Button variant="primary" data-first-stop onClick={onContinue}>
            {t('mpr3d.export.continue')}
          </Button>
        </>
      }
    >
      <p id={`${id}-text`}>{t('mpr3d.export.faceWarningText')}</p>
    </Dialog>
  )
}
