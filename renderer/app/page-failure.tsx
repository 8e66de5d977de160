/*
 * Shows the same failure page for two cases: the boundary catches what its children throw while
 * rendering, and a failed start renders the page directly. The boundary reports its error itself;
 * the page only displays what it is given.
 */
import { RotateCw } from 'lucide-react'
import { Component, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { reportUsage, type ErrorArea } from '../analytics/index.ts'
import { Button } from '../ui/index.ts'
import styles from './page-failure.module.css'

/** Replaces the whole page: it tells what happened and offers a way to go on. */
export function PageFailure({ error }: { readonly error: unknown }) {
  const { t } = useTranslation('common')
  return (
    <main role="alert" className={styles.page}>
      <h1>{t('pageFailure.title')}</h1>
      <p>{t('pageFailure.text')}</p>
      <Button variant="primary" icon={<RotateCw />} onClick={() => location.reload()} autoFocus>
        {t('pageFailure.reload')}
      </Button>
      <details>
        <summary>{t('pageFailure.details')}</summary>
        <pre>{error instanceof Error ? `${error.name}: ${error.message}` : String(error)}</pre>
      </details>
    </main>
  )
}

type BoundaryProps = { readonly area: ErrorArea; readonly children: ReactNode }

export class PageErrorBoundary extends Component<BoundaryProps, { readonly caught?: { readonly error: unknown } }> {
  override state: { readonly caught?: { readonly error: unknown } } = {}

  /**
   * The error is wrapped in an object so that even a thrown null or undefined leaves `caught`
   * truthy and brings up the failure page.
   */
  static getDerivedStateFromError(error: unknown) {
    return { caught: { error } }
  }

  override componentDidCatch(error: unknown): void {
    reportUsage({ type: 'appError', area: this.props.area, code: 'error_boundary', error })
  }

  /**
   * Nothing clears `caught`, so new children do not bring the content back; the page's button
   * reloads instead.
   */
  override render() {
    const { caught } = this.state
    return caught ? <PageFailure error={caught.error} /> : this.props.children
  }
}
