/** Which object a file holds, as far as its first elements tell. */
import { constants, inflateRawSync } from 'node:zlib'
import { parseDicomFile } from '#shared/dicom/dicom-data-set.ts'
import { getNumber, getString } from '#shared/dicom/dicom-values.ts'
import type { ListedObject } from '#shared/images/listed-object.ts'
import { remember } from '#shared/remember.ts'

/** The last of the elements that are wanted; what follows would take longer than all before it. */
const INSTANCE_NUMBER = 0x00200013
/** The elements that tell objects apart stand at the start of a file and take far less than this. */
const DEFLATED_START_BYTES = 16 * 1024

function inflateStart(bytes: Uint8Array, from: number): Uint8Array {
  return inflateRawSync(bytes.subarray(from, from + DEFLATED_START_BYTES), { finishFlush: constants.Z_SYNC_FLUSH })
}

function readObject(bytes: Uint8Array): ListedObject {
  const file = parseDicomFile(bytes, { until: INSTANCE_NUMBER, inflate: inflateStart })
  if (!file) return {}
  return {
    sopInstanceUID: getString(file, 0x00080018),
    studyInstanceUID: getString(file, 0x0020000d),
    seriesInstanceUID: getString(file, 0x0020000e),
    patientId: getString(file, 0x00100020),
    patientName: getString(file, 0x00100010),
    patientBirthDate: getString(file, 0x00100030),
    instanceNumber: getNumber(file, INSTANCE_NUMBER),
  }
}

/** Says nothing of a file that is no DICOM: whoever wanted an image of it finds out by himself. */
export const objectInFile = remember((bytes: Uint8Array): ListedObject => {
  try {
    return readObject(bytes)
  } catch {
    return {}
  }
})
