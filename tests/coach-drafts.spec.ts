/*
 * Follows the coach's drafts from the card in a conversation to the stored data and back: planned
 * sessions, lap distances, injuries, remembered facts, races, strength training and reported
 * activities. A test has questions answered through `ask` or `askAs`, presses buttons in the last
 * turn, and compares what the service holds before and after. Several tests change the same data
 * behind the page's back, through `callAs`, a second device or a second tab. The card must then
 * show what is really stored, and saving twice or undoing too late must do no harm.
 */
import type { Locator, Page, Route } from '@playwright/test'
import type { InjuryRecord } from '../src/lib/api/injuries.ts'
import type { ScheduleData, TrainSet } from '../src/lib/api/records.ts'
import type { MemoryFact } from '../src/lib/api/coach-memory.ts'
import type { StrengthRecord } from '../src/lib/api/strength.ts'
import { sampleId, type SampleName } from '../service/people.ts'
import {
  accessibilityFaultsOn,
  callAs,
  dayAgo,
  expect,
  openAppAs,
  pageElsewhere,
  test,
  trainingOf,
} from './support/journey.ts'

/** Opens a conversation in which the coach has answered these questions. */
const ask = (page: Page, ...questions: string[]) => askAs(page, 'runner', ...questions)
/**
 * Signs in first, then sets the coach up, has the conversation stored and opens it. Calling this
 * again with another person changes who uses the page, as the test with the keyboard does.
 */
async function askAs(page: Page, person: SampleName, ...questions: string[]) {
  await openAppAs(page, person)
  await page.request.post('/api/sample/coach', { data: { pace: 0, mayRead: true } })
  await page.request.post('/api/sample/coach-conversation', { data: { questions } })
  await page.goto('/#/ai')
  // Needs at least one question, because the beginning of the last one shows that the conversation
  // is there.
  await expect(lastTurn(page)).toContainText(questions.at(-1)!.slice(0, 8))
}
const lastTurn = (page: Page) => page.getByRole('article').last()
/**
 * Looks in the last turn only. A draft from an earlier question has to be found in another way, as
 * the test with two drafts does.
 */
const draft = (page: Page, title: string | RegExp) =>
  lastTurn(page)
    .locator('section')
    .filter({ has: page.getByRole('heading', { name: title }) })
/**
 * For texts that begin with a date of ten characters, such as those from `plannedNames`.
 */
const dayOf = (planned: string) => planned.slice(0, 10)
const notice = (page: Page, text: string) => page.locator('[data-sonner-toast]').filter({ hasText: text })
/**
 * Reaches buttons in the last turn. Confirmations open in a dialog outside it and need a locator
 * of their own.
 */
const press = (page: Page, name: string) => lastTurn(page).getByRole('button', { name, exact: true }).click()
/**
 * Reads from the service as the person who is signed in on the page, because `page.request` shares
 * the cookies of its context. Rules set with `page.route` don't apply to it. The type is taken on
 * trust and isn't checked.
 */
const dataOf = async <T>(page: Page, path: string): Promise<T> =>
  (await (await page.request.get(`/api${path}`)).json()).data

test('a session that the coach moves is in the calendar on its new day, until the move is undone', async ({
  page,
}) => {
  // Today and the 14 days after it, as date and name. The texts are sorted, so that two lists can
  // be compared whatever order the service answers in.
  const plannedNames = async () => {
    const { soloTrainSets } = await trainingOf(page, 'runner', dayAgo(0), dayAgo(-14))
    return soloTrainSets.map(({ date, details }) => `${date} ${details!.name}`).sort()
  }
  // Next week's long run, because on a Sunday no day is left in this week.
  await ask(page, '把下周日的长距离换一天')
  const before = await plannedNames()
  const card = draft(page, '改课表里的 2 天')
  await expect(card.getByRole('checkbox')).toHaveCount(2)
  await card.getByRole('button', { name: '长距离' }).click()
  await expect(page.getByRole('dialog', { name: /长距离/ })).toContainText('草案')
  await page.keyboard.press('Escape')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  // With only one of the two days, the session would be lost, or in the calendar twice.
  const [from, to] = await card.getByRole('checkbox').all()
  // The two days are linked in both directions: clearing the first clears the second, and checking
  // the second checks the first.
  await from!.uncheck()
  await expect(to!).not.toBeChecked()
  await to!.check()
  await expect(from!).toBeChecked()
  await press(page, '应用到课表')
  await page.getByRole('alertdialog').getByRole('button', { name: '应用到课表' }).click()
  await expect(card).toContainText('已应用')
  const after = await plannedNames()
  // A moved session keeps its name but gets another date. So its new entry is the one that wasn't
  // there before, and its old entry, `left` below, is the one that is missing now.
  const moved = after.find((name) => !before.includes(name))!
  expect(moved).toContain('长距离')
  const left = before.find((name) => !after.includes(name))!

  await press(page, '去课表看')
  const day = page.locator(`[data-day="${dayOf(moved)}"]`)
  await expect(day).toContainText('长距离')
  await page.goBack()
  await press(page, '撤销')
  await expect(card).toContainText('待确认，还没写进课表')
  // The whole list is compared, so the undo mustn't leave a copy on the new day or lose another
  // session.
  expect(await plannedNames()).toEqual(before)

  // Restoring the days on the plan's page also takes back the draft.
  await press(page, '应用到课表')
  await page.getByRole('alertdialog').getByRole('button', { name: '应用到课表' }).click()
  await expect(card).toContainText('已应用')
  const [plan] = await dataOf<{ id: number }[]>(page, '/ai/plan-skeletons')
  // The move changed two days, the one that the session came to and the one that it left, so both
  // have to be restored.
  for (const changed of [dayOf(moved), dayOf(left)])
    await callAs(page, 'runner', 'POST', `/ai/plan-skeletons/${plan!.id}/days/${changed}/restore`)
  await page.reload()
  await expect(card).toContainText('待确认，还没写进课表')
})

