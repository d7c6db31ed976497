/**
 * Draws the stickers that come with the app. Their white rim makes them visible on any background. The pictures are
 * committed in `public/stickers/`. Run this after changing a drawing: `node scripts/stickers.js`.
 */

import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { findChromium, root } from './lib/run.js'

/**
 * `id` names both the folder and the manifest entry. `cover` is one of the files written below, so
 * it has to change along with the key `ok`.
 */
const PACK = { id: 'paodao', name: '跑到', cover: 'ok.png' }

const INK = '#1d1a14'
const PAPER = '#fffdfa'
const GREEN = '#0f766e'
const RED = '#d9482b'
const GOLD = '#eab23c'
const BLUE = '#8fc1dc'
/**
 * The drawing `sleep` repeats this value as a stroke colour, so the two have to change together.
 */
const SKIN = '#f3cfa6'
const GREY = '#d8d0c0'

/**
 * Without a fill, a path is only a line. Its colour and width come from the surrounding `svg`,
 * unless `more` sets them.
 */
const path = (d, fill = 'none', more = '') => `<path d="${d}" fill="${fill}" ${more}/>`
const circle = (x, y, r, fill = PAPER) => `<circle cx="${x}" cy="${y}" r="${r}" fill="${fill}"/>`
/**
 * Without a stroke, the radius is the exact size. A `circle` grows by half the line, 2.5 at a
 * width of 5.
 */
const dot = (x, y, r = 4) => `<circle cx="${x}" cy="${y}" r="${r}" fill="${INK}" stroke="none"/>`
/**
 * `more` comes after `radius`, so a box with extra attributes has to spell out its radius as well.
 */
const box = (x, y, width, height, fill = PAPER, radius = 8, more = '') =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}" fill="${fill}" ${more}/>`
/**
 * Turns clockwise for positive degrees, because y points down: the thumb in `ok` has its cuff
 * turned by -28, which tilts it to the left. The centre is in the coordinates of the surrounding
 * group.
 */
const turned = (degrees, x, y, ...parts) =>
  `<g transform="rotate(${degrees} ${x} ${y})">${parts.join('')}</g>`
const moved = (x, y, ...parts) => `<g transform="translate(${x} ${y})">${parts.join('')}</g>`
/**
 * `x` is the middle of the text and `y` its baseline. The size is a style and not an attribute,
 * because the style sheet's rule for `text` would win over an attribute and make everything 30px.
 */
const words = (text, x, y, size, fill = INK) =>
  `<text x="${x}" y="${y}" style="font-size: ${size}px" fill="${fill}" stroke="none">${text}</text>`

/**
 * Drawn from its own origin, with the sole at y 37, so that it has to be placed with `moved` or a
 * transform: `moved(104, 134, shoe())` puts the sole at 171.
 */
const shoe = (fill = RED) =>
  path('M0 30V8c0-6 10-8 14-3l8 9c6 6 22 6 30 10 6 3 7 8 6 13H4c-3 0-4-3-4-7Z', fill) +
  path('M-1 37h60') +
  path('M20 14l7-6M28 19l6-6')

/**
 * Centred on the origin, from -34 to 34 and from -26 to 26, so it scales and turns around its
 * middle. In `hug`, a scale of 1.5 makes it 102 × 78 around the point that it is moved to.
 */
const bib = (number, fill = PAPER) =>
  box(-34, -26, 68, 52, fill, 4) + dot(-26, -18, 2.5) + dot(26, -18, 2.5) + words(number, 0, 12, 30)

/**
 * Moving comes before scaling, so `x` and `y` stay in the sticker's own units whatever the size.
 * The outline scales along: at 1.7, a line of 5 becomes 8.5 wide.
 */
const drop = (x, y, size = 1) =>
  `<g transform="translate(${x} ${y}) scale(${size})">${path('M0-16C9-3 11 2 11 7a11 11 0 0 1-22 0C-11 2-9-3 0-16Z', BLUE)}</g>`

