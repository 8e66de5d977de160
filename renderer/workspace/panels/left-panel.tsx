import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { panelState, toggleStudyPanel } from './panel-state.ts'
import { SidePanel } from './side-panel.tsx'

/** The panel beside the rail. Its name is that of the mode which is chosen on the rail. */
export function LeftPanel({ children }: { readonly children: ReactNode }) {
  const { t } = useTranslation(['common', 'viewer'])
  const { studyPanelOpen, leftRailMode } = useStore(panelState)
  const labels = { studies: t('viewer:panels.studiesShort'), favourites: t('library.favourites'), history: t('library.title') }
  return (
    <SidePanel
      side="left"
      open={studyPanelOpen}
      onToggle={toggleStudyPanel}
      label={labels[leftRailMode]}
      showLabel={t('viewer:panels.showStudies')}
      hideLabel={t('viewer:panels.hideStudies')}
    >
      {children}
    </SidePanel>
  )
}
