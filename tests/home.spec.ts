/*
 * Checks what a runner or a team captain sees on home, through a real page against the sample
 * service. Most tests open the app as a sample person; the ones about a particular day then ask
 * the service which sessions lie ahead and move the time to the morning of one of them. Some facts
 * are changed through the page, others straight through the service, and after the latter the page
 * is loaded anew so that it asks again. Locators look things up when they are used, so one made
 * early still serves after a reload or a change of view.
 */
import type { Page } from '@playwright/test'
import type { SampleName } from '../service/people.ts'
import { shiftDateKey, todayKey } from '../src/lib/time.ts'
import {
  accessibilityFaultsOn,
  callAs,
  expect,
  openAppAs,
  pageElsewhere,
  test,
  trainingOf,
} from './support/journey.ts'

/**
 * The range starts tomorrow and leaves today out. If today is 1 June, it runs from 2 June to 21
 * June.
 */
const daysAhead = (page: Page, person: SampleName) =>
  trainingOf(page, person, shiftDateKey(todayKey(), 1), shiftDateKey(todayKey(), 20))

/**
 * The service's clock moves first, then the page's, and the reload comes last, so that the page
 * asks and draws with both on the same morning. A date that carries a time is cut to its first ten
 * characters: 2025-03-04T19:00 becomes 2025-03-04T07:00:00+08:00. The offset makes it the same
 * instant whatever time zone the browser uses.
 */
async function wakeOn(page: Page, date: string) {
  const morning = `${date.slice(0, 10)}T07:00:00+08:00`
  await page.request.post('/api/sample/clock', { data: { to: morning } })
  await page.clock.install({ time: morning })
  await page.reload()
}

/** Opens home as `runner` on the morning of a day with intervals, and returns the session's name. */
async function wakeForIntervals(page: Page) {
  await openAppAs(page, 'runner')
  const { soloTrainSets } = await daysAhead(page, 'runner')
  // Matches names such as "6 × 800 米". A session without details counts as an empty name and
  // doesn't match. If the twenty days hold no intervals, the next step throws, and the test ends
  // here instead of failing later with a puzzling message.
  const intervals = soloTrainSets.find(({ details }) => /^\d+ × \d+ 米$/.test(details?.name ?? ''))!
  await wakeOn(page, intervals.date)
  return intervals.details!.name!
}

test('home shows the seven days of the week and today’s session, which leads to the calendar', async ({
  page,
}) => {
  const name = await wakeForIntervals(page)
  const session = page.getByRole('button', { name: `计划：今天 ${name}` })
  // The button writes the name more tightly than the plan does: "6 × 800 米" is expected as
  // "6×800".
  await expect(session).toContainText(name.replaceAll(' ', '').replace('米', ''))
  // The pace must be a range with minutes and seconds at both ends, such as 4'05–4'15, joined by
  // an en dash rather than a hyphen.
  await expect(session).toContainText(/每组配速\d'\d\d–\d'\d\d/)
  await expect(page.locator('[data-day]')).toHaveCount(7)
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await session.click()
  await expect(page.getByRole('tab', { name: '日历' })).toHaveAttribute('aria-selected', 'true')
})

test('an injury is shown above today’s session until the runner accepts an easier session, and then only beside the date', async ({
  page,
}) => {
  await wakeForIntervals(page)
  // The name must begin with 减量练. That tells this notice from the small button beside the date,
  // whose name begins with the knee: 右膝 · 减量练.
  const pain = page.getByRole('button', { name: /^减量练.*右膝.*疼痛 \d 分/ })
  await expect(pain).toBeVisible()
  await page.getByRole('button', { name: '看日历' }).click()
  const easing = page.getByRole('region', { name: '课表自适应微调提醒' })
  const accept = easing.getByRole('button', { name: /^接受/ })
  // Being on the page isn't enough here: after the press on 看日历, the runner must see the button
  // for accepting without scrolling.
  await expect(accept).toBeInViewport()
  await accept.click()
  await expect(easing).toBeHidden()
  await page.getByRole('button', { name: '主页' }).click()
  await expect(page.getByRole('button', { name: '右膝 · 减量练', exact: true })).toBeVisible()
  await expect(page.getByRole('button', { name: /^计划：今天/ })).toBeVisible()
  await expect(pain).toBeHidden()

  // If the app can't read what the coach says about today, it says so, and shows the injury above the session again.
  await page.request.post('/api/sample/refuse', { data: { path: '/ai/plan-adaptive/*', status: 500 } })
  // The refusal is set before the reload, because the page has to ask again to receive the status
  // 500.
  await page.reload()
  await expect(pain).toBeVisible()
  await expect(page.getByRole('alert')).toContainText('教练的提醒没取到，不舒服就先不练')
})

