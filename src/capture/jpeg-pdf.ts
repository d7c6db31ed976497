/*
 * Decides which blocks share a sheet, and writes a PDF with one picture per page. The two halves
 * don't call each other: `blocksOnSheets` works on heights alone, while `pdfOfJpegs` takes
 * finished JPEGs. It reads each picture's size from its header, then writes numbered objects in a
 * fixed order while noting their byte positions. The table at the end of the file is made from
 * those positions, so everything must go through the same writer.
 */
import { clamp } from '@/lib/checks'

/** Makes a PDF from pictures: each A4 page shows one JPEG, whose bytes are copied unchanged. */

/** The space between a sheet's margins, in CSS pixels */
export const SHEET_WIDTH = 718
/**
 * At 0.75 points per pixel, 718 by 1046 is 538.5 by 784.5 points, just inside the 538.58 by 785.19
 * that `PAPER` leaves.
 */
export const SHEET_HEIGHT = 1046

// ---- What goes on which sheet ----

export interface Block {
  height: number
  /** On the same sheet as the next block, as for headings */
  keepWithNext?: boolean
  /**
   * Counts only on the last block of a group held together by `keepWithNext`.
   */
  breakAfter?: boolean
}

/** The indexes of the blocks on each sheet. No block is split, not even one that is taller than a sheet. */
export function blocksOnSheets(blocks: readonly Block[], sheetHeight: number): number[][] {
  const sheets: number[][] = []
  let sheet: number[] = []
  let filled = 0
  const close = () => {
    // Without this check, a break after the last block would add an empty sheet.
    if (sheet.length) sheets.push(sheet)
    sheet = []
    filled = 0
  }
  for (let next = 0; next < blocks.length;) {
    const unit = [next]
    // Headings in a row join one unit with the block that follows them. The bound lets a heading
    // be the last block.
    while (blocks[next]!.keepWithNext && next + 1 < blocks.length) unit.push(++next)
    const height = unit.reduce((sum, index) => sum + blocks[index]!.height, 0)
    // A unit that fills the sheet exactly still fits. One that is too tall is placed whole on a
    // fresh sheet, and the next block with any height then closes it.
    if (filled + height > sheetHeight) close()
    sheet.push(...unit)
    filled += height
    if (blocks[next]!.breakAfter) close()
    next += 1
  }
  close()
  return sheets
}

// ---- The picture ----

interface Frame {
  width: number
  height: number
  components: number
}

const FILL = 0xff
const isStartOfFrame = (marker: number) =>
  marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)

/**
 * Steps from segment to segment up to the first frame header, without decoding the image.
 */
function frameOf(bytes: Uint8Array): Frame {
  if (bytes.length < 4 || bytes[0] !== 0xff || bytes[1] !== 0xd8) throw new Error('not-a-jpeg')
  // The array may be a view into a larger buffer, so its offset has to be passed on.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  for (let at = 2; at + 4 <= bytes.length;) {
    if (bytes[at] !== 0xff) throw new Error('jpeg-marker-lost')
    const marker = bytes[at + 1]!
    if (marker === FILL) {
      // Moves by one byte only, because the second 0xff may be the one that introduces the marker.
      at += 1
      continue
    }
    if (isStartOfFrame(marker)) {
      if (at + 9 >= bytes.length) break
      // The height comes before the width, both with the high byte first.
      const [height, width] = [view.getUint16(at + 5), view.getUint16(at + 7)]
      if (!width || !height) throw new Error('jpeg-empty')
      return { width, height, components: bytes[at + 9]! }
    }
    // The stored length includes its own two bytes but not the two of the marker.
    at += 2 + view.getUint16(at + 2)
  }
  throw new Error('jpeg-no-frame')
}

const COLOR_SPACES: Record<number, string> = { 1: '/DeviceGray', 4: '/DeviceCMYK' }

// ---- The file ----

/** In points */
const PAPER = { width: 595.28, height: 841.89, margin: 28.35 }
/**
 * These object numbers must match the order of the `writeObject` calls. Each page then takes
 * three: page, content and picture, so the first has 4 to 6 and the second 7 to 9.
 */
const CATALOG = 1
const PAGE_TREE = 2
const INFO = 3
const FIRST_PAGE = 4
const OBJECTS_PER_PAGE = 3

const numberText = (value: number) => String(Math.round(value * 100) / 100)

/**
 * UTF-16 after a byte order mark, so any script works and brackets need no escaping. 🏃 becomes
 * D83CDFC3.
 */
