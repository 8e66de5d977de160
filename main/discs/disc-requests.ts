/** Answers what pages ask of optical discs. */
import { access } from 'node:fs/promises'
import { MAX_THUMBNAIL_TARGET_PATHS } from '#shared/settings/limits.ts'
import type { CdFillStatus, CdOpenResult } from '#shared/studies/scan-records.ts'
import { assertPathGranted, grantPath, isGrantedPath } from '../access/path-grants.ts'
import { isUnderRoot, pathKey } from '../access/path-key.ts'
import { setAllowedReadRootsForCd } from '../access/read-allowlist.ts'
import type { Desktop } from '../core/desktop.ts'
import { tMain } from '../core/host-texts.ts'
import { askingPage, handle } from '../core/requests.ts'
import { withinTime } from '../core/time-limit.ts'
import { getMainWindowById } from '../core/window-registry.ts'
import { currentWindowId } from '../core/window-scope.ts'
import { logDisc } from '../files/disc-log.ts'
import { openReadStats } from '../files/open-read-stats.ts'
import { setOwnReaders } from '../files/whole-file-read.ts'
import { onSourceLeft, startScan } from '../scan/scan-requests.ts'
import { isScanOvertaken, noteScanAsked } from '../scan/window-scan.ts'
import { listOpticalMounts, RECENT_LIST_MS } from './disc-drives.ts'
import type { DiscFill } from './disc-fill.ts'
import { scanDisc } from './disc-scan.ts'
import { currentDisc, discOfFile, isOtherWindowReadingDisc, leaveDisc, openDisc, type OpenDisc } from './disc-session.ts'
import { driveKind, mayLieOnDisc } from './drive-kind.ts'

const ACCESS_LIMIT_MS = 8000

const NO_FILL: CdFillStatus = { exclusive: false, complete: false, rows: [], interleave: 0, leftover: 0 }

const THUMBNAIL_ERRORS = {
  bad_input: 'The list of files is not valid',
  too_many: 'The list has too many files',
  not_allowed: 'A file of the list is not on the open disc',
}

/** Discs that a page may open. They are kept because it can take the system seconds to list its drives again. */
const offered = new Set<string>()

/**
 * Only a disc may be opened as one: its files are checked once and then read by name. In a folder that can be written to,
 * a link could replace a file after the check.
 */
async function isDisc(mountPath: string): Promise<boolean> {
  const key = pathKey(mountPath)
  return offered.has(key) || (await listOpticalMounts()).some((mount) => pathKey(mount.mountPath) === key)
}

/** Allows the page to open the disc from now on. */
async function offerDisc(mountPath: string): Promise<CdOpenResult> {
  if (isOtherWindowReadingDisc()) return { ok: false, code: 'CD_IN_USE' }
  offered.add(pathKey(mountPath))
  await grantPath(mountPath)
  return { ok: true, mountPath }
}

async function pickDisc(desktop: Desktop): Promise<CdOpenResult> {
  const discs = (await listOpticalMounts()).filter(({ hasMedia }) => hasMedia)
  const [disc, ...others] = discs
  if (!disc) return { ok: false, code: 'NO_DISC' }
  if (others.length === 0) return offerDisc(disc.mountPath)
  const answer = await desktop.showMessage(getMainWindowById(currentWindowId()) ?? undefined, {
    kind: 'question',
    title: tMain('dialog.selectCdTitle'),
    message: tMain('dialog.selectCdMessage'),
    buttons: [...discs.map(({ label }) => label), tMain('dialog.cancel')],
  })
  const chosen = discs[answer]
  return chosen ? offerDisc(chosen.mountPath) : { ok: false, code: 'CANCELED' }
}

/** Pages ask this of every folder before they open it, because one that lies on a disc is opened as the whole disc. */
async function findDiscOf(file: string): Promise<CdOpenResult> {
  const noDisc = { ok: false, code: 'NO_DISC' } as const
  if (!(await isGrantedPath(file)) || !(await mayLieOnDisc(file))) return noDisc
  const mounts = (await listOpticalMounts({ maxAgeMs: RECENT_LIST_MS })).map(({ mountPath }) => mountPath).filter((mount) => isUnderRoot(file, mount))
  const [innermost] = mounts.toSorted((a, b) => b.length - a.length)
  return innermost === undefined ? noDisc : offerDisc(innermost)
}

/** A drive that still starts, or cannot read its disc, may take minutes to answer. */
function isReadable(mountPath: string): Promise<boolean> {
  return withinTime(ACCESS_LIMIT_MS, access(mountPath).then(() => true, () => false), false)
}

