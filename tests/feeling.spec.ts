/*
 * Checks how a runner reports the way a run felt, and which shoes it counts for. Most tests start
 * from `openLatestRun`, which moves the clock so that the guide opens, and then answer some or all
 * of its questions. Two of them make the service refuse the answers at the moment the runner
 * leaves, and lift the refusal before a retry or the next start. The last test needs no guide: it
 * moves a run to another pair of shoes and compares the totals.
 */
import type { Page } from '@playwright/test'
import type { RunningShoe } from '../src/lib/api/shoes.ts'
import { formatShoeKm } from '../src/training/shoes.ts'
import { dayAgo, expect, openAppAs, test, trainingOf } from './support/journey.ts'

/** Opens the runner's latest run three hours after its start, when the guide asks how it felt. */
async function openLatestRun(page: Page) {
  await page.request.post('/api/sample/sign-in', { data: { person: 'runner', isAsked: true } })
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(14), dayAgo(0))
  const runs = trainResults.filter(({ trainResult }) => trainResult.activityType === 'RUN')
  // Relies on the results being in order of time, with the latest at the end.
  const run = runs.at(-1)!.trainResult
  // The page's clock stands still at this moment, so a run that began at 07:00 is seen at 10:00.
  // It is set before the page loads, because the app decides at the start whether to ask.
  await page.clock.setFixedTime(new Date(Date.parse(run.date) + 3 * 3_600_000))
  await page.goto(`/#/records/activity/${run.id}`)
  const guide = page.getByRole('dialog', { name: '向导' })
  await expect(guide).toContainText('练完感觉如何？')
  // The exact name matters for short answers: 有 would otherwise match every button that contains
  // this character.
  const answer = (text: string) => guide.getByRole('button', { name: text, exact: true }).click()
  return { run, guide, answer }
}

test('a runner reports pain in a few presses, and corrects it on the status tab', async ({ page }) => {
  const { guide, answer } = await openLatestRun(page)
  // The second press is not meant for the next question.
  await guide.getByRole('button', { name: '较吃力' }).dblclick()
  await answer('8 非常吃力')
  await answer('有')
  // Three answers lead to the fourth question. Had the double press also answered the second one,
  // the guide would be further on.
  await expect(guide).toContainText('4 / 7')
  // Choosing a body part doesn't move on, since several can hurt. The guide waits for 下一问, and the
  // typed part is added to the pressed one.
  await answer('左跟腱')
  await guide.getByLabel('其他部位').fill('右脚大脚趾')
  await answer('下一问')
  await answer('酸痛')
  await answer('中等')
  await answer('降速或缩短了')
  // The runner hasn't decided yet whether the team may see this.
  await page.getByRole('button', { name: '先不公开' }).click()

  await expect(page.getByText('较吃力，体感 8 非常吃力，疼：左跟腱、右脚大脚趾')).toBeVisible()
  await page.getByRole('button', { name: '修改感受' }).click()
  // Pressed and typed parts end up in one text, joined by 、, and the buttons take their state from
  // it.
  await expect(page.getByLabel('疼痛部位')).toHaveValue('左跟腱、右脚大脚趾')
  await expect(page.getByRole('button', { name: '左跟腱', exact: true })).toHaveAttribute(
    'aria-pressed',
    'true',
  )
  await page.getByLabel('疼痛部位').fill('左跟腱')
  // Leaves the tab and returns before saving: the correction must survive this.
  await page.getByRole('tab', { name: '概述' }).click()
  await page.getByRole('tab', { name: '状态' }).click()
  await expect(page.getByLabel('疼痛部位')).toHaveValue('左跟腱')
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await expect(page.getByText('已保存')).toBeVisible()
})

