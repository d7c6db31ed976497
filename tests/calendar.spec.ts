/*
 * Drives the training calendar through a browser and checks what a runner sees, on phone and
 * desktop sizes and on a few special screens. The helpers at the top find days and sessions by
 * their data attributes, turn the calendar to the week of a date, and unfold a day. Dates are
 * counted from this week's Monday, so the expectations hold on whatever day the tests run. Several
 * tests first set up or read data through the service, and then compare it with what the page
 * shows. The usual order is to open the calendar, turn to the week, unfold the day, and only then
 * press a session.
 */
import type { Page } from '@playwright/test'
import { sampleId } from '../service/people.ts'
import { addMonths, daysBetween, mondayOf, monthDayLabel, shiftDateKey, todayKey } from '../src/lib/time.ts'
import { datesFrom } from '../src/training/load/training-weeks.ts'
import { accessibilityFaultsOn, callAs, expect, openAppAs, test, trainingOf } from './support/journey.ts'

/**
 * With `as const`, `size` has the type 'phone' | 'desktop', which the comparisons in the tests
 * rely on. The order matters too: the desktop group further down takes its settings from
 * `SIZES[1][1]`.
 */
const SIZES = [
  ['phone', { viewport: { width: 390, height: 844 } }],
  ['desktop', { viewport: { width: 1280, height: 800 }, hasTouch: false }],
] as const

/**
 * A function rather than a constant, so the Monday is worked out anew at each call. It follows the
 * clock of the test process, not the one that a test sets in the page or the service.
 */
const thisMonday = () => mondayOf(todayKey())
const dialog = (page: Page, name: string) => page.getByRole('dialog', { name })
const day = (page: Page, date: string) => page.locator(`[data-day="${date}"]`)
const session = (page: Page, key: string) => page.locator(`[data-session="${key}"]`)
/**
 * Matched by the beginning of its name, so the same locator still finds the button after another
 * week is shown. Tests remember its text to check that they came back to the same week.
 */
const weekButton = (page: Page) => page.getByRole('button', { name: /^选择要看的周/ })

async function open(page: Page) {
  await openAppAs(page, 'runner', '/#/records')
  await page.getByRole('tab', { name: '日历' }).click()
  // Waiting for today here means that callers start from a calendar that is drawn and shows this
  // week, which `showWeekOf` counts from.
  await expect(day(page, todayKey())).toBeInViewport()
}
async function showWeekOf(page: Page, date: string) {
  // Both dates are Mondays, so the difference divides evenly by 7. For the Friday of next week,
  // which is this Monday + 11, `mondayOf` gives + 7, so one click forward; for a day of last week
  // it is -1, so one click back. The calendar must still show this week when this is called,
  // because the count doesn't look at the week on the screen.
  const weeks = daysBetween(thisMonday(), mondayOf(date)) / 7
  const turn = page.getByRole('button', { name: weeks < 0 ? '往前七天' : '往后七天' })
  for (let turned = 0; turned < Math.abs(weeks); turned += 1) await turn.click()
  await expect(day(page, date)).toBeInViewport()
  // A strip that is still moving would slip away from the pointer.
  await expect(page.locator('[data-moving]')).toHaveCount(0)
}
/** The week as a column for each day, on a wide screen */
const showColumns = (page: Page) => page.getByRole('button', { name: '按格子' }).click()
/** On a phone, sessions can only be pressed once their day is unfolded. */
async function unfold(page: Page, date: string) {
  // The name of a closed day's button ends in “展开”. `count()` doesn't wait: if there is no such
  // button, as on a day that is already open, nothing is clicked, so a second call doesn't fold
  // the day again. The day must therefore be drawn before this is called.
  const closed = day(page, date).getByRole('button', { name: /，展开$/ })
  // Clicked on the left, where no other button lies over it
  if (await closed.count()) await closed.click({ position: { x: 20, y: 20 } })
}

