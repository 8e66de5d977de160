/** A button that opens a short explanation of one step. */
import { Info } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton, tooltip } from '../../ui/index.ts'
import { HowToDialog } from './how-to-dialog.tsx'
import { DRAWINGS, HowToStepAnimation } from './how-to-step-animation.tsx'
import styles from './how-to.module.css'
import { STEPS, type HowToStep } from './how-to-steps.ts'

type HowToButtonProps = { readonly label: string; readonly onClick: () => void }

function HowToButton({ label, onClick }: HowToButtonProps) {
  return <IconButton className={styles.button} label={label} icon={<Info />} onClick={onClick} />
}

type HowToProps = {
  readonly step: HowToStep
  /** The button is either a small version of the drawing or a sign. */
  readonly button: 'picture' | 'sign'
  readonly cellElement: Element | null
}

/**
 * Keeps only whether the dialog is open. The dialog is mounted just while it is, so each opening
 * reports its use once more and starts the drawing from the beginning.
 */
export function HowTo({ step, button, cellElement }: HowToProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const [isOpen, setIsOpen] = useState(false)
  const { method, title, text } = STEPS[step]
  // The translated name, not the key, goes into the heading, since the separator to be replaced
  // below is part of the translation. Only its first occurrence is replaced.
  const name = t(title)
  const open = () => setIsOpen(true)
  // The number of a step stays on the line of its name.
  const heading = t('howTo.title', { step: name.replace(' · ', '\u00a0·\u00a0') })
  return (
    <>
      {button === 'sign' ? <HowToButton label={t('howTo.open')} onClick={open} /> : <Thumbnail step={step} onClick={open} />}
      {isOpen && (
        <HowToDialog title={heading} text={t(text)} method={method} cellElement={cellElement} onClose={() => setIsOpen(false)}>
          <HowToStepAnimation stepId={step} />
        </HowToDialog>
      )}
    </>
  )
}

/**
 * The button shows a drawing, which is hidden from screen readers, so the label has to name it.
 * The same text serves as its tooltip.
 */
function Thumbnail({ step, onClick }: { readonly step: HowToStep; readonly onClick: () => void }) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const { method, title } = STEPS[step]
  const name = t(title)
  // The `abc` steps are named as steps, those of every other method as tools.
  const label = method === 'abc' ? t('abc.howToThumb', { step: name }) : t('slice.howToThumb', { tool: name })
  const Schematic = DRAWINGS[step]
  return (
    <button type="button" className={styles.thumbnail} aria-label={label} {...tooltip(label)} onClick={onClick}>
      <Schematic />
    </button>
  )
}
