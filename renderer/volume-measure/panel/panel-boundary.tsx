import { Component, type ReactNode } from 'react'
import { reportUsage } from '../../analytics/index.ts'
import { i18n, Notice } from '../../ui/index.ts'

/** Catches errors in the content of the panel. Its header and the lesions on the image stay usable. */
export class PanelBoundary extends Component<{ readonly children: ReactNode }, { readonly hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override componentDidCatch(error: unknown): void {
    reportUsage({ type: 'appError', area: 'volume_measure', code: 'error_boundary', error })
  }

  override render() {
    return this.state.hasFailed ? <Notice tone="error">{i18n.t('viewer:volumeMeasure.panelCrash')}</Notice> : this.props.children
  }
}
