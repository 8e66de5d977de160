import type { ComponentType } from 'react'
import { CURVED_MPR_ENABLED } from '#shared/settings/build-settings.ts'
import { i18n } from '../ui/index.ts'
import type { WindowKind } from './window-kind.ts'
import styles from './window-root.module.css'

const NOT_ENABLED: Record<Exclude<WindowKind, 'main' | 'mpr' | 'volume3d'>, string> = {
  segmentation: 'Segmentation is not enabled in this build.',
  curvedMpr: 'Curved MPR is not enabled in this build.',
}

/**
 * Loads the root component of a kind of window; only windows of this kind need its code. It is loaded before React
 * renders it, since React shows a component for which it has to wait a third of a second late.
 */
export async function loadWindowRoot(kind: WindowKind): Promise<ComponentType> {
  if (kind === 'main') return (await import('../workspace/index.ts')).App
  document.title = i18n.t(`main:windowTitle.${kind}`)
  if (kind === 'mpr') return (await import('../mpr/index.ts')).MprWindowApp
  if (kind === 'volume3d') return (await import('../volume3d/index.ts')).Volume3dWindowApp
  if (kind === 'curvedMpr' && CURVED_MPR_ENABLED) return (await import('../curved-mpr/index.ts')).CurvedMprWindowApp
  return () => <p className={styles.unavailable}>{NOT_ENABLED[kind]}</p>
}
