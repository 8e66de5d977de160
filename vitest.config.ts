import path from 'node:path'
import { defineConfig } from 'vitest/config'
import { correctedLibraries } from './library-corrections/index.ts'

export default defineConfig({
  test: {
    projects: [
      {
        plugins: [correctedLibraries],
        // The package has one build for Node and one for browsers. The corrections are made to the latter, which users run.
        resolve: { alias: { '@cornerstonejs/jpeg-lossless-decoder-js': path.resolve('node_modules/@cornerstonejs/jpeg-lossless-decoder-js/release/lossless.js') } },
        // Generous, since a busy machine must not fail a test.
        test: { name: 'unit', testTimeout: 30_000, include: ['**/*.test.{ts,tsx}'], exclude: ['node_modules', 'out', 'tests/*.test.ts'], sequence: { groupOrder: 0 }, server: { deps: { inline: ['@cornerstonejs/dicom-image-loader', '@cornerstonejs/jpeg-lossless-decoder-js'] } } },
      },
      {
        // Each of these starts the whole program; more than two at once only get in each other's way.
        test: {
          name: 'program',
          include: ['tests/*.test.ts'],
          setupFiles: ['tests/after-each-file.ts'],
          testTimeout: 180_000,
          hookTimeout: 180_000,
          maxWorkers: 2,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