test('a draft for a session that was deleted through another draft is marked as useless on every device', async ({
  page,
  browser,
}) => {
  // Both drafts are about the same session. The move comes first, and the deletion in the last
  // turn takes away what it was based on.
  await ask(page, '把下周日的长距离换一天', '下周日的长距离不跑了，删掉')
  const elsewhere = await pageElsewhere(browser, page)
  await openAppAs(elsewhere, 'runner', '/#/ai')
  // The draft to move is in an earlier turn, where `draft` doesn't look, so the whole page is
  // searched for it.
  const first = (where: Page) => where.getByRole('group', { name: /^改课表里的 2 天/ })
  for (const where of [page, elsewhere]) await expect(first(where)).toContainText('待确认，还没写进课表')
  await lastTurn(page)
    .getByRole('button', { name: /^删除 .*长距离$/ })
    .click()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
  await expect(first(page)).toContainText('这份草案用不上了')
  // The other device shows it, too, as soon as somebody comes back to the page.
  await expect(async () => {
    // Stands for somebody coming back to the page. It is repeated, because a single event could
    // come before the deletion can be seen there.
    await elsewhere.evaluate(() => document.dispatchEvent(new Event('visibilitychange', { bubbles: true })))
    await expect(first(elsewhere)).toContainText('这份草案用不上了', { timeout: 1000 })
  }).toPass()
})

test('lap distances are only corrected once the runner has confirmed those that differ a lot', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(60), dayAgo(1))
  // Several runs can have this name. The one that is needed has laps that differ a lot, which the
  // service calls `prominent`.
  const runs = trainResults.filter(({ trainResult }) => trainResult.name === '8 × 400 米')
  const states = await Promise.all(
    runs.map(({ trainResult: { id } }) =>
      dataOf<{ prominent: boolean }>(page, `/statistic/train/${id}/lap-correction`),
    ),
  )
  // `Promise.all` keeps the order of `runs`, so the position found in `states` fits there. Without
  // such a run the position is -1, and the test stops here.
  const { id, date } = runs[states.findIndex(({ prominent }) => prominent)]!.trainResult
  const kilometres = async () =>
    (await dataOf<{ summary: { distance: number } }>(page, `/statistic/train/${id}`)).summary.distance
  const before = await kilometres()

  // The date tells the coach which run is meant. A lap of 407 m instead of 400 m makes the
  // distance longer, by 7 m a lap.
  await ask(page, `${date.slice(0, 10)} 的圈距不对，跑的是第二道，一圈 407 米`)
  const card = draft(page, /校正圈距/)
  const apply = card.getByRole('button', { name: '应用', exact: true })
  await expect(card).toContainText('标黄分段与目标偏差超 5%')
  await expect(apply).toBeDisabled()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  // The button stays disabled until the laps that are marked have been confirmed one by one.
  for (const box of await card.getByRole('checkbox').all()) await box.check()
  await apply.click()
  await expect(card).toContainText('已应用，圈表、总距离与负荷已更新')
  expect(await kilometres()).toBeGreaterThan(before)
  await press(page, '撤销校正')
  await expect(lastTurn(page)).toContainText('已失效')
  // Compared exactly: the undo has to bring back the stored distance, not one calculated back from
  // the correction.
  expect(await kilometres()).toBe(before)
})