async function scanMount(mountPath: string): Promise<CdOpenResult> {
  const asked = noteScanAsked()
  await assertPathGranted(mountPath)
  if (!(await isDisc(mountPath))) throw new Error('PATH_NOT_GRANTED')
  const started = performance.now()
  const passed = () => ({ mountPath, ms: performance.now() - started })
  logDisc('scanCdMount start', { mountPath })
  if (!(await isReadable(mountPath))) {
    logDisc('scanCdMount access failed', passed())
    return { ok: false, code: 'READ_ERROR' }
  }
  if (isOtherWindowReadingDisc()) return { ok: false, code: 'CD_IN_USE' }
  if (isScanOvertaken(asked)) return { ok: false, code: 'CANCELED' }
  const options = startScan(asked)
  setAllowedReadRootsForCd(mountPath)
  const disc = openDisc(mountPath)
  try {
    const scan = await scanDisc(disc, options)
    const { dicomFiles, displayableFiles: displayable, warnings } = scan
    logDisc('scanCdMount bootstrap return', { ...passed(), dicomFiles, displayable, warnings })
    return scan.dicomFiles > 0 ? { ok: true, scan } : { ok: false, code: 'NO_DICOM' }
  } catch (error) {
    // The page keeps what the scan has listed so far, so the disc stays open; other windows need not wait for it.
    disc.isBusy = false
    logDisc('scanCdMount error', { ...passed(), err: String(error) })
    if (options.signal.aborted) return { ok: false, code: 'CANCELED' }
    console.error('[disc] the disc could not be scanned:', (error as NodeJS.ErrnoException).code ?? error)
    return { ok: false, code: 'READ_ERROR' }
  }
}

function fillStatus(): CdFillStatus {
  const disc = currentDisc()
  if (!disc) return NO_FILL
  const rows = disc.fill?.rows() ?? []
  const complete = rows.length > 0 && rows.every(({ loaded, total, failed = 0 }) => loaded + failed >= total)
  return { exclusive: true, complete, rows, interleave: 0, leftover: 0, ...disc.fill?.strayReads() }
}

function faultOfTargets(paths: unknown, mountPath: string | undefined): keyof typeof THUMBNAIL_ERRORS | undefined {
  if (!Array.isArray(paths)) return 'bad_input'
  if (paths.length > MAX_THUMBNAIL_TARGET_PATHS) return 'too_many'
  if (paths.some((file) => typeof file !== 'string' || file.trim() === '')) return 'bad_input'
  return mountPath !== undefined && paths.some((file: string) => !isUnderRoot(file, mountPath)) ? 'not_allowed' : undefined
}

/** Tells the page when each file has been read, so that thumbnails cost the drive no reads of their own. */
function announceReadFiles({ announced }: OpenDisc, fill: DiscFill, paths: readonly string[]): void {
  const page = askingPage()
  for (const filePath of paths) {
    if (announced.has(filePath)) continue
    announced.add(filePath)
    void fill.whenRead(filePath).then((isRead) => isRead && page.send('dicom:thumbnailSourceReady', { filePath }))
  }
}

export function registerDiscRequests(desktop: Desktop) {
  setOwnReaders(discOfFile)
  onSourceLeft(leaveDisc)

  return handle({
    'dicom:pickCdMount': () => pickDisc(desktop),
    'dicom:prepareDroppedCdMount': findDiscOf,
    'dicom:scanCdMount': scanMount,

    'cd:setFocus': (focus) => {
      const fill = currentDisc()?.fill
      if (!fill || typeof focus?.seriesUID !== 'string' || focus.seriesUID.trim() === '') return { ok: false }
      fill.focusOn(focus.seriesUID.trim(), Number.isFinite(focus.index) ? focus.index : 0)
      return { ok: true }
    },
    'cd:whenRead': async (file) => void (await currentDisc()?.fill?.whenRead(file)),
    'dicom:getCdFillStatus': fillStatus,
    'dicom:registerThumbnailTargets': (paths) => {
      const disc = currentDisc()
      const fault = faultOfTargets(paths, disc?.mountPath)
      if (fault) return { ok: false, error: THUMBNAIL_ERRORS[fault] }
      if (disc?.fill) announceReadFiles(disc, disc.fill, paths)
      return { ok: true }
    },

    'analytics:driveKind': driveKind,
    'analytics:openReadStats': openReadStats,
  })
}
