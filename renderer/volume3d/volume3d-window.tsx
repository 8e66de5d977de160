/*
 * Decides how the 3-D window opens before mounting anything that loads the series. The decision
 * arrives asynchronously: until then nothing is rendered, then either the prompt or the window
 * itself, with the light or the normal view.
 */
import { useEffect, useState } from 'react'
import { recallMeasurementLabels } from '../tools/index.ts'
import { VolumeWindow, type VolumeViewProps } from '../volume-window/index.ts'
import { PlanningPanel } from './panels/planning-panel.tsx'
import { WeakGpu3dPromptModal } from './start/weak-gpu-prompt.tsx'
import { gpuDecision, writeWeakGpu3dPref, type GpuDecision, type RenderMode } from './start/weak-gpu.ts'
import { Volume3dToolbar } from './toolbar/volume3d-toolbar.tsx'
import { Volume3dView } from './view/volume3d-view.tsx'

/** The window that shows a series in 3-D. Nothing is loaded before the user has chosen how to open it on weak graphics. */
export function Volume3dWindowApp() {
  const [decision, setDecision] = useState<GpuDecision>()
  // The void keeps the promise from being returned, since React accepts only a function as
  // clean-up.
  useEffect(() => void gpuDecision().then(setDecision), [])
  useEffect(recallMeasurementLabels, [])
  if (!decision) return null
  const { gpuClass, gpuPrompt, apply } = decision
  const choose = (choice: RenderMode, dontAskAgain: boolean) => {
    if (dontAskAgain) writeWeakGpu3dPref(choice)
    // Replacing the decision closes the prompt and opens the window in the same render. Unless the
    // preference was written above, the choice lasts only as long as this component.
    setDecision({ gpuClass, showPrompt: false, apply: choice, gpuPrompt: choice })
  }
  if (decision.showPrompt) return <WeakGpu3dPromptModal onChoose={choose} />
  return <VolumeWindow kind="volume3d" voxels="own" gpu={{ gpuClass, gpuPrompt }} Toolbar={Volume3dToolbar} View={apply === 'light' ? LightView : NormalView} />
}

const viewFor = (isLight: boolean) => (props: VolumeViewProps) => (
  <Volume3dView {...props} isLight={isLight}>
    <PlanningPanel session={props.session} />
  </Volume3dView>
)

/**
 * Both components are made once, outside rendering. Made during a render, each would be a new type
 * to React, which would unmount the view and start the picture again.
 */
const [LightView, NormalView] = [viewFor(true), viewFor(false)]
