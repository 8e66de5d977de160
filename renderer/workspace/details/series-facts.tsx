import { useTranslation } from 'react-i18next'
import { formatDicomDate } from '#shared/dicom/date-text.ts'
import { formatPersonName } from '#shared/dicom/person-name.ts'
import { isolated } from '../../ui/index.ts'
import { LiveText, patientTextsOf, type ListedSeries, type Live, type LiveImage } from '../../viewer/index.ts'
import { Row, Section } from './section.tsx'
import { TiltRow } from './tilt-row.tsx'

type SeriesFactsProps = { readonly listed: ListedSeries | undefined; readonly image: Live<LiveImage> }

const sliceText = ({ sliceIndex, sliceTotal }: LiveImage) => (sliceTotal > 0 ? `${sliceIndex} / ${sliceTotal}` : '—')

export function SeriesFacts({ listed, image }: SeriesFactsProps) {
  const { t } = useTranslation('viewer')
  const { patient, study, series } = listed ?? {}
  const number = series?.seriesNumber === undefined ? '' : ` #${series.seriesNumber}`
  return (
    <>
      <Section title={t('details.studyInfo')}>
        <dl>
          <Row label={t('details.patient')} value={formatPersonName(patient?.patientName)} />
          <Row label={t('details.patientId')} value={patient?.patientId} />
          <Row label={t('details.studyDate')} value={formatDicomDate(listed && patientTextsOf(listed).studyDate)} />
          <Row label={t('details.modality')} value={study?.modality} />
          <Row label={t('details.description')} value={study?.studyDescription} />
        </dl>
      </Section>
      <Section title={t('details.imageInfo')}>
        <dl>
          <Row label={t('details.modality')} value={series?.modality} />
          <Row label={t('details.series')} value={isolated(series?.seriesDescription?.trim() || '—') + number} />
          <Row label={t('details.slices')} value={<LiveText source={image} text={sliceText} />} />
          <Row label={t('details.images')} value={series && String(series.instances.length)} />
          {series && <TiltRow seriesInstanceUID={series.seriesInstanceUID} slices={series.instances} />}
        </dl>
      </Section>
    </>
  )
}