test('an injury is stored once, even if the answer gets lost and the runner saves it again', async ({
  page,
}) => {
  await ask(page, '我左脚跟腱早上紧')
  const card = draft(page, '新增伤病')
  await expect(card).toContainText('左跟腱')
  // Asks the service through `page.request`, so it still gets an answer while the page's own
  // requests are aborted below.
  const injuries = () => dataOf<InjuryRecord[]>(page, '/injuries?includeRecovered=false')
  const before = (await injuries()).length
  // The service stores the injury, but neither its answer nor any later list of injuries arrives.
  let isAway = false
  await page.route(/\/api\/injuries(\?.*)?$/, async (route) => {
    if (route.request().method() === 'POST') {
      // `fetch` lets the request reach the service, so the injury is stored. The page hears
      // nothing of it, because the route is aborted afterwards.
      await route.fetch()
      isAway = true
    }
    // Lists that are asked for before the saving still arrive. Once it has happened, the page
    // can't find out that the injury exists.
    return isAway ? route.abort() : route.continue()
  })
  await press(page, '保存')
  await expect(notice(page, '网络').first()).toBeVisible()
  // The button must become usable again, which may take a while if the page first tries to find
  // out what happened.
  await expect(card.getByRole('button', { name: '保存' })).toBeEnabled({ timeout: 20_000 })
  expect(await injuries()).toHaveLength(before + 1)
  await page.unroute(/\/api\/injuries(\?.*)?$/)
  await press(page, '保存')
  await expect(card).toContainText('已保存')
  // The second saving is answered, and it must find the injury from the first instead of adding
  // another.
  expect(await injuries()).toHaveLength(before + 1)
  await page.reload()
  await expect(card).toContainText('已保存')
})

test('the conversation shows that a remembered fact was edited, and later that it was deleted', async ({
  page,
}) => {
  await ask(page, '我不爱在跑步机上跑')
  await press(page, '记住')
  await lastTurn(page).getByRole('button', { name: '不爱在跑步机上跑' }).click()
  const memory = page.getByRole('dialog', { name: 'Orv教练的记忆' })
  await memory.getByRole('button', { name: '改：不爱在跑步机上跑' }).click()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await memory.getByRole('textbox', { name: '记住的事' }).fill('下雨天可以上跑步机')
  await memory.getByRole('button', { name: '保存' }).click()
  await expect(memory.getByRole('button', { name: '改：下雨天可以上跑步机' })).toBeVisible()
  await memory.getByRole('button', { name: '关闭' }).click()
  // The card shows the fact as it is stored now and not as it was first written down.
  await expect(lastTurn(page)).toContainText('下雨天可以上跑步机')

  const facts = await dataOf<MemoryFact[]>(page, '/ai/memory')
  const { id } = facts.find(({ text }) => text === '下雨天可以上跑步机')!
  // Once a fact was edited, there is no undo any more.
  await expect(lastTurn(page).getByRole('button', { name: '撤销' })).toBeHidden()
  // Deleted directly through the service, so the page only learns of it when it is loaded again.
  await callAs(page, 'runner', 'DELETE', `/ai/memory/${id}`)
  await page.reload()
  await expect(lastTurn(page)).toContainText('已撤销')
})

