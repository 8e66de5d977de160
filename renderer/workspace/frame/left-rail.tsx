import {
  BookOpen, CircleQuestionMark, Clock, Download, House, Layers, MessageSquareWarning, Moon, PanelLeftClose, PanelLeftOpen, Search, Star, Sun, type LucideIcon,
} from 'lucide-react'
import type { MouseEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { LOCALES } from '#shared/windows/locale.ts'
import { reportUsage } from '../../analytics/index.ts'
import { openAbout, openHelp, reportProblem } from '../../dialogs/index.ts'
import { askForExport, useActiveImages } from '../../export/index.ts'
import { useLocale, useTheme } from '../../ui/index.ts'
import { Flag } from './flag.tsx'
import styles from './left-rail.module.css'
import { OpenMenu } from './open-menu.tsx'
import { goHome, useGrid, useScanSession } from '../../session/index.ts'
import { changeLeftRailMode, panelState, setLeftRailExpanded, type LeftRailMode } from '../panels/panel-state.ts'
import { RailButton } from './rail-button.tsx'

const MODES = [
  ['studies', Layers],
  ['favourites', Star],
  ['history', Clock],
] as const satisfies readonly (readonly [LeftRailMode, LucideIcon])[]

/** For buttons that switch to and fro. The second press of a double click would switch back. */
const once = (act: () => void) => ({ detail }: MouseEvent) => detail < 2 && act()

function showHelp(): void {
  reportUsage({ type: 'helpOpened' })
  openHelp()
}

/** The commands that concern the whole window. While the rail is unfolded, each has its name beside it. */
export function LeftRail() {
  const { t } = useTranslation(['viewer', 'common'])
  const { leftRailMode, leftRailExpanded } = useStore(panelState)
  const scanStatus = useScanSession((session) => session.scanStatus)
  return (
    <nav className={styles.rail} data-expanded={leftRailExpanded || undefined}>
      <RailButton
        icon={<House />}
        label={t('leftRail.homeShort')}
        hint={t('leftRail.home')}
        disabled={scanStatus === 'idle' || scanStatus === 'scanning'}
        onClick={goHome}
      />
      <hr />
      <OpenMenu />
      <hr />
      {MODES.map(([mode, Icon]) => (
        <RailButton
          key={mode}
          icon={<Icon />}
          label={t(`leftRail.${mode}`)}
          hint={t(`leftRail.${mode}Title`)}
          aria-pressed={mode === leftRailMode}
          onClick={() => changeLeftRailMode(mode)}
        />
      ))}
      <div className={styles.space} />
      <hr />
      <RailButton icon={<Search />} label={t('leftRail.search')} hint={t('common:topBar.searchPlaceholder')} disabled />
      <ExportButton />
      <LanguageSwitch />
      <ThemeSwitch />
      <RailButton icon={<BookOpen />} label={t('leftRail.help')} hint={t('common:topBar.helpTitle')} onClick={showHelp} />
      <RailButton icon={<MessageSquareWarning />} label={t('leftRail.reportProblem')} hint={t('leftRail.reportProblemTitle')} onClick={() => void reportProblem()} />
      <RailButton icon={<CircleQuestionMark />} label={t('leftRail.about')} hint={t('common:topBar.aboutTitle')} onClick={openAbout} />
      <hr />
      <RailButton
        icon={leftRailExpanded ? <PanelLeftClose /> : <PanelLeftOpen />}
        label={t(leftRailExpanded ? 'leftRail.collapseSidebar' : 'leftRail.expandSidebar')}
        onClick={once(() => setLeftRailExpanded(!leftRailExpanded))}
      />
    </nav>
  )
}

function ExportButton() {
  const { t } = useTranslation(['common', 'viewer'])
  const isScanning = useScanSession(({ scanStatus }) => scanStatus === 'scanning')
  const hasImages = useActiveImages() !== undefined
  const isExporting = useGrid((grid) => grid.isExporting)
  return (
    <RailButton
      icon={<Download />}
      label={t('viewer:leftRail.export')}
      hint={t(hasImages ? 'topBar.exportTitle' : 'topBar.exportTitleDisabled')}
      disabled={!hasImages || isScanning || isExporting}
      onClick={askForExport}
    />
  )
}

/** Offers the next language, by the name that it has in that language. */
function LanguageSwitch() {
  const { t } = useTranslation()
  const { locale, setLocale } = useLocale()
  const next = LOCALES[LOCALES.indexOf(locale) + 1] ?? LOCALES[0]
  const name = t(`language.${next}`)
  const hint = t('language.switchTo', { locale: name })
  return (
    <RailButton
      icon={<Flag of={next} />}
      label={name}
      hint={hint}
      aria-label={hint}
      onClick={once(() => {
        setLocale(next)
        reportUsage({ type: 'languageChanged' })
      })}
    />
  )
}

function ThemeSwitch() {
  const { t } = useTranslation(['common', 'viewer'])
  const { theme, toggleTheme } = useTheme()
  const isDark = theme === 'dark'
  return (
    <RailButton
      icon={isDark ? <Sun /> : <Moon />}
      label={t(isDark ? 'viewer:leftRail.themeLight' : 'viewer:leftRail.themeDark')}
      hint={t(isDark ? 'theme.lightMode' : 'theme.darkMode')}
      onClick={once(() => {
        toggleTheme()
        reportUsage({ type: 'themeChanged' })
      })}
    />
  )
}
