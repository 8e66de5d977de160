/** The browser's settings for drawing. They differ where the processor draws: in virtual machines, by remote desktop, without a graphics card. */
import { existsSync } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import type { DevTools } from './devtools-pipe.ts'
import { testSetting, testsWithFewProcesses } from './test-setting.ts'

const DRAWN_BY_PROCESSOR = /swiftshader|llvmpipe|microsoft basic render/i
/** The answer takes work, which would delay the first images if it were asked for at once. */
const ASK_AFTER_MS = 20_000

const noteOf = (profileFolder: string) => path.join(profileFolder, 'drawn-by-processor')

export function graphicsFlags(profileFolder: string): string[] {
  const noDevice = process.platform === 'linux' && !existsSync('/dev/dri')
  // The browser blames the page for a crash of the graphics process, and would give it no new graphics context afterwards.
  const flags = ['--enable-unsafe-swiftshader', '--disable-domain-blocking-for-3d-apis']
  // For each change, be it a number beside the mouse, the browser's graphics draw the whole window anew. xrdp then sends all of it.
  if (process.env.XRDP_SESSION) flags.push('--disable-gpu-compositing')
  if (!noDevice && !existsSync(noteOf(profileFolder))) return flags
  // Smoothed edges quadruple the work of the processor, and images do not need them.
  flags.push('--webgl-antialiasing-mode=none')
  // To draw lines and text, the software driver first compiles a program for each kind. The browser's own drawing does not.
  flags.push('--disable-gpu-rasterization')
  // After three crashes of the graphics process the browser lets the processor draw. Where it draws already, the browser
  // would give up drawing.
  flags.push('--disable-gpu-process-crash-limit')
  // The faster of the two software drivers is on the browser's blocklist. With a device, the list may hold a card that draws wrongly.
  if (noDevice) flags.push('--ignore-gpu-blocklist')
  if (noDevice && testSetting() === 'headless') flags.push('--use-angle=gl-egl')
  // To put the page together without the driver takes a fifth less of the processor, but the images come later.
  if (noDevice && testsWithFewProcesses()) flags.push('--disable-gpu-compositing')
  return flags
}

/** Notes for the next start whether the processor draws. Most systems tell that only through a running browser. */
export function noteGraphics({ send }: DevTools, profileFolder: string): void {
  const note = async () => {
    const { gpu } = await send('SystemInfo.getInfo')
    const { glRenderer = '' } = (gpu.auxAttributes ?? {}) as { glRenderer?: string }
    if (DRAWN_BY_PROCESSOR.test(glRenderer)) await writeFile(noteOf(profileFolder), '')
    else await rm(noteOf(profileFolder), { force: true })
  }
  // Without the note, the next start only draws more slowly.
  setTimeout(() => void note().catch(() => {}), ASK_AFTER_MS).unref()
}
