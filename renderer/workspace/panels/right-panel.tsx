import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { panelState, toggleDetailsPanel, toggleDetailsPanelPin } from './panel-state.ts'
import { SidePanel } from './side-panel.tsx'

export function RightPanel({ children }: { readonly children: ReactNode }) {
  const { t } = useTranslation('viewer')
  const { detailsPanelOpen, detailsPanelPinned } = useStore(panelState)
  return (
    <SidePanel
      side="right"
      open={detailsPanelOpen}
      onToggle={toggleDetailsPanel}
      label={t('panels.detailsShort')}
      showLabel={t('panels.showDetails')}
      hideLabel={t('panels.hideDetails')}
      pin={{
        pinned: detailsPanelPinned,
        onToggle: toggleDetailsPanelPin,
        pinLabel: t('panels.pinDetails'),
        unpinLabel: t('panels.unpinDetails'),
      }}
    >
      {children}
    </SidePanel>
  )
}