/** The runner's latest run that is linked to a planned session of the same day */
async function lastPlannedRun(page: Page) {
  // Two full weeks before this one, and this week up to today, so `showWeekOf` has to go back two
  // weeks at most.
  const { trainResults, soloTrainSets } = await trainingOf(
    page,
    'runner',
    shiftDateKey(thisMonday(), -14),
    todayKey(),
  )
  // Works as a filter and a join in one: a run with a plan of the same date gives one entry, any
  // other gives none. If no plan has the run's id, `plan?.date` is undefined and never equals the
  // date.
  const pairs = trainResults.flatMap(({ trainResult: run }) => {
    const date = run.date.slice(0, 10)
    const plan = soloTrainSets.find(({ id }) => id === run.correspondingTrainSetId)
    return plan?.date === date && run.activityType === 'RUN' ? { run, plan, date } : []
  })
  // The last entry in the order in which the service lists the runs. If there is none, the caller
  // fails as soon as it takes the result apart.
  return pairs.at(-1)!
}

/** On a phone, the month is below the days, and is only drawn once it is on the screen. */
const scrollToMonth = (page: Page) => page.evaluate(() => scrollTo(0, document.body.scrollHeight))

for (const [size, settings] of SIZES) {
  test.describe(`on a ${size}`, () => {
    test.use(settings)

    test('the calendar can go from this week to next month, and back to today', async ({ page }) => {
      await open(page)
      const thisWeek = await weekButton(page).innerText()
      await weekButton(page).click()
      const weeks = dialog(page, '选择要看的周')
      await weeks.getByRole('button', { name: '下个月' }).click()
      // `nth` counts from 0, so this is the third week. The first week of next month can be the
      // present one, if the month begins in the middle of it, and then today would stay in view.
      await weeks.getByRole('button', { name: /—/ }).nth(2).click()
      await expect(weeks).toBeHidden()
      await expect(day(page, todayKey())).not.toBeInViewport()
      await page.getByRole('button', { name: '回到今天' }).click()
      await expect(weekButton(page)).toHaveText(thisWeek)
      await expect(day(page, todayKey())).toBeInViewport()
    })

    test('a figure of the week opens the records, and Back returns to the same week', async ({ page }) => {
      await open(page)
      await page.getByRole('button', { name: '往后七天' }).click()
      const shown = await weekButton(page).innerText()
      // The figure's name ends in these words; the number before them depends on the week, so it
      // is left open.
      await page.getByRole('button', { name: /公里计划$/ }).click()
      await expect(page.getByRole('tab', { name: '记录' })).toHaveAttribute('aria-selected', 'true')
      await page.goBack()
      await expect(weekButton(page)).toHaveText(shown)
    })

    test('dragging the season shows other weeks', async ({ page }) => {
      await open(page)
      const season = page.getByRole('group', { name: /^这一季/ })
      // The mouse is moved to coordinates within the window and doesn't scroll by itself, so the
      // strip has to be on the screen before it is measured.
      await season.evaluate((strip) => strip.scrollIntoView({ block: 'center' }))
      const { x, y, width, height } = (await season.boundingBox())!
      // The width of one place in the strip, which stands for one week: dragging by this much to
      // the right is expected to show the week before.
      const step = (await season.locator('[data-place]').first().boundingBox())!.width
      await page.mouse.move(x + width / 2, y + height / 2)
      await page.mouse.down()
      // A short move of 10 px begins the drag, and then the pointer goes one whole step further in
      // 8 small moves.
      await page.mouse.move(x + width / 2 + 10, y + height / 2)
      await page.mouse.move(x + width / 2 + 10 + step, y + height / 2, { steps: 8 })
      // The pointer rests before it is let go, so that the release carries no speed that could
      // take the strip further.
      await page.waitForTimeout(150)
      await page.mouse.up()
      // `exact` is needed because this week's heading, “本周训练安排”, contains the same words. Without
      // it, the check would pass even if the drag did nothing.
      await expect(page.getByRole('heading', { name: '训练安排', exact: true })).toBeVisible()
      await expect(day(page, shiftDateKey(thisMonday(), -7))).toBeVisible()

      // The Tab key stops at only one week, and the arrow keys lead to the others.
      await season.locator('[aria-current]').focus()
      // One week to the right of last week is this week again. The locator is looked up anew, so
      // the last check proves that the focus moved along with the current week.
      await page.keyboard.press('ArrowRight')
      await expect(page.getByRole('heading', { name: '本周训练安排' })).toBeVisible()
      await expect(season.locator('[aria-current]')).toBeFocused()
    })

    test('a session that was planned on a day appears there, and can be opened', async ({ page }) => {
      await open(page)
      if (size === 'desktop') await showColumns(page)
      // Monday + 11 is the Friday of next week: always in the future, and one turn away.
      const free = shiftDateKey(thisMonday(), 11)
      await showWeekOf(page, free)
      await unfold(page, free)
      const add = day(page, free).getByRole('button', { name: /添加计划$/ })
      // A day may offer a button to add a session; where it doesn't, pressing its afternoon
      // heading opens the same form.
      if (await add.count()) await add.first().click()
      else await day(page, free).getByRole('heading', { name: '下午' }).click()
      const form = dialog(page, '安排训练')
      // The choices build up the session in this order, and “设为 6 组” and “1000” are what later
      // appears as 6×1000m. `exact` keeps “1000” from matching longer names that contain it.
      for (const choice of ['间歇', '设为 6 组', '1000', '慢跑', '1:30']) {
        await form.getByRole('button', { name: choice, exact: true }).first().click()
      }
      await form.getByRole('button', { name: '安排训练' }).click()
      await expect(form).toBeHidden()
      const planned = day(page, free).getByRole('button', { name: /^计划：.*6×1000m/ })
      await expect(planned).toBeVisible()
      await planned.click()
      await expect(dialog(page, '训练计划详情')).toBeVisible()
    })

    test('a run can be opened from the calendar, and Back returns to the same week', async ({ page }) => {
      await open(page)
      // Read before the calendar is turned, because the date of the run decides which week to
      // show.
      const { run, date } = await lastPlannedRun(page)
      await showWeekOf(page, date)
      const shown = await weekButton(page).innerText()
      await unfold(page, date)
      await session(page, `activity-${run.id}`).click()
      await expect(page.getByRole('heading', { level: 1 })).toContainText(run.name!)
      await page.goBack()
      await expect(weekButton(page)).toHaveText(shown)
      await expect(session(page, `activity-${run.id}`)).toBeInViewport()
    })

    test('a run that isn’t linked can be linked to the planned session of its day', async ({ page }) => {
      // Signs in by a request instead of opening the page, so that the link is already gone when
      // the calendar first loads. `page.request` shares its cookies with the page.
      await page.request.post('/api/sample/sign-in', { data: { person: 'runner' } })
      const { run, plan, date } = await lastPlannedRun(page)
      const csrf = await (await page.request.get('/api/auth/csrf')).json()
      const separated = await page.request.delete(`/api/schedule/match?userID=${sampleId.runner}`, {
        headers: { 'X-CSRF-TOKEN': csrf.data.token },
        data: { soloTrainSetId: plan.id, trainResultsIds: [run.id] },
      })
      expect(separated).toBeOK()
      await open(page)
      await showWeekOf(page, date)
      const claim = day(page, date).getByRole('button', { name: /连到计划/ })
      await claim.click()
      await expect(claim).toBeHidden()
      await unfold(page, date)
      await expect(session(page, `activity-${run.id}`).getByLabel('按计划')).toBeVisible()
      // Once linked, the day shows the run alone: the planned session no longer has an entry of
      // its own.
      await expect(session(page, `personal-plan-${plan.id}`)).toHaveCount(0)
    })

    test('a session that was changed in the records is also changed in the calendar', async ({ page }) => {
      await openAppAs(page, 'runner', '/#/records')
      // From tomorrow to six days from now, so the session is in this week or the next, never
      // later.
      const { soloTrainSets } = await trainingOf(
        page,
        'runner',
        shiftDateKey(todayKey(), 1),
        shiftDateKey(todayKey(), 6),
      )
      const { id, date } = soloTrainSets.find(({ details }) => details?.activityType === 'RUN')!
      await page.locator(`[data-record="personal-plan-${id}"]`).getByRole('button').first().click()
      await page.getByRole('button', { name: '编辑' }).click()
      const form = dialog(page, '编辑训练')
      await form.getByLabel('名称', { exact: true }).last().fill('江边慢跑')
      // Enter saves the form, so no button is pressed for it.
      await form.getByLabel('名称', { exact: true }).last().press('Enter')
      await expect(form).toBeHidden()
      await page.getByRole('tab', { name: '日历' }).click()
      // Date keys compare as text in the order of the dates. On a Wednesday, a session six days
      // ahead is on Tuesday, after this week's Sunday (Monday + 6), so one turn is needed.
      if (date > shiftDateKey(thisMonday(), 6)) await page.getByRole('button', { name: '往后七天' }).click()
      // A closed day may only show an easier session that the coach suggests.
      await expect(async () => {
        await unfold(page, date)
        await expect(day(page, date).getByText('江边慢跑').first()).toBeVisible({ timeout: 1000 })
      }).toPass()
    })

    for (const colorScheme of ['light', 'dark'] as const) {
      test(`the calendar is accessible in the ${colorScheme} theme`, async ({ page }) => {
        // Set before the page opens, so that it is drawn in this theme from the start and without
        // animations.
        await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' })
        await open(page)
        await scrollToMonth(page)
        // The month is drawn late, so the check for faults has to wait for it; otherwise it could
        // pass without having looked at the month.
        await expect(
          page.getByRole('button', { name: new RegExp(`^${monthDayLabel(todayKey())} [^—]`) }),
        ).toBeAttached()
        expect(await accessibilityFaultsOn(page)).toEqual([])
        if (size === 'phone') return
        await showColumns(page)
        await expect(page.getByRole('group', { name: /^训练日历，/ })).toBeVisible()
        expect(await accessibilityFaultsOn(page)).toEqual([])
      })
    }
  })
}

