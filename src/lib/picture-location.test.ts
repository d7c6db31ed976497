/*
 * Uploads sample pictures through the app's own client to a service started for each test, then
 * fetches the stored bytes and compares or searches them. A picture sent as `IMAGE` must arrive
 * without its location, one sent as `FILE` byte for byte as it was.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../tests/support/client'
import { startService } from '../../tests/support/service'
import { friendsApi } from './api/friends'
import { objectAccessUrl } from './api/objects'
import type { ObjectRef } from './api/records'

/** In hexadecimal, how EXIF stores the latitude 39° 54' and that a picture is rotated */
const LATITUDE = '27000000010000003600000001'
/**
 * The same entry in both byte orders, with value 6. `cleanExif` writes the first, big-endian; a
 * raw picture keeps its own order, since `cleanRaw` leaves the orientation alone.
 */
const LIES_ON_ITS_SIDE = /01120003000000010006|120103000100000006/

const read = (kind: string) => readFile(`tests/support/pictures/at-home.${kind}`)

async function sendAndRead(kind: string, mediaType: 'IMAGE' | 'FILE') {
  // Phones often hand over a picture without saying that it is one.
  const file = new File([new Uint8Array(await read(kind))], `photo.${kind}`)
  const { data } = await friendsApi.uploadAttachment(file, { mediaType })
  const stored = await fetch(objectAccessUrl((data as unknown as { object: ObjectRef }).object))
  return Buffer.from(await stored.arrayBuffer())
}

test.each(['jpg', 'png', 'webp', 'heic', 'avif', 'gif', 'dng'])(
  'the location is removed from a %s picture before it is uploaded',
  async (kind) => {
    await startService()
    await signPageInAs('runner')
    const sent = await sendAndRead(kind, 'IMAGE')
    // Latin-1 gives one character per byte, so text is found between binary data.
    expect(sent.toString('latin1')).not.toMatch(/PLACE|GPS/)
    const bytes = sent.toString('hex')
    expect([bytes.includes(LATITUDE), LIES_ON_ITS_SIDE.test(bytes)]).toEqual([false, kind !== 'gif'])
    await signPageOut()
  },
)

test('a picture that is sent as a file stays unchanged', async () => {
  await startService()
  await signPageInAs('runner')
  expect(await sendAndRead('jpg', 'FILE')).toEqual(await read('jpg'))
  await signPageOut()
})
