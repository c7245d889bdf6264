// Draws the tray icons of all platforms from the brand's picture. Run after that has changed: npx tsx desktop/draw-tray-icons.ts
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { chromium } from 'playwright-core'
import { readPng } from './shells/chromium/png'

const assets = path.resolve(import.meta.dirname, '../buildAssets')
const picture = readFileSync(path.join(assets, 'pictures/icon.svg'), 'utf8')
/**
 * The keys become part of the file names, the values are the CSS colours of the badge. An empty
 * colour draws none.
 */
const BADGES = { '': '', '-red': '#e5393f', '-grey': '#8796a3' }

const browser = await chromium.launch({ executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium' })
const page = await browser.newPage()

/**
 * Lets the browser lay the icon out at the wanted size and takes a screenshot of it. All calls
 * share one page, so each must be awaited before the next begins. In white or black the picture
 * only serves as a luminance mask: its white parts show the colour, its black ones stay
 * transparent.
 */
async function draw(size: number, badge: string, look: 'colour' | 'white' | 'black' = 'colour'): Promise<Buffer> {
  // One colour: the letter is cut out of the bubble.
  const svg =
    look === 'colour' ? picture : picture.replace('stroke="#fff"', 'stroke="#000"').replace(/stop-color="[^"]*"/g, 'stop-color="#fff"')
  const shape = `url('data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}')`
  // The percentages count from the centre to the farthest corner. At 48 pixels that is about 51,
  // so the hole has a radius of about 16, while the badge's is 11: a gap of nearly 5 pixels.
  const cut = badge ? 'radial-gradient(circle at 75% 75%, transparent 31%, #000 32%)' : 'linear-gradient(#000, #000)'
  // The badge covers a quarter, with a gap around it, so that it reads on any panel.
  const icon =
    look === 'colour'
      ? `<i style="background:${shape} 0 0/100%;mask:${cut}"></i>`
      : `<i style="background:${look};mask:${shape} 0 0/100% luminance, ${cut};mask-composite:intersect"></i>`
  await page.setViewportSize({ width: size, height: size })
  await page.setContent(
    `<style>*{margin:0}i,b{position:fixed;inset:0}b{inset:52% 2% 2% 52%;border-radius:50%;background:${badge}}</style>${icon}${badge && '<b></b>'}`,
  )
  return page.screenshot({ omitBackground: true })
}

/** Several sizes in one file, as plain bitmaps, which every Windows reads. */
function ico(pictures: readonly Buffer[]): Buffer {
  const bitmaps = pictures.map((file) => {
    const { width, height, pixels } = readPng(file)
    const head = Buffer.alloc(40)
    head.writeUInt32LE(40, 0)
    head.writeInt32LE(width, 4)
    head.writeInt32LE(height * 2, 8) // with the mask
    head.writeUInt16LE(1, 12)
    head.writeUInt16LE(32, 14)
    const rows = Buffer.alloc(pixels.length)
    for (let y = 0; y < height; y++)
      for (let x = 0; x < width; x++) {
        // Bitmaps store the bottom row first and blue before red. With a height of 16, row 0 is
        // read from row 15.
        const from = ((height - 1 - y) * width + x) * 4
        rows.set([pixels[from + 2]!, pixels[from + 1]!, pixels[from]!, pixels[from + 3]!], (y * width + x) * 4)
      }
    // One bit per pixel, each row filled up to 4 bytes: a width of 48 takes 8. All bits stay 0,
    // which leaves transparency to the alpha channel.
    const mask = Buffer.alloc(Math.ceil(width / 32) * 4 * height)
    return { width, bytes: Buffer.concat([head, rows, mask]) }
  })
  const directory = Buffer.alloc(6 + bitmaps.length * 16)
  directory.writeUInt16LE(1, 2)
  directory.writeUInt16LE(bitmaps.length, 4)
  // Offsets count from the start of the file: with four pictures the first bitmap begins at 6 + 4
  // × 16 = 70.
  let at = directory.length
  bitmaps.forEach(({ width, bytes }, index) => {
    const entry = 6 + index * 16
    // The width stands for the height too, as the icons are square. Each takes a single byte, so
    // sizes must stay below 256.
    directory.set([width, width, 0, 0, 1, 0, 32, 0], entry)
    directory.writeUInt32LE(bytes.length, entry + 8)
    directory.writeUInt32LE(at, entry + 12)
    at += bytes.length
  })
  return Buffer.concat([directory, ...bitmaps.map(({ bytes }) => bytes)])
}

for (const folder of ['win', 'mac', 'linux']) mkdirSync(path.join(assets, folder), { recursive: true })
const write = (name: string, bytes: Buffer) => writeFileSync(path.join(assets, name), bytes)
for (const [name, colour] of Object.entries(BADGES)) {
  write(`linux/trayicon${name}.png`, await draw(48, colour))
  const sizes: Buffer[] = []
  for (const size of [16, 24, 32, 48]) sizes.push(await draw(size, colour))
  write(`win/trayicon${name}.ico`, ico(sizes))
  for (const [appearance, look] of [
    ['dark', 'white'],
    ['light', 'black'],
  ] as const) {
    write(`mac/trayicon-${appearance}${name}.png`, await draw(18, colour, look))
    write(`mac/trayicon-${appearance}${name}@2x.png`, await draw(36, colour, look))
  }
}
await browser.close()
