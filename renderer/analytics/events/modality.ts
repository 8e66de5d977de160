/** The modalities that DICOM defines. Any other text in that attribute may be anything, even a name. */
const MODALITIES = new Set(
  (
    'ANN AR ASMT AU BDUS BI BMD CD CF CP CR CS CT CTPROTOCOL DD DF DG DM DOC DS DX EC ECG EPS ES FA FID FS GM HC HD IO IOL ' +
    'IVOCT IVUS KER KO LEN LP LS M3D MA MG MR MS NM OAM OCT OP OPM OPR OPT OPTBSV OPTENF OPV OSS OT PA PLAN POS PR PT PX REG ' +
    'RESP RF RG RTDOSE RTIMAGE RTINTENT RTPLAN RTRAD RTRECORD RTSEGANN RTSTRUCT RWV SC SEG SM SMR SR SRF ST STAIN TEXTUREMAP ' +
    'TG US VA VF XA XAPROTOCOL XC'
  ).split(' '),
)

/** Answers "unknown" for everything that is no modality. */
export function coarseAnalyticsModality(modality: string | null | undefined): string {
  const code = modality?.trim().toUpperCase() ?? ''
  return MODALITIES.has(code) ? code : 'unknown'
}

/** The most frequent modality. Of two equally frequent ones, the first. */
export function pickCoarseModality(instances: Iterable<{ readonly modality?: string | undefined }>): string {
  const counts = new Map<string, number>()
  for (const { modality } of instances) {
    const code = coarseAnalyticsModality(modality)
    if (code !== 'unknown') counts.set(code, (counts.get(code) ?? 0) + 1)
  }
  return [...counts].toSorted(([, a], [, b]) => b - a)[0]?.[0] ?? 'unknown'
}
