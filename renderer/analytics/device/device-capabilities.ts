/** Describes the computer in coarse terms, so that the makers of the program know what it has to run on. */
import { currentTheme } from '../../ui/index.ts'
import { bucketCores, bucketDeviceMemoryGb, bucketDpr, bucketScreenWidth } from '../events/buckets.ts'
import type { EventProperties } from '../events/event-table.ts'
import { classifyGpuVendor, getGpuClass, probeGpu } from './gpu-class.ts'

const H264 = 'avc1.42E01E'
const HEVC = 'hev1.1.6.L93.B0'
const SIZE = { width: 640, height: 480 }

/** A question to the browser that fails counts as a no. */
async function canUse(ask: () => Promise<{ readonly supported?: boolean }>): Promise<boolean> {
  // Both outcomes end in a boolean, so one failed question cannot reject the `Promise.all` below.
  // Callers pass async functions: where `VideoDecoder` does not exist, the error becomes a
  // rejected promise, and thus false.
  return ask().then(({ supported }) => supported === true, () => false)
}

const canDecode = (codec: string) =>
  canUse(async () => VideoDecoder.isConfigSupported({ codec, codedWidth: SIZE.width, codedHeight: SIZE.height }))

export function classifyWindowsMajor(release: string) {
  // Without three numbers nothing matches: "10.0" leaves `major` undefined and gives "other".
  const [, major, build] = /(\d+)\.\d+\.(\d+)/.exec(release) ?? []
  if (major !== '10') return 'other'
  // Windows 11 still calls itself 10.0, so only the build tells the two apart: 10.0.22000 gives
  // "11", 10.0.21999 gives "10".
  return Number(build) >= 22_000 ? '11' : '10'
}

export async function collectDeviceCapabilities(): Promise<EventProperties<'device_capabilities'>> {
  const { hasWebgl2, renderer } = probeGpu()
  // A failure of `getOsRelease` rejects the whole collection, unlike the codec questions.
  const [canEncodeH264, canDecodeH264, canDecodeHevc, release] = await Promise.all([
    canUse(async () => VideoEncoder.isConfigSupported({ codec: H264, ...SIZE, bitrate: 1_000_000, framerate: 30 })),
    canDecode(H264),
    canDecode(HEVC),
    vexa.getOsRelease(),
  ])
  // The cast is needed because TypeScript's `Navigator` lacks this property. Browsers without it
  // give undefined, which becomes "unknown".
  const { deviceMemory } = navigator as Navigator & { readonly deviceMemory?: number }
  return {
    webgl2: hasWebgl2,
    webcodecs_h264_encode: canEncodeH264,
    webcodecs_h264_decode: canDecodeH264,
    webcodecs_hevc_decode: canDecodeHevc,
    gpu_vendor: hasWebgl2 ? classifyGpuVendor(renderer) : 'unknown',
    gpu_class: getGpuClass(),
    memory_bucket: bucketDeviceMemoryGb(deviceMemory),
    cores_bucket: bucketCores(navigator.hardwareConcurrency),
    screen_width_bucket: bucketScreenWidth(screen.width),
    dpr_bucket: bucketDpr(devicePixelRatio),
    theme: currentTheme(),
    windows_major: classifyWindowsMajor(release),
  }
}
