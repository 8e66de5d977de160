/*
 * Times how the index, the rows and the counts keep up while records arrive in steps, and prints
 * the averages without asserting anything. The modules are imported dynamically because static
 * imports would be evaluated before `installHost` is called.
 */
import { installHost, image } from './host-stub.ts'
installHost()
const { test } = await import('vitest')
const { createIndexBuilder } = await import('#shared/study-index.ts')
const { studyListRows } = await import('./study-rows.ts')
const { countIndex } = await import('./index-counts.ts')
test('perf', () => {
  // Each shape makes 200,000 records, such as 200 × 10 × 100, and so 100 steps of 2000. The
  // figures can therefore be compared across shapes.
  for (const [patients, series, slices] of [[200, 10, 100], [1, 2000, 100], [2000, 10, 10], [1, 20, 10000]] as const) {
    const b = createIndexBuilder()
    const records = []
    for (let p = 0; p < patients; p++) for (let s = 0; s < series; s++) for (let i = 0; i < slices; i++) records.push(image(`p${p}s${s}`, i, { patientName: `P${p}`, patientId: `${p}`, studyInstanceUID: `st${p}`, seriesNumber: s }))
    let rowsMs = 0, applyMs = 0, countMs = 0, max = 0, n = 0
    const step = 2000
    for (let at = 0; at < records.length; at += step) {
      const t0 = performance.now(); const index = b.apply(records.slice(at, at + step))
      // The time for the rows includes a search through them by key.
      const t1 = performance.now(); const rows = studyListRows(index); rows.findIndex(r => r.key === 'x')
      const t2 = performance.now(); countIndex(index)
      const t3 = performance.now()
      applyMs += t1 - t0; rowsMs += t2 - t1; countMs += t3 - t2; max = Math.max(max, t2 - t1); n++
    }
    console.log(patients, series, slices, 'per step: apply', (applyMs / n).toFixed(2), 'rows', (rowsMs / n).toFixed(2), 'max', max.toFixed(1), 'count', (countMs / n).toFixed(2))
  }
}, 300000)