const hexText = (text: string) =>
  `<FEFF${Array.from({ length: text.length }, (_, index) =>
    text.charCodeAt(index).toString(16).toUpperCase().padStart(4, '0'),
  ).join('')}>`

/** As large as the margins allow, aligned to the top left */
function placed({ width, height }: Frame): string {
  const room = { width: PAPER.width - 2 * PAPER.margin, height: PAPER.height - 2 * PAPER.margin }
  const scale = Math.min(room.width / width, room.height / height)
  // PDF measures from the bottom left. A picture of 100 by 100 grows to 538.58, so its lower edge
  // is at 841.89 - 28.35 - 538.58 = 274.96.
  const bottom = PAPER.height - PAPER.margin - height * scale
  const matrix = [width * scale, 0, 0, height * scale, PAPER.margin, bottom].map(numberText).join(' ')
  return `q ${matrix} cm /Im0 Do Q\n`
}

export type Rgb = readonly [red: number, green: number, blue: number]

/** Fills the whole sheet, including its margins */
const filled = (color: Rgb) =>
  `${color.map((channel) => numberText(clamp(channel, 0, 255) / 255)).join(' ')} rg 0 0 ${PAPER.width} ${PAPER.height} re f\n`

export function pdfOfJpegs(pictures: readonly Uint8Array[], title = '', pageColor?: Rgb): Blob {
  if (!pictures.length) throw new Error('pdf-no-pages')
  // All pictures are read first, so a bad one throws before anything is written.
  const frames = pictures.map(frameOf)

  const encoder = new TextEncoder()
  const pieces: Uint8Array[] = []
  const starts: number[] = []
  let length = 0
  const write = (piece: string | Uint8Array) => {
    // Positions count bytes, not characters, which differ as soon as the header's second line.
    const bytes = typeof piece === 'string' ? encoder.encode(piece) : piece
    pieces.push(bytes)
    length += bytes.length
  }
  const writeObject = (...body: (string | Uint8Array)[]) => {
    starts.push(length)
    for (const piece of [`${starts.length} 0 obj\n`, ...body, 'endobj\n']) write(piece)
  }

  // The binary characters in the second line keep programs from treating the file as text.
  write('%PDF-1.4\n%âãÏÓ\n')
  const pageNumbers = pictures.map((_, index) => FIRST_PAGE + OBJECTS_PER_PAGE * index)
  writeObject(`<< /Type /Catalog /Pages ${PAGE_TREE} 0 R >>\n`)
  const kids = pageNumbers.map((page) => `${page} 0 R`).join(' ')
  writeObject(`<< /Type /Pages /Kids [${kids}] /Count ${pictures.length} >>\n`)
  writeObject(`<< /Title ${hexText(title || '训练课表')} /Producer (Strivon) >>\n`)
  for (const [index, bytes] of pictures.entries()) {
    const page = pageNumbers[index]!
    const frame = frames[index]!
    const content = (pageColor ? filled(pageColor) : '') + placed(frame)
    writeObject(
      `<< /Type /Page /Parent ${PAGE_TREE} 0 R /MediaBox [0 0 ${PAPER.width} ${PAPER.height}] `,
      `/Resources << /XObject << /Im0 ${page + 2} 0 R >> >> /Contents ${page + 1} 0 R >>\n`,
    )
    // The content is plain ASCII, so its length in characters is also its length in bytes.
    writeObject(`<< /Length ${content.length} >>\nstream\n${content}endstream\n`)
    writeObject(
      `<< /Type /XObject /Subtype /Image /Width ${frame.width} /Height ${frame.height} `,
      `/ColorSpace ${COLOR_SPACES[frame.components] ?? '/DeviceRGB'} /BitsPerComponent 8 `,
      `/Filter /DCTDecode /Length ${bytes.length} >>\nstream\n`,
      bytes,
      '\nendstream\n',
    )
  }

  // Must be taken before the table is written, because `startxref` points to its beginning.
  const table = length
  const size = starts.length + 1
  // Each entry has to be exactly 20 bytes long, which is why there is a space before the line
  // break.
  const entries = starts.map((start) => `${String(start).padStart(10, '0')} 00000 n \n`).join('')
  write(`xref\n0 ${size}\n0000000000 65535 f \n${entries}`)
  write(`trailer\n<< /Size ${size} /Root ${CATALOG} 0 R /Info ${INFO} 0 R >>\n`)
  write(`startxref\n${table}\n%%EOF\n`)
  return new Blob(pieces as BlobPart[], { type: 'application/pdf' })
}
