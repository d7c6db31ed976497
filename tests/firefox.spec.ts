/*
 * Drives a real Firefox beside the usual Chromium page, to check behaviour that may differ between
 * the two. One test saves the same poster in both browsers and compares the pictures as coarse
 * grids of brightness. The other opens a team's discussion in Firefox with the cookies of the
 * Chromium page, which meanwhile posts messages and reads the unread count. Some functions here
 * run inside a browser page, so they can use only their argument and what a page offers.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { hasFirefox, openFirefox } from './support/firefox.ts'
import { callAs, expect, openAppAs, test } from './support/journey.ts'

test.skip(!hasFirefox, 'There is no Firefox here.')

/** The brightness of a picture in blocks of 20 × 20 px, because each browser draws letters a little differently */
async function fromAfar(picture: string) {
  const image = new Image()
  image.src = `data:image/png;base64,${picture}`
  await image.decode()
  const pen = new OffscreenCanvas(image.width / 20, image.height / 20).getContext('2d')!
  // Lets neighbouring pixels blend when the picture shrinks, so that a block's value stands for
  // its whole area.
  pen.imageSmoothingQuality = 'high'
  pen.drawImage(image, 0, 0, image.width / 20, image.height / 20)
  const { data } = pen.getImageData(0, 0, image.width / 20, image.height / 20)
  // The data has four values for each pixel: red, green, blue and alpha. Only green, at index 1,
  // 5, 9 and so on, is kept as the measure of brightness.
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
    // The search throws until the button has been drawn, so it is repeated until a press succeeds.
    await expect(() => firefox.run(save)).toPass()

    await page.goto('/kit#posters')
    const saving = page.waitForEvent('download')
    await page.getByRole('button', { name: '保存海报' }).click()
    const download = await saving
    const seen = await page.evaluate(fromAfar, await readFile(await download.path(), 'base64'))
    // 60 × 90 blocks of 20 px mean a poster of 1200 × 1800 px.
    expect(seen).toHaveLength(60 * 90)

    // Firefox may still be writing the file. A missing or incomplete one makes this block throw,
    // and it is tried again for up to 30 seconds.
    await expect(async () => {
      const saved = await readFile(join(outputDir, download.suggestedFilename()), 'base64')
      const other = await page.evaluate(fromAfar, saved)
      // Averages the differences over all blocks on a scale of 0 to 255. With 5400 blocks, their
      // sum must stay below 16,200.
      const apart = seen.reduce((sum, light, place) => sum + Math.abs(light - other[place]!), 0)
      expect(apart / seen.length).toBeLessThan(3)
    }).toPass({ timeout: 30_000 })
  } finally {
    firefox.close()
  }
})

/** By how many px what is read moves by itself while the runner scrolls back */
async function driftWhileScrolling() {
  const rows = [...document.querySelectorAll('[data-log-row]')]
  const area = rows[0]!.closest('[class*=overflow-y-auto]')!
  let drift = 0
  for (let step = 0; step < 10; step += 1) {
    // Follows the first row that begins more than 300 px from the top. Scrolling up by 100 should
    // move it down by exactly 100: from 320 to 420 adds nothing, to 435 adds 15. Absolute values
    // keep opposite jumps from cancelling out.
    const row = rows.find((one) => one.getBoundingClientRect().top > 300)!
    const { top } = row.getBoundingClientRect()
    area.scrollTop -= 100
    // Only after a frame has the app corrected the position.
    const wait = (then: () => void) => setTimeout(() => requestAnimationFrame(() => setTimeout(then)), 100)
    // oxlint-disable-next-line no-await-in-loop -- as a runner scrolls
    await new Promise<void>((resolve) => void wait(resolve))
    drift += Math.abs(row.getBoundingClientRect().top - top - 100)
  }
  return drift
}

test('in Firefox, a team’s discussion opens at the first unread message, those below the screen stay unread, and whoever scrolls back keeps their line', async ({
  page,
  baseURL,
}, { outputDir }) => {
  await openAppAs(page, 'runner', '/#/home')
  await page.request.post('/api/sample/talk', { data: { answers: false } })
  const say = (body: string) => callAs(page, 'captain', 'POST', '/team/501/discussion/messages', { body })
  // The sentence has six characters and is repeated 0, 10, 20 or 30 times, so the rows differ in
  // height. The number at the end makes each text unique.
  for (let count = 0; count < 20; count += 1) await say('后半程顶风。'.repeat(10 * (count % 4)) + count)
  const { data } = await say('从这里开始')
  // Marks everything before the last message as read, which makes that message the first unread
  // one.
  await callAs(page, 'runner', 'PUT', '/team/501/discussion/read', { lastReadMessageId: data.id - 1 })
  for (let count = 0; count < 3; count += 1) await say('后半程顶风。'.repeat(30))

  const firefox = await openFirefox(outputDir)
  try {
    // Cookies can only be set from a page of the same origin. The picture is one, and it doesn't
    // start the app before the runner is signed in.
    await firefox.open(`${baseURL}/favicon.svg`)
    const cookies = await page.context().cookies()
    await firefox.run(
      (all) => all.forEach(({ name, value }) => (document.cookie = `${name}=${value}; path=/`)),
      cookies,
    )
    await firefox.open(`${baseURL}/#/groups/501/discussion`)
    const sees = (text: string) => firefox.run((words) => document.body.innerText.includes(words), text)
    await expect.poll(() => sees('从这里开始')).toBe(true)
    await say('还有人吗')
    await expect.poll(() => sees('1 条新消息')).toBe(true)
    const unread = await callAs(page, 'runner', 'GET', '/team/discussion/unread-summary')
    // The first unread message, the three long ones and the one sent just now make five. Opening
    // the view must not have marked those below the screen as read.
    expect(unread.data.countsByTeamId[501]).toBe(5)
    expect(await firefox.run(driftWhileScrolling)).toBeLessThan(10)
  } finally {
    firefox.close()
  }
})