test.describe('on a desktop', () => {
  test.use(SIZES[1][1])

  test('the week is shown by time of day, where a session can be added to days without one, until the runner chooses columns', async ({
    page,
  }) => {
    await openAppAs(page, 'veteran', '/#/records')
    await page.getByRole('tab', { name: '日历' }).click()
    // Monday + 15 is a Tuesday, two turns ahead.
    const free = shiftDateKey(thisMonday(), 15)
    await showWeekOf(page, free)
    const add = day(page, free).getByRole('button', { name: /添加计划$/ })
    await add.click()
    const form = dialog(page, '安排训练')
    await form.getByRole('button', { name: '40 分' }).click()
    await form.getByRole('button', { name: '安排训练' }).click()
    // The button is offered on a day without a session, so it disappears once the new one is
    // stored.
    await expect(add).toBeHidden()
    await day(page, free).getByRole('button', { name: /^计划/ }).click()
    await expect(dialog(page, '训练计划详情')).toBeVisible()
    await page.keyboard.press('Escape')

    await showColumns(page)
    const columns = page.getByRole('group', { name: /^训练日历，/ })
    await expect(columns).toBeVisible()
    // The choice of columns has to outlast a reload, without being made again.
    await page.reload()
    await expect(columns).toBeVisible()
  })

  test('dragging the days sideways only shows other days, but pressing one opens the form for a new session', async ({
    page,
  }) => {
    await open(page)
    await showColumns(page)
    const next = shiftDateKey(thisMonday(), 8)
    const { x, y, width } = (await day(page, todayKey()).boundingBox())!
    // Five columns right of Monday is the left edge of Saturday, and 20 px below the top of the
    // day. Starting that far right leaves room to drag three columns to the left.
    const [left, top] = [(await day(page, thisMonday()).boundingBox())!.x + 5 * width, y + 20]
    await page.mouse.move(left, top)
    await page.mouse.down()
    await page.mouse.move(left - 10, top)
    // Three columns on, the week runs from Thursday to Wednesday, so next Tuesday (Monday + 8) is
    // in the sixth column.
    await page.mouse.move(left - 10 - 3 * width, top, { steps: 8 })
    await page.waitForTimeout(150)
    await page.mouse.up()
    // Days with many sessions are higher than the screen.
    await expect(day(page, next)).toBeInViewport({ ratio: 0.6 })
    // A precision of -1 allows less than 5 px of difference, so the days must have moved by whole
    // columns, without the extra 10 px of the drag. This measures just once, and relies on the
    // line before to wait for the move.
    expect((await day(page, todayKey()).boundingBox())!.x).toBeCloseTo(x - 3 * width, -1)
    await expect(page.getByRole('dialog')).toHaveCount(0)
    await day(page, next).getByRole('heading', { name: '下午' }).click()
    await expect(dialog(page, '安排训练')).toBeVisible()
  })

  test('after moving on by a day, the figures are about the seven days that are shown', async ({ page }) => {
    await open(page)
    await showColumns(page)
    await page.getByRole('group', { name: /^训练日历，/ }).press('ArrowRight')
    // One day on, the columns run from Tuesday to next Monday. If today is Monday, they hold only
    // days to come, so the figure is the planned distance; on other days today is among them, and
    // the figure is about the whole span.
    const isMonday = todayKey() === thisMonday()
    await expect(page.getByText(isMonday ? '计划距离' : '本段距离')).toBeVisible()
  })

  test('each change that the coach suggests is right below the session that it replaces, and what the runner does beside the plan stays', async ({
    page,
  }) => {
    await openAppAs(page, 'runner')
    const trainTask = { targetType: 'DISTANCE', targetValue: { value: 3.5, unit: 'KM' } }
    // A small extra session on the days of this week and the next, so that the coach's changes
    // appear beside sessions that aren't part of the plan.
    for (const date of datesFrom(thisMonday(), 14))
      await callAs(page, 'runner', 'POST', '/schedule/trainset', {
        date,
        details: { name: '陪孩子跑', trainTask },
      })
    await open(page)
    await showColumns(page)
    const changes = page.getByRole('button', { name: /^微调：/ })
    const generate = page.getByRole('button', { name: '生成微调建议' })
    // `isVisible` answers at once, so either the button or the suggestions must have appeared
    // before it is asked. Suggestions may exist already, and then none are generated.
    await expect(generate.or(changes).first()).toBeVisible()
    if (await generate.isVisible()) await generate.click()
    await expect(changes.first()).toBeVisible()
    const struck = page.getByRole('listitem').filter({ has: page.locator('[data-session] .line-through') })
    // The two counts together pair them up. With 3 changes, all 3 must lie in an entry with a
    // struck-out session, and there must be exactly 3 such entries: a struck-out session without a
    // change would make it 4 and fail.
    await expect(struck.getByRole('button', { name: /^微调：/ })).toHaveCount(await changes.count())
    await expect(struck).toHaveCount(await changes.count())
  })
})

