/*
 * Reads a structured report through `useObject` and draws it as a tree of sections that fold,
 * below a toolbar that copies the text and opens or closes all sections at once. Which sections
 * are open is state of the pane and reaches the tree as a prop; the tree sends back the path of a
 * pressed section. Copying starts from the nodes and not from the page, so the text also holds
 * what is folded away.
 */
import { ChevronsDownUp, ChevronsUpDown, Copy } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ListedObject } from '#shared/images/listed-object.ts'
import { reportUsage } from '../../analytics/index.ts'
import { Button, Notice, useKeys } from '../../ui/index.ts'
import { PaneFrame } from '../pane/pane-frame.tsx'
import { PaneMessage } from '../pane/pane-message.tsx'
import type { PaneProps } from '../pane/pane-props.ts'
import { useObject } from '../pane/use-object.ts'
import { collectContainers, isOpen, OPEN_AT_FIRST, toggled } from './open-sections.ts'
import styles from './report-pane.module.css'
import { reportPlainText } from './report-plain-text.ts'
import { ReportTree } from './report-tree.tsx'

const ERRORS = {
  notReport: 'report.notReport',
  malformed: 'report.malformed',
  tooLarge: 'report.tooLarge',
  readFailed: 'report.readFailed',
  pathDenied: 'report.pathDenied',
  sourceChanged: 'scan.fileChanged',
} as const

const COPIED_MS = 2000
const SCROLL_STEP_PX = 48

/**
 * This stands outside the component because `useObject` reads the file again whenever it gets
 * another function.
 */
const load = (filePath: string, listed: ListedObject) => vexa.readReport(filePath, listed)

/** Shows a structured report. Its sections can be folded, and its text can be copied. */
export default function ReportPane({ file, isActive }: PaneProps) {
  const { t } = useTranslation()
  const opened = useObject(file, load, { feature: 'sr_report' })
  const report = opened?.ok ? opened : null
  const [stage, setStage] = useState<HTMLElement | null>(null)
  const [sections, setSections] = useState(OPEN_AT_FIRST)
  const containers = useMemo(() => collectContainers(report?.nodes ?? []), [report])
  // Sections inside closed ones count too: a report with a third level starts with false, so the
  // button offers to expand. Without sections this is true, but then the button is not shown.
  const allOpen = containers.every((path) => isOpen(sections, path))

  // Only a success is counted here. `useObject` counts the failures under the feature name passed
  // to it.
  useEffect(() => {
    if (!report) return
    reportUsage({ type: 'featureUsed', feature: 'sr_report' })
    reportUsage({ type: 'featureResult', feature: 'sr_report', result: 'ok' })
  }, [report])

  const scroll = (left: number, top: number) => () => void stage?.scrollBy(left * SCROLL_STEP_PX, top * SCROLL_STEP_PX)
  useKeys('report', { up: scroll(0, -1), down: scroll(0, 1), left: scroll(-1, 0), right: scroll(1, 0) }, isActive)

  const { copied, copy } = useCopy(() => {
    // The text is selected, so that the user can still copy it by hand.
    if (stage) getSelection()?.selectAllChildren(stage)
  })
  // Opening or closing all starts with an empty map of toggles, since a toggle takes precedence
  // over the mode and would keep its section as it was.
  const toolbar = (
    <>
      <Button variant="quiet" icon={<Copy />} disabled={!report} onClick={() => report && void copy(reportPlainText(report.title, report.nodes, t))}>
        {t('report.copyText')}
      </Button>
      {containers.length > 0 && (
        <Button
          variant="quiet"
          icon={allOpen ? <ChevronsDownUp /> : <ChevronsUpDown />}
          onClick={() => setSections({ mode: allOpen ? 'all-closed' : 'all-open', toggles: new Map() })}
        >
          {t(allOpen ? 'report.collapseAll' : 'report.expandAll')}
        </Button>
      )}
      <span role="status" className={styles.copied}>
        {copied && t('report.copied')}
      </span>
    </>
  )
  return (
    <PaneFrame ground="text" toolbar={toolbar} stageRef={setStage} isActive={isActive}>
      {!opened && <PaneMessage ground="text">{t('report.loading')}</PaneMessage>}
      {opened && !opened.ok && <PaneMessage ground="text" isError>{t(ERRORS[opened.error])}</PaneMessage>}
      {report && (
        <article className={styles.report}>
          {report.title && <h1>{report.title}</h1>}
          {report.truncated && <Notice>{t('report.truncated')}</Notice>}
          {report.nodes.length > 0 ? (
            <ReportTree nodes={report.nodes} sections={sections} onToggle={(path) => setSections((now) => toggled(now, path))} />
          ) : (
            <p role="status" className={styles.reference}>{t('report.empty')}</p>
          )}
        </article>
      )}
    </PaneFrame>
  )
}

/** Copies a text. `copied` is true for a moment after each copy. */
function useCopy(onRefused: () => void) {
  const [copied, setCopied] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // Stops the timer when the pane is closed.
  useEffect(() => () => clearTimeout(timer.current), [])
  const copy = async (text: string) => {
    try {
      await navigator.clipboard.writeText(text)
    } catch {
      // The clipboard can refuse a text. Then `copied` stays as it is and the caller offers
      // another way.
      onRefused()
      return
    }
    setCopied(true)
    // Without this, a second copy 1500 ms after the first would lose its message after 500 ms,
    // when the first timer ends.
    clearTimeout(timer.current)
    timer.current = setTimeout(() => setCopied(false), COPIED_MS)
  }
  return { copied, copy }
}
