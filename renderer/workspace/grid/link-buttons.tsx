import { Crosshair, Link2, Link2Off, LocateFixed, type LucideIcon } from 'lucide-react'
import { useSyncExternalStore } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import {
  areUnmatched, followCells, grid, linkedRulers, relationsOf, scanSession, setLink, useGrid, visibleCells,
} from '../../session/index.ts'
import { endAll, IconButton } from '../../ui/index.ts'
import { isScrollResting, linkedViews, visibleSlotCount, type LinkName } from '../../viewer/index.ts'
import styles from './layout-toolbar.module.css'

type Link = {
  readonly name: LinkName
  /** The icon of the button. The tips on linked cells show the same one. */
  readonly icon: LucideIcon
  readonly iconWhenOff?: LucideIcon
  /** The group of the viewer's messages that holds the texts of the button. */
  readonly texts: 'linkedScroll' | 'referenceLines' | 'linked3DCursor'
  /** How the images of two cells must lie to each other. */
  readonly needs: 'alike' | 'crossing'
}

const LINKS: readonly Link[] = [
  { name: 'linkedScroll', icon: Link2, iconWhenOff: Link2Off, texts: 'linkedScroll', needs: 'alike' },
  { name: 'referenceLines', icon: Crosshair, texts: 'referenceLines', needs: 'crossing' },
  { name: 'cursor', icon: LocateFixed, texts: 'linked3DCursor', needs: 'crossing' },
]

const followView = (listener: () => void) =>
  endAll([grid.subscribe(listener), scanSession.subscribe(listener), linkedRulers.subscribe(listener), followCells(({ reformat }) => reformat.state.subscribe(listener))])

/** Says how the images in view lie to each other. It is a single text, so that React can tell whether it has changed. Empty if that is not known. */
function relationsInView(): string {
  const images = visibleCells().filter(({ listed }) => !listed.getState().series.kind)
  return [...new Set(images.flatMap((a, at) => images.slice(at + 1).flatMap((b) => relationsOf(a, b))))].toSorted().join()
}

/** What several cells can have in common. Nothing while there is only one. */
export function LinkButtons() {
  const { t } = useTranslation('viewer')
  // The point that the cursor shows moves with the pointer.
  const views = useStore(linkedViews, useShallow(({ linkedScroll, referenceLines, cursor }) => ({ linkedScroll, referenceLines, cursor })))
  const hasSeveralCells = useGrid(({ layoutPreset }) => visibleSlotCount(layoutPreset) > 1)
  const relations = useSyncExternalStore(followView, relationsInView)
  const isUnmatched = useSyncExternalStore(followView, areUnmatched)
  if (!hasSeveralCells) return null

  const styleOf = ({ name }: Link) => {
    if (name !== 'linkedScroll' || !views[name]) return undefined
    return isScrollResting(views) ? styles.resting : isUnmatched ? styles.unmatched : undefined
  }
  const isHeldBack = (name: LinkName) => name === 'referenceLines' && views.cursor
  const hintOf = ({ name, texts, needs }: Link) => {
    if (name === 'linkedScroll' && isScrollResting(views)) return t('layout.linkedScrollRestingTitle')
    if (name === 'linkedScroll' && views[name] && isUnmatched) return t('layout.linkedScrollAlignUnavailable')
    if (views[name]) return t(`layout.${texts}OnTitle`)
    if (relations.includes(needs)) return t(`layout.${texts}OffTitle`)
    return texts === 'linkedScroll' ? t('layout.linkedScrollParallelOnlyTitle') : t(`layout.${texts}OrthogonalOnlyTitle`)
  }
  return (
    <>
      <hr className={styles.divider} />
      {LINKS.map((link) => {
        const Icon = views[link.name] ? link.icon : (link.iconWhenOff ?? link.icon)
        return (
          <IconButton
            key={link.name}
            label={t(`layout.${link.texts}Label`)}
            hint={hintOf(link)}
            icon={<Icon />}
            className={styleOf(link)}
            pressed={views[link.name]}
            disabled={!views[link.name] && (!relations.includes(link.needs) || isHeldBack(link.name))}
            // The second press of a double click would switch back.
            onClick={({ detail }) => detail < 2 && setLink(link.name, !views[link.name])}
          />
        )
      })}
    </>
  )
}