for (const [screen, width, height] of [
  ['phone', 375, 600],
  ['laptop', 1024, 768],
] as const)
  test(`on a Sunday, the calendar opens at today on a low ${screen}, below its tabs`, async ({ page }) => {
    const sunday = shiftDateKey(thisMonday(), 6)
    const morning = `${sunday}T08:30+08:00`
    // The service and the browser each have their own clock, and both must be on Sunday before the
    // page opens. `open` isn't used here, because it looks for today by the clock of the test
    // process.
    await page.request.post('/api/sample/clock', { data: { to: morning } })
    await page.clock.setFixedTime(morning)
    await page.setViewportSize({ width, height })
    await openAppAs(page, 'runner', '/#/records')
    const tab = page.getByRole('tab', { name: '日历' })
    await tab.click()
    await expect(day(page, sunday)).toBeInViewport({ ratio: 0.8 })
    await expect(tab).toBeInViewport()
  })

test('a day that is picked in the month is scrolled into view and unfolded', async ({ page }) => {
  await open(page)
  await expect(page.getByRole('heading', { name: '本周训练安排' })).toBeInViewport()
  // Keeps the year and month with their dash and puts day 02 after them. A week later is the 9th,
  // which is in the same month, so the arrow key below doesn't leave it.
  const picked = `${todayKey().slice(0, 8)}02`
  // A week's button also begins with a date, that of its Monday, but a dash follows.
  const inMonth = (date: string) =>
    page.getByRole('button', { name: new RegExp(`^${monthDayLabel(date)} [^—]`) })
  await scrollToMonth(page)
  await inMonth(picked).click()
  // A name that ends in “收起” means that the day is already unfolded.
  await expect(day(page, picked).getByRole('button', { name: /，收起$/ })).toBeInViewport()

  // The Tab key stops at only one day of the month, and the arrow keys lead to the others.
  await inMonth(picked).focus()
  await page.keyboard.press('ArrowDown')
  const weekLater = inMonth(shiftDateKey(picked, 7))
  await expect(weekLater).toBeFocused()
  await expect(weekLater).toHaveAttribute('tabindex', '0')
  await expect(inMonth(picked)).toHaveAttribute('tabindex', '-1')
})

