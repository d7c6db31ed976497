// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { compressImageForUpload } from './image-compression'

const MIB = 1024 * 1024
/**
 * The file is empty and only claims its size, which is what the limits are compared with.
 */
const picture = (name: string, type: string, mebibytes: number) =>
  Object.defineProperty(new File([''], name, { type }), 'size', { value: mebibytes * MIB })

/**
 * Fakes a web view in which a picture has `bytesPerPixel` at full quality. Returns the sizes and qualities that were
 * tried.
 */
function drawOn({ width, height, bytesPerPixel }: { width: number; height: number; bytesPerPixel: number }) {
  const tried: string[] = []
  vi.stubGlobal(
    'Image',
    class extends EventTarget {
      naturalWidth = width
      naturalHeight = height
      set src(_: string) {
        // A width of 0 stands for a picture that can't be read: `decode` then rejects.
        queueMicrotask(() => this.dispatchEvent(new Event(width ? 'load' : 'error')))
      }
    },
  )
  const canvas = HTMLCanvasElement.prototype
  vi.spyOn(canvas, 'getContext').mockReturnValue({ fillRect() {}, drawImage() {} } as never)
  // This prefix makes `canEncodeWebp` answer true, so pictures other than JPEG become WebP.
  vi.spyOn(canvas, 'toDataURL').mockReturnValue('data:image/webp;base64,')
  vi.spyOn(canvas, 'toBlob').mockImplementation(function (this: HTMLCanvasElement, done, type, quality = 1) {
    tried.push(`${this.width}x${this.height} ${quality}`)
    done(new Blob([new Uint8Array(this.width * this.height * bytesPerPixel * quality)], { type }))
  })
  return tried
}

test('a large picture is only shrunk until it is small enough to upload', async () => {
  const tried = drawOn({ width: 4032, height: 3024, bytesPerPixel: 0.6 })
  const sent = await compressImageForUpload(picture('holiday.photo.heic', 'image/heic', 5))
  expect([sent?.name, sent?.type]).toEqual(['holiday.photo.webp', 'image/webp'])
  // 2048 * 1536 pixels at 0.6 bytes and quality 0.6 are still about 1.13 million bytes, more than
  // 1 MiB. Only then does the side shrink to 1536, where 0.85 gives about 0.9 million. This is
  // checked before the next call, which adds to `tried`.
  expect(tried).toEqual(['2048x1536 0.85', '2048x1536 0.72', '2048x1536 0.6', '1536x1152 0.85'])
  // Without a type the extension decides, so this stays a JPEG although WebP works.
  expect(await compressImageForUpload(picture('IMG_1.JPG', '', 5))).toMatchObject({ name: 'IMG_1.jpg' })
})

test.each([
  ['small enough is sent unchanged', picture('a.jpg', 'image/jpeg', 0.9), 4000, 'as it is'],
  [
    'unreadable here, but small enough for the service, is sent unchanged',
    picture('photo', '', 20),
    0,
    'as it is',
  ],
  ['unreadable and too large for the service is refused', picture('a.png', 'image/png', 40), 0, null],
  ['too large, but has too few pixels to be shrunk, is refused', picture('a.png', 'image/png', 2), 300, null],
  ['no picture is refused', picture('notes.txt', '', 0.1), 0, null],
])('a file that is %s', async (_, file, side, expected) => {
  // At 300 px the longest side is already below the minimum of 320, so no size is tried and the
  // answer is null. With side 0 decoding fails, and the 30 MiB limit decides: 20 passes, 40
  // doesn't.
  drawOn({ width: side, height: side, bytesPerPixel: 1 })
  const sent = await compressImageForUpload(file)
  expect(sent === file ? 'as it is' : sent).toBe(expected)
})
