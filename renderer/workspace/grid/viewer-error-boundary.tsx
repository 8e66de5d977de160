import { Component, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { mapDecodeError, reportUsage } from '../../analytics/index.ts'
import { noteIssue } from '../../imaging/index.ts'
import { CellMessage } from './cell-message.tsx'

type Props = { readonly seriesUID: string; readonly children: ReactNode }

function LoadFailed() {
  const { t } = useTranslation()
  return <CellMessage role="alert">{t('viewer.loadFailed')}</CellMessage>
}

/** A cell that breaks leaves the others working. Another series in the cell comes with another boundary. */
export class ViewerErrorBoundary extends Component<Props, { readonly hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override componentDidCatch(error: unknown): void {
    console.error('[ViewerErrorBoundary]', error)
    noteIssue('viewport_render_crashed', { seriesUID: this.props.seriesUID })
    const decodeError = mapDecodeError(error instanceof Error ? error.message : String(error))
    reportUsage({ type: 'appError', area: 'viewer', code: 'error_boundary', error, decodeError })
  }

  override render() {
    return this.state.hasFailed ? <LoadFailed /> : this.props.children
  }
}
