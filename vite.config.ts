import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'

type Corrections = Readonly<Record<string, readonly (readonly [wrong: string, right: string])[]>>

/** Kept from image to image, a decoder that fails hands out the picture before; made anew and not given back, it fills the memory. */
const freshDecoder = (name: string, wrong = 'const decoder = local.decoder') =>
  [[wrong, `local.decoder.delete(); const decoder = local.decoder = new local.codec.${name}()`]] as const

/** What nobody can put right from outside. */
const CORRECTIONS: Corrections = {
  // JPEG with 12 bits: refinement goes the wrong way below zero, which puts pixels up to 141 off. The middle and the ends of
  // 8 bits are scaled along with their rounding: all pixels come out 15 too high, and the brightest ones alike. Colour is refused.
  '@cornerstonejs/dicom-image-loader/dist/esm/codecs/jpeg.js': [
    ['+= readBit() << successive', '+= Math.sign(component.blockData[offset + z]) * (readBit() << successive)'],
    ['this.components.length !== 1', 'false'],
    ['2056 / component.bitConversion', '(2040 / component.bitConversion + 16)'],
    ['2024 / component.bitConversion', '(2040 / component.bitConversion - 16)'],
  ],
  '@cornerstonejs/dicom-image-loader/dist/esm/shared/decoders/decodeJPEG2000.js': freshDecoder('J2KDecoder'),
  '@cornerstonejs/dicom-image-loader/dist/esm/shared/decoders/decodeJPEGXL.js': freshDecoder('JpegXLDecoder'),
  '@cornerstonejs/dicom-image-loader/dist/esm/shared/decoders/decodeHTJ2K.js': freshDecoder('HTJ2KDecoder', 'const decoder = new local.codec.HTJ2KDecoder()'),
  // Lossless JPEG: colour of more than 8 bits is taken for grey, the mean of two neighbours keeps its half, and what is
  // missing of a picture stays black. Of the last row some writers lose pixels.
  '@cornerstonejs/jpeg-lossless-decoder-js/release/lossless.js': [
    ['this.numBytes === 1) {\n        if (this.numComp === 3)', 'true) {\n        if (this.numComp === 3)'],
    ['this.index += 1;', 'if (++this.index > this.buffer.length + 2) throw new Error("The picture ends early");'],
    ['return this.outputData;', 'if (this.yLoc < this.yDim - 1) throw new Error("The picture ends early"); return this.outputData;'],
    ['this.getPreviousY(compOffset)) / 2', 'this.getPreviousY(compOffset)) >> 1'],
  ],
  // Signed pixels are drawn half a value too dark, which shows in a narrow window.
  '@kitware/vtk.js/Rendering/OpenGL/Texture.js': [
    ['scale = 32767.5', 'scale = 32767'],
    ['shift = scale - 32768', 'shift = 0'],
    ['scale = 65536', 'scale = 65535'],
  ],
  // The other way of drawing, which is never asked for.
  '@kitware/vtk.js/Rendering/Misc/RenderingAPIs.js': [['import "../WebGPU/RenderWindow.js";', '']],
  '@kitware/vtk.js/Rendering/Profiles/Geometry.js': [['import "../WebGPU/Profiles/Geometry.js";', '']],
  '@kitware/vtk.js/Rendering/Profiles/Volume.js': [['import "../WebGPU/Profiles/Volume.js";', '']],
  // The mean of a thick slice: what is left of its last step counts as a whole one, and a slice thinner than a step is too dark.
  '@kitware/vtk.js/Rendering/OpenGL/glsl/vtkVolumeFS.glsl.js': [
    ['sum += value;\\n      #if', 'sum += value * (raySteps - stepsTraveled);\\n      #if'],
    ['value * raySteps', 'value'],
  ],
  // So many steps a ray may take, and it ends by itself: a number of its own gave each volume shaders of its own, and the page waits
  // while they are made.
  '@kitware/vtk.js/Rendering/OpenGL/VolumeMapper.js': [['`${model.previousState.maximumNumberOfSamples}`', "'100000'"]],
  // Rules for sorting images, which nobody asks for here: reading them takes a fifth of the time that the toolkit needs to start.
  '@cornerstonejs/metadata/dist/esm/displayset/compiledDisplaySetRules.js': [['createDisplaySetSplitRules(displaySetRules)', 'undefined']],
  'dcmjs/build/dcmjs.es.js': [
    // Each of some sixty loggers looks for its level in the cookies as well, for which the page waits for another process.
    ['var cookie = window.document.cookie', "var cookie = ''"],
    // Some devices write the decimal comma of their country. Without it 0,5 mm would measure 5 mm.
    ['String(numberStr).trim().replace(/[^0-9.', 'String(numberStr).trim().replace(",", ".").replace(/[^0-9.'],
    // Nobody reads texts from it, and it refuses images for a character set that it does not know.
    ['throw Error("Unsupported character set: ".concat(coding))', 'void 0'],
    // How long padding is, it asks the tag, which does not know.
    ['stream.increment(tagObj.length)', 'stream.increment(length)'],
    // After half a number it would take all that follows for something else.
    [
      'return this.readSingle(tagInfo, listener, options)',
      'var end = this.stream.offset + length; return this.readSingle(tagInfo, listener, options).then(() => void (this.stream.offset = end))',
    ],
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
  build: { target: 'chrome120', chunkSizeWarningLimit: 6000 },
})
