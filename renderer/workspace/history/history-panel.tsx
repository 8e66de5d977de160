import { Star, Trash2, TriangleAlert } from 'lucide-react'
import { useEffect, useId, useRef, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { ListedLibraryEntry } from '#shared/studies/library-records.ts'
import { Button, IconButton, isolated, Notice, tooltip, useFocusHeir } from '../../ui/index.ts'
import styles from './history-panel.module.css'
import {
  clearRecent, heldEntries, libraryEntries, librarySections, openFromLibrary, refreshLibrary, removeFromLibrary, toggleFavourite,
} from '../../session/index.ts'
import { PanelHeader } from '../panels/panel-header.tsx'
import { useHeldOrder } from '../panels/use-held-order.ts'
import { SOURCE_ICONS } from '../frame/source-icons.ts'

/** Lists the sources that were opened before, so that they can be opened again. */
export function HistoryPanel({ onlyFavourites }: { readonly onlyFavourites: boolean }) {
  const { t } = useTranslation()
  const { shown, onPointer } = useHeldOrder(useStore(libraryEntries), heldEntries)
  const { entries, areNewer, favouriteLimitReached } = shown
  const whole = useRef<HTMLDivElement>(null)
  useFocusHeir(whole)
  const [isClearing, setIsClearing] = useState(false)
  // Folders may have gone and discs may have come since the list was last shown, or while the user was in another program.
  useEffect(() => {
    const refresh = () => void refreshLibrary()
    refresh()
    window.addEventListener('focus', refresh)
    return () => window.removeEventListener('focus', refresh)
  }, [])
  if (!entries) return null
  const { favourites, recent } = librarySections(entries)
  return (
    <div ref={whole} className={styles.whole} {...onPointer}>
      {favouriteLimitReached && (
        <div className={styles.limit}>
          <Notice tone="warning">{t('library.favouriteLimit')}</Notice>
        </div>
      )}
      <PanelHeader title={t(onlyFavourites ? 'library.favourites' : 'library.title')} />
      <div className={styles.panel}>
        <Section
          title={t('library.favourites')}
          isAlone={areNewer}
          entries={favourites}
          emptyText={t(areNewer ? 'library.newer' : 'library.emptyFavourites')}
        />
        {!onlyFavourites && !areNewer && (
          <Section
            title={t('library.recent')}
            entries={recent}
            emptyText={t('library.emptyRecent')}
            action={
              recent.length > 0 && (
                <Button variant="quiet" className={styles.clear} onClick={() => setIsClearing(true)}>
                  {t('library.clearRecent')}
                </Button>
              )
            }
          />
        )}
      </div>
      {isClearing && <ClearRecent isInView={!onlyFavourites} onClose={() => setIsClearing(false)} />}
    </div>
  )
}

type SectionProps = {
  readonly title: string
  /** The section then needs no title, since that of the panel says the same. */
  readonly isAlone?: boolean
  readonly entries: readonly ListedLibraryEntry[]
  readonly emptyText: string
  readonly action?: ReactNode
}

function Section({ title, isAlone, entries, emptyText, action }: SectionProps) {
  return (
    <section aria-label={title}>
      {!isAlone && (
        <header className={styles.header}>
          <h3>{title}</h3>
          {action}
        </header>
      )}
      {entries.length === 0 && <p className={styles.empty}>{emptyText}</p>}
      <ul role="list">
        {entries.map((entry) => (
          <Entry key={entry.id} entry={entry} />
        ))}
      </ul>
    </section>
  )
}

function Entry({ entry }: { readonly entry: ListedLibraryEntry }) {
  const { t } = useTranslation()
  const { sourceType, sourcePath, displayName, available, isFavourite } = entry
  const Icon = SOURCE_ICONS[sourceType]
  // The name of the parent folder tells more, since every hospital calls the folder on its discs "DICOM".
  const parentName = sourcePath.split(/[\\/]/).filter(Boolean).at(-2)
  const row = useRef<HTMLLIElement>(null)
  useFocusHeir(row)
  return (
    <li ref={row} className={styles.entry} data-favourite={isFavourite || undefined} data-unavailable={!available || undefined}>
      <IconButton
        label={t(isFavourite ? 'library.removeFavourite' : 'library.addFavourite')}
        icon={<Star fill={isFavourite ? 'currentColor' : 'none'} />}
        onClick={() => void toggleFavourite(entry)}
      />
      <button
        type="button" className={styles.open} {...tooltip(sourcePath)}
        // A double click opens the source once.
        onClick={({ detail }) => detail < 2 && void openFromLibrary(entry)}
      >
        <Icon aria-hidden />
        <span className={styles.name}>{displayName}</span>
        <span className={styles.kind}>
          {[t(`library.sourceType.${sourceType}`), parentName && isolated(parentName)].filter(Boolean).join(' · ')}
        </span>
        {!available && (
          <span className={styles.badge}>
            <TriangleAlert aria-hidden />
            {t('library.unavailable')}
          </span>
        )}
      </button>
      <IconButton label={t('library.removeEntry')} icon={<Trash2 />} onClick={() => void removeFromLibrary(entry)} />
    </li>
  )
}

type ClearRecentProps = {
  /** Beside the favourites alone nobody sees what would go, so nothing does. */
  readonly isInView: boolean
  readonly onClose: () => void
}

/** Lies over the panel alone: the images beside it can still be used. */
function ClearRecent({ isInView, onClose }: ClearRecentProps) {
  const { t } = useTranslation()
  const box = useRef<HTMLDivElement>(null)
  const id = useId()
  useFocusHeir(box)
  const clear = () => {
    onClose()
    if (isInView) void clearRecent()
  }
  return (
    <div ref={box} role="alertdialog" aria-labelledby={id} aria-describedby={`${id}-text`} className={styles.question}>
      <div>
        <h3 id={id}>{t('library.clearRecentTitle')}</h3>
        <p id={`${id}-text`}>{t('library.clearRecentConfirm')}</p>
        <footer>
          <Button autoFocus onClick={onClose}>
            {t('library.cancel')}
          </Button>
          <Button variant="danger" onClick={clear}>
            {t('library.clearRecentConfirmBtn')}
          </Button>
        </footer>
      </div>
    </div>
  )
}
