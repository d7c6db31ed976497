/** Ten years of records */

const way = (name, from, go) => ({ name, as: 'veteran', from, go })

const fiveYearsAgo = (page) =>
  page.getByLabel('跳到某一天').evaluate((input) => {
    input.value = new Date(Date.now() - 5 * 365 * 86_400_000).toISOString().slice(0, 10)
    input.dispatchEvent(new Event('change', { bubbles: true }))
  })

async function hardSessions(page) {
  await page.getByRole('button', { name: '筛选' }).click()
  await page.getByRole('menuitemcheckbox', { name: '强度课' }).click()
}

export const ways = [
  way('Opening the records', '#/home', (page) => page.evaluate(() => (location.hash = '#/records'))),
  way('Records: jumping five years back', '#/records', fiveYearsAgo),
  way('Records: filtering', '#/records', hardSessions),
]
