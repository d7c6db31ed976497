/*
 * Wraps raw deflate data in `GzipMemberFile` and checks that Node's own gunzip accepts the result
 * and that the reading functions restore the content. Two tests share one sample file; the others
 * declare a size that is false or too large for the trailer.
 */
import { crc32, deflateRawSync, gunzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { GzipMemberFile, gunzipFile, originalFileSize, readFileHead } from './gzip-member'

const text = '晨跑 10 公里\n'.repeat(5000)
const bytes = Buffer.from(text)
const file = new GzipMemberFile(
  deflateRawSync(bytes),
  '晨跑.csv',
  crc32(bytes),
  bytes.length,
  1_700_000_000_000,
)

test('compressed data from an archive becomes a valid gzip file', async () => {
  expect(gunzipSync(Buffer.from(await file.arrayBuffer())).equals(bytes)).toBe(true)
})
test('the content of a compressed file can be read in part and as a whole', async () => {
  expect(Buffer.from(await readFileHead(file, 6)).toString()).toBe('晨跑')
  // Asking for more than there is gives just the 85,000 bytes (5000 lines of 17), without zeros at
  // the end.
  expect(await readFileHead(file, 1e7)).toHaveLength(bytes.length)
  const plain = await gunzipFile(file)
  expect(await plain.text()).toBe(text)
  expect(plain).toMatchObject({
    name: '晨跑.csv',
    lastModified: 1_700_000_000_000,
    size: bytes.length,
  })
})
test('unpacking stops when the caller’s counter throws, even if the archive declares a small size', async () => {
  const zeros = new Uint8Array(5_000_000)
  const bomb = new GzipMemberFile(deflateRawSync(zeros), 'bomb.csv', crc32(zeros), 10, 0)
  let unpacked = 0
  const unpacking = gunzipFile(bomb, (count) => {
    unpacked += count
    if (unpacked > 1_000_000) throw new Error('enough')
  })
  await expect(unpacking).rejects.toThrow('enough')
  expect(unpacked).toBeLessThan(3_000_000)
})
test('the original size is also known above 4 GiB, where the gzip format can’t store it', () => {
  const huge = new GzipMemberFile(new Uint8Array(), 'huge.fit', 0, 5 * 2 ** 30, 0)
  // The trailer holds the size modulo 2 ** 32, here 1 GiB, so the answer has to come from
  // `rawSize`.
  expect(originalFileSize(huge)).toBe(5 * 2 ** 30)
})