test('a removed race can be restored, unless the runner has entered it again', async ({ page }) => {
  const PROFILE = '/ai/athlete-profile'
  const goals = async () => (await dataOf<{ raceGoals: Record<string, unknown>[] }>(page, PROFILE)).raceGoals
  // The goals together with the planned sessions that belong to a race. Restoring a race must
  // bring back both.
  const stored = async () => {
    const { soloTrainSets } = await trainingOf(page, 'runner', dayAgo(0), dayAgo(-120))
    return [await goals(), soloTrainSets.filter(({ details }) => details?.raceGoalId)]
  }
  // Waits until the profile has been answered. A check that the undo is hidden could otherwise
  // pass too early, while the page doesn't know the profile yet.
  const reload = async () => {
    const read = page.waitForResponse((answer) => answer.url().endsWith(PROFILE))
    await page.reload()
    await read
  }
  await openAppAs(page, 'runner')
  const before = await stored()
  // The last goal is the one that the question names, and its whole record is kept for the
  // comparisons below.
  const race = (await goals()).at(-1)!
  await ask(page, `${String(race.targetRaceName)}不跑了`)
  const undo = lastTurn(page).getByRole('button', { name: '撤销' })
  await expect(undo).toBeVisible()
  expect(await goals()).not.toContainEqual(race)

  // While the profile can't be read, the race may have been restored already, so there is no undo.
  await page.request.post('/api/sample/refuse', { data: { path: PROFILE, status: 503 } })
  await reload()
  await expect(lastTurn(page)).toContainText('已移除目标')
  await expect(undo).toBeHidden()
  // Ends the refusal. With the profile readable again, the undo has to come back, since the next
  // steps press it.
  await page.request.post('/api/sample/behave')
  await page.reload()

  // Applies to one request. A single press must still lead to a restored race, and the comparison
  // with `before` shows that nothing was stored twice.
  await page.request.post('/api/sample/cut', { data: { path: `${PROFILE}/goals/*`, times: 1 } })
  await undo.click()
  await expect(lastTurn(page)).toContainText('已撤销')
  expect(await stored()).toEqual(before)
  await page.reload()
  await expect(lastTurn(page)).toContainText('已撤销')

  // Another device has restored the race already, and this page doesn't know.
  const id = String(race.goalId)
  // Takes the race away again through the service and loads the page, so that the two cases below
  // both begin with a card that offers the undo.
  const remove = async () => {
    // `previous: null` says that there was no such race before, so this undo removes it.
    await callAs(page, 'runner', 'POST', `${PROFILE}/goals/${id}/undo`, { previous: null })
    await page.reload()
    await expect(undo).toBeVisible()
  }
  // Another target time tells the other device's version from the one that this page remembers.
  // The undo must keep the newer one and not write the old one over it.
  const changed = { ...race, targetResult: '3:33:33' }
  await remove()
  await callAs(page, 'runner', 'PUT', `${PROFILE}/races/${id}`, changed)
  await undo.click()
  await expect(lastTurn(page)).toContainText('已撤销')
  expect(await goals()).toContainEqual(changed)

  await remove()
  // The same race under a new id stands for one that the runner has entered again. Its day is
  // taken, so the undo is refused and isn't offered any more.
  await callAs(page, 'runner', 'PUT', `${PROFILE}/races/race-anew`, race)
  await undo.click()
  await expect(lastTurn(page)).toContainText('那天已经有比赛了')
  await expect(undo).toBeHidden()
  expect(await goals()).not.toContainEqual(race)
  // This time the page has read the profile before the checks, so the undo is hidden because of
  // the new race and not because the profile is still to come.
  await reload()
  await expect(lastTurn(page)).toContainText('已移除目标')
  await expect(undo).toBeHidden()
})

test('reported strength training is stored once, and can be stored again after it was deleted elsewhere', async ({
  page,
}) => {
  await ask(page, '昨晚练了力量，深蹲 4 组 8 次 60 公斤，提踵 3 组 15 次，一共 45 分钟')
  const card = draft(page, '力量/体能记录')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  const logs = async () =>
    (await dataOf<StrengthRecord[]>(page, '/strength/records?days=7')).filter(({ title }) =>
      title.includes('深蹲等 2 项'),
    )
  // Two quick presses must lead to one record, which the next check of the list confirms.
  await card.getByRole('button', { name: '记入训练记录' }).dblclick()
  await expect(card).toContainText('已保存；不计入跑步负荷')
  // Four sets and three sets make 7. The volume is 4 × 8 × 60 = 1920 kg, as the calf raises were
  // reported without a weight and add nothing.
  expect(await logs()).toMatchObject([{ totalSets: 7, volumeKg: 1920 }])
  await card.getByRole('button', { name: '查看', exact: true }).click()
  await expect(page.getByText('实际完成的逐组记录')).toBeVisible()
  await page.goBack()

  // After the record was deleted elsewhere, the card is a draft again.
  const [log] = await logs()
  // The record is deleted by the id of its training result, which is not the id of the strength
  // log itself.
  await callAs(page, 'runner', 'DELETE', `/statistic/train/${log!.trainResultId}`)
  await page.reload()
  await expect(card.getByRole('button', { name: '记入训练记录' })).toBeEnabled()
})

test('the card shows the sets and the duration as the runner has edited them', async ({ page }) => {
  await ask(page, '昨晚练了力量，深蹲 4 组 8 次 60 公斤，提踵 3 组 15 次，一共 45 分钟')
  // Otherwise the duration that a watch recorded that evening would count instead of the runner's own.
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(1), dayAgo(1))
  for (const { trainResult } of trainResults)
    if (trainResult.activityType === 'STRENGTH')
      await callAs(page, 'runner', 'DELETE', `/statistic/train/${trainResult.id}`)
  await press(page, '编辑')
  const form = page.getByRole('dialog', { name: '记力量与体能' })
  // Earlier logs of this exercise have weights. The reported sets have none, so an added set mustn't have one either.
  await form.getByRole('button', { name: '再加一组' }).click()
  await form.getByRole('button', { name: '60分' }).click()
  await form.getByRole('button', { name: '保存记录' }).click()
  const card = draft(page, '力量/体能记录')
  // The sets were 4 and 3. The added one makes 8 in all, and 4 of them are the calf raises with 15
  // repetitions.
  await expect(card).toContainText('60 分钟 · 2 项动作 · 8 组')
  await expect(card).toContainText('4 组 × 15 次')
})

