import type { Page } from '@playwright/test'
import type { SegmentAttempt } from '../src/lib/api/segments.ts'
import { arrive, callAs, expect, obstaclesOn, test } from './support/journey.ts'

const ROUND_THE_LAKE = 2

/** The run on which her best time round the lake stands, opened from its address */
async function openBestRound(page: Page) {
  const { data } = await callAs(page, 'runner', 'GET', `/segments/${ROUND_THE_LAKE}/my-attempts`)
  const attempts = (data as SegmentAttempt[]).sort((one, other) => one.elapsedMillis - other.elapsedMillis)
  await page.goto(`/#/records/activity/${attempts[0]!.trainResultId}`)
  await page.locator('[data-block=charts]').scrollIntoViewIfNeeded()
  await page.getByText(/^跑过 \d+ 条赛段$/).click()
  return page.getByRole('listitem').filter({ hasText: '环湖一圈' }).first()
}
const board = (page: Page) => page.getByRole('dialog', { name: '环湖一圈' })
const rows = (page: Page) => board(page).getByRole('region', { name: '排行' }).getByRole('listitem')

test('from a run to the board of its segment: for the team, for everybody, of this week and of all times', async ({
  page,
}) => {
  await arrive(page, 'runner', '/#/records')
  const moment = await openBestRound(page)
  await expect(moment).toContainText('比以前最好快了')
  await moment.getByRole('button', { name: '看排行' }).click()

  // Opened from a run it is everybody's; who isn't a teammate has no name.
  await expect(rows(page).filter({ hasText: '不是队友' }).first()).toBeVisible()
  await board(page).getByRole('tab', { name: '江湾跑团' }).click()
  await board(page).getByRole('button', { name: '历史' }).click()
  await expect(rows(page).filter({ hasText: '林越（你）' })).toBeVisible()
  await expect(rows(page).filter({ hasText: '不是队友' })).toHaveCount(0)
  expect(await obstaclesOn(page)).toEqual([])

  // When the next board doesn't come, nobody's rows stand under its name.
  await page.request.post('/api/sample/refuse', {
    data: { path: `/segments/${ROUND_THE_LAKE}/leaderboard*`, status: 500, times: 3 },
  })
  await board(page).getByRole('button', { name: '今年' }).click()
  await expect(board(page).getByText('没读到排行，稍后再试')).toBeVisible()
  await expect(rows(page)).toHaveCount(0)
})

test('a run is cut short, and its time is gone from the board', async ({ page }) => {
  await arrive(page, 'runner', '/#/records')
  const moment = await openBestRound(page)
  const best = await moment.locator('b.figure').innerText()

  await page.getByRole('button', { name: '更多操作' }).last().click()
  await page.getByRole('menuitem', { name: '裁剪首尾…' }).click()
  const dialog = page.getByRole('dialog', { name: '裁剪首尾' })
  await dialog.getByRole('slider', { name: '结尾位置' }).fill('1200')
  await dialog.getByRole('button', { name: '裁剪', exact: true }).click()
  await expect(dialog).toBeHidden()
  await expect(moment).toHaveCount(0)

  await page.goto('/#/segments')
  await page
    .getByRole('button', { name: /环湖一圈/ })
    .first()
    .click()
  await board(page).getByRole('button', { name: '历史' }).click()
  const own = rows(page).filter({ hasText: '林越（你）' })
  await expect(own).toBeVisible()
  await expect(own).not.toContainText(best)
})
