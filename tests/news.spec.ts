/*
 * Checks two things that a runner could lose: a run that arrives while the app is hidden, and a
 * correction that is not saved yet. The first test fakes the page's visibility and its clock, adds
 * a run through the API and waits for the weekly distance on home to change. The second tries
 * three ways out of an edited form and expects the same question each time.
 */
import type { Page } from '@playwright/test'
import { callAs, dayAgo, expect, openAppAs, test, trainingOf } from './support/journey.ts'

/** As if the runner had put the phone away, or taken it out again */
const turn = (page: Page, state: 'hidden' | 'visible') =>
  page.evaluate((visibility) => {
    // The own property hides the document's built-in one. It must be configurable, or the second
    // `turn` would throw when it defines it again.
    Object.defineProperty(document, 'visibilityState', { value: visibility, configurable: true })
    Object.defineProperty(document, 'hidden', { value: visibility === 'hidden', configurable: true })
    // Overriding the properties fires nothing by itself, so the event that listeners wait for is
    // sent by hand, after both values are in place.
    document.dispatchEvent(new Event('visibilitychange'))
  }, state)

test('a run that arrives while the app is in the background appears on home as soon as the runner returns', async ({
  page,
}) => {
  // The clock is installed before the app opens, so that the app's timers run on it and `runFor`
  // can fire 62 seconds of them at once.
  await page.clock.install()
  await openAppAs(page, 'rentian')
  const heading = page.getByRole('heading', { name: '本周' }).locator('..')
  await expect(heading).toContainText(/[\d.]+ ?公里/)
  const before = await heading.textContent()

  await turn(page, 'hidden')
  // At midnight, because on a Monday an hour ago may be last week.
  const { code } = await callAs(page, 'rentian', 'POST', '/statistic/train/manual', {
    date: `${dayAgo(0)}T00:00`,
    activityType: 'RUN',
    distanceKm: 1,
    durationSeconds: 240,
  })
  expect(code).toBe(200)
  await page.clock.runFor(62_000)
  await turn(page, 'visible')
  // The next regular read would show it, too, but later.
  await expect(heading).not.toHaveText(before!, { timeout: 15_000 })
})

test('the app asks before a runner leaves an unsaved correction by the browser’s Back, another address or the page’s own button', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(30), dayAgo(1))
  const track = trainResults
    .filter(({ trainResult }) => trainResult.name === '8 × 400 米')
    .at(-1)!.trainResult
  await page.goto(`/#/records/activity/${track.id}`)
  await page.getByRole('tab', { name: '间歇训练' }).click()
  await page.getByRole('button', { name: '校正距离', exact: true }).click()
  const editor = page.getByRole('region', { name: '距离校正' })
  await editor.getByText('总距离', { exact: true }).click()
  await editor.getByRole('spinbutton').first().fill('9000')

  const question = page.getByRole('alertdialog', { name: '放弃这次修改？' })
  // Declines to leave and checks that the typed value survived. It also closes the question, so
  // the next way out starts from the same open editor.
  const stay = async () => {
    await question.getByRole('button', { name: '继续编辑' }).click()
    await expect(question).toBeHidden()
    await expect(editor.getByRole('spinbutton').first()).toHaveValue('9000')
  }
  await page.goBack()
  await stay()
  await page.evaluate(() => (location.hash = '#/home'))
  await stay()
  await page.getByRole('button', { name: '返回上一页' }).click()
  await stay()
})
