/** A process that writes to the stores until it is killed, and prints what they have confirmed. Halfway through a ZIP file it kills itself. */
import { setUserDataFolder } from '../../main/core/user-data-folder.ts'
import { recordLibraryEntry } from '../../main/library/library-store.ts'
import { extractLibraryZip } from '../../main/library/scan-root.ts'
import { applyVolumeMeasurementsOp } from '../../main/stores/volume-store.ts'
import { lesion } from './make-lesion.ts'

const [userData = '', task, name = ''] = process.argv.slice(2)
setUserDataFolder(userData)

if (task === 'save') {
  for (let count = Date.now(); ; count++) {
    const saved = await applyVolumeMeasurementsOp({ studyUID: '1.2.3' }, { type: 'upsertMany', records: [lesion(name, String(count))] })
    if (!saved.ok) throw new Error(saved.code)
    await recordLibraryEntry({ sourceType: 'folder', sourcePath: `/studies/${name}`, displayName: String(count) })
    console.log(count)
  }
} else {
  const entry = await recordLibraryEntry({ sourceType: 'zip', sourcePath: name })
  await extractLibraryZip(entry, { onProgress: () => void process.kill(process.pid, 'SIGKILL') })
}
