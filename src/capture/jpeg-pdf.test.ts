/*
 * Checks how blocks are spread over sheets, and the PDF that is made from pictures. The tiny JPEGs
 * built here have headers but no image data, which is enough because the code under test reads
 * only the size and the number of components. The result is checked both as raw text and with an
 * independent PDF reader.
 */
import { PDFDocument } from 'pdf-lib'
import { expect, test } from 'vitest'
import { blocksOnSheets, pdfOfJpegs } from './jpeg-pdf'

const SHEET = 1046
const tall = (height: number, more = {}) => ({ height, ...more })

// Each row has the blocks and then the expected block indexes per sheet. In the first, 400 + 400
// fits into 1046, but 1200 doesn't.
test.each([
  ['a sheet takes as many blocks as fit', [tall(400), tall(400), tall(400)], [[0, 1], [2]]],
  ['a sheet can be filled exactly', [tall(1000), tall(46)], [[0, 1]]],
  [
    'a heading moves to the next sheet if the block below it doesn’t fit',
    [tall(400), tall(400, { keepWithNext: true }), tall(400)],
    [[0], [1, 2]],
  ],
  [
    'after the end of a month a new sheet begins, even if there is room',
    [tall(400, { breakAfter: true }), tall(400), tall(400)],
    [[0], [1, 2]],
  ],
  [
    'a block taller than a sheet gets a sheet of its own, uncut',
    [tall(10), tall(3000), tall(10)],
    [[0], [1], [2]],
  ],
  ['a heading can be the last block', [tall(10, { keepWithNext: true })], [[0]]],
  ['without blocks there are no sheets', [], []],
])('PDF layout: %s', (_, blocks, sheets) => {
  expect(blocksOnSheets(blocks, SHEET)).toEqual(sheets)
})

/** The start marker, a fill byte, a short segment, the frame with the size, and the end marker */
function jpeg(width: number, height: number, components = 3): Uint8Array {
  const frame = [
    0xff,
    0xc0,
    0,
    11,
    8,
    height >> 8,
    height & 255,
    width >> 8,
    width & 255,
    components,
    0,
    0,
    0,
  ]
  // The short segment's length of 4 includes its own two bytes, so two more follow.
  return new Uint8Array([0xff, 0xd8, 0xff, 0xff, 0xe0, 0, 4, 1, 2, ...frame, 0xff, 0xd9])
}

test('a PDF reader finds the sheets, the title and each picture as large as the margins allow', async () => {
  const file = pdfOfJpegs([jpeg(1436, 2092), jpeg(1436, 1000, 1), jpeg(100, 100)], '全马课表 🏃')
  const bytes = new Uint8Array(await file.arrayBuffer())
  // This decoding gives one character per byte, so the binary parts can't disturb the search.
  const text = new TextDecoder('latin1').decode(bytes)
  expect(text.match(/q .* cm/g)).toEqual([
    'q 538.58 0 0 784.62 28.35 28.92 cm',
    'q 538.58 0 0 375.06 28.35 438.48 cm',
    'q 538.58 0 0 538.58 28.35 274.96 cm',
  ])
  expect(text.match(/\/Device\w+/g)).toEqual(['/DeviceRGB', '/DeviceGray', '/DeviceRGB'])

  // Without `updateMetadata: false`, pdf-lib would replace the producer that is checked below.
  const pdf = await PDFDocument.load(bytes, { throwOnInvalidObject: true, updateMetadata: false })
  expect([pdf.getTitle(), pdf.getProducer()]).toEqual(['全马课表 🏃', 'Strivon'])
  expect(pdf.getPageCount()).toBe(3)
  expect(pdf.getPage(2).getSize()).toEqual({ width: 595.28, height: 841.89 })
})

test('a sheet can have a background colour, which is drawn under the picture', async () => {
  // 28 / 255 is written as 0.11 and 58 / 255 as 0.23, while 300 is limited to 255 and gives 1.
  const text = await pdfOfJpegs([jpeg(1436, 2092)], '', [28, 58, 300]).text()
  expect(text).toContain('stream\n0.11 0.23 1 rg 0 0 595.28 841.89 re f\nq 538.58 0 0 784.62')
})

test.each([
  ['pdf-no-pages', []],
  ['not-a-jpeg', [new Uint8Array([0x89, 0x50, 0x4e, 0x47])]],
  ['jpeg-marker-lost', [new Uint8Array([0xff, 0xd8, 1, 2, 3, 4])]],
  ['jpeg-no-frame', [new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 0, 4, 1, 2])]],
  ['jpeg-empty', [jpeg(100, 100), jpeg(0, 100)]],
])('no PDF is made without pictures, or if one can’t be used: %s', (problem, pictures) => {
  expect(() => pdfOfJpegs(pictures)).toThrow(problem)
})
