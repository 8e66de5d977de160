import { readdirSync, readFileSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import path from 'node:path'
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'
import { correctedLibraries } from './library-corrections/index.ts'
import { PATIENCE_MS } from './tests/patience.ts'

/** These give the toolkit headers of images, which it would still know in the next file. */
const toolkitTests = readdirSync('renderer', { recursive: true, encoding: 'utf8' })
  .map((file) => `renderer/${file.replaceAll('\\', '/')}`)
  .filter((file) => /\.test\.tsx?$/.test(file) && readFileSync(file, 'utf8').includes('registerDefaultProviders'))

const unit = (test: TestProjectInlineConfiguration['test']): TestProjectInlineConfiguration => ({
  plugins: [correctedLibraries],
  // The package has one build for Node and one for browsers. The corrections are made to the latter, which users run.
  resolve: { alias: { '@cornerstonejs/jpeg-lossless-decoder-js': path.resolve('node_modules/@cornerstonejs/jpeg-lossless-decoder-js/release/lossless.js') } },
  test: {
    // Generous, since a busy machine must not fail a test.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    sequence: { groupOrder: 0 },
    server: { deps: { inline: ['@cornerstonejs/dicom-image-loader', '@cornerstonejs/jpeg-lossless-decoder-js'] } },
    ...test,
  },
})

/** Unless Vitest knows how long the files took last time, it begins with the largest. These take longer than their size tells, and would run on alone. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const isLong = ({ moduleId }: TestSpecification) => /browser-start|first-starts|release|tooltips/.test(moduleId)
    // oxlint-disable-next-line no-array-sort
    return (await super.sort(files)).toSorted((a, b) => Number(isLong(b)) - Number(isLong(a)))
  }
}

export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
    projects: [
      unit({ name: 'toolkit', include: toolkitTests }),
      // These share processes, because most of their time would go into loading the toolkit for each file.
      unit({ name: 'unit', include: ['**/*.test.{ts,tsx}'], exclude: ['node_modules', 'out', 'tests/*.test.ts', ...toolkitTests], isolate: false, setupFiles: ['tests/before-each-file.ts'] }),
      {
        // Each of these starts the whole program. Without a graphics card its pictures keep a processor busy, and one is left to the rest.
        test: {
          name: 'program',
          include: ['tests/*.test.ts'],
          // Nothing of the program runs in the test's own process, so there is nothing to keep apart.
          isolate: false,
          // Most of the time goes into drawing the windows, which fill the screen.
          env: { ORVELLE_TEST_SCREEN: '1024x640', ORVELLE_TEST_FEW_PROCESSES: '1' },
          setupFiles: ['tests/after-each-file.ts'],
          // Whatever is waited for in vain fails before, and tells what it was.
          testTimeout: 5 * PATIENCE_MS,
          hookTimeout: 5 * PATIENCE_MS,
          expect: { poll: { timeout: PATIENCE_MS } },
          maxWorkers: Math.max(2, Math.floor(availableParallelism() * 0.9)),
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