test('a runner who leaves the guide halfway can send the answers again if they are refused', async ({
  page,
}) => {
  const { run, guide, answer } = await openLatestRun(page)
  await answer('正常完成')
  // Has to be in place before the runner goes back, because leaving the guide is what sends the
  // answers.
  await page.request.post('/api/sample/refuse', {
    data: { path: `/statistic/activity-feedback/${run.id}`, method: 'PUT', msg: 'busy' },
  })
  await page.goBack()
  await expect(guide).toBeHidden()
  await expect(page.getByRole('heading', { level: 1 })).toContainText(run.name!)
  await expect(page.getByText('已答内容保存失败')).toBeVisible()
  await page.request.post('/api/sample/behave')
  await page.getByRole('button', { name: '重试' }).click()
  await expect(page.getByRole('button', { name: '修改感受' })).toBeVisible()
  await expect(page.getByText('正常完成', { exact: true })).toBeVisible()
})

const WAYS_TO_GO = {
  'leaves the guide halfway': (page: Page) => page.goBack(),
  // A headless browser never hides a page, so the test pretends that it does.
  'switches to another app': (page: Page) =>
    page.evaluate(() => {
      // Defines the property on the document itself, where it hides the browser's own getter. The
      // event must follow, since code that listens for it reads `hidden` only then.
      Object.defineProperty(document, 'hidden', { value: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }),
}
for (const [way, go] of Object.entries(WAYS_TO_GO))
  test(`answers in the guide that couldn’t be sent arrive at the next start if the runner ${way} and then closes Strivon`, async ({
    page,
  }) => {
    const { run, answer } = await openLatestRun(page)
    await answer('正常完成')
    // Refuses all paths with status 503, so that nothing gets through while the app is being left.
    await page.request.post('/api/sample/refuse', { data: { path: '*', status: 503 } })
    await go(page)
    // Unloads the app, as closing it would. The answers can now only come from what the app has
    // stored in the browser.
    await page.goto('about:blank')
    await page.request.post('/api/sample/behave')
    await page.goto('/#/home')
    const feedback = async () =>
      (await (await page.request.get(`/api/statistic/activity-feedback/${run.id}`)).json()).data
    // 正常完成 is stored as 'OK'. Reading is repeated because the app sends the answers some time
    // after its start.
    await expect.poll(feedback).toMatchObject({ completionFeeling: 'OK' })
  })

test('a run that is assigned to another pair of shoes counts for that pair, and a pair can be retired', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  const shoesNow = async (): Promise<RunningShoe[]> =>
    (await (await page.request.get('/api/shoes')).json()).data
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(60), dayAgo(0))
  const [usual, other] = (await shoesNow()).filter(({ retired }) => !retired) as [RunningShoe, RunningShoe]
  // Finds a run in the usual pair by the date on which that pair was last used.
  const run = trainResults.find(({ trainResult }) => trainResult.date === usual.lastRunAt)!
  await page.goto(`/#/records/activity/${run.trainResult.id}`)

  const choice = page.getByRole('combobox', { name: '跑鞋' })
  await expect(choice).toContainText(usual.name)
  await choice.click()
  await page.getByRole('option', { name: other.name }).click()
  const km = run.summary!.distance!
  // Both totals were read before the change, so the distance is added here and subtracted below.
  // With 120 km on the other pair and a run of 8 km, the choice must show 128.
  await expect(choice).toHaveText(`${other.name}（${formatShoeKm(other.totalKm + km)}）`)

  await page.getByRole('button', { name: '管理' }).click()
  const shoes = page.getByRole('dialog', { name: '我的跑鞋' })
  await shoes.getByRole('button', { name: usual.name }).click()
  await shoes.getByRole('button', { name: '退役' }).click()
  await shoes.getByRole('button', { name: /^已退役/ }).click()
  const rest = `${usual.name} ${formatShoeKm(usual.totalKm - km)}`
  await expect(shoes.getByRole('button', { name: rest })).toBeVisible()
  await shoes.getByRole('button', { name: '关闭' }).click()
  await choice.click()
  // The retired pair is gone from the choice, though its name is still in the list of shoes.
  await expect(page.getByRole('option', { name: usual.name })).toHaveCount(0)
})