test('if only one of two activities is stored, the card says that the other isn’t yet', async ({ page }) => {
  await ask(page, '补记：昨天慢跑 8 公里，前天游泳 40 分钟')
  const card = draft(page, '补记训练 · 2 条')
  // Leaves one of the two activities out, so the number on the button goes down to 1.
  await card.getByRole('checkbox', { name: /游泳/ }).uncheck()
  await press(page, '记入（1 条）')
  await expect(card).toContainText('还有 1 条没写进训练记录')
  await page.reload()
  // After the reload the activity that was left out can still be stored, again as the only one.
  await press(page, '记入（1 条）')
  await expect(card).toContainText('手表记录同步后将自动替换')
})

test('a session is only deleted after a confirmation, and the card shows what became of each session', async ({
  page,
}) => {
  await ask(page, '下周出差，课都拿掉')
  const card = draft(page, /^待删课程/)
  const removals = card.getByRole('button', { name: /^删除/ })
  await expect(removals.first()).toBeVisible()
  const count = await removals.count()
  // The session is deleted, but the answer gets lost.
  const loseAnswer = async (route: Route) => {
    // The service has to get the request before it is aborted, or nothing would be deleted and the
    // test would check a plain failure.
    await route.fetch()
    await route.abort()
  }
  // Applies to the first deletion that the page sends. Cancelling sends none, so the rule is still
  // unused when the deletion is confirmed.
  await page.route('**/api/schedule/trainset/*', loseAnswer, { times: 1 })
  const question = page.getByRole('alertdialog')
  await removals.first().click()
  await question.getByRole('button', { name: '取消' }).click()
  await expect(removals).toHaveCount(count)
  await removals.first().click()
  await question.getByRole('button', { name: '删除' }).click()
  // Although the answer is lost, the session mustn't be offered again. With five sessions, four
  // buttons are left, and the card must say the same after a reload.
  await expect(removals).toHaveCount(count - 1)
  await page.reload()
  await expect(card).toContainText(`待删 ${count - 1} 节`)
  await expect(card).toContainText('已删除')

  // The card can't tell whether sessions that are gone were deleted, moved or replaced elsewhere.
  const { soloTrainSets } = await trainingOf(page, 'runner', dayAgo(0), dayAgo(-13))
  // The range up to 13 days ahead reaches the end of next week on any weekday: on a Monday, next
  // week's Sunday is exactly 13 days away.
  for (const { id } of soloTrainSets) await callAs(page, 'runner', 'DELETE', `/schedule/trainset/${id}`)
  await page.reload()
  await expect(card.getByRole('listitem').last()).toContainText('课表已改过')
})

test('a drafted session replaces the planned one, which can be restored from another device', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'runner')
  // The first session between tomorrow and a week from now. The cast says that there is one, and
  // without it the test fails here.
  const [{ date }] = (await trainingOf(page, 'runner', dayAgo(-1), dayAgo(-7))).soloTrainSets as [TrainSet]
  const planned = async () => (await trainingOf(page, 'runner', date, date)).soloTrainSets
  const before = await planned()
  await ask(page, `${date} 给我来一节慢跑`)
  // The switch decides whether the new session takes the planned one's place. The checks below
  // expect it to be the only one on that day.
  await lastTurn(page).getByRole('switch', { name: '替换这天的课' }).click()
  await press(page, '应用到课表')
  await page.getByRole('alertdialog').getByRole('button', { name: '应用到课表' }).click()
  const card = draft(page, /^周.的课$|^计划草案$/)
  await expect(card).toContainText('已应用')
  const [instead, ...others] = await planned()
  // A new id shows that the old session was replaced and not just changed.
  expect(before.map(({ id }) => id)).not.toContain(instead!.id)
  expect(others).toEqual([])

  const elsewhere = await pageElsewhere(browser, page)
  await openAppAs(elsewhere, 'runner', '/#/ai')
  await press(elsewhere, '撤销')
  await expect(elsewhere.getByText('已撤销，课表恢复原样')).toBeVisible()
  // The old sessions are compared as whole records, so they must come back unchanged, with the ids
  // they had.
  expect(await planned()).toEqual(before)
  await page.reload()
  await expect(card).toContainText('待确认，还没写进课表')
})