test('the days appear even if the service doesn’t answer about proposals and invitations', async ({
  page,
}) => {
  const failed: string[] = []
  // Listens before the page opens, so that no cancelled request is missed.
  page.on('requestfailed', (request) => failed.push(new URL(request.url()).pathname))
  const hanging = ['/ai/plan-proposals', '/direct-messages/run-invites']
  for (const path of hanging) {
    // A minute is far longer than the days may take to appear, so they can't have waited for an
    // answer.
    await page.request.post('/api/sample/delay', { data: { path, ms: 60_000 } })
  }
  await open(page)
  // Both requests are still unanswered: the days didn't wait for them to be cancelled.
  for (const path of hanging) expect(failed).not.toContain(`/api${path}`)
})

for (const [screen, width] of [
  ['phone', 390],
  ['tablet', 820],
] as const)
  test(`a swipe shows the next week on a ${screen}`, async ({ page }) => {
    await page.setViewportSize({ width, height: 844 })
    await open(page)
    const { x, y } = (await day(page, todayKey()).boundingBox())!
    // Playwright's own touchscreen only taps, so the swipe is sent through the DevTools protocol,
    // which needs Chromium. A `touchEnd` must have no points, hence the empty list.
    const touch = await page.context().newCDPSession(page)
    const at = (type: 'touchStart' | 'touchMove' | 'touchEnd', left?: number) =>
      touch.send('Input.dispatchTouchEvent', {
        type,
        touchPoints: left === undefined ? [] : [{ x: x + left, y: y + 20 }],
      })
    // The finger goes 150 px to the left, from 250 to 100, measured from the left edge of today.
    await at('touchStart', 250)
    for (const left of [220, 180, 130, 100]) await at('touchMove', left)
    await at('touchEnd')
    await expect(day(page, shiftDateKey(thisMonday(), 7))).toBeInViewport()
  })