test('on the day of a team run, home advises easy days after a marathon, and rest if the runner reports being hurt', async ({
  page,
}) => {
  await openAppAs(page, 'captain')
  const { teamTrainSets } = await daysAhead(page, 'captain')
  // The time moves to the first team run of the coming days, since the question about how to run
  // it is expected on its day.
  await wakeOn(page, teamTrainSets[0]!.date)
  const question = page.getByRole('button', { name: /Orv 怎么跑/ })
  await expect(question).toBeVisible()

  // The marathon lies three days before the team run: for a run on 10 March it is entered as 7
  // March, 07:30. It must be in the past on the morning that the page believes in, yet recent
  // enough for the advice about easy days.
  const date = `${shiftDateKey(teamTrainSets[0]!.date, -3)}T07:30`
  const marathon = { date, activityType: 'RUN', distanceKm: 42.2 }
  await callAs(page, 'captain', 'POST', '/statistic/train/manual', marathon)
  await page.reload()
  const reason = page.getByText('刚比完赛，先轻松几天')
  await expect(reason).toBeVisible()

  // Being hurt outweighs the recent race. The marathon is still recorded, but its reason must give
  // way to the advice to rest, together with the question about the team run.
  await callAs(page, 'captain', 'POST', '/status/checkins', { overall: 'HURT', note: null, injuries: [] })
  await page.reload()
  await expect(page.getByText('建议休息')).toBeVisible()
  await expect(question).toBeHidden()
  await expect(reason).toBeHidden()

  // A team's session isn't made easier for an injury, so the injury is shown above it.
  const { data: injuries } = await callAs(page, 'runner', 'GET', '/injuries')
  // The captain gets a copy of the runner's first injury, so that has to be the knee for the check
  // below to find it. The runner's data can be fetched although the page is signed in as the
  // captain.
  await callAs(page, 'captain', 'POST', '/injuries', injuries[0])
  await page.reload()
  await expect(page.getByRole('button', { name: /^减量练.*右膝.*疼痛 \d 分/ })).toBeVisible()
})

test('if the coach forbids running because of a fever, home says so about a team run, a race and a session of the runner’s own', async ({
  page,
}) => {
  await openAppAs(page, 'captain')
  const { teamTrainSets } = await daysAhead(page, 'captain')
  const { date } = teamTrainSets[0]!
  await wakeOn(page, date)
  const question = page.getByRole('button', { name: /Orv 怎么跑/ })
  await expect(question).toBeVisible()
  const forbidden = page.getByText('教练说先不跑')
  // Tells the coach about a fever of 38.2 through the service, without opening the conversation on
  // the page. The page learns of it when it next loads.
  const tellCoach = (person: SampleName) =>
    callAs(page, person, 'POST', '/sample/coach-conversation', { questions: ['我发烧了，38 度 2'] })

  await tellCoach('captain')
  await page.reload()
  await expect(forbidden).toBeVisible()
  await expect(question).toBeHidden()
  await page.getByRole('button', { name: /Orv 能练什么/ }).click()
  await expect(page.getByText('好了两天以上')).toBeVisible()

  // Told before the app is opened as the runner, so that the first view of home already has to
  // take the fever into account. The clocks still stand on the morning of the team run.
  await tellCoach('runner')
  await openAppAs(page, 'runner')
  await expect(forbidden).toBeVisible()
  // The fever rules out the run, not the sore knee.
  await expect(page.getByRole('button', { name: /Orv 能练什么/ })).toBeVisible()
  await page.getByRole('button', { name: '看日历' }).click()
  const easing = page.getByRole('region', { name: '课表自适应微调提醒' })
  await easing.getByRole('button', { name: /^接受/ }).click()
  await expect(easing).toBeHidden()
  // The accepted day of rest has no session any more, but the reason stays.
  await page.getByRole('button', { name: '主页' }).click()
  await expect(forbidden).toBeVisible()
  // With the session gone the day is empty, but an offer to plan a week would contradict the
  // coach's advice not to run.
  await expect(page.getByText('帮我排一周')).toBeHidden()

  // The race is put on the very day that the clocks show, so that home has a race to show today
  // and must still say that running is forbidden.
  const race = {
    planRace: true,
    targetRaceName: '城市十公里',
    targetRaceDate: date.slice(0, 10),
    distanceKm: 10,
  }
  const more = { scheduledTime: '17:30', raceCategory: 'ROAD' }
  await callAs(page, 'runner', 'PUT', '/ai/athlete-profile/races/mine', { ...race, ...more })
  await page.reload()
  await expect(page.getByText('城市十公里').first()).toBeVisible()
  await expect(forbidden).toBeVisible()
})

