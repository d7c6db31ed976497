/*
 * Draws an SVG picture from a caption and stores it as an image attachment. Words in the caption
 * choose the sky and the objects, while the sum of its characters seeds the sizes and positions
 * that vary. `samplePhotoOf` is the way in; the helpers only return markup, which `draw` layers
 * from back to front.
 */
import type { ChatAttachment } from '../../src/lib/api/talk.ts'
import { storeBytes } from '../files.ts'
import { seededRandom } from '../random.ts'
import type { World } from '../world.ts'
import { newAttachmentId } from './uploads.ts'

/** Photos by the sample people, drawn from their captions */

const WIDTH = 720
const HEIGHT = 540

/**
 * The first match wins, so the order counts: 晚霞 also contains 晚, and would get the dark sky if the
 * third row came before the second.
 */
const LIGHTS: readonly [words: RegExp, above: string, below: string][] = [
  [/雾/, '#c9cfcd', '#e4e6e2'],
  [/日落|剪影|晚霞|影子/, '#d98b5f', '#f3d3a4'],
  [/灯|晚|夜/, '#26323c', '#5d6470'],
  [/早|平|船/, '#bcd0d6', '#f2ead9'],
]

/**
 * `y` is the deck; each tower rises 156 above it, with cables that reach the deck 150 to either
 * side.
 */
const bridge = (y: number) =>
  `<g fill="none" stroke="#38423f" stroke-width="4"><path d="M0 ${y}H${WIDTH}"/>${[180, 520]
    .map((x) => `<path d="M${x - 150} ${y}L${x} ${y - 150}L${x + 150} ${y}M${x} ${y - 156}V${y + 20}"/>`)
    .join('')}</g>`
const boat = (x: number, y: number) =>
  `<path d="M${x} ${y}h90l-16 18h-58zM${x + 44} ${y}v-46l30 40z" fill="#2c3634"/>`
/**
 * The origin is near the feet: at size 1 the head reaches 51 above `y` and the legs 4 below it.
 */
const runner = (x: number, y: number, size: number) =>
  `<g transform="translate(${x} ${y}) scale(${size})" fill="#1f2523" stroke="#1f2523" stroke-width="6" stroke-linecap="round" stroke-linejoin="round"><circle cy="-44" r="7"/><path fill="none" d="M0-36V-16L-10 4M0-16L12-2M-12-24L0-32L11-22"/></g>`

function draw(caption: string): string {
  const random = seededRandom([...caption].reduce((sum, sign) => sum + sign.codePointAt(0)!, 0))
  const [, above, below] = LIGHTS.find(([words]) => words.test(caption)) ?? [null, '#cddcdf', '#eef0e6']
  // Between 281 and 335, from the top of the picture. Later draws from `random` depend on this one
  // coming first.
  const water = Math.round(HEIGHT * random.between(0.52, 0.62))
  const isEmpty = /没有人|江面/.test(caption)
  // Nine runners stand 66 apart, from x = 90 to x = 618, which fits into the width of 720.
  const crowd = /队|人群|大家|合影/.test(caption) ? 9 : 1
  // Later entries are painted over earlier ones; words that don't occur leave `false` or
  // `undefined`-like gaps, which are filtered out below.
  const things = [
    /桥/.test(caption) && bridge(water),
    /船/.test(caption) && boat(random.between(180, 460), water + 46),
    /灯/.test(caption) &&
      `<circle cx="470" cy="${water - 60}" r="7" fill="#ffe2a1"/><circle cx="470" cy="${water - 60}" r="34" fill="#ffe2a1" opacity=".25"/>`,
    ...(isEmpty
      ? []
      : Array.from({ length: crowd }, (_, index) =>
          runner(crowd > 1 ? 90 + index * 66 : 340, HEIGHT - 50, crowd > 1 ? random.between(0.9, 1.3) : 2.4),
        )),
  ]
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${WIDTH} ${HEIGHT}" width="${WIDTH}" height="${HEIGHT}"><defs><linearGradient id="s" x2="0" y2="1"><stop stop-color="${above}"/><stop offset="1" stop-color="${below}"/></linearGradient></defs><path fill="url(#s)" d="M0 0H${WIDTH}V${HEIGHT}H0z"/><path fill="#5d7f84" opacity=".5" d="M0 ${water}H${WIDTH}V${HEIGHT}H0z"/>${things.filter(Boolean).join('')}</svg>`
}

export const samplePhotoOf = (world: World, caption: string): ChatAttachment => {
  const bytes = new TextEncoder().encode(draw(caption)).buffer
  return {
    id: newAttachmentId(world),
    mediaType: 'IMAGE',
    contentType: 'image/svg+xml',
    fileName: caption,
    sizeBytes: bytes.byteLength,
    object: storeBytes(world, 'talk', bytes, 'image/svg+xml'),
  }
}