test('a runner who has skipped today’s session can still do it, or move it to a day on which it counts again', async ({
  page,
}) => {
  const today = todayKey()
  // The 15th of next month: for a day in 2030-01 this is 2030-02-15. It is one page ahead in the
  // date picker, and also ends the range that `stored` reads, so a moved session is still found.
  const nextMonth = `${addMonths(today.slice(0, 7), 1)}-15`
  const details = { name: '慢跑', activityType: 'RUN', trainTask: { name: '慢跑' } }
  await openAppAs(page, 'veteran', '/#/home')
  await callAs(page, 'veteran', 'POST', '/schedule/trainset', { date: today, details })
  await page.reload()
  // Gives a pair of date and skipped mark for each session in the range. Comparing the whole list
  // also proves that moving left no copy behind, and `false` must really be stored, as undefined
  // wouldn't equal it.
  const stored = async () => {
    const { soloTrainSets } = await trainingOf(page, 'veteran', today, nextMonth)
    return soloTrainSets.map((planned) => [planned.date, planned.details?.planSkipped])
  }
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()
  async function openSession() {
    await unfold(page, today)
    await day(page, today).locator('[data-session]').click()
  }
  // Has to start on the home page, where “看日历” is, and ends in the calendar. That is why the test
  // goes home before the second call, and can open the session straight after it.
  async function skip() {
    await press('看日历')
    await openSession()
    await press(/^看这一节/)
    await press('今天练不了？')
    await press('跳过本节')
    await expect.poll(stored).toEqual([[today, true]])
  }

  await skip()
  await page.goto('/#/home')
  await expect(page.getByText('这一节标了不练')).toBeVisible()
  await press('还是要练')
  await expect.poll(stored).toEqual([[today, false]])

  await skip()
  await openSession()
  await press(/^(?:其他日子|选日期)$/)
  await press('下个月')
  await dialog(page, '挪到').locator(`[data-day="${nextMonth}"]`).click()
  await expect.poll(stored).toEqual([[nextMonth, false]])
  await press('撤销')
  await expect(page.getByText('已撤销')).toBeVisible()
  // Undoing brings back the skipped mark as well as the date. The message has been waited for, so
  // one reading is enough.
  expect(await stored()).toEqual([[today, true]])
})