test('applying a draft can’t be undone once its session has been done', async ({ page }) => {
  await askAs(page, 'veteran', '今天给我来一节慢跑')
  const today = async () => (await trainingOf(page, 'veteran', dayAgo(0), dayAgo(0))).soloTrainSets
  // The ids from before tell the applied session from others that were planned for today already.
  const before = (await today()).map(({ id }) => id)
  await press(page, '应用到课表')
  await page.getByRole('alertdialog').getByRole('button', { name: '应用到课表' }).click()
  await expect(lastTurn(page).getByRole('button', { name: '撤销' })).toBeVisible()

  const session = (await today()).find(({ id }) => !before.includes(id))!
  // The run begins ten minutes after midnight and lasts 45 minutes, so it is over by 00:55 and
  // lies in the past for nearly the whole day.
  const run = { date: `${dayAgo(0)}T00:10`, activityType: 'RUN', distanceKm: 8, durationSeconds: 2700 }
  const { data } = await callAs(page, 'veteran', 'POST', '/statistic/train/manual', run)
  // Linking the run to the session is what makes the session count as done.
  const pair = { soloTrainSetId: session.id, trainResultsIds: [data.trainResult.id] }
  await callAs(page, 'veteran', 'PUT', '/schedule/', pair)
  // This page doesn't know about the run yet.
  await press(page, '撤销')
  await expect(notice(page, '有课练过或改过了')).toBeVisible()
  await expect(lastTurn(page).getByRole('button', { name: '撤销' })).toBeHidden()
  // The undo is refused, so the session that was run stays in the calendar.
  expect((await today()).map(({ id }) => id)).toContain(session.id)
})