test('a run that was just synced is offered for analysis once, and the coach answers about it', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  const offer = page.locator('section').filter({ has: page.getByRole('heading', { name: '新训练已同步' }) })
  // The text of the run is read before the button is pressed, because it's the key for all later
  // checks. They look for this run, not for the whole section, so an offer of another run wouldn't
  // fail the test.
  const run = await offer.locator('p').first().innerText()
  await offer.getByRole('button', { name: '复盘这次训练' }).click()
  const coach = page.getByRole('dialog', { name: '问Orv教练' })
  // The message shows the runner's question, without the details that are meant for the coach alone.
  await expect(coach.getByRole('article')).toContainText('复盘这次训练')
  await expect(coach.getByRole('article')).not.toContainText('活动 ID')
  await expect(coach).toContainText(run)
  await coach.getByRole('button', { name: '关闭' }).click()
  await expect(offer.getByText(run, { exact: true })).toBeHidden()
  await page.reload()
  // Something hidden can't be told from something that hasn't loaded yet. Waiting for the week's
  // kilometres first gives the check below a page that has received answers.
  const week = page
    .locator('section')
    .filter({ has: page.getByRole('heading', { name: '本周', exact: true }) })
  await expect(week).toContainText('公里')
  await expect(offer.getByText(run, { exact: true })).toBeHidden()
})

test('home doesn’t shift while answers arrive', async ({ page }) => {
  // Runs before the page's own scripts, so the list exists from the start. With "buffered" the
  // observer also gets the shifts that happened before it began to watch.
  await page.addInitScript(() => {
    const shifts = ((window as unknown as { shifts: number[] }).shifts = [] as number[])
    new PerformanceObserver((list) => {
      for (const entry of list.getEntries()) shifts.push((entry as unknown as { value: number }).value)
    }).observe({ type: 'layout-shift', buffered: true })
  })
  // Every answer comes 700 ms late, so home is drawn with its placeholders first and has to swap
  // them for content in view of the observer.
  await page.request.post('/api/sample/delay', { data: { path: '*', ms: 700 } })
  await openAppAs(page, 'runner')
  await expect(page.getByRole('heading', { name: '本周', exact: true })).toBeVisible()
  await expect(page.getByRole('button', { name: '状态管理' })).toBeVisible()
  const moved = await page.evaluate(() => (window as unknown as { shifts: number[] }).shifts)
  // Small shifts add up: 0.02 and 0.01 pass with 0.03, but two of 0.03 fail with 0.06. Shifts that
  // follow an input count as well.
  expect(moved.reduce((sum, shift) => sum + shift, 0)).toBeLessThan(0.05)
})

test('home says that a runner has stopped training because of an injury, and doesn’t suggest planning a week', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  // The injury is shown beside the date or above the session.
  await page
    .getByRole('button', { name: /^右膝 · 减量练$|^减量练.*右膝/ })
    .first()
    .click()
  const injury = page.getByRole('dialog')
  await injury.getByRole('button', { name: '停练', exact: true }).click()
  await injury.getByRole('button', { name: '关闭' }).click()
  await expect(page.getByRole('button', { name: /^停练.*右膝.*第 \d+ 天/ })).toBeVisible()

  // This runner has stopped training, too.
  await openAppAs(page, 'member')
  await expect(page.getByRole('button', { name: /^停练.*右小腿/ })).toBeVisible()
  // A count of zero would be met at once on a page that is still loading. So the test waits until
  // the requests have ended before it looks for the suggestion.
  await page.waitForLoadState('networkidle')
  await expect(page.getByRole('button', { name: '帮我排一周' })).toHaveCount(0)
})

