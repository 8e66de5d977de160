import { useDeferredValue, useEffect, useState, type ComponentType } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { getSeriesFrameCount } from '#shared/studies/series-queries.ts'
import type { AdvancedViewerSession } from '#shared/windows/window-records.ts'
import { MprGeometryError, type SeriesVolume } from '../../imaging/index.ts'
import { followHeldWork, LeaveDialog, leaveWindow } from '../../leaving/index.ts'
import { Button, endAll, formatNumber, MessageModal, Notice, ProgressBar, useEscape } from '../../ui/index.ts'
import { GantryTiltNotice } from '../../viewer/index.ts'
import { useAdvancedSession } from '../load/window-session.ts'
import { createVolumeLoad, type VolumeLoad, type VolumeLoadState, type VolumeWish } from '../load/volume-load.ts'
import { usePictureExport } from '../picture/use-picture-export.tsx'
import { PatientLinesContext } from './patient-lines.tsx'
import styles from './volume-window.module.css'

export type VolumeViewProps = {
  readonly session: AdvancedViewerSession
  readonly volume: SeriesVolume
  /** Closes the window and goes back to the main one. */
  readonly onExit: () => void
  /** To be called when the volume cannot be shown. */
  readonly onFailed: (error: unknown) => void
}

type VolumeWindowProps = VolumeWish & {
  readonly Toolbar: ComponentType<VolumeViewProps>
  /** For a toolbar that is of use before there is a volume. If it is the same component, it keeps its state when the volume comes. */
  readonly EarlyToolbar?: ComponentType<Pick<VolumeViewProps, 'session' | 'onExit'>>
  /** The component is mounted anew for each volume. */
  readonly View: ComponentType<VolumeViewProps>
  /** Whether the view can show a volume while its images are still arriving. */
  readonly showsGrowing?: boolean
}

const NO_LINES: readonly string[] = []

const exit = () => leaveWindow(() => void vexa.closeAdvancedWindow())

/**
 * The window around the volume of one series: it waits for the series from the main window, loads the volume and then
 * shows toolbar and views.
 */
export function VolumeWindow(props: VolumeWindowProps) {
  const { t } = useTranslation(['common', 'main'])
  const session = useAdvancedSession(props.kind)
  const title = [session?.labels?.title, t(`main:windowTitle.${props.kind}`)].filter(Boolean).join(' — ')
  useEffect(() => void (document.title = title), [title])
  useEffect(() => endAll([followHeldWork(), vexa.onCloseAsked(exit)]), [])
  if (!session) return <p className={styles.waiting}>{t('viewer.loading')}</p>
  return (
    <PatientLinesContext value={session.labels?.onImage ?? NO_LINES}>
      {/* If the main window sends the same images again, the key stays the same, and so does everything that is shown. */}
      <SeriesWindow key={`${session.seriesInstanceUID} ${session.instances.length} ${session.instances[0]?.filePath}`} session={session} {...props} />
      <LeaveDialog />
    </PatientLinesContext>
  )
}

type SeriesWindowProps = VolumeWindowProps & { readonly session: AdvancedViewerSession }

function SeriesWindow({ session, kind, voxels, gpu, askToReplace, Toolbar, EarlyToolbar, View, showsGrowing = false }: SeriesWindowProps) {
  const { t } = useTranslation('viewer')
  const [load] = useState(() => createVolumeLoad(session, { kind, voxels, gpu, askToReplace }))
  useEffect(() => load.start(), [load])
  // Rendering the toolbar and all views at once takes a while. Deferred, the page can answer the user in between.
  const { volume, growing, failure, isLoading } = useDeferredValue(
    useStore(load.state, useShallow(({ progress, ...made }) => ({ ...made, growing: progress?.growing, isLoading: progress !== undefined }))),
  )
  useEffect(() => load.releaseOthers(volume), [load, volume])
  const cancel = volume ? load.keepShown : exit
  useEscape(isLoading, cancel, { isBehind: true })
  const shown = volume ?? (showsGrowing ? growing : undefined)
  const view = shown && { session, volume: shown, onExit: exit, onFailed: load.fail }
  return (
    <main className={styles.window}>
      {view && volume ? <Toolbar {...view} /> : EarlyToolbar && <EarlyToolbar session={session} onExit={exit} />}
      {(isLoading || !volume) && (
        <header className={styles.status}>
          {failure ? <Failure kind={kind} failure={failure} onFewer={load.startWithFewer} /> : <LoadProgress load={load} onCancel={cancel} />}
          {!volume && !EarlyToolbar && (
            <>
              <Button onClick={exit}>{t(kind === 'volume3d' ? 'mpr3d.exit' : 'mpr.exit')}</Button>
              <NothingToCopy />
            </>
          )}
        </header>
      )}
      <GantryTiltNotice
        seriesInstanceUID={session.seriesInstanceUID}
        instances={session.instances}
        isLoading={isLoading}
        shown={volume?.tiltCorrection}
      />
      {volume && volume.unreadableImages > 0 && <MissingImages volume={volume} />}
      {volume && <LeftOutSlices shown={load.slices()} all={getSeriesFrameCount(session)} />}
      <div className={styles.views}>
        {view ? (
          // Nothing can be measured while images are still missing, for the result would be wrong, nor on planes that are about to be replaced.
          <div className={styles.view} inert={!volume || (isLoading && askToReplace !== undefined)}>
            <View key={view.volume.volumeId} {...view} />
          </div>
        ) : (
          !failure && <div className={styles.noView}>{t('mpr.loadingVolume')}</div>
        )}
      </div>
      {failure instanceof MprGeometryError && (
        <MessageModal tone="notice" message={t(`mpr.errors.${failure.code}`)} onClose={exit} />
      )}
    </main>
  )
}

