/**
 * Saves the slices of a cell as a video. Each frame says itself when it is shown, so that encoding need not wait for
 * real time. The file is sent to the host while it grows, so that it never has to fit into memory.
 */
import { Output, StreamTarget, VideoSample, VideoSampleSource, type StreamTargetChunk } from 'mediabunny'
import { untilAborted } from '#shared/until-aborted.ts'
import { clipsOf, type Cell } from '../../viewer/index.ts'
import { fileFilter } from '../formats/file-format.ts'
import { VIDEO_FORMATS } from '../formats/video-formats.ts'
import { fpsFor } from '../job/export-cells.ts'
import { ExportFailure, fromHost } from '../job/export-failure.ts'
import type { ExportJob, SavedReply } from '../job/export-job.ts'
import { inExportSession } from './export-session.ts'
import { seriesPictures, type SlicePicture } from './series-pictures.ts'
import { videoEncoding } from './video-encoding.ts'

const CHUNK_BYTES = 2 * 1024 * 1024

/** Many players take each film for one of television's range. Of the full range, they show the darkest greys black and the lightest white. */
const COLOR_SPACE = { primaries: 'bt709', transfer: 'iec61966-2-1', matrix: 'rgb', fullRange: false } as const

type Film = {
  add(picture: SlicePicture, fps: number): Promise<void>
  finish(): Promise<void>
  drop(): Promise<void>
}

/** Where all images stand for the same time, the file says so, or players would not know how long the last one stands. */
async function beginFilm({ picture: { width, height }, total }: SlicePicture, { settings }: ExportJob, fps: number, isSteady: boolean, sessionId: string): Promise<Film> {
  const { videoFormat } = settings
  const encoding = await videoEncoding(videoFormat, { width, height, fps })
  const { container, unsupported } = VIDEO_FORMATS[videoFormat]
  if (!encoding) throw new ExportFailure(unsupported)
  let hasBegun = false
  const source = new VideoSampleSource({ ...encoding, onEncodedPacket: () => void (hasBegun = true) })
  const toHost = new WritableStream<StreamTargetChunk>({
    write: ({ data, position }) => fromHost(vexa.writeVideoChunk({ sessionId, position, data })),
  })
  const output = new Output({
    format: await container(),
    target: new StreamTarget(toHost, { chunked: true, chunkSize: CHUNK_BYTES }),
  })
  output.addVideoTrack(source, { maximumPacketCount: total, ...(isSteady && { frameRate: fps }) })
  await output.start()
  /** Some encoders promise that they can do it, and fail at the first image. */
  const orUnsupported = (encoded: Promise<void>) =>
    encoded.catch((error: unknown) => {
      if (hasBegun || error instanceof ExportFailure) throw error
      console.error('The encoder failed at once:', error)
      throw new ExportFailure(unsupported)
    })
  let timestamp = 0
  return {
    async add({ picture }, ownFps) {
      const frame = { format: 'RGBX', codedWidth: width, codedHeight: height, colorSpace: COLOR_SPACE, timestamp, duration: 1 / ownFps } as const
      timestamp += frame.duration
      const sample = new VideoSample(picture.data, frame)
      await orUnsupported(source.add(sample)).finally(() => sample.close())
    },
    finish: () => orUnsupported(output.finalize()),
    drop: () => output.cancel(),
  }
}

export function saveVideo(cell: Cell, name: string, job: ExportJob): Promise<SavedReply> {
  const { settings, signal, report } = job
  // In a series of clips each has a rate of its own, unless the user wants another.
  const isSteady = settings.fps !== undefined || new Set(clipsOf(cell.loader.state.getState().frames)).size === 1
  return inExportSession(async (sessionId) => {
    let film: Film | undefined
    try {
      for await (const picture of seriesPictures(cell, job)) {
        const fps = settings.fps ?? fpsFor(cell)
        film ??= await beginFilm(picture, job, fps, isSteady, sessionId)
        await film.add(picture, fps)
        const { slice: current, total } = picture
        report({ current, total, label: (t) => t('exportProgress.encodingVideo', { current, total }) })
      }
      signal.throwIfAborted()
      await film!.finish()
    } catch (error) {
      await film?.drop().catch(() => {
        // If the encoder itself has failed, closing it fails again. The first error is the one to report.
      })
      throw error
    }
    const format = VIDEO_FORMATS[settings.videoFormat]
    const file = { defaultName: `${name}_series.${format.extensions[0]}`, filters: [fileFilter(format)] }
    return untilAborted(signal, fromHost(vexa.finalizeVideoExport(sessionId, file)))
  })
}
