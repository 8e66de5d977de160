import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { deselectAnnotations } from '../../imaging/index.ts'
import { Button, Segments, tooltip } from '../../ui/index.ts'
import { selectedDrawings } from '../drawings/drawings.ts'
import { toolOfAnnotation } from '../records/tools.ts'
import { drawingChoices, TEXT_SIZES, THICKNESSES } from './drawing-choices.ts'
import { DrawingColours } from './drawing-colours.tsx'
import { chooseByHand, paintOf, restyleByHand, type Paint } from './own-style.ts'
import styles from './style-panel.module.css'

const KINDS = ['measure', 'markup'] as const

/** Sets colours, widths and text sizes of the selected drawings. If none is selected, it sets those of all drawings, old and new. */
export function StylePanel() {
  const { t } = useTranslation('viewer')
  const choices = useStore(drawingChoices)
  const selected = useStore(selectedDrawings).filter(({ metadata }) => toolOfAnnotation(metadata?.toolName)?.colour)
  const [first] = selected
  const { colour, thickness, textSize }: Partial<Paint> = first ? paintOf(first, choices) : choices
  const change = (paint: Partial<Pick<Paint, 'thickness' | 'textSize'>>) => (first ? restyleByHand(selected, paint) : chooseByHand(paint))
  const kind = toolOfAnnotation(first?.metadata?.toolName)?.colour ?? 'measure'

  return (
    <div className={styles.panel}>
      <p className={styles.scope} role="status">
        {first ? t('colors.scopeSelected', { count: selected.length }) : t('colors.scopeAll')}
      </p>
      {first && colour ? (
        <Row label={t(`colors.${kind}`)} hint={t(`colors.${kind}Hint`)}>
          <DrawingColours label={t(`colors.${kind}`)} value={colour} onChange={(hex) => restyleByHand(selected, { colour: hex })} />
        </Row>
      ) : (
        KINDS.map((each) => (
          <Row key={each} label={t(`colors.${each}`)} hint={t(`colors.${each}Hint`)}>
            <DrawingColours
              label={t(`colors.${each}`)}
              value={choices[each]}
              onChange={(hex) => chooseByHand({ [each]: hex.toUpperCase() })}
            />
          </Row>
        ))
      )}
      <Row label={t('colors.line')}>
        <Segments
          label={t('colors.line')}
          options={THICKNESSES.map((id) => ({
            id, name: t(`colors.thickness.${id}`), content: <span className={`${styles.line} ${styles[id === 'medium' ? 'normal' : id]}`} />,
          }))}
          value={thickness}
          onChange={(id) => change({ thickness: id })}
        />
      </Row>
      <Row label={t('colors.text')}>
        <Segments
          label={t('colors.text')}
          options={TEXT_SIZES.map((id) => ({ id, name: t(`colors.textSize.${id}`), content: <span className={id === 'medium' ? undefined : styles[id]}>A</span> }))}
          value={textSize}
          onChange={(id) => change({ textSize: id })}
        />
      </Row>
      {first && <Button variant="quiet" className={styles.all} onClick={() => deselectAnnotations(selected)}>{t('colors.styleAll')}</Button>}
    </div>
  )
}

type RowProps = { readonly label: string; readonly hint?: string; readonly children: React.ReactNode }

function Row({ label, hint, children }: RowProps) {
  return (
    <div className={styles.row} {...(hint && tooltip(hint))}>
      <span>{label}</span>
      {children}
    </div>
  )
}
