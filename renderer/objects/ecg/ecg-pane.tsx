import { UnfoldHorizontal, ZoomIn, ZoomOut } from 'lucide-react'
import { useEffect, useMemo, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import type { EcgWaveform } from '#shared/dicom/object-records.ts'
import type { ListedObject } from '#shared/images/listed-object.ts'
import { reportUsage } from '../../analytics/index.ts'
import { IconButton, isolated, Notice, Segments, useKeys } from '../../ui/index.ts'
import { PaneFrame } from '../pane/pane-frame.tsx'
import { PaneMessage } from '../pane/pane-message.tsx'
import type { PaneProps } from '../pane/pane-props.ts'
import { useElementSize } from '../pane/use-element-size.ts'
import { useObject } from '../pane/use-object.ts'
import { layoutEcg, toLayoutGroups, type EcgLayoutInput } from './ecg-layout.ts'
import styles from './ecg-pane.module.css'
import { EcgSheet } from './ecg-sheet.tsx'
import { formatMeasure } from './format-measure.ts'
import { canZoomIn, canZoomOut, stepEcgZoom } from './zoom.ts'

const ERRORS = {
  notEcg: 'ecg.notEcg',
  tooLarge: 'ecg.tooLarge',
  unsupported: 'ecg.unsupported',
  malformed: 'ecg.malformed',
  readFailed: 'ecg.loadError',
  pathDenied: 'ecg.pathDenied',
  sourceChanged: 'scan.fileChanged',
} as const

const GAINS = ['5', '10', '20'] as const
const SPEEDS = ['25', '50'] as const
const PAN_STEP_PX = 80

const load = (filePath: string, listed: ListedObject) => vexa.readWaveform(filePath, listed)

/** Shows an ECG on paper, with its zoom, gain and paper speed. */
export default function EcgPane({ file, isActive }: PaneProps) {
  const { t } = useTranslation()
  const opened = useObject(file, load, { feature: 'ecg' })
  const ecg = opened?.ok ? opened : null
  const [stage, setStage] = useState<HTMLElement | null>(null)
  const { width, height } = useElementSize(stage)
  const [zoom, setZoom] = useState<EcgLayoutInput['zoom']>('begin')
  const [gain, setGain] = useState<(typeof GAINS)[number]>('10')
  const [speed, setSpeed] = useState<(typeof SPEEDS)[number]>('25')

  const groups = useMemo(() => ecg && toLayoutGroups(ecg.groups), [ecg])
  const layout = useMemo(
    () =>
      groups &&
      layoutEcg({ groups, containerWidth: width, containerHeight: height, zoom, paperSpeedMmPerS: Number(speed), gainMmPerUnit: Number(gain) }),
    [groups, width, height, zoom, speed, gain],
  )
  const mode = layout?.mode
  useEffect(() => {
    if (!mode) return
    reportUsage({ type: 'featureUsed', feature: 'ecg' })
    reportUsage({ type: 'featureResult', feature: 'ecg', result: 'ok', ecgLayout: mode })
  }, [mode])

  const pan = (left: number) => void stage?.scrollBy({ left })
  const step = (direction: number) => layout && setZoom(stepEcgZoom(layout.zoom, direction))
  const actions = {
    zoomOut: () => void step(-1),
    zoomIn: () => void step(1),
    fit() {
      setZoom('fit')
      stage?.scrollTo(0, 0)
    },
    panLeft: () => pan(-PAN_STEP_PX),
    panRight: () => pan(PAN_STEP_PX),
  }
  useKeys('ecg', actions, isActive)

  const button = (name: 'zoomOut' | 'zoomIn' | 'fit', label: string, icon: ReactNode, isUseful: boolean) => (
    <IconButton label={label} icon={icon} disabled={!layout || !isUseful} onClick={actions[name]} />
  )
  const toolbar = (
    <>
      {button('zoomOut', t('ecg.zoomOut'), <ZoomOut />, !layout || canZoomOut(layout.zoom))}
      {button('zoomIn', t('ecg.zoomIn'), <ZoomIn />, !layout || canZoomIn(layout.zoom))}
      {button('fit', t('ecg.fitPage'), <UnfoldHorizontal />, true)}
      {/* The gain has no effect on traces without calibration, which always fill their rows. */}
      <Scale label={t('ecg.gain')} unit="mm/mV" values={GAINS} value={gain} onChange={setGain} disabled={!layout?.calibration} />
      <Scale label={t('ecg.paperSpeed')} unit="mm/s" values={SPEEDS} value={speed} onChange={setSpeed} disabled={!layout} />
      {ecg?.heartRateBpm !== undefined && <span className={styles.heartRate}>{t('ecg.heartRateFromFile', { bpm: ecg.heartRateBpm })}</span>}
    </>
  )
  return (
    <PaneFrame toolbar={toolbar} notices={ecg && <Notices {...ecg} />} stageRef={setStage} isActive={isActive}>
      {!opened && <PaneMessage>{t('ecg.loading')}</PaneMessage>}
      {opened && !opened.ok && <PaneMessage isError>{t(ERRORS[opened.error])}</PaneMessage>}
      {ecg && layout && stage && <EcgSheet ecg={ecg} layout={layout} stage={stage} view={{ width, height }} />}
    </PaneFrame>
  )
}

type ScaleProps<Value extends string> = {
  readonly label: string
  readonly unit: string
  readonly values: readonly Value[]
  readonly value: Value
  readonly onChange: (value: Value) => void
  readonly disabled: boolean
}

function Scale<Value extends string>({ label, unit, values, ...choice }: ScaleProps<Value>) {
  const options = values.map((id) => ({
    id,
    name: `${label} ${id} ${unit}`,
    content: `${id}\u00a0${unit}`,
  }))
  return (
    <span className={styles.scale}>
      <span className={styles.caption}>{label}</span>
      <Segments label={label} options={options} {...choice} />
    </span>
  )
}

function Notices({ truncated, groups }: EcgWaveform) {
  const { t } = useTranslation()
  const channels = groups.flatMap((group) => group.channels)
  const uncalibrated = channels.filter(({ calibrated }) => !calibrated)
  if (!truncated && uncalibrated.length === 0) return null
  const labels = uncalibrated.length < channels.length && uncalibrated.map(({ label }) => isolated(label)).join(', ')
  return (
    <>
      {truncated && <Notice>{t('ecg.truncated', { seconds: formatMeasure(groups[0]!.durationSeconds) })}</Notice>}
      {uncalibrated.length > 0 && <Notice tone="warning">{labels ? t('ecg.partlyUncalibrated', { labels }) : t('ecg.uncalibrated')}</Notice>}
    </>
  )
}