/**
 * A forearm 18 wide that rises from y 176, with a hand on top. `arm(36, 98)` ends at 78, and its
 * hand is centred at 72, which covers the open end. The lower end has no line, because the path
 * isn't closed.
 */
const arm = (x, height, fill = SKIN) =>
  path(`M${x - 9} 176V${176 - height}h18v${height}`, fill) + circle(x, 170 - height, 14, fill)

/** Each sticker's text, and the drawing above it, on 240 × 185 */
const STICKERS = {
  ok: [
    '收到',
    path('M96 180l8-62h36l8 62', SKIN) +
      turned(-28, 122, 74, box(38, 62, 172, 22, GREEN, 11), path('M60 62v22M188 62v22')) +
      path('M94 76c-3-14 10-22 22-18l26 6c12 3 14 12 12 20l-8 28c-3 12-14 16-24 14-14-2-24-14-28-50Z', SKIN) +
      path('M114 62l-3 22M128 64l-3 22M142 68l-4 20'),
  ],
  late: [
    '在路上了',
    path('M62 60l-18-18M178 60l18-18') +
      circle(120, 108, 66) +
      path('M82 160l-14 18M158 160l14 18M120 108V70M120 108l24 12') +
      path(
        'M40 96c12-34 40-56 82-54 40 2 66 22 74 56-14 4-24-4-30-14-28-18-62-18-90 0-8 12-22 18-36 12Z',
        GREEN,
      ) +
      circle(176, 52, 24, SKIN) +
      path('M168 50l8 3M182 48l7-2M172 62c5 3 10 2 13-1') +
      path('M154 40c4-18 34-24 44-4', INK),
  ],
  legs: [
    '腿没了',
    path('M70 118c-22 0-26-18-22-34l8-32h44l8 32c4 16 0 34-22 34Z', GREEN) +
      circle(78, 34, 24, SKIN) +
      path('M68 32l7 3M88 32l-6 3M70 46c5-4 11-4 15 0') +
      path('M50 66l-22 26M106 66l14 30', 'none', 'stroke-width="10"') +
      path('M58 122h40', 'none', 'stroke-dasharray="7 8"') +
      moved(104, 134, shoe()) +
      moved(168, 118, shoe()) +
      path('M124 134c-2-14 8-22 4-34M188 118c-2-14 8-20 4-32') +
      path('M88 160h-16M88 172h-24M154 148h-10'),
  ],
  rain: [
    '下雨也跑',
    drop(40, 52, 1.7) +
      drop(200, 44, 1.9) +
      drop(120, 24, 1.3) +
      drop(30, 136, 1.5) +
      drop(212, 130, 1.5) +
      path(
        'M112 98l-8 34 26 12 8 32M104 132l-30 14M126 84l30 16 18-12M112 88l-26 20 8 20',
        'none',
        'stroke-width="11"',
      ) +
      circle(128, 66, 21, SKIN) +
      path('M104 62c0-22 44-26 48 0l20 4c-22 6-50 4-68-4Z', GOLD) +
      path('M132 74c5 3 9 1 11-2') +
      dot(137, 65, 3),
  ],
  sleep: [
    '散了散了',
    box(20, 78, 200, 96, PAPER, 18) +
      path('M20 118c34-30 66-32 100-10s70 14 100-8v56c0 12-8 18-18 18H38c-10 0-18-6-18-18Z', GREEN) +
      path('M124 108V58', SKIN, 'stroke-width="30"') +
      path('M124 112V58', SKIN, 'stroke="#f3cfa6" stroke-width="20"') +
      turned(14, 128, 44, box(108, 12, 42, 66, INK, 8), box(114, 20, 30, 46, BLUE, 3, 'stroke="none"')) +
      path('M112 56c-6 0-8 6-4 9M110 44c-7 0-9 7-4 10') +
      words('z', 60, 62, 30) +
      words('Z', 40, 40, 40),
  ],
  noodles: [
    '跑完吃面',
    path('M78 44c-10-14 10-18 0-34M118 40c-10-14 10-18 0-34M158 44c-10-14 10-18 0-34') +
      path('M28 84h184c0 52-36 90-92 90s-92-38-92-90Z', RED) +
      path('M36 84c6-24 34-24 44-14 14-16 40-14 50 0 14-14 40-10 46 2 14-4 26 2 28 12Z', GOLD) +
      path('M60 84c0-12 16-12 16 0M96 84c0-16 20-16 20 0M140 84c0-14 18-14 18 0') +
      path('M150 74l56-56M166 78l52-48', 'none', 'stroke-width="7"') +
      moved(112, 128, bib('42')),
  ],
  slow: [
    '慢慢来',
    path('M58 150l-8 24h24l4-18M146 156l6 18h24l-8-26', '#7fae6b') +
      path('M34 146c0-56 34-86 78-86s80 32 80 86Z', GREEN) +
      path('M112 62v84M74 76l-16 70M152 78l16 68M44 112h138') +
      path('M184 132c2-22 8-40 24-44 18-2 24 16 18 28-6 14-20 22-38 26Z', '#7fae6b') +
      dot(212, 104) +
      path('M206 118c6 2 10 0 14-4') +
      path('M186 92c0-24 36-28 42-6l12 6c-18 6-40 6-54 0Z', GOLD) +
      path('M34 146c-8 0-14 4-18 10 8 2 16 0 22-4'),
  ],
  hug: [
    '抱抱',
    turned(-10, 82, 100, moved(82, 100, `<g transform="scale(1.5)">${bib('21', '#e6f0ec')}</g>`)) +
      turned(10, 158, 100, moved(158, 100, `<g transform="scale(1.5)">${bib('42')}</g>`)) +
      path('M70 136c28 22 72 22 100 0M172 70c-22-14-44-14-62-4', 'none', 'stroke-width="8"') +
      path('M120 44c-14-24-38-4-22 12l22 20 22-20c16-16-8-36-22-12Z', RED),
  ],
  watch: [
    '表没停',
    path('M34 178V92c0-16 12-26 28-26h26c10 0 16 6 18 16l14 60h70c14 0 20 10 20 20v16Z', GREY) +
      box(44, 26, 44, 40, GREY, 12) +
      path('M112 62l24-34h40l8 34M122 128l16 34h36l2-34', INK) +
      circle(148, 94, 40) +
      box(124, 76, 50, 36, '#d7ebe6', 6) +
      words('57:12', 149, 101, 18) +
      dot(138, 120, 3) +
      dot(160, 120, 3) +
      path('M144 124c3 3 7 3 10 0') +
      path('M70 72l96 78', 'none', `stroke="${GREEN}" stroke-width="9"`),
  ],
  plusone: [
    '+1',
    arm(36, 98) +
      arm(74, 118, '#e2b184') +
      arm(112, 104) +
      arm(150, 124, '#e2b184') +
      arm(188, 44) +
      path(
        'M28 72l2-18M38 70l2-20M66 52l2-18M76 50l2-20M104 66l2-18M114 64l2-20M142 46l2-18M152 44l2-20M184 126l1-12M191 125l1-13',
      ) +
      path('M14 178h212'),
  ],
  cat: [
    '先看猫',
    path('M0 96h240v84H0z', '#d97a5c', 'stroke="none"') +
      path('M0 96h240M0 138h240M0 180h240', 'none', `stroke="${PAPER}" stroke-width="5"`) +
      path('M50 150c-8-40 26-66 74-66 44 0 74 22 74 54 0 24-20 34-56 34H76c-14 0-24-8-26-22Z', GOLD) +
      path('M182 150c26 6 42-8 38-28-2-10-14-8-12 2 2 12-10 14-22 8Z', GOLD) +
      path('M44 76L40 38l26 18c8-3 20-3 28 0l26-18-4 38c8 26-10 46-36 46s-44-20-36-46Z', GOLD) +
      path(
        'M62 84c4-5 9-5 12 0M88 84c4-5 9-5 12 0M76 96l5 5 5-5M81 101v5M52 98l-18-3M52 104l-17 4M110 98l18-3M110 104l17 4',
      ) +
      path('M76 60v10M84 58v12M140 86l4 18M158 92l2 16'),
  ],
  done: [
    '收工',
    turned(-8, 80, 120, `<g transform="translate(12 66) scale(1.75)">${shoe()}</g>`) +
      turned(6, 170, 130, `<g transform="translate(124 96) scale(1.75)">${shoe(GREEN)}</g>`) +
      path(
        'M56 92c-20-30 12-44 18-22M58 92c8-36 40-24 26-4M168 124c-16-30 16-42 20-20M170 122c12-30 40-18 24 0',
      ),
  ],
}

