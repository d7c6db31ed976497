/*
 * Builds ZIP archives byte by byte in memory and checks how the directory reader treats them. One
 * helper writes numbers at chosen offsets into a zeroed record, and another joins such records
 * into a whole archive. The tests read that archive through to its content, or expect a particular
 * error for each way in which an archive is broken.
 */
import { expect, test } from 'vitest'
import { readCentralDirectory, readEntryData } from './zip-archive'

const bytes = (size: number, fields: [at: number, width: 2 | 4 | 8, value: number][]) => {
  const view = new DataView(new ArrayBuffer(size))
  for (const [at, width, value] of fields) {
    if (width === 2) view.setUint16(at, value, true)
    else if (width === 4) view.setUint32(at, value, true)
    else view.setBigUint64(at, BigInt(value), true)
  }
  return new Uint8Array(view.buffer)
}
const MAX = 0xffffffff
const text = (value: string) => new TextEncoder().encode(value)

/** An archive with one uncompressed file and a comment at its end. Sizes and offsets are only in the 64-bit fields. */
function largeArchive({ locator = true } = {}) {
  // The header gives a name of 1 byte and an extra field of 5, so `a` is the name, `12345` is
  // skipped and the content starts at 30 + 1 + 5 = 36.
  const local = [
    bytes(30, [
      [0, 4, 0x04034b50],
      [26, 2, 1],
      [28, 2, 5],
    ]),
    text('a12345'),
    text('content'),
  ]
  const localSize = 30 + 6 + 7
  const directory = [
    bytes(46, [
      [0, 4, 0x02014b50],
      [20, 4, MAX],
      [24, 4, MAX],
      [28, 2, 1],
      [30, 2, 28 + 10],
      [42, 4, MAX],
    ]),
    text('a'),
    bytes(28, [
      [0, 2, 1],
      [2, 2, 24],
      [4, 8, 7],
      [12, 8, 7],
      [20, 8, 0],
    ]),
    bytes(5 + 4, [
      [0, 2, 0x7075],
      [2, 2, 6],
      [4, 2, 1],
    ]),
    text('晨').subarray(0, 1),
  ]
  const size = 46 + 1 + 28 + 10
  const end64 = bytes(56, [
    [0, 4, 0x06064b50],
    [32, 8, 1],
    [40, 8, size],
    [48, 8, localSize],
  ])
  // Points to 43 + 85 = 128, where `end64` starts. Without it, the reader sees only the maxima in
  // `end`.
  const toEnd64 = bytes(20, [
    [0, 4, 0x07064b50],
    [8, 8, localSize + size],
  ])
  const end = bytes(22, [
    [0, 4, 0x06054b50],
    [10, 2, 0xffff],
    [12, 4, MAX],
    [16, 4, MAX],
    [20, 2, 3],
  ])
  return new Blob([...local, ...directory, end64, ...(locator ? [toEnd64] : []), end, text('end')])
}

test('an archive with 64-bit sizes and offsets can be read, unless the record that leads to them is missing', async () => {
  const archive = largeArchive()
  const [entry] = await readCentralDirectory(archive)
  expect(entry).toMatchObject({ uncompressedSize: 7, compressedSize: 7, localHeaderOffset: 0 })
  expect(await (await readEntryData(archive, entry!)).text()).toBe('content')
  await expect(readCentralDirectory(largeArchive({ locator: false }))).rejects.toThrow(
    'zip64 locator missing',
  )
})

test('an archive is refused if its directory is missing, damaged or larger than the archive', async () => {
  const end = (size: number) =>
    bytes(22, [
      [0, 4, 0x06054b50],
      [10, 2, 1],
      [12, 4, size],
    ])
  // 4e9 exceeds the limit for a directory. A size of 22 fits the archive, but the reader then
  // finds the end record itself where an entry of at least 46 bytes should begin.
  await expect(readCentralDirectory(new Blob([end(4e9)]))).rejects.toThrow('out of range')
  await expect(readCentralDirectory(new Blob([end(22)]))).rejects.toThrow('bad central directory record')
  await expect(readCentralDirectory(new Blob([text('PK')]))).rejects.toThrow(
    'end of central directory not found',
  )
})
