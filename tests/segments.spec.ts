/*
 * Follows a segment from a run to its board, and checks who and what the board shows as runs,
 * periods and teams change. Two tests share `openBestRound`, which looks the fastest attempt up
 * through the service and opens its run in the page; `board` and `rows` then read the dialog. The
 * other tests cover publishing a route and the row of tabs on a phone. Names in the page and ids
 * in the service have to refer to the same segment.
 */
import type { Page } from '@playwright/test'
import type { SegmentAttempt } from '../src/lib/api/segments.ts'
import { accessibilityFaultsOn, callAs, expect, holdBack, openAppAs, test } from './support/journey.ts'

const ROUND_THE_LAKE = 2

/** Opens the run with the runner's best time round the lake. */
async function openBestRound(page: Page) {
  const { data } = await callAs(page, 'runner', 'GET', `/segments/${ROUND_THE_LAKE}/my-attempts`)
  // Sorts the shortest time first, so the first attempt is the best one. The runner needs at least
  // one attempt on this segment.
  const attempts = (data as SegmentAttempt[]).sort((one, other) => one.elapsedMillis - other.elapsedMillis)
  await page.goto(`/#/records/activity/${attempts[0]!.trainResultId}`)
  await page.locator('[data-block=charts]').scrollIntoViewIfNeeded()
  await page.getByText(/^跑过 \d+ 条赛段$/).click()
  // A locator is looked up anew at each use, so a test that trims the run can later expect that
  // this same entry is gone.
  return page.getByRole('listitem').filter({ hasText: '环湖一圈' }).first()
}
const board = (page: Page) => page.getByRole('dialog', { name: '环湖一圈' })
const rows = (page: Page) => board(page).getByRole('region', { name: '排行' }).getByRole('listitem')

test('a runner opens the board of a segment from a run, and chooses a team and a period', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  const moment = await openBestRound(page)
  await expect(moment).toContainText('比以前最好快了')
  await moment.getByRole('button', { name: '看排行' }).click()

  // From a run, the board of all runners opens. Strangers' names are masked on it.
  await expect(rows(page).filter({ hasText: '不是队友' }).first()).toBeVisible()
  await board(page).getByRole('tab', { name: '江湾跑团' }).click()
  await board(page).getByRole('button', { name: '历史' }).click()
  await expect(rows(page).filter({ hasText: '林越（你）' })).toBeVisible()
  // Checked after the runner's own row is visible, because an empty list that is still loading
  // would also contain no strangers.
  await expect(rows(page).filter({ hasText: '不是队友' })).toHaveCount(0)
  expect(await accessibilityFaultsOn(page)).toEqual([])

  // If the next board doesn't load, the old rows aren't shown under its name.
  await page.request.post('/api/sample/refuse', {
    data: { path: `/segments/${ROUND_THE_LAKE}/leaderboard*`, status: 500, times: 3 },
  })
  // Another period needs another board, and that request meets the refusal set up just before.
  await board(page).getByRole('button', { name: '今年' }).click()
  await expect(board(page).getByText('没读到排行，稍后再试')).toBeVisible()
  await expect(rows(page)).toHaveCount(0)
})

test('if a run is trimmed so that it no longer covers a segment, its time disappears from the board', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  const moment = await openBestRound(page)
  // The time has to be read before the trim, which removes the entry it stands in.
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
  // The runner keeps a row thanks to another, slower attempt. Without one, there would be no row
  // to compare with the old best.
  const own = rows(page).filter({ hasText: '林越（你）' })
  await expect(own).toBeVisible()
  await expect(own).not.toContainText(best)
})

test('a route is only published as a segment once, and a failure to locate the runner is only shown where it matters', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/segments')
  await page.getByRole('tab', { name: '附近' }).click()
  await expect(page.getByRole('alert')).toContainText('定位失败')
  await page.getByRole('tab', { name: '我的路' }).click()
  // The failure still holds, but a list of the runner's own routes doesn't depend on the location.
  await expect(page.getByRole('alert')).toHaveCount(0)

  const publish = page.getByRole('button', { name: /^公开「/ }).first()
  // Cuts the name out of the label: the first three characters and the closing bracket go, so
  // '公开「河边」' gives '河边'.
  const name = (await publish.getAttribute('aria-label'))!.slice('公开「'.length, -1)
  // The same route is published twice. The first round succeeds, and the second is told that the
  // segment exists.
  for (const notice of ['已公开为赛段并计入排行', '这条路已经有赛段了']) {
    await publish.click()
    await expect(page.getByText(notice)).toBeVisible()
    await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click()
    await page.getByRole('tab', { name: '我的路' }).click()
  }
  // The team may get new segments meanwhile, because the app looks for stretches that its members share.
  const { data } = await callAs(page, 'runner', 'GET', '/segments')
  expect(data.filter((segment: { name: string }) => segment.name === name)).toHaveLength(1)
})

test('on a phone, a row of tabs that grows while the page loads fades out where more follow, and scrolls to show them', async ({
  page,
}) => {
  // Held back before the app opens, so that the row is first seen with four tabs and grows only
  // when the teams arrive.
  const teams = await holdBack(page, '**/api/user/*/teams')
  await openAppAs(page, 'runner', '/#/segments')
  const row = page.getByRole('tablist', { name: '看哪些赛段' })
  await expect(row.getByRole('tab')).toHaveText(['附近', '我跑过的', '我的路', '全部'])
  teams.goOn()
  await expect(row.getByRole('tab', { name: '本队' })).toBeVisible()
  // The mask ends a few pixels before the right edge, which is the fade. It must appear although
  // the row grew after it was first drawn.
  await expect(row).toHaveCSS('mask-image', /100% - \d+px/)

  await row.getByRole('tab', { name: '我的路' }).tap()
  // A ratio of 1 means that the last tab is entirely in view. Nothing follows it then, so the fade
  // has to go.
  await expect(row.getByRole('tab', { name: '全部' })).toBeInViewport({ ratio: 1 })
  await expect(row).not.toHaveCSS('mask-image', /100% - \d+px/)
})
