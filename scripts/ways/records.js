/** Ten years of records */

const way = (name, from, go) => ({ name, as: 'veteran', from, go })

const fiveYearsAgo = (page) =>
  page.locator('input[aria-label="跳到某一天"]').evaluate((input) => {
    // Five times 365 days leave out the leap days, so this lands a day or two after the same date
    // five years ago. A date field takes just the first ten characters, as in 2020-05-17.
    input.value = new Date(Date.now() - 5 * 365 * 86_400_000).toISOString().slice(0, 10)
    // Setting the value from a script fires no event, so the page would not notice it.
    input.dispatchEvent(new Event('change', { bubbles: true }))
  })

async function hardSessions(page) {
  await page.locator('[aria-label="筛选"]').click()
  await page.locator('[role=menuitemcheckbox]', { hasText: '强度课' }).click()
}

/** As a watch writes it: its first record says that it is an activity. */
const FIT_HEAD = [14, 32, 0, 0, 0, 0, 0, 0, 46, 70, 73, 84, 0, 0, 64, 0, 0, 0, 0, 1, 0, 1, 0, 0, 4]
/**
 * Each file has 25 bytes of head and 30,000 zeros, so all 600 come to about 18 MB in memory.
 */
const runFiles = Array.from({ length: 600 }, (_, place) => ({
  name: `${place}.fit`,
  mimeType: 'application/octet-stream',
  buffer: Buffer.concat([Buffer.from(FIT_HEAD), Buffer.alloc(30_000)]),
}))

async function pickRuns(page) {
  await page.locator('[aria-label="录入"]').click()
  await page.locator('[role=menuitem]', { hasText: '运动录入' }).click()
  await page.locator('input[aria-label="选择文件"]').setInputFiles(runFiles)
}

export const ways = [
  way('Opening the records', '#/home', (page) => page.evaluate(() => (location.hash = '#/records'))),
  way('Records: jumping five years back', '#/records', fiveYearsAgo),
  way('Records: opening the menu and filtering', '#/records', hardSessions),
  way('Records: picking 600 files', '#/records', pickRuns),
]
