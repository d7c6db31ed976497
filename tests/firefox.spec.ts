import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from '@playwright/test'
import { hasFirefox, openFirefox } from './support/firefox.ts'

test.skip(!hasFirefox, 'There is no Firefox here.')

/** The brightness of a picture in blocks of 20 × 20 px, because each browser draws letters a little differently */
async function fromAfar(picture: string) {
  const image = new Image()
  image.src = `data:image/png;base64,${picture}`
  await image.decode()
  const pen = new OffscreenCanvas(image.width / 20, image.height / 20).getContext('2d')!
  pen.imageSmoothingQuality = 'high'
  pen.drawImage(image, 0, 0, image.width / 20, image.height / 20)
  const { data } = pen.getImageData(0, 0, image.width / 20, image.height / 20)
  return [...data].filter((_, place) => place % 4 === 1)
}

test('a poster saved in Firefox looks like one saved in Chromium', async ({ page, baseURL }, {
  outputDir,
}) => {
  const firefox = await openFirefox(outputDir)
  try {
    await firefox.open(`${baseURL}/kit#posters`)
    const save = () =>
      [...document.querySelectorAll('button')].find(({ textContent }) => textContent === '保存海报')!.click()
    await expect(() => firefox.run(save)).toPass()

    await page.goto('/kit#posters')
    const saving = page.waitForEvent('download')
    await page.getByRole('button', { name: '保存海报' }).click()
    const download = await saving
    const seen = await page.evaluate(fromAfar, await readFile(await download.path(), 'base64'))
    expect(seen).toHaveLength(60 * 90)

    await expect(async () => {
      const saved = await readFile(join(outputDir, download.suggestedFilename()), 'base64')
      const other = await page.evaluate(fromAfar, saved)
      const apart = seen.reduce((sum, light, place) => sum + Math.abs(light - other[place]!), 0)
      expect(apart / seen.length).toBeLessThan(3)
    }).toPass({ timeout: 30_000 })
  } finally {
    firefox.close()
  }
})
