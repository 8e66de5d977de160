import { Eye, Image, Palette, Pencil, Ruler, Square, Type } from 'lucide-react'
import { useRef, useState, type MouseEvent } from 'react'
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
import { useFlyout } from './use-flyout.ts'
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
  /** Only "1x1" leaves room for texts. */
  readonly layoutPreset: string
  /** A press leaves the keyboard with the image. */
  readonly keepKeys: (event: MouseEvent) => void
}

/** The tools of the active cell. Their sections open in place, or in a small cell beside a narrow column of icons. */
export function ToolStrip({ cell, layoutPreset, keepKeys }: ToolStripProps) {
  const { t } = useTranslation('viewer')
  const strip = useRef<HTMLDivElement>(null)
  const isSmall = useSmallCell(strip)
  const isRail = isSmall || layoutPreset !== '1x1'
  const [inPlace, setInPlace] = useState<SectionId | null>('view')
  const [beside, setBeside] = useState<SectionId | null>(null)
  const [open, setOpen] = isRail ? [beside, setBeside] : [inPlace, setInPlace]

  const [layoutBefore, setLayoutBefore] = useState(layoutPreset)
  if (layoutBefore !== layoutPreset) {
    setLayoutBefore(layoutPreset)
    setBeside(null)
    if (layoutPreset === '1x1') setInPlace('view')
  }

  const [isKeyed, setKeyed] = useState(false)
  const select = (tool: ToolId, isByKey = false) => {
    const { section } = toolOf(tool)
    if (section) setOpen(section)
    setKeyed(isByKey)
    cell.selectTool(tool)
  }
  const toggle = (id: SectionId) => {
    setOpen(open === id ? null : id)
    setKeyed(false)
  }
  const flyout = useFlyout(strip, { isOpen: isRail && open !== null, isPassing: isKeyed, onClose: () => setBeside(null) })

  const [isHelpOpen, setHelpOpen] = useState(false)
  const openHelp = () => {
    setHelpOpen(true)
    reportUsage({ type: 'shortcutHelpOpened' })
  }
  useKeys('cell', { ...toolKeys((tool) => select(tool, true)), help: openHelp })

  const Section = isRail ? SectionBeside : SectionInPlace
  return (
    <div
      ref={strip}
      role="toolbar"
      aria-label={t('toolStrip.railLabel')}
      aria-orientation="vertical"
      data-form={isRail ? 'rail' : 'accordion'}
      className={`${styles.strip} ${isRail ? styles.rail : styles.accordion}`}
      onMouseDown={keepKeys}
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
          onToggle={() => toggle(id)}
        >
          <SectionBody id={id} cell={cell} onSelect={select} />
        </Section>
      ))}
      {isHelpOpen && <ShortcutHelp onClose={() => setHelpOpen(false)} />}
    </div>
  )
}
