import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

const decoders = ['charls/decodewasmjs', 'openjpeg/decodewasmjs', 'libjpeg-turbo-8bit/decodewasmjs', 'openjph/wasmjs', 'libjxl/decodewasmjs']

export default defineConfig({
  plugins: [react()],
  resolve: {
    // The XML reader of vtk.js asks for it while loading; bundled it breaks every page, and nothing here reads XML.
    alias: { xmlbuilder2: 'data:text/javascript,export const create = undefined' },
  },
  worker: { format: 'es' },
  // Without these the development server leaves the decode workers waiting for their parts.
  optimizeDeps: {
    exclude: ['@cornerstonejs/dicom-image-loader'],
    include: ['dicom-parser', ...decoders.map((decoder) => `@cornerstonejs/codec-${decoder}`)],
  },
  build: { target: 'chrome120', chunkSizeWarningLimit: 6000 },
})