const noPicture = async () => undefined

/** Says that nothing was copied when the user presses the keys for it before there is a toolbar. What was copied before would be pasted. */
const NothingToCopy = () => usePictureExport(noPicture).message

/** Slices that could not be read are black, which could be taken for the patient. */
function MissingImages({ volume: { unreadableImages, slices } }: Pick<VolumeViewProps, 'volume'>) {
  const { t } = useTranslation('viewer')
  const number = (value: number) => formatNumber(value, { isCount: true })
  return <Notice tone="warning">{t('viewport.sliceLoadIssues', { failed: number(unreadableImages), total: number(slices.length) })}</Notice>
}

type LeftOutSlicesProps = { readonly shown: number; readonly all: number }

/** Where the memory does not suffice for all slices, the user has to know that small things may be missing. */
function LeftOutSlices({ shown, all }: LeftOutSlicesProps) {
  const { t } = useTranslation('viewer')
  const number = (value: number) => formatNumber(value, { isCount: true })
  return shown < all && <Notice tone="warning">{t('mpr.slicesLeftOut', { shown: number(shown), all: number(all) })}</Notice>
}

const FAILURE_TEXTS = {
  mpr: 'mpr.errors.notOpened.mpr', volume3d: 'mpr.errors.notOpened.volume3d', curvedMpr: 'mpr.errors.load_failed',
} as const satisfies Record<VolumeWish['kind'], unknown>

type FailureProps = Pick<VolumeWish, 'kind'> & {
  readonly failure: NonNullable<VolumeLoadState['failure']>
  readonly onFewer: (slices: number) => void
}

function Failure({ kind, failure, onFewer }: FailureProps) {
  const { t } = useTranslation(['viewer', 'common'])
  const { slices = 0, fitting = 0 } = typeof failure === 'object' && 'fitting' in failure ? failure : {}
  const count = (value: number) => formatNumber(value, { isCount: true })
  const text = () => {
    if (fitting > 0) return t('mpr.errors.fewerSlices', { slices: count(slices), fitting: count(fitting) })
    if (slices > 0) return t('mpr.errors.noMemory')
    if (failure === 'webgl') return t('viewport.noGraphics')
    return t(failure === 'changed' ? 'common:scan.sourceChanged' : FAILURE_TEXTS[kind])
  }
  return (
    <>
      <p role="alert" className={styles.text}>{text()}</p>
      {fitting > 0 && (
        <Button variant="primary" onClick={() => onFewer(fitting)}>
          {t('mpr.openFewerSlices', { fitting: count(fitting) })}
        </Button>
      )}
    </>
  )
}

type LoadProgressProps = { readonly load: VolumeLoad; readonly onCancel: () => void }

/** A component of its own, for the progress changes with each image. */
function LoadProgress({ load, onCancel }: LoadProgressProps) {
  const { t } = useTranslation('viewer')
  // Deferred like the rest of the window, the progress stays until the loaded volume takes its place.
  const { loaded, total } = useDeferredValue(useStore(load.state, (state) => state.progress)) ?? { loaded: 0, total: 0 }
  const share = total > 0 ? loaded / total : 0
  const text = t('mpr.loadProgress', { loaded, total, percent: Math.round(share * 100) })
  return (
    <>
      <span className={styles.text}>{text}</span>
      <Button onClick={onCancel}>{t('mpr.cancelLoad')}</Button>
      <div className={styles.bar}>
        <ProgressBar label={text} value={share} />
      </div>
    </>
  )
}
