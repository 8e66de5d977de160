import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'

const decoders = ['charls/decodewasmjs', 'openjpeg/decodewasmjs', 'libjpeg-turbo-8bit/decodewasmjs', 'openjph/wasmjs', 'libjxl/decodewasmjs']

type Corrections = Readonly<Record<string, readonly (readonly [wrong: string, right: string])[]>>

/** What nobody can put right from outside. */
const CORRECTIONS: Corrections = {
  // JPEG with 12 bits: refinement goes the wrong way below zero, which puts pixels up to 141 off. The middle and the ends of
  // 8 bits are scaled along with their rounding: all pixels come out 15 too high, and the brightest ones alike.
  '@cornerstonejs/dicom-image-loader/dist/esm/codecs/jpeg.js': [
    ['+= readBit() << successive', '+= Math.sign(component.blockData[offset + z]) * (readBit() << successive)'],
    ['2056 / component.bitConversion', '(2040 / component.bitConversion + 16)'],
    ['2024 / component.bitConversion', '(2040 / component.bitConversion - 16)'],
  ],
  // Without a word about samplers some graphics read pixels with 11 bits: those above 65,504 are all alike.
  '@kitware/vtk.js/Rendering/OpenGL/ShaderCache.js': [['"precision highp int;"', '"precision highp int;", "precision highp sampler2D;"']],
}

export const correctedToolkit: Plugin = {
  name: 'corrected-toolkit',
  transform(code, id) {
    const file = Object.keys(CORRECTIONS).find((name) => id.endsWith(name))
    return file && CORRECTIONS[file]!.reduce((corrected, [wrong, right]) => {
      if (!corrected.includes(wrong)) this.error('The toolkit has changed; see whether it still needs this.')
      return corrected.replaceAll(wrong, right)
    }, code)
  },
}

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
  plugins: [react(), correctedToolkit, pdfParts],
  resolve: {
    // The XML reader of vtk.js asks for it while loading; bundled it breaks every page, and nothing here reads XML.
    alias: { xmlbuilder2: 'data:text/javascript,export const create = undefined' },
  },
  worker: {
    format: 'es',
    plugins: () => [correctedToolkit],
    // The decode worker wants the decoders of the image loader, not the toolkit that its index brings along.
    rolldownOptions: { treeshake: { moduleSideEffects: [{ test: /dicom-image-loader.dist.esm.(?!decodeImageFrameWorker)/, sideEffects: false }] } },
  },
  // Without these the development server leaves the decode workers waiting for their parts.
  optimizeDeps: {
    exclude: ['@cornerstonejs/dicom-image-loader'],
    include: ['dicom-parser', ...decoders.map((decoder) => `@cornerstonejs/codec-${decoder}`)],
  },
  build: { target: 'chrome120', chunkSizeWarningLimit: 6000 },
})