test('a reported run can be deleted on its own page, and then stored again from the card', async ({
  page,
}) => {
  await ask(page, '昨天跑了 10 公里忘了带表')
  const card = draft(page, '补记训练')
  // The distance entered by hand singles the reported run out from those that a watch recorded on
  // the same day.
  const reported = async () =>
    (await trainingOf(page, 'runner', dayAgo(1), dayAgo(1))).trainResults.filter(
      ({ trainResult }) => trainResult.manualDistanceKm === 10,
    )
  await press(page, '编辑')
  // The report has no time, so it is added in the draft. After the reload the same time must come
  // from the stored record.
  await card.getByRole('textbox', { name: '用时' }).fill('52:30')
  await press(page, '记入训练记录')
  await expect(card).toContainText('已记入')
  expect(await reported()).toHaveLength(1)
  // The card shows the record, not the draft.
  await page.reload()
  await expect(card).toContainText('52:30')
  await press(page, '查看')
  await page.getByRole('button', { name: '更多操作' }).click()
  await page.getByRole('menuitem', { name: '删除' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
  await expect(notice(page, '训练记录已删除')).toBeVisible()
  expect(await reported()).toEqual([])
  await page.goto('/#/ai')
  // With its record gone, the card is a draft again and can be stored once more.
  await expect(card.getByRole('button', { name: '记入训练记录' })).toBeEnabled()
})

test('the captain chooses who takes part, and only those members have the sessions in their calendars', async ({
  page,
}) => {
  await askAs(page, 'captain', '给江湾跑团排这周的课')
  await press(page, '应用到团队日历')
  const review = page.getByRole('dialog')
  // Sessions are recognised by a weekday followed by a digit, because the dialog may have other
  // list items.
  const sessions = review.getByRole('listitem').filter({ hasText: /周. \d/ })
  await expect(sessions).toHaveCount(3)
  // Two members share an injury with the team.
  await expect(sessions.filter({ hasText: '6 × 800 米' })).toContainText('专项分配 · 22 人')
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await review.getByRole('button', { name: '清空' }).click()
  // An empty choice is explained, and it also blocks the button for applying.
  await expect(review.getByRole('alert')).toHaveText('每项至少需 1 名参与人')
  await expect(review.getByRole('button', { name: '应用 3 项' })).toBeDisabled()
  // Chooses the members of this group for the sessions. The two easier sessions are given back
  // their own choice below, so the group stays with the intervals.
  await review.getByRole('button', { name: '竞速组', exact: true }).click()
  await review.getByRole('button', { name: '＋ 存为标签' }).click()
  await page.keyboard.type('竞速组')
  await page.keyboard.press('Enter')
  // A name that exists already is refused. Escape then leaves the field, and the choice of members
  // isn't lost.
  await expect(notice(page, '标签名已存在')).toBeVisible()
  await page.keyboard.press('Escape')
  // Members who must not run are only invited if the captain says so.
  for (const name of ['慢跑', '长距离']) {
    await expect(sessions.filter({ hasText: name })).toContainText('有伤不能跑的先不排')
    await sessions.filter({ hasText: name }).getByRole('button', { name: '恢复默认' }).click()
  }
  // Opens the choice for this session alone. The runner who is added here mustn't appear in the
  // long run, which is checked at the end.
  await sessions.filter({ hasText: '慢跑' }).getByRole('button', { name: '单独设置' }).click()
  await review.getByRole('checkbox', { name: '苏小北' }).check()
  await review.getByRole('button', { name: '完成' }).click()
  await review.getByRole('button', { name: '应用 3 项' }).click()
  await expect(draft(page, '江湾跑团的课')).toContainText('已同步至群组与队员计划。')

  const drafted = ['6 × 800 米', '慢跑 8 公里', '长距离 16 公里']
  const sessionsOf = async (person: SampleName) => {
    // Today and the next seven days, asked for as the person whose calendar is checked.
    const query = `dateFrom=${dayAgo(0)}&dateTo=${dayAgo(-7)}&userId=${sampleId[person]}`
    const { data } = await callAs(page, person, 'GET', `/schedule/query?${query}`)
    // The team has other sessions, too.
    return (data as ScheduleData).teamTrainSets.filter(
      ({ details, engagedUsers }) =>
        drafted.includes(details!.name!) && engagedUsers?.includes(sampleId[person]),
    )
  }
  const namesFor = async (person: SampleName) =>
    (await sessionsOf(person)).map(({ details }) => details!.name).sort()
  // The three people cover the cases: a member outside the fast group has the two easier sessions,
  // one in the group has the intervals and the easy run that the captain added, and one who has
  // none of them.
  expect(await namesFor('member')).toEqual(['慢跑 8 公里', '长距离 16 公里'])
  expect(await namesFor('suxiaobei')).toEqual(['6 × 800 米', '慢跑 8 公里'])
  expect(await namesFor('runner')).toEqual([])

  const [first] = await sessionsOf('captain')
  await press(page, '去团队日历查看')
  await expect(page.getByRole('list', { name: '按天' })).toContainText(first!.details!.name!)

  await page.goBack()
  await press(page, '撤销')
  await expect(draft(page, '计划草案')).toContainText('待确认，还没写进课表')
  // Undoing must clear the members' calendars too, not only the captain's view.
  expect(await namesFor('member')).toEqual([])
})

test('sessions that a captain pastes for one of their teams reach only that team, even if it was renamed meanwhile', async ({
  page,
}) => {
  await openAppAs(page, 'captain')
  await page.request.post('/api/sample/coach', { data: { pace: 0 } })
  const team = { name: '江湾跑团二队', contact: 'QQ 1' }
  // The second team is created here, so the sessions found for it at the end can only come from
  // this test.
  const { data: second } = await callAs(page, 'captain', 'POST', '/team', team)
  const composer = page.getByRole('textbox', { name: '问Orv教练' })
  // The draft for the first team was opened by mistake.
  for (const teamId of [501, second.id]) {
    await page.goto(`/#/groups/${teamId}/week`)
    await page.getByRole('button', { name: '发布任务' }).first().click()
    await page.getByRole('button', { name: 'AI 录入' }).click()
    // The pattern covers the whole text, so the request for the second team must replace the one
    // for the first and not be added to it.
    await expect(composer).toHaveValue(/^帮我把下面这些课原样录进团队课表（[^（]+），不要改动内容：\n$/)
  }
  // The text in the composer still has the old name. The sessions must reach the team all the
  // same, and the card must call it by the new name.
  await callAs(page, 'captain', 'PUT', `/team/${second.id}`, { ...team, name: '晨跑队' })
  await page.reload()
  // Puts the cursor behind the last line break, so that the session follows the request.
  await composer.press('Control+End')
  await page.keyboard.insertText('后天 慢跑 9 公里')
  await composer.press('Enter')
  // The conversation is about the team, so he still asks before he looks at the captain's own records.
  await press(page, '可以看')
  await press(page, '应用到团队日历')
  await page.getByRole('dialog').getByRole('button', { name: '应用 1 项' }).click()
  await expect(draft(page, '晨跑队的课')).toContainText('已同步至群组与队员计划。')

  const namesOf = async (teamId: number) => {
    const query = `teamId=${teamId}&dateFrom=${dayAgo(0)}&dateTo=${dayAgo(-7)}`
    const { data } = await callAs(page, 'captain', 'GET', `/team/schedule/query?${query}`)
    return (data as ScheduleData).teamTrainSets.map(({ details }) => details!.name)
  }
  expect(await namesOf(second.id)).toEqual(['慢跑 9 公里'])
  // The first team was chosen by mistake and mustn't get the session.
  expect(await namesOf(501)).not.toContain('慢跑 9 公里')
})

test('a runner’s own injury and a teammate’s can be recorded with the keyboard alone', async ({ page }) => {
  // Asked as the member, because the injury that the captain reports has to appear among that
  // person's own.
  const injuries = async () => (await callAs(page, 'member', 'GET', '/injuries')).data as InjuryRecord[]
  // Gives a button the focus and presses Enter, so no pointer is involved in saving.
  const pressKey = async (name: string) => {
    await lastTurn(page).getByRole('button', { name, exact: true }).focus()
    await page.keyboard.press('Enter')
  }
  const card = (name: string) => lastTurn(page).getByRole('group', { name })

  await askAs(page, 'captain', '替陈一鸣记个伤：左跟腱疼，先停练')
  await pressKey('保存')
  // The card has the focus, and its name says that the injury is saved.
  await expect(card('替陈一鸣记伤病，已保存')).toBeFocused()
  const [reported] = await injuries()
  expect(reported).toMatchObject({ bodySite: '左踝 · 跟腱', status: 'STOPPED' })
  // The record belongs to the member, but its first entry names the captain as the author.
  expect(reported!.events![0]!.authorName).toBe('周遥')

  // Signs the runner in on the same page, so that `dataOf` reads the runner's injuries from here
  // on.
  await ask(page, '右膝疼得走路都疼')
  const statusNow = async () => (await dataOf<InjuryRecord[]>(page, '/injuries'))[0]!.status
  await pressKey('保存')
  await expect(card('更新伤病 · 右膝，已保存')).toBeFocused()
  expect(await statusNow()).toBe('STOPPED')
  // Corrections are made in the injury itself, which the next button opens.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('dialog', { name: /伤病/ })).toBeVisible()
})

/** Presses a button in two tabs at once. */
async function pressTwice(page: Page, prepare: (tab: Page) => Promise<Locator>) {
  // A tab in the same context belongs to the same signed-in person, unlike a page from
  // `pageElsewhere`, which stands for another device.
  const other = await page.context().newPage()
  await other.goto('/#/ai')
  // The tabs are prepared one after the other, and nothing is pressed yet. `prepare` returns the
  // button that decides the matter.
  const buttons = [await prepare(page), await prepare(other)]
  // Both buttons must be usable before either is pressed. Otherwise the first press could already
  // disable the second, and the two would never compete.
  for (const button of buttons) await expect(button).toBeEnabled()
  await Promise.all(buttons.map((button) => button.click()))
  return other
}

test('an injury that is saved in two tabs at once is stored once', async ({ page }) => {
  await ask(page, '我左脚跟腱早上紧')
  const injuries = async () => (await dataOf<InjuryRecord[]>(page, '/injuries?includeRecovered=false')).length
  const before = await injuries()
  const other = await pressTwice(page, async (tab) => lastTurn(tab).getByRole('button', { name: '保存' }))
  // The tab that comes second must also end with a saved card and not with an error.
  for (const tab of [page, other]) await expect(lastTurn(tab)).toContainText('已保存')
  expect(await injuries()).toBe(before + 1)
})

test('a question card that is answered in two tabs at once counts once', async ({ page }) => {
  await ask(page, '帮我排一周')
  await pressTwice(page, async (tab) => {
    const card = tab.getByRole('region', { name: '教练提问' })
    const choices = [
      card.getByRole('button', { name: '2', exact: true }),
      card.getByRole('button', { name: '骑车' }),
    ]
    // What was chosen in one tab may be chosen in the other already.
    for (const choice of choices)
      if ((await choice.getAttribute('aria-pressed')) !== 'true') await choice.click()
    // The sending itself is left to `pressTwice`, so that it happens in both tabs together.
    return card.getByRole('button', { name: '发送' })
  })
  const plan = lastTurn(page).getByRole('heading', { name: '计划草案' })
  await expect(plan).toBeVisible()
  await page.reload()
  await expect(plan).toBeVisible()
  // Counted after a reload, when the page shows what is stored. A second answer would appear here
  // as another turn with the same text.
  await expect(page.getByRole('article').filter({ hasText: '现在做什么不疼：骑车' })).toHaveCount(1)
})
