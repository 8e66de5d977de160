import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
import { correctedLibraries, everyCorrectionMade } from './library-corrections/index.ts'

/** What the reader of PDF documents fetches when a document needs it; see where documents are opened. */
const pdfParts: Plugin = {
  name: 'pdf-parts',
  generateBundle() {
    const parts = path.join(import.meta.dirname, 'node_modules/pdfjs-dist')
    for (const folder of ['cmaps', 'standard_fonts', 'wasm', 'iccs']) {
      // The others run scripts of documents, or stand in for WebAssembly.
      const names = readdirSync(path.join(parts, folder)).filter((name) => !/quickjs|nowasm/i.test(name))
      for (const name of names) this.emitFile({ type: 'asset', fileName: `pdf/${folder}/${name}`, source: readFileSync(path.join(parts, folder, name)) })
    }
  },
}

export default defineConfig({
  plugins: [react(), correctedLibraries, everyCorrectionMade, pdfParts],
  resolve: {
    // On a network drive of Windows, a file's real path may begin with the server's name, and so lie outside the project.
    preserveSymlinks: true,
    // vtk.js imports this package for reading XML, which nothing here does. In a bundle the package breaks every page.
    alias: { xmlbuilder2: 'data:text/javascript,export const create = undefined' },
  },
  worker: {
    format: 'es',
    plugins: () => [correctedLibraries],
    // The decode worker wants the decoders of the image loader, not the toolkit that its index brings along.
    rolldownOptions: { treeshake: { moduleSideEffects: [{ test: /dicom-image-loader.dist.esm.(?!decodeImageFrameWorker)/, sideEffects: false }] } },
  },
  build: { target: 'chrome120', chunkSizeWarningLimit: 6000 },
})
