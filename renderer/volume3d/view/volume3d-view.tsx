/*
 * Surrounds the volume picture with cut tools, texts, the prompt for an arrow's words and the
 * rating controls, and places the caller's children beside it. The tools and the picture do not
 * pass state to each other through props: they meet in the shared scene store, from which this
 * component reads the tool and the number of cuts.
 */
import { useLayoutEffect, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { FeatureRatingButton } from '../../dialogs/index.ts'
import { useHeldWork } from '../../leaving/index.ts'
import { DrawingTextPrompt, useHistoryKeys } from '../../tools/index.ts'
import type { VolumeViewProps } from '../../volume-window/index.ts'
import { followArrows } from '../engine/arrows.ts'
import { volumeScene } from '../scene/volume-scene.ts'
import { ARROW_VIEW_ID } from './arrow-mouse.ts'
import { CutTools } from './cut-tools.tsx'
import { ModeTexts } from './mode-texts.tsx'
import { Rating } from './rating.tsx'
import { isMrSession, VolumePicture } from './volume-picture.tsx'
import styles from './volume3d-view.module.css'

type Volume3dViewProps = VolumeViewProps & {
  readonly isLight: boolean
  /** What stands beside the view. */
  readonly children: ReactNode
}

/** The 3-D view with all its tools, for a window of its own. */
export function Volume3dView({ session, volume, onFailed, isLight, children }: Volume3dViewProps) {
  // What followArrows returns goes to React as the clean-up, so following one grid ends before the
  // next begins. Other renders with the same grid leave it running.
  useLayoutEffect(() => followArrows(volume.grid), [volume.grid])
  useHistoryKeys()
  const tool = useStore(volumeScene, ({ scene }) => scene?.tool)
  // The count follows the scene's cuts, and is 0 as long as there is no scene.
  useHeldWork('cuts', useStore(volumeScene, ({ scene }) => scene?.cuts.length ?? 0))
  return (
    <div className={styles.all}>
      <div className={styles.row}>
        <div className={styles.place}>
          <VolumePicture session={session} volume={volume} onFailed={onFailed} area="volume3d" isLight={isLight}>
            <CutTools />
            <ModeTexts hasTools />
            {/* Another tool closes the question for words, and keeps those typed so far. */}
            <DrawingTextPrompt key={tool} viewportId={ARROW_VIEW_ID} isActive />
          </VolumePicture>
          <Rating isMr={isMrSession(session)} />
        </div>
        {children}
      </div>
      <FeatureRatingButton feature="3d" className={styles.rating} />
    </div>
  )
}
