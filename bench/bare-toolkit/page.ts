/** Shows a series with the imaging toolkit and as little else as possible. The program's own pages are compared with this one. */
import { Enums, eventTarget, getRenderingEngine, imageLoader, init as initCore, RenderingEngine, volumeLoader, type Types } from '@cornerstonejs/core'
import { init as initLoader, prefetchPart10Instance, wadouri } from '@cornerstonejs/dicom-image-loader'
import { addTool, Enums as ToolEnums, init as initTools, StackScrollTool, ToolGroupManager } from '@cornerstonejs/tools'

initCore()
initTools()
initLoader({ maxWebWorkers: 4 })

export type BareToolkit = {
  readFile(path: string): Promise<Uint8Array>
  /** Shows the first image in an element of this size. */
  open(paths: readonly string[], width: number, height: number): Promise<void>
  /** Loads all images. */
  fill(): Promise<void>
  /** Makes a volume of all images and shows it from the side. */
  showPlane(): Promise<void>
  /** Shows the volume in three planes, each in an element of this size. */
  showPlanes(width: number, height: number): Promise<void>
}

/**
 * Filled by open and read by fill and loadVolume, so open has to come before either of them. Until
 * then the list is empty and fill would load nothing.
 */
let imageIds: string[] = []

const toolkit: BareToolkit = {
  async readFile(path) {
    // The whole query string is the path, without a key. Encoding keeps characters such as & and #
    // part of it: /tmp/S1/a.dcm is asked for as /file?%2Ftmp%2FS1%2Fa.dcm.
    const response = await fetch(`/file?${encodeURIComponent(path)}`)
    return new Uint8Array(await response.arrayBuffer())
  },
  async open(paths, width, height) {
    const readAndDecode = async (imageId: string) => {
      // The number after the colon is the index into paths, so dicomfile:12 reads paths[12]. The
      // call goes through the toolkit object because the probe in viewing.ts replaces its readFile
      // to time the reads; a direct call to a local function would escape the measurement.
      const bytes = await toolkit.readFile(paths[Number(imageId.split(':')[1])]!)
      // The load below is given nothing but the id, so the bytes must have been handed over under
      // that id first.
      await prefetchPart10Instance(imageId, bytes.buffer as ArrayBuffer)
      return (await wadouri.loadImageFromNaturalizedMetadata(imageId).promise) as Types.IImage & Record<string, unknown>
    }
    imageLoader.registerImageLoader('dicomfile', (imageId) => ({ promise: readAndDecode(imageId) }))
    imageIds = paths.map((_, index) => `dicomfile:${index}`)

    const element = document.createElement('div')
    element.style.cssText = `width: ${width}px; height: ${height}px`
    document.body.append(element)
    const engine = new RenderingEngine('engine')
    engine.enableElement({ viewportId: 'stack', element, type: Enums.ViewportType.STACK })
    // A tool has to be known to the library before a group can take it by its name.
    addTool(StackScrollTool)
    const tools = ToolGroupManager.createToolGroup('tools')!
    tools.addTool(StackScrollTool.toolName)
    tools.setToolActive(StackScrollTool.toolName, { bindings: [{ mouseButton: ToolEnums.MouseBindings.Wheel }] })
    // Joins the group to the viewport by the two ids given above. showPlane and showIn look the
    // engine up by the same id.
    tools.addViewport('stack', 'engine')
    await (engine.getViewport('stack') as Types.IStackViewport).setStack(imageIds)
  },
  async fill() {
    // The copy is reversed because pop takes from the end: ids 0, 1, 2 become 2, 1, 0, and 0 is
    // loaded first. imageIds itself stays in order for the volume.
    const left = imageIds.toReversed()
    const lane = async () => {
      for (let id = left.pop(); id; id = left.pop()) await imageLoader.loadAndCacheImage(id)
    }
    // Six lanes share one list. Taking an id is synchronous, so no two lanes get the same one, and
    // a lane that finishes early takes more.
    await Promise.all(Array.from({ length: 6 }, lane))
  },
  async showPlane() {
    await loadVolume()
    // Uses the element and the id of the stack again, so the side view takes the place of the
    // stack instead of standing beside it.
    await showIn(getRenderingEngine('engine')!.getViewport('stack').element, 'stack', Enums.OrientationAxis.SAGITTAL)
  },
  async showPlanes(width, height) {
    await loadVolume()
    const planes = [Enums.OrientationAxis.AXIAL, Enums.OrientationAxis.SAGITTAL, Enums.OrientationAxis.CORONAL]
    // Each orientation also serves as the id of its viewport, which keeps the three apart in the
    // one engine.
    await Promise.all(planes.map((plane) => {
      const element = document.createElement('div')
      element.style.cssText = `width: ${width}px; height: ${height}px`
      document.body.append(element)
      return showIn(element, plane, plane)
    }))
  },
}

async function loadVolume(): Promise<void> {
  const volume = await volumeLoader.createAndCacheVolume('volume', { imageIds })
  // The listener is added before the load starts, so that the event cannot be missed. It takes the
  // event of any volume, which is enough while one volume is loaded at a time.
  const isFilled = new Promise((resolve) => eventTarget.addEventListener(Enums.Events.IMAGE_VOLUME_LOADING_COMPLETED, resolve))
  volume.load()
  await isFilled
}

async function showIn(element: HTMLDivElement, viewportId: string, orientation: Enums.OrientationAxis): Promise<void> {
  const engine = getRenderingEngine('engine')!
  engine.enableElement({ viewportId, element, type: Enums.ViewportType.ORTHOGRAPHIC, defaultOptions: { orientation } })
  const viewport = engine.getViewport(viewportId) as Types.IVolumeViewport
  // Refers to the volume by the id that loadVolume gave it, so loadVolume must have finished
  // before.
  await viewport.setVolumes([{ volumeId: 'volume' }])
  // Settles with the next image drawn in this element. The listener comes before the render call
  // for the same reason as in loadVolume.
  await new Promise((resolve) => {
    element.addEventListener(Enums.Events.IMAGE_RENDERED, resolve, { once: true })
    viewport.render()
  })
}
// Makes the toolkit reachable for scripts that the benchmarks evaluate in the page. They wait for
// this name to appear, so it is set after the libraries are initialised.
Object.assign(globalThis, { toolkit })
