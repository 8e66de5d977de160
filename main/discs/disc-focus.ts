/** Follows which image of a disc the user is viewing, so that reading goes on there. */
import { logDisc, uidSuffix } from '../files/disc-log.ts'
import { FILES_AROUND, filesAround } from './disc-order.ts'

type DiscSeries = { readonly uid: string; readonly files: readonly string[]; readonly unread: ReadonlySet<string> }

/**
 * How often the drive had to read another series while files of the user's own were unread: `leftover` counts the first
 * such read after each change of the series, `interleave` all others.
 */
type StrayReads = { readonly leftover: number; readonly interleave: number }

type DiscFocus<Series extends DiscSeries> = {
  /** The user views this file now. `rowOf` answers the files of its row in display order. */
  moveTo(series: Series, file: string, rowOf: () => readonly string[]): void
  /** An unread file near the focus, else one of the series that the user viewed last. */
  next(): string | undefined
  /** Call for each read, before the file is taken from the unread ones. */
  countStray(series: Series): void
  /** Call after each read: the log tells once when all that the user may scroll to next has been read. */
  noteWarmth(): void
  strayReads(): StrayReads
}

export function createDiscFocus<Series extends DiscSeries>(): DiscFocus<Series> {
  /** The series that the user has viewed, the last one first. */
  let recent: readonly Series[] = []
  let viewed = ''
  let around: readonly string[] = []
  let isWarmthDue = false
  let isLeftoverDue = false
  const strayReads = { leftover: 0, interleave: 0 }

  function noteWarmth(): void {
    const [series] = recent
    if (!series || !isWarmthDue || around.some((file) => series.unread.has(file))) return
    isWarmthDue = false
    logDisc('windowWarm', { series: series.uid, loaded: series.files.length - series.unread.size, windowSize: FILES_AROUND })
  }

  return {
    moveTo(series, file, rowOf) {
      if (file === viewed) return
      if (series !== recent[0]) {
        isLeftoverDue = recent.length > 0
        recent = [series, ...recent.filter((other) => other !== series)]
      }
      const files = rowOf()
      around = filesAround(files, files.indexOf(file), files.indexOf(viewed))
      viewed = file
      isWarmthDue = true
      noteWarmth()
    },
    next() {
      const near = around.find((file) => recent[0]?.unread.has(file))
      return near ?? recent.find(({ unread }) => unread.size > 0)?.unread.values().next().value
    },
    countStray(series) {
      const [current] = recent
      if (!current || current === series || current.unread.size === 0) return
      const kind = isLeftoverDue ? 'leftover' : 'interleave'
      strayReads[kind]++
      logDisc(kind, { owner: uidSuffix(current.uid), series: uidSuffix(series.uid) })
      isLeftoverDue = false
    },
    noteWarmth,
    strayReads: () => strayReads,
  }
}
