import { isIphoneOrIpad } from '@/lib/host/native/platform'
import { validXmlText } from './html'
import { blocksOnSheets, pdfOfJpegs, SHEET_HEIGHT, SHEET_WIDTH } from './jpeg-pdf'

/** Lays out a separate, invisible page, and makes pictures or a PDF of it. */

export interface ProgressOptions {
  signal?: AbortSignal
  onProgress?: (done: number, total: number) => void
}

const PATIENCE_MS = 3000

/** No script runs in the page, because it may contain texts by many people. */
export async function withHiddenPage<T>(
  page: string,
  width: number,
  work: (body: HTMLElement) => T | Promise<T>,
): Promise<T> {
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-same-origin')
  frame.setAttribute('aria-hidden', 'true')
  // A scroll bar would make the page narrower.
  frame.setAttribute('scrolling', 'no')
  frame.tabIndex = -1
  frame.style.cssText = `position: fixed; top: 0; left: -99999px; width: ${width}px; height: 900px; border: 0`
  frame.srcdoc = page
  const loaded = new Promise<void>((resolve) => {
    frame.addEventListener('load', () => resolve())
    setTimeout(resolve, PATIENCE_MS)
  })
  document.body.append(frame)
  try {
    await loaded
    const body = frame.contentDocument?.body
    if (!body) throw new Error('page-empty')
    return await work(body)
  } finally {
    frame.remove()
  }
}

export const yieldToBrowser = () => new Promise<void>((resolve) => void setTimeout(resolve))

// ---- Pictures ----

interface Area {
  left: number
  top: number
  width: number
  height: number
}

const SHARPNESS = 2
const JPEG_QUALITY = 0.92
/** The height that is drawn at a time, in CSS pixels */
const BAND = 1024

/** A larger canvas may stay blank without an error. */
const LONGEST_SIDE = 16_384
const MAX_PIXELS = 10_000 ** 2
const MAX_PIXELS_OF_APPLE = 4096 ** 2

/** Canvas pixels for each CSS pixel: fewer if the picture would be too large for the device */
export function pixelRatioFor({ width, height }: Pick<Area, 'width' | 'height'>, onApple = isIphoneOrIpad()) {
  const most = onApple ? MAX_PIXELS_OF_APPLE : MAX_PIXELS
  return Math.min(SHARPNESS, LONGEST_SIDE / Math.max(width, height), Math.sqrt(most / (width * height)))
}

/** An SVG that contains the page and shows only this area */
function drawingOf({ documentElement: root }: Document, { left, top, width, height }: Area): string {
  const page = validXmlText(new XMLSerializer().serializeToString(root))
    // Within an SVG, `:root` is no longer the page.
    .replaceAll(/<style[^]*?<\/style>/g, (styles) => styles.replaceAll(':root', 'html'))
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="${left} ${top} ${width} ${height}"><foreignObject width="${root.clientWidth}" height="${root.scrollHeight}">${page}</foreignObject></svg>`
}

async function pictureOfArea(
  page: Document,
  place: Area,
  type: 'image/png' | 'image/jpeg',
  { signal, onProgress }: ProgressOptions,
): Promise<Blob> {
  const drawing = new Image()
  drawing.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(drawingOf(page, place))}`
  await drawing.decode()
  signal?.throwIfAborted()
  onProgress?.(1, 2)
  const sharpness = pixelRatioFor(place)
  const canvas = document.createElement('canvas')
  canvas.width = Math.floor(place.width * sharpness)
  canvas.height = Math.floor(place.height * sharpness)
  const pen = canvas.getContext('2d')!
  pen.fillStyle = '#ffffff'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  const band = Math.floor(BAND * sharpness)
  async function draw(onBand?: (done: number, total: number) => void) {
    for (let top = 0; top < canvas.height; top += band) {
      // Drawing a whole year at once would block the page.
      const [from, height] = [top / sharpness, band / sharpness]
      pen.drawImage(drawing, 0, from, place.width, height, 0, top, canvas.width, band)
      onBand?.(canvas.height + Math.min(top + band, canvas.height), 2 * canvas.height)
      // oxlint-disable-next-line no-await-in-loop -- one band after the other
      await yieldToBrowser()
      signal?.throwIfAborted()
    }
  }
  // On the first drawing, WebKit leaves out pictures inside the SVG.
  if (isIphoneOrIpad()) await draw()
  await draw(onProgress)
  const picture = await new Promise<Blob | null>((resolve) => {
    canvas.toBlob(resolve, type, JPEG_QUALITY)
  })
  // Frees the canvas's memory at once
  canvas.width = 0
  if (!picture) throw new Error('picture-empty')
  return picture
}

export const pictureOfPage = (page: string, { width, ...work }: ProgressOptions & { width: number }) =>
  withHiddenPage(page, width, ({ ownerDocument }) => {
    // Unlike `scrollHeight`, this leaves out the empty space below a short page.
    const height = Math.ceil(ownerDocument.documentElement.getBoundingClientRect().height)
    return pictureOfArea(ownerDocument, { left: 0, top: 0, width, height }, 'image/png', work)
  })

// ---- On paper ----

const stayWithNext = /^(?:header|h2)$/i

/**
 * Each child of the body is kept in one piece. A `header` or `h2` stays on the same sheet as what follows it, the class
 * `month-page` ends a sheet, and what is taller than a sheet is scaled down.
 */
export const pdfOfPage = (page: string, { title, signal, onProgress }: ProgressOptions & { title: string }) =>
  withHiddenPage(page, SHEET_WIDTH, async (body) => {
    const blocks = Array.from(body.children) as HTMLElement[]
    const tops = [...blocks.map((block) => block.getBoundingClientRect().top), body.scrollHeight]
    const sheets = blocksOnSheets(
      blocks.map(({ tagName, classList }, index) => ({
        height: tops[index + 1]! - tops[index]!,
        keepWithNext: stayWithNext.test(tagName),
        breakAfter: classList.contains('month-page'),
      })),
      SHEET_HEIGHT,
    )
    const pictures: Uint8Array[] = []
    for (const sheet of sheets) {
      signal?.throwIfAborted()
      const shown = sheet.map((place) => blocks[place]!)
      // Otherwise each drawing would contain all other sheets, too.
      body.replaceChildren(...shown)
      const { top } = shown[0]!.getBoundingClientRect()
      // Drawings have whole pixels; rounding down would cut off the last line.
      const height = Math.ceil(shown.at(-1)!.getBoundingClientRect().bottom - top)
      // A block that is taller than a sheet gets a wider area, so that it is centred once it is scaled down.
      const width = Math.max(SHEET_WIDTH, (height * SHEET_WIDTH) / SHEET_HEIGHT)
      const place = { left: (SHEET_WIDTH - width) / 2, top, width, height }
      const picture = await pictureOfArea(body.ownerDocument, place, 'image/jpeg', { signal })
      pictures.push(new Uint8Array(await picture.arrayBuffer()))
      onProgress?.(pictures.length, sheets.length)
      await yieldToBrowser()
    }
    return pdfOfJpegs(pictures, title)
  })
