/** Stands in for the main window until that exists: the series of the opened source beside one viewport. */
import { useEffect, useState } from 'react'
import { createIndexBuilder, type DicomIndex, type IndexPatient, type IndexSeries, type IndexStudy } from '#shared/study-index.ts'
import { viewportIdForSlot } from '../imaging/index.ts'
import { slotRuntime } from '../viewer/slot-runtime.ts'
import { DicomViewport } from '../viewer/dicom-viewport.tsx'
import styles from './first-light.module.css'

/**
 * A series together with its parents, so that a chosen row already holds all that the viewport
 * needs.
 */
type Row = { readonly patient: IndexPatient; readonly study: IndexStudy; readonly series: IndexSeries }

/**
 * Leaves out every series that has a kind. The rest keep the order of the index, so the first row
 * is the first such series of the first patient that has one.
 */
function rowsOf(index: DicomIndex): readonly Row[] {
  return index.patients.flatMap((patient) =>
    patient.studies.flatMap((study) => study.series.filter((series) => !series.kind).map((series) => ({ patient, study, series }))),
  )
}

/**
 * The builder lives in the effect and outlasts single messages, while the state holds only the
 * latest index it gave. Until the first message arrives the index has no patients, so there are no
 * rows.
 */
function useOpenedSource(): readonly Row[] {
  const [index, setIndex] = useState<DicomIndex>({ patients: [] })
  useEffect(() => {
    let builder = createIndexBuilder()
    // Subscribed before the scan below is requested, so that its first results find a listener.
    const stop = vexa.onScanPartial(({ isDelta, instances }) => {
      // A message that is no delta starts afresh. After a full message with 10 instances and a
      // delta with 5, the builder has been given 15; another full message drops them all.
      if (!isDelta) builder = createIndexBuilder()
      setIndex(builder.apply(instances))
    })
    void vexa.takePendingShellOpen().then((path) => {
      if (path) void vexa.scanFolder(path)
    })
    return stop
  }, [])
  return rowsOf(index)
}

export default function FirstLight() {
  const rows = useOpenedSource()
  const [chosen, setChosen] = useState<string>()
  // The choice is kept as a UID because the rows are built anew on every render. Without a choice,
  // or when its series has left the index, the first row is shown; without rows, nothing.
  const shown = rows.find(({ series }) => series.seriesInstanceUID === chosen) ?? rows[0]
  return (
    <div className={styles.window}>
      <ul role="list">
        {rows.map((row) => (
          <li key={row.series.seriesInstanceUID}>
            <button type="button" aria-current={row === shown} onClick={() => setChosen(row.series.seriesInstanceUID)}>
              {row.series.modality} {row.series.seriesDescription} <small>{row.series.instances.length}</small>
            </button>
          </li>
        ))}
      </ul>
      {shown && <Cell key={shown.series.seriesInstanceUID} {...shown} />}
    </div>
  )
}

function Cell({ patient, study, series }: Row) {
  const { sliceIndex, voi } = slotRuntime(0).getState()
  // Undefined for a series without instances, and spreading that adds nothing. In the patient prop
  // below, later spreads win, so fields of the series replace equally named ones of the study, the
  // patient and this instance.
  const [first] = series.instances
  return (
    <DicomViewport
      slot={0}
      viewportId={viewportIdForSlot(0)}
      isActive
      seriesInstanceUID={series.seriesInstanceUID}
      studyInstanceUID={study.studyInstanceUID}
      instances={series.instances}
      patient={{ ...first, ...patient, ...study, ...series }}
      overlays={{ voi, inverted: false, exportLocked: false, scaleOverlayEnabled: true, patientOnViewportEnabled: false }}
      coordination={{
        layoutPreset: '1x1', referenceLinesOverlayActive: false, referenceLinesVisible: false, activeSlot: 0, initialSliceIndex: sliceIndex,
      }}
      callbacks={{}}
      opticalExclusive={false}
      phase={null}
      calibrationMode={false}
      stackSegmentationActive={false}
    />
  )
}
