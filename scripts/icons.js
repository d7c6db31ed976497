/**
 * Draws the product's icons from its logo: three bars, two filled and one hatched like a planned session. The pictures
 * are committed in `public/`. Run this after changing the logo: `node scripts/icons.js`.
 */

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { findChromium, root } from './lib/run.js'

const mark = (color) =>
  `<path d="M3 14h5v7H3zM9.5 8.5h5V21h-5z" fill="${color}"/>` +
  `<path d="M16.7 3.7h3.6v16.6h-3.6zM16.7 8.3l3.6-3.6M16.7 11.6l3.6-3.6M16.7 14.9l3.6-3.6M16.7 18.2l3.6-3.6" fill="none" stroke="${color}" stroke-width="1.3"/>`

/** The logo on a green tile; it takes up `share` of the tile's width. */
function tile({ share, radius = 0 }) {
  const scale = (512 * share) / 18
  const offset = 256 - 12 * scale
  return (
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 512 512">' +
    `<rect width="512" height="512" rx="${radius}" fill="#0f766e"/>` +
    `<g transform="translate(${offset} ${offset}) scale(${scale})">${mark('#fffdfa')}</g></svg>\n`
  )
}

const icons = join(root, 'public/icons')
const rounded = tile({ share: 0.6, radius: 112 })
mkdirSync(icons, { recursive: true })
writeFileSync(join(icons, 'strivon-icon.svg'), rounded)
writeFileSync(join(root, 'public/favicon.svg'), tile({ share: 0.72, radius: 96 }))
writeFileSync(
  join(icons, 'strivon-mark.svg'),
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24">${mark('#1d1a14')}</svg>\n`,
)

const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage()
async function picture(svg, size) {
  await page.setViewportSize({ width: size, height: size })
  await page.setContent(`<style>body{margin:0}svg{display:block;width:100vw}</style>${svg}`)
  return page.screenshot({ omitBackground: true })
}

for (const size of [512, 216, 192, 180, 150]) {
  writeFileSync(join(icons, `strivon-${size}.png`), await picture(tile({ share: 0.6 }), size))
}
// Some phones crop this icon to a circle.
writeFileSync(join(icons, 'strivon-maskable-512.png'), await picture(tile({ share: 0.48 }), 512))

const small = await picture(tile({ share: 0.76, radius: 96 }), 32)
// An ICO file is a list of pictures; this one has a single entry.
const header = Buffer.alloc(22)
header.writeUInt16LE(1, 2)
header.writeUInt16LE(1, 4)
header.set([32, 32], 6)
header.writeUInt16LE(1, 10)
header.writeUInt16LE(32, 12)
header.writeUInt32LE(small.length, 14)
header.writeUInt32LE(header.length, 18)
writeFileSync(join(root, 'public/favicon.ico'), Buffer.concat([header, small]))
await browser.close()
