/** How the user's choice of files becomes a grant: open dialogs and drops. */
import { stat } from 'node:fs/promises'
import path from 'node:path'
import type { DropGrant } from '#shared/windows/window-records.ts'
import type { Desktop, FileDialog } from '../core/desktop.ts'
import { tMain } from '../core/host-texts.ts'
import { localDataGuard } from '../core/local-data-guard.ts'
import { handle } from '../core/requests.ts'
import { getMainWindowById } from '../core/window-registry.ts'
import { currentWindowId } from '../core/window-scope.ts'
import { canonicalDropGrantContext, dropGrantPolicyContext, isDropGrantAllowed } from './drop-policy.ts'
import { getOpenDialogDefaultPath, storeOpenDialogFolder } from './last-open-folder.ts'
import { grantPath, isGrantedPath, MAX_GRANTED_ROOTS } from './path-grants.ts'
import { realPathOf } from './path-key.ts'
import { isSystemLeftover } from '#shared/system-leftovers.ts'

/** No more than can be granted at once, so that every path answered can be opened. */
const MAX_DROP_GRANTS_PER_CALL = MAX_GRANTED_ROOTS

async function kindOf(file: string): Promise<DropGrant['kind'] | undefined> {
  return stat(file).then((status) => (status.isDirectory() ? 'directory' : 'file'), () => undefined)
}

export async function grantDroppedPaths(paths: readonly string[], opticalMounts: readonly string[]): Promise<DropGrant[]> {
  const policy = dropGrantPolicyContext(opticalMounts)
  const realPolicy = await canonicalDropGrantContext(policy)
  const isAllowed = async (file: string) =>
    isDropGrantAllowed(file, policy) && isDropGrantAllowed(await realPathOf(file), realPolicy)

  // Whoever drags all that a drive holds does not mean the system's folders; whoever drags only these does.
  const own = paths.filter((file) => !isSystemLeftover(path.basename(file)))
  const grants: DropGrant[] = []
  for (const file of (own.length > 0 ? own : paths).slice(0, MAX_DROP_GRANTS_PER_CALL)) {
    const kind = (await isAllowed(file)) ? await kindOf(file) : undefined
    if (!kind) continue
    await grantPath(file)
    grants.push({ path: file, kind })
  }

  // Files dropped together from one folder can be opened as that folder.
  const [folder, ...others] = new Set(grants.map((grant) => path.dirname(path.resolve(grant.path))))
  const areSiblings = folder !== undefined && others.length === 0 && grants.length > 1
  if (areSiblings && grants.every((grant) => grant.kind === 'file') && (await isAllowed(folder))) await grantPath(folder)
  return grants
}

/** Shows an open dialog; what the user picks is granted, and the next dialog starts there. */
async function pickSource(
  ask: Desktop['pickFolder'],
  dialog: FileDialog,
  folderOf: (picked: string) => string,
): Promise<string | undefined> {
  const isCurrent = localDataGuard()
  const defaultPath = await getOpenDialogDefaultPath()
  const owner = getMainWindowById(currentWindowId()) ?? undefined
  const picked = await ask(owner, { ...dialog, ...(defaultPath && { defaultPath }) })
  if (!picked || !isCurrent()) return undefined
  await grantPath(picked)
  if (isCurrent()) await storeOpenDialogFolder(folderOf(picked))
  return picked
}

export function registerSourceRequests(desktop: Desktop, listOpticalMounts: () => Promise<readonly string[]>) {
  return handle({
    'dialog:openFolder': async () => {
      const folderPath = await pickSource(
        desktop.pickFolder,
        { title: tMain('dialog.openFolderTitle'), message: tMain('dialog.openFolderMessage') },
        (picked) => picked,
      )
      return folderPath ? { canceled: false, folderPath } : { canceled: true }
    },
    // No filter: DICOM files often have no extension.
    'dialog:openDicomFile': async () => {
      const filePath = await pickSource(desktop.pickFile, { title: tMain('dialog.openDicomFileTitle') }, path.dirname)
      return filePath ? { canceled: false, filePath } : { canceled: true }
    },
    'dialog:openZip': async () => {
      const filters = [{ name: tMain('dialog.zipFileFilter'), extensions: ['zip', 'ZIP'] }]
      const zipPath = await pickSource(desktop.pickFile, { title: tMain('dialog.openZipTitle'), filters }, path.dirname)
      return zipPath ? { canceled: false, zipPath } : { canceled: true }
    },

    'fs:grantDroppedPaths': async (paths) => {
      // The disc drives matter only when the root of a drive is dropped, and on Windows it takes a second to list them.
      const hasRoot = paths.some((file) => path.dirname(file) === file)
      return grantDroppedPaths(paths, hasRoot ? await listOpticalMounts() : [])
    },
    'fs:resolveDropPath': async (file) => {
      const kind = (await isGrantedPath(file)) ? await kindOf(file) : undefined
      return kind ? { ok: true, path: file, kind } : { ok: false }
    },
  })
}
