import { Eye, Image, Palette, Pencil, Ruler, Square, Type } from 'lucide-react'
import { useRef, useState, type CSSProperties } from 'react'
import { useTranslation } from 'react-i18next'
import { reportUsage } from '../../analytics/index.ts'
import { useKeys } from '../../ui/index.ts'
import { toolKeys } from '../records/tool-keys.ts'
import { toolOf, type ToolId } from '../records/tools.ts'
import { StylePanel } from '../styles/style-panel.tsx'
import { DrawingSection } from './drawing-section.tsx'
import { ImageSection } from './image-section.tsx'
import type { SectionProps } from './section-props.ts'
import { ShortcutHelp } from './shortcut-help.tsx'
import { useSmallCell } from './small-cell.ts'
import type { StripCell } from './strip-cell.ts'
import { SectionBeside, SectionInPlace } from './strip-section.tsx'
import styles from './tool-strip.module.css'
import { OPEN_POPUP, useFlyout } from './use-flyout.ts'
import { ViewSection } from './view-section.tsx'

const SECTIONS = { view: Eye, image: Image, measure: Ruler, shapes: Square, annotate: Type, draw: Pencil, colors: Palette } as const
type SectionId = keyof typeof SECTIONS

function SectionBody({ id, ...props }: SectionProps & { readonly id: SectionId }) {
  if (id === 'view') return <ViewSection {...props} />
  if (id === 'image') return <ImageSection {...props} />
  if (id === 'colors') return <StylePanel />
  return <DrawingSection section={id} {...props} />
}

type ToolStripProps = {
  readonly cell: StripCell
  /** The strip is a narrow column of icons in all layouts but "1x1", where a cell has room for more. */
  readonly layoutPreset: string
}

/**
 * The section that is open. The narrow strip begins with all sections closed, since an open one covers the image. The wide
 * strip begins with the first. Each keeps its own section while the size of the cell makes the strip change to and fro.
 */
function useOpenSection(layoutPreset: string, isRail: boolean) {
  const [inWide, setInWide] = useState<SectionId | null>('view')
  const [inRail, setInRail] = useState<SectionId | null>(null)
  const [layoutBefore, setLayoutBefore] = useState(layoutPreset)
  if (layoutBefore !== layoutPreset) {
    setLayoutBefore(layoutPreset)
    setInRail(null)
    if (layoutPreset === '1x1') setInWide('view')
  }
  return isRail ? ([inRail, setInRail] as const) : ([inWide, setInWide] as const)
}

const topOf = (element: Element) => element.getBoundingClientRect().top

/**
 * The tools of the active cell, in sections. A wide strip shows the open section among the others. A narrow one has only an
 * icon for each section and opens it in a panel beside the strip.
 */
export function ToolStrip({ cell, layoutPreset }: ToolStripProps) {
  const { t } = useTranslation('viewer')
  const strip = useRef<HTMLDivElement>(null)
  const isSmall = useSmallCell(strip)
  const isRail = isSmall || layoutPreset !== '1x1'
  const [open, setOpen] = useOpenSection(layoutPreset, isRail)

  /** With what the user has chosen a tool since a section opened. */
  const [chosenBy, setChosenBy] = useState<'hand' | 'key'>()
  const select = (tool: ToolId, by: typeof chosenBy = 'hand') => {
    // Under a pointer that rests on the wide strip a key would put another button, such as the one that deletes all measurements.
    const stays = by === 'key' && document.querySelector(`.${styles.accordion}:hover`) !== null
    const { section } = toolOf(tool)
    if (section && !stays) setOpen(section)
    setChosenBy(by)
    cell.selectTool(tool)
  }
  const flyout = useFlyout(strip, { isOpen: isRail && open !== null, isDone: chosenBy !== undefined, onClose: () => setOpen(null) })

  // A section that opens or closes changes the height, and so the place of a strip that stands in the middle. While the pointer is on
  // it, the next press must not land elsewhere. A narrow one keeps its height, and would not hear that the pointer has left it with the
  // panel that closed beneath.
  const [heldTop, setHeldTop] = useState<number>()

  const [isHelpOpen, setHelpOpen] = useState(false)
  const openHelp = () => {
    setHelpOpen(true)
    reportUsage({ type: 'shortcutHelpOpened' })
  }
  useKeys('cell', { ...toolKeys((tool) => select(tool, 'key')), help: openHelp })

  const Section = isRail ? SectionBeside : SectionInPlace
  return (
    <div
      ref={strip}
      role="toolbar"
      aria-label={t('toolStrip.railLabel')}
      aria-orientation="vertical"
      data-form={isRail ? 'rail' : 'accordion'}
      data-on-image={isRail ? '' : 'column'}
      data-chosen-by={chosenBy}
      className={`${styles.strip} ${isRail ? styles.rail : styles.accordion}`}
      style={heldTop === undefined ? undefined : ({ '--held-top': `${heldTop}px` } as CSSProperties)}
      onPointerEnter={({ currentTarget }) => !isRail && setHeldTop(topOf(currentTarget) - topOf(currentTarget.parentElement!))}
      onPointerLeave={({ currentTarget }) => !currentTarget.querySelector(OPEN_POPUP) && setHeldTop(undefined)}
      {...flyout}
    >
      {(Object.keys(SECTIONS) as SectionId[]).map((id) => (
        <Section
          key={id}
          id={id}
          name={t(id === 'colors' ? 'colors.title' : `toolStrip.sections.${id}`)}
          icon={SECTIONS[id]}
          isOpen={open === id}
          isCurrent={toolOf(cell.activeTool).section === id}
          onToggle={() => {
            setChosenBy(undefined)
            setOpen(open === id ? null : id)
          }}
        >
          <SectionBody id={id} cell={cell} onSelect={(tool) => select(tool)} />
        </Section>
      ))}
      {isHelpOpen && <ShortcutHelp onClose={() => setHelpOpen(false)} />}
    </div>
  )
}
