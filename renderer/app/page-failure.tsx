import { RotateCw } from 'lucide-react'
import { Component, useEffect, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { reportUsage, type ErrorArea } from '../analytics/index.ts'
import { WEBGL_RECOVERY_FAILED_EVENT } from '../imaging/index.ts'
import { Button, Dialog } from '../ui/index.ts'
import styles from './page-failure.module.css'

const reload = () => location.reload()

/** In place of the whole page: what happened, and a way to go on. */
export function PageFailure({ error }: { readonly error: unknown }) {
  const { t } = useTranslation('common')
  return (
    <main role="alert" className={styles.page}>
      <h1>{t('pageFailure.title')}</h1>
      <p>{t('pageFailure.text')}</p>
      <Button look="primary" icon={<RotateCw />} onClick={reload} autoFocus>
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

  static getDerivedStateFromError(error: unknown) {
    return { caught: { error } }
  }

  override componentDidCatch(error: unknown): void {
    reportUsage({ type: 'appError', area: this.props.area, code: 'error_boundary', error })
  }

  override render() {
    const { caught } = this.state
    return caught ? <PageFailure error={caught.error} /> : this.props.children
  }
}

/** The graphics gave up for good. Everything else still works, so the user chooses when to reload. */
export function GraphicsFailureDialog() {
  const { t } = useTranslation('common')
  const [failed, setFailed] = useState(false)
  useEffect(() => {
    const fail = () => setFailed(true)
    window.addEventListener(WEBGL_RECOVERY_FAILED_EVENT, fail)
    return () => window.removeEventListener(WEBGL_RECOVERY_FAILED_EVENT, fail)
  }, [])
  if (!failed) return null
  return (
    <Dialog
      title={t('graphicsFailure.title')}
      onClose={() => setFailed(false)}
      actions={
        <>
          <Button onClick={() => setFailed(false)}>{t('graphicsFailure.later')}</Button>
          <Button look="primary" onClick={reload}>
            {t('pageFailure.reload')}
          </Button>
        </>
      }
    >
      {t('graphicsFailure.text')}
    </Dialog>
  )
}
