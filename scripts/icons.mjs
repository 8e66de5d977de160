/** `node scripts/icons.mjs` makes the packaged program's icons for Windows and macOS anew from public/icon.svg. */
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { prepareBrowser, prepareProgram, root } from './prepare.mjs'

const WINDOWS_SIZES = [16, 24, 32, 48, 64, 256]
/** macOS knows the size of a picture by its type. */
const MAC_SIZES = { ic07: 128, ic08: 256, ic09: 512, ic10: 1024 }

async function draw(sizes) {
  const { chromium } = await import('playwright-core')
  const browser = await chromium.launch({ executablePath: await prepareBrowser(), args: ['--no-sandbox'] })
  const page = await browser.newPage()
  const svg = readFileSync(path.join(root, 'public/icon.svg'), 'base64')
  const pictures = new Map()
  for (const size of sizes) {
    await page.setViewportSize({ width: size, height: size })
    await page.setContent(`<style>body { margin: 0 } img { display: block }</style><img width="${size}" src="data:image/svg+xml;base64,${svg}">`)
    pictures.set(size, await page.screenshot({ omitBackground: true }))
  }
  await browser.close()
  return pictures
}

/** A list of pictures with their sizes and places, and then the pictures. */
function windowsIcon(pictures) {
  const head = Buffer.alloc(6 + 16 * pictures.length)
  head.writeUInt16LE(1, 2)
  head.writeUInt16LE(pictures.length, 4)
  let at = head.length
  for (const [index, [size, picture]] of pictures.entries()) {
    // A size of 256 is written as 0. Each picture has one plane of 32 bits.
    head.set([size % 256, size % 256, 0, 0, 1, 0, 32, 0], 6 + 16 * index)
    head.writeUInt32LE(picture.length, 14 + 16 * index)
    head.writeUInt32LE(at, 18 + 16 * index)
    at += picture.length
  }
  return Buffer.concat([head, ...pictures.map(([, picture]) => picture)])
}

/** Each part begins with its type and its length, and so does the whole. */
function macPart(type, ...contents) {
  const head = Buffer.alloc(8)
  head.write(type)
  head.writeUInt32BE(8 + contents.reduce((sum, { length }) => sum + length, 0), 4)
  return Buffer.concat([head, ...contents])
}

await prepareProgram()
const pictures = await draw(new Set([...WINDOWS_SIZES, ...Object.values(MAC_SIZES)]))
writeFileSync(path.join(root, 'resources/icon.ico'), windowsIcon(WINDOWS_SIZES.map((size) => [size, pictures.get(size)])))
writeFileSync(path.join(root, 'resources/icon.icns'), macPart('icns', ...Object.entries(MAC_SIZES).map(([type, size]) => macPart(type, pictures.get(size)))))
