/** Decides whether the volume is opened in a light view for weak graphics, and whether the user is asked about it. */
import { getGpuClass, type GpuFacts } from '../../analytics/index.ts'
import { readStored, writeStored } from '../../ui/index.ts'

export type RenderMode = 'light' | 'normal'

type GpuClass = ReturnType<typeof getGpuClass>

type WeakGpu3dDecision = { readonly showPrompt: boolean; readonly apply: RenderMode; readonly gpuPrompt: GpuFacts['gpuPrompt'] }

type Known = { readonly gpuClass: GpuClass; readonly stored: RenderMode | undefined; readonly previousGpuCrash: boolean }

const ASK: WeakGpu3dDecision = { showPrompt: true, apply: 'light', gpuPrompt: 'light' }

export function resolveWeakGpu3dPrompt({ gpuClass, stored, previousGpuCrash }: Known): WeakGpu3dDecision {
  if (previousGpuCrash) return ASK
  if (gpuClass !== 'integrated' && gpuClass !== 'software') return { showPrompt: false, apply: 'normal', gpuPrompt: 'not_shown' }
  return stored ? { showPrompt: false, apply: stored, gpuPrompt: `remembered_${stored}` } : ASK
}

const WEAK_GPU_3D_PREF_KEY = 'orvelle.volume3d.weakGpuPrompt.v1'

function readWeakGpu3dPref(): RenderMode | undefined {
  const stored = readStored(WEAK_GPU_3D_PREF_KEY)
  return stored === 'light' || stored === 'normal' ? stored : undefined
}

export const writeWeakGpu3dPref = (choice: RenderMode): void => void writeStored(WEAK_GPU_3D_PREF_KEY, choice)

export type GpuDecision = WeakGpu3dDecision & { readonly gpuClass: GpuClass }

async function decide(): Promise<GpuDecision> {
  const gpuClass = getGpuClass()
  const previousGpuCrash = await vexa.hadPreviousGpuCrash().catch(() => false)
  return { gpuClass, ...resolveWeakGpu3dPrompt({ gpuClass, stored: readWeakGpu3dPref(), previousGpuCrash }) }
}

let decision: Promise<GpuDecision> | undefined

/** Asked only once in the life of a page, since the host reports a crash of the graphics only once. */
export const gpuDecision = (): Promise<GpuDecision> => (decision ??= decide())
