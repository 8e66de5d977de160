import { Bookmark } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, Notice } from '../../ui/index.ts'
import { AbcFlow } from '../abc/abc-flow.tsx'
import { Lesion3dButton, LEAST_OUTLINES_3D } from '../cards/lesion-3d.tsx'
import { useActiveLesion, useCellElement, useMeasuredCell, useMeasuredSeries, useSpacing } from '../measured/use-measured-cell.ts'
import { MethodPicture } from '../cards/method-picture.tsx'
import { SaveControls } from '../cards/save-controls.tsx'
import { TotalVolumeCard } from '../cards/total-volume-card.tsx'
import { useSliceVolume } from '../measured/use-slice-volume.ts'
import { FileNotice } from '../saved/file-notice.tsx'
import { useStudyResults } from '../saving/use-results.ts'
import { SliceFlow } from '../slice/slice-flow.tsx'
import { SpacingCard } from '../spacing/spacing-card.tsx'
import { ThresholdFlow } from '../wizard/threshold-flow.tsx'
import { chooseMethod } from './choose-method.ts'
import { LesionList } from './lesion-list.tsx'
import { MethodChooser } from './method-chooser.tsx'

type PanelBodyProps = { readonly whyBlocked: string | undefined; readonly onOpenSaved: () => void }

/** The content of the panel: the lesions of the cell, and either the choice of methods or the tools of the chosen one. */
export function PanelBody({ whyBlocked, onOpenSaved }: PanelBodyProps) {
  if (whyBlocked) return <Notice tone="error">{whyBlocked}</Notice>
  return (
    <>
      <LesionList />
      <MethodFlow onOpenSaved={onOpenSaved} />
    </>
  )
}

function MethodFlow({ onOpenSaved }: Pick<PanelBodyProps, 'onOpenSaved'>) {
  const cell = useMeasuredCell()
  const { id, method } = useActiveLesion()
  const [grownId, setGrownId] = useState<string>()
  // The message about a lesion that has just grown is gone once the user has left the method.
  if (grownId && method !== 'slice' && method !== 'auto') setGrownId(undefined)
  if (method === 'abc') return <AbcFlow />
  if (method === 'slice') {
    return <SliceFlow hasJustGrown={grownId === id} onDismissGrown={() => setGrownId(undefined)} />
  }
  if (method === 'auto') {
    const correct = () => {
      setGrownId(id)
      chooseMethod(cell, 'slice')
    }
    return <AutoFlow key={id} lesionId={id} onCorrectWithSlice={correct} />
  }
  return <Home onOpenSaved={onOpenSaved} />
}

function Home({ onOpenSaved }: Pick<PanelBodyProps, 'onOpenSaved'>) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const { studyInstanceUID } = useMeasuredSeries()
  const spacing = useSpacing()
  const { results: { length: count } } = useStudyResults(studyInstanceUID)
  return (
    <>
      <FileNotice studyInstanceUID={studyInstanceUID} />
      <SpacingCard analysis={spacing} />
      {count > 0 && <Button icon={<Bookmark />} onClick={onOpenSaved}>{t('savedPanel.openList', { count })}</Button>}
      <MethodChooser />
    </>
  )
}

type AutoFlowProps = { readonly lesionId: string; readonly onCorrectWithSlice: () => void }

function AutoFlow({ lesionId, onCorrectWithSlice }: AutoFlowProps) {
  const cell = useMeasuredCell()
  const element = useCellElement()
  const spacing = useSpacing()
  const flow = useMemo(() => ({ cell, lesionId }), [cell, lesionId])
  return (
    <ThresholdFlow
      flow={flow}
      isReady={spacing?.ok === true}
      picture={<MethodPicture id="auto" size={64} />}
      result={<AutoResult />}
      cellElement={element}
      onCorrectWithSlice={onCorrectWithSlice}
    />
  )
}

function AutoResult() {
  const result = useSliceVolume()
  const { drawing, wizard, saved } = useActiveLesion()
  const hasGrown = wizard !== null && (wizard.step === 5 || wizard.grownSlices > 0)
  const view3d = hasGrown && <Lesion3dButton method="auto" canShow={(result?.outlinedCount ?? 0) >= LEAST_OUTLINES_3D} />
  return (
    <>
      {hasGrown && <TotalVolumeCard result={result} method="auto" />}
      {drawing.regions.size > 0 || saved ? <SaveControls method="auto">{view3d}</SaveControls> : view3d}
    </>
  )
}