test('a runner who replaces the coach’s intervals by an easy run keeps none of the notes about the intervals', async ({
  page,
}) => {
  const [from, to] = [shiftDateKey(todayKey(), 1), shiftDateKey(todayKey(), 14)]
  const planned = async () => (await trainingOf(page, 'runner', from, to)).soloTrainSets
  await open(page)
  // Looks for a session with both the coach's data and auxiliary data, so that there is something
  // to lose when it is replaced.
  const { id, date } = (await planned()).find(({ details }) => details?.planCoach && details.planAuxiliary)!
  await showWeekOf(page, date)
  await unfold(page, date)
  await session(page, `personal-plan-${id}`).click()
  await page.getByRole('button', { name: '去日历编辑/删除' }).click()
  await page.getByRole('button', { name: '编辑', exact: true }).click()
  const form = dialog(page, '编辑训练')
  await form.getByRole('button', { name: '清空' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '清空' }).click()
  await form.getByRole('button', { name: '回到快速安排' }).click()
  await form.getByRole('button', { name: '40 分' }).click()
  await form.getByLabel('说明').fill('[重点] 前慢后快')
  await form.getByRole('button', { name: '保存' }).click()
  // The form closes after saving; reading the session earlier could still give the old one.
  await expect(form).toBeHidden()
  // Found by the same id, so the session was changed in place. `null` has to match exactly: a
  // category or purpose that is merely absent would fail.
  const { details } = (await planned()).find((one) => one.id === id)!
  expect(details).toMatchObject({
    name: '有氧基础 40 分钟',
    description: '[重点] 前慢后快',
    category: null,
    purpose: null,
  })
  expect(details!.planCoach).toEqual({})
})