/**
 * Embedded into each page as base64, so the font needs no address to load from. It is read before
 * the browser starts, so a missing package fails early.
 */
const font = readFileSync(
  join(
    root,
    'node_modules/@fontsource/noto-serif-sc/files/noto-serif-sc-chinese-simplified-700-normal.woff2',
  ),
  'base64',
)

/**
 * The rim is the drawing's own shape, widened by 5 units, filled with paper colour and laid
 * beneath the drawing. The view box leaves 6 units on each side for it, so 252 units are shown on
 * 240 pixels. The filter area is larger than the drawing, as lines and rim would otherwise be cut
 * off at its edge. The label stands below the drawing, with its baseline at 226.
 */
const draw = ([text, drawing]) => `
  <style>
    @font-face { font-family: Words; src: url(data:font/woff2;base64,${font}); font-weight: 700 }
    body { margin: 0 }
    text { font: 700 30px Words, sans-serif; text-anchor: middle }
  </style>
  <svg viewBox="-6 -6 252 252" width="240" height="240" stroke="${INK}" stroke-width="5" stroke-linecap="round" stroke-linejoin="round">
    <filter id="rim" x="-10%" y="-10%" width="120%" height="120%">
      <feMorphology in="SourceAlpha" operator="dilate" radius="5" result="wide"/>
      <feFlood flood-color="${PAPER}"/><feComposite in2="wide" operator="in" result="paper"/>
      <feMerge><feMergeNode in="paper"/><feMergeNode in="SourceGraphic"/></feMerge>
    </filter>
    <g filter="url(#rim)">${drawing}${words(text, 120, 226, 40)}</g>
  </svg>`

