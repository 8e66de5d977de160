import type { ParseKeys } from 'i18next'
import type { PrimaryTool, VolumeScene } from '../scene/volume-scene.ts'

const HINTS: Readonly<Record<PrimaryTool, ParseKeys<'viewer'>>> = {
  rotate: 'mpr3d.tools.rotateHint',
  roll: 'mpr3d.tools.rollHint',
  pan: 'mpr3d.tools.panHint',
  scalpel: 'mpr3d.tools.scalpelHint',
  scissors: 'mpr3d.tools.scissorsHint',
  arrow: 'mpr3d.tools.arrowHint',
}

/** The text that says what the mouse does. While the crop box is on, some tools have a text of their own. */
export function hintFor(scene: Pick<VolumeScene, 'tool' | 'isCropOn' | 'cutPlane' | 'cutting' | 'cuts'>): ParseKeys<'viewer'> {
  const { tool, isCropOn, cutPlane, cutting, cuts } = scene
  if (isCropOn && (tool === 'scalpel' || cutPlane.isCutting)) return 'mpr3d.tools.cropScalpelPaused'
  if (isCropOn && tool === 'scissors') return 'mpr3d.tools.cropWithScissors'
  if (isCropOn && tool === 'rotate') return 'mpr3d.tools.cropHint'
  return tool === 'scissors' && cutting !== null && cuts.length > 0 ? 'mpr3d.tools.scissorsApplying' : HINTS[tool]
}
