import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { decodeQR } from 'qr/decode.js'

/** Reads the QR code of a saved picture, as a phone would. */
export async function readQrCode(page: Page, picture: string): Promise<string> {
  const file = (await readFile(picture)).toString('base64')
  const { width, height, dots } = await page.evaluate(async (base64) => {
    const image = new Image()
    image.src = `data:image/png;base64,${base64}`
    await image.decode()
    const size = { width: 600, height: Math.round((600 * image.height) / image.width) }
    const pen = new OffscreenCanvas(size.width, size.height).getContext('2d')!
    pen.drawImage(image, 0, 0, size.width, size.height)
    const { data } = pen.getImageData(0, 0, size.width, size.height)
    const isLight = (_: unknown, dot: number) => (data[dot * 4 + 1]! > 128 ? 1 : 0)
    return { ...size, dots: Array.from({ length: data.length / 4 }, isLight).join('') }
  }, file)
  const data = Uint8Array.from({ length: dots.length * 4 }, (_, place) => 255 * Number(dots[place >> 2]))
  return decodeQR({ width, height, data })
}
