/** Files should state the modality in capitals and without blanks, but not all do. */
const is = (code: string) => (modality: string | undefined): boolean => modality?.trim().toUpperCase() === code

export const isCt = is('CT')
export const isMr = is('MR')
export const isUltrasound = is('US')
export const isNuclear = is('NM')
const isPet = is('PT')
/** Whether the images show where a tracer has gone. */
export const isUptake = (modality: string | undefined): boolean => isPet(modality) || isNuclear(modality)