const folder = join(root, 'public/stickers')
// Also creates `public/stickers`, where the manifest goes, and accepts folders that are already
// there.
mkdirSync(join(folder, PACK.id), { recursive: true })
const browser = await chromium.launch({ executablePath: findChromium() })
/**
 * As large as the `svg`, so the screenshot of the window is exactly the sticker.
 */
const page = await browser.newPage({ viewport: { width: 240, height: 240 } })
// The key becomes the file name. One page serves for all stickers, as each `setContent` replaces
// the one before.
for (const [name, sticker] of Object.entries(STICKERS)) {
  await page.setContent(draw(sticker))
  // A picture taken before the font is ready could show the label in the fallback font.
  await page.evaluate(() => document.fonts.ready)
  // Leaves everything outside the rim transparent, where a screenshot would otherwise be white.
  writeFileSync(join(folder, PACK.id, `${name}.png`), await page.screenshot({ omitBackground: true }))
}
await browser.close()

/**
 * The order of the keys in `STICKERS` is the order in the manifest.
 */
const stickers = Object.keys(STICKERS).map((name) => `${name}.png`)
// Replaces the whole manifest, so a second pack has to be added to this list and not to the file.
writeFileSync(
  join(folder, 'manifest.json'),
  `${JSON.stringify({ packs: [{ ...PACK, stickers }] }, null, 2)}\n`,
)
