// Draws all icon files of the product from its mark: node --import tsx scripts/renderIcons.ts
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { findChromium } from './findChromium'

const PUBLIC_DIR = join(import.meta.dirname, '..', 'public')

/** A square background. The systems that show the icon cut its corners themselves. */
const SQUARE = 'rect { rx: 0 }'
/** Small enough in the middle that any mask leaves the sign whole. */
const MASKABLE = `${SQUARE} g { transform: scale(0.74); transform-origin: center }`

const PNG_FILES = [
  { name: 'halvo-logo-play-store.png', size: 256, css: SQUARE },
  { name: 'halvo-desktop-icon.png', size: 512, css: '' },
  { name: 'halvo-icon-192.png', size: 192, css: '' },
  { name: 'halvo-icon-maskable.png', size: 512, css: MASKABLE },
  { name: 'halvo-touch-icon.png', size: 180, css: SQUARE },
]
const FAVICON_SIZES = [16, 32, 48]

async function drawPng(page: Page, mark: string, size: number, css: string): Promise<Buffer> {
  await page.setViewportSize({ width: size, height: size })
  await page.setContent(
    `<style>body { margin: 0 } svg { display: block; width: 100vw; height: 100vh } ${css}</style>${mark}`,
  )
  return page.screenshot({ omitBackground: true })
}

/** An icon file is a table of contents (16 bytes for each picture) followed by the pictures. */
function packIco(pictures: readonly { size: number; png: Buffer }[]): Buffer {
  const header = Buffer.alloc(6 + 16 * pictures.length)
  header.writeUInt16LE(1, 2)
  header.writeUInt16LE(pictures.length, 4)
  let offset = header.length
  for (const [index, { size, png }] of pictures.entries()) {
    const entry = 6 + 16 * index
    header.writeUInt8(size, entry)
    header.writeUInt8(size, entry + 1)
    header.writeUInt16LE(1, entry + 4)
    header.writeUInt16LE(32, entry + 6)
    header.writeUInt32LE(png.length, entry + 8)
    header.writeUInt32LE(offset, entry + 12)
    offset += png.length
  }
  return Buffer.concat([header, ...pictures.map(({ png }) => png)])
}

const mark = await readFile(join(PUBLIC_DIR, 'halvo-mark.svg'), 'utf8')
const browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] })
try {
  const page = await browser.newPage()
  for (const { name, size, css } of PNG_FILES) {
    await writeFile(join(PUBLIC_DIR, name), await drawPng(page, mark, size, css))
  }
  const pictures = []
  for (const size of FAVICON_SIZES) pictures.push({ size, png: await drawPng(page, mark, size, '') })
  await writeFile(join(PUBLIC_DIR, 'favicon.ico'), packIco(pictures))
} finally {
  await browser.close()
}
