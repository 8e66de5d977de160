import { BookOpen, ExternalLink, Maximize2, Minimize2, X } from 'lucide-react'
import { useId, useMemo, useRef, useState, type MouseEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { WEBSITE_URL } from '#shared/settings/build-settings.ts'
import { IconButton, Modal, useLocale, withOwnKeys } from '../../ui/index.ts'
import { getHelpChapterContent, HELP_CHAPTERS } from '../chapters/chapters.ts'
import { helpAssetScale, resolveHelpAsset } from '../chapters/images.ts'
import { ChapterLinks, MarkdownContent, OutsideLink } from '../markdown/markdown-content.tsx'
import { stripLeadingTitle } from '../markdown/parse-blocks.ts'
import styles from './help-modal.module.css'
import { ResizeHandles } from './resize-handles.tsx'
import { useHelpWindow } from './use-help-window.ts'

/** Shows the chapters of the help on the left and the chosen one on the right. */
export function HelpModal({ onClose }: { readonly onClose: () => void }) {
  const { t } = useTranslation()
  const { locale } = useLocale()
  const titleId = useId()
  const { size, isMaximised, setSize, toggleMaximised } = useHelpWindow()
  const [chosen, setChosen] = useState('whats-new')
  const chapter = HELP_CHAPTERS.find(({ id }) => id === chosen) ?? HELP_CHAPTERS[0]!
  const text = useMemo(() => withOwnKeys(stripLeadingTitle(getHelpChapterContent(chapter, locale))), [chapter, locale])
  const textPane = useRef<HTMLDivElement>(null)
  const open = (id: string) => {
    setChosen(id)
    textPane.current!.scrollTo(0, 0)
  }
  const linkTo = (file: string) => {
    const linked = HELP_CHAPTERS.find((each) => each.file === file)
    return linked && (() => {
      // The link goes away together with its chapter, and the keys must stay in the help.
      textPane.current!.focus()
      open(linked.id)
    })
  }
  const toggleBesideButtons = ({ target }: MouseEvent) => {
    if (!(target as Element).closest('button')) toggleMaximised()
  }
  return (
    <Modal
      aria-labelledby={titleId}
      className={styles.modal}
      data-maximised={isMaximised || undefined}
      style={isMaximised ? undefined : { width: size.w, height: size.h }}
      onClose={onClose}
    >
      <div className={styles.box}>
        <div className={styles.side}>
          <header>
            <BookOpen aria-hidden />
            {t('help.title')}
          </header>
          <nav aria-label={t('help.chaptersNav')}>
            {HELP_CHAPTERS.map(({ id, titleKey }) => (
              <button key={id} type="button" aria-current={id === chapter.id || undefined} onClick={() => open(id)}>
                {t(titleKey)}
              </button>
            ))}
          </nav>
          <OutsideLink className={styles.guide} address={`${WEBSITE_URL}/${locale}/guide/`}>
            <ExternalLink aria-hidden />
            {t('help.webGuide')}
          </OutsideLink>
        </div>
        <div className={styles.main}>
          <header onDoubleClick={toggleBesideButtons}>
            <h2 id={titleId}>{t(chapter.titleKey)}</h2>
            <IconButton
              label={t(isMaximised ? 'help.restore' : 'help.maximise')}
              icon={isMaximised ? <Minimize2 /> : <Maximize2 />}
              pressed={isMaximised}
              onClick={toggleMaximised}
            />
            <IconButton label={t('help.close')} icon={<X />} onClick={onClose} />
          </header>
          <div ref={textPane} className={styles.text} tabIndex={0} data-first-stop>
            <div role="status" className={styles.growing}>
              <strong>{t('help.underConstructionTitle')}</strong>
              <p>
                {t('help.underConstructionBody')}{' '}
                <OutsideLink address={`mailto:${t('help.contactEmail')}`}>{t('help.contactEmail')}</OutsideLink>.
              </p>
            </div>
            <ChapterLinks value={linkTo}>
              <MarkdownContent text={text} resolveImage={(name) => resolveHelpAsset(name, locale)} scaleOf={helpAssetScale} />
            </ChapterLinks>
          </div>
        </div>
      </div>
      {!isMaximised && <ResizeHandles size={size} onResize={setSize} />}
    </Modal>
  )
}