test('a new order of the blocks on home also applies on another device', async ({ page, browser }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await openAppAs(page, 'runner')
  const block = (name: string) =>
    page.locator('[data-block]').filter({ has: page.getByRole('toolbar', { name }) })
  // The tab 数据 stays mounted, but its blocks must not become movable.
  for (const name of ['数据', '今日开练']) await page.getByRole('tab', { name }).click()
  await page.getByRole('button', { name: '自定义版面' }).click()
  // Starts to listen before the block is moved, as the answer could otherwise arrive unnoticed. It
  // is awaited further down, before the second device opens the app, which would otherwise load
  // the old order.
  const isKept = page.waitForResponse((answer) => answer.request().method() === 'PATCH' && answer.ok())
  await block('身体').getByRole('button', { name: /上移/ }).press('Enter')
  await page.getByRole('button', { name: '完成' }).click()
  // Blocks of a tab that is mounted but not shown are left out by ":visible". Reading the
  // attributes doesn't wait for anything, which is why the callers poll.
  const order = (device: typeof page) =>
    device
      .locator('[data-block]:visible')
      .evaluateAll((blocks) => blocks.map((item) => item.getAttribute('data-block')))
  await expect.poll(() => order(page)).toEqual(['today', 'ai', 'body', 'form'])

  await isKept
  const elsewhere = await pageElsewhere(browser, page)
  await openAppAs(elsewhere, 'runner')
  await expect.poll(() => order(elsewhere)).toEqual(['today', 'ai', 'body', 'form'])
})

test('a term’s popup says that it is loading or couldn’t be loaded, and explains the term if it is opened again with a network', async ({
  page,
  context,
}) => {
  await openAppAs(page, 'runner')
  const term = page.getByRole('button', { name: '体力，查看解释' })
  // The promise's resolver is kept outside, so that the test decides when the held request fails.
  // Until then the popup has to say that it is loading.
  let lose!: () => void
  const lost = new Promise<void>((resolve) => (lose = resolve))
  await page.route(/TermPopup/, async (route) => {
    await lost
    await route.abort()
  })
  await term.click()
  await expect(page.getByText('正在加载…')).toBeVisible()
  // The network goes before the held request is let go, so the page is already offline when it
  // learns of the failure.
  await context.setOffline(true)
  lose()
  const failure = page.getByText('解释没加载出来，请检查网络')
  await expect(failure).toBeVisible()
  await page.getByText('本周', { exact: true }).click()
  await expect(failure).toBeHidden()

  await context.setOffline(false)
  // Both obstacles must be lifted. The promise stays resolved, so a handler left in place would go
  // on to abort every new request for the popup at once.
  await page.unroute(/TermPopup/)
  await term.click()
  await expect(page.getByRole('dialog', { name: '体力' })).toContainText('满分 100')
})

test.describe('on a computer', () => {
  test.use({ viewport: { width: 1280, height: 720 } })

  test('a press after an explanation works at once, although its word has scrolled away', async ({
    page,
  }) => {
    await openAppAs(page, 'runner')
    await page.getByRole('button', { name: '体力，查看解释' }).click()
    const explanation = page.getByRole('dialog', { name: '体力' })
    // Focus shows that the popup has finished opening. Scrolling before that would test another
    // situation.
    await expect(explanation).toBeFocused()
    const library = page.getByRole('button', { name: '逛书馆' })
    await library.scrollIntoViewIfNeeded()
    // The button is held for 100 ms, which gives the page time to react to the press before the
    // release. If closing the popup swallowed the press or moved the button away, the click would
    // be lost.
    await library.click({ delay: 100 })
    await expect(explanation).toBeHidden()
    await expect(page).toHaveURL(/library/)
  })
})

test.describe('on a journey, with a small phone and large letters', () => {
  // In New York the calendar day often differs from the one in China, so a date without its zone
  // would mislead.
  test.use({
    timezoneId: 'America/New_York',
    viewport: { width: 360, height: 640 },
    isMobile: true,
    isUsualDay: true,
  })

  test('the date names its time zone, and the page doesn’t scroll sideways', async ({ page }) => {
    // The size of the letters is stored before the app's scripts run, so the first drawing already
    // uses it.
    await page.addInitScript(() => localStorage.setItem('klvr.display.fontScale', 'larger'))
    await openAppAs(page, 'runner')
    await expect(page.getByRole('main').getByText('（中国时间）').last()).toBeVisible()
    await expect(page.getByRole('main').getByText('减量练').first()).toBeVisible()
    // The width of the content is never below that of the view, so exactly 360 means that nothing
    // sticks out. One element 10 px too wide would give 370.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360)
  })
})
