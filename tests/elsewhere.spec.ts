/*
 * Opens a form in the browser, changes the same record with a direct request, then edits and saves
 * another field in the form and checks that the service holds both changes. Most cases are plain
 * objects that one loop runs in a fixed order: `open`, `change`, `edit`, save, and a comparison
 * with `holds`. The form has to be open before the request is sent, or it would simply load the
 * changed record. The last tests do the same for a training session, saved either in the tab where
 * its name was typed or in a second one.
 */
import type { Page } from '@playwright/test'
import type { SampleName } from '../service/people.ts'
import type { ActivityFeedback } from '../src/lib/api/activity-feedback.ts'
import type { InjuryRecord } from '../src/lib/api/injuries.ts'
import type { TrainSet } from '../src/lib/api/records.ts'
import type { RunningShoe } from '../src/lib/api/shoes.ts'
import type { DiscussionMessage } from '../src/lib/api/team-discussion.ts'
import type { TeamDetail, TeamRecruitment } from '../src/lib/api/team.ts'
import { daysBetween, mondayOf, todayKey } from '../src/lib/time.ts'
import { callAs, dayAgo, expect, openAppAs, runWithRoute, test, trainingOf } from './support/journey.ts'

/**
 * While a form is open here, the phone changes the same record. Both changes are kept, and the app asks nothing.
 */

interface Edited<T> {
  /**
   * The loop falls back to 'runner' if this is left out. The team's forms set 'captain'.
   */
  person?: SampleName
  /** Opens the form, and returns the path of its record. */
  open: (page: Page) => Promise<string>
  /** What the phone sends. An empty path is that of the record. */
  change: (record: T) => [path: string, body: object]
  /**
   * Has to touch another field than `change` does, because `holds` expects both new values side by
   * side.
   */
  edit: (page: Page) => Promise<unknown>
  /** What the record contains afterwards */
  holds: object
}
/**
 * Sends the request beside the open form, so the form's own code takes no part in the change.
 */
const phone = (page: Page, method: string, path: string, body?: unknown) =>
  callAs(page, 'runner', method, path, body)
const inDialog = (page: Page, button: string) =>
  page.getByRole('dialog').last().getByRole('button', { name: button, exact: true }).click()
/**
 * Matches by the start of the label, so a button with more words after 保存 counts too. `last` takes
 * the one furthest down in the document if several match.
 */
const save = (page: Page) => page.getByRole('button', { name: /^保存/ }).last().click()

const injury: Edited<InjuryRecord> = {
  async open(page) {
    const { data } = await phone(page, 'GET', '/injuries')
    // Needs at least one injury in the sample: destructuring an empty list would throw here.
    const [{ id, bodySite }] = data
    await page.getByRole('tab', { name: '身体' }).click()
    await page.getByRole('button', { name: '伤病管理' }).click()
    const book = page.getByRole('dialog', { name: '我的伤病' })
    await book.getByRole('button').filter({ hasText: bodySite }).first().click()
    await book.getByRole('button', { name: '编辑详情' }).click()
    return `/injuries/${id}`
  },
  // The phone writes to a path below the record, while the result is read from the record itself.
  // That is why `change` returns a path of its own.
  change: ({ id }) => [`/injuries/${id}/status`, { status: 'STOPPED' }],
  edit: (page) => page.getByLabel('备注').fill('换了鞋好些'),
  holds: expect.objectContaining({ status: 'STOPPED', note: '换了鞋好些' }),
}

const feeling: Edited<ActivityFeedback> = {
  async open(page) {
    const { data } = await phone(page, 'GET', '/status/me/body')
    // Takes the second of the recent runs, so the sample must contain two or more.
    const { trainResultId } = data.status.recentRuns[1]
    await page.goto(`/#/records/activity/${trainResultId}`)
    await page.getByRole('tab', { name: '状态' }).click()
    return `/statistic/activity-feedback/${trainResultId}`
  },
  // Sends back the whole record as it was read, with only the effort replaced. The empty path
  // makes the loop use the one that `open` returned.
  change: (told) => ['', { ...told, perceivedEffort: 9 }],
  edit: (page) => page.getByLabel('备注').fill('风很大'),
  holds: expect.objectContaining({ perceivedEffort: 9, note: '风很大' }),
}

/**
 * The record here is the list of shoes, since `open` returns '/shoes'. The phone still writes to a
 * single pair, and `holds` looks for that pair anywhere in the list.
 */
const shoe: Edited<[RunningShoe]> = {
  async open(page) {
    const { data } = await phone(page, 'GET', '/shoes')
    await page.goto(`/#/records/activity/${(await runWithRoute(page)).id}`)
    await page.getByRole('button', { name: '管理' }).click()
    await page.getByRole('dialog', { name: '我的跑鞋' }).getByRole('button', { name: data[0].name }).click()
    return '/shoes'
  },
  // Picks the first pair in the list, the same one whose form `open` chose with `data[0]`. Both
  // reads must therefore give the same order. The flag is read as `defaultShoe` but sent as
  // `makeDefault`.
  change: ([{ id, name, startedOn, defaultShoe }]) => [
    `/shoes/${id}`,
    { name, startedOn, makeDefault: defaultShoe, retireKm: 650 },
  ],
  edit: (page) => page.getByLabel('跑鞋名称').fill('雨天那双'),
  holds: expect.arrayContaining([expect.objectContaining({ retireKm: 650, name: '雨天那双' })]),
}

const team: Edited<TeamDetail> = {
  person: 'captain',
  async open(page) {
    await page.goto('/#/groups/501/members')
    await page.getByRole('button', { name: '团队资料' }).click()
    await inDialog(page, '团队设置')
    await page.getByRole('menuitem', { name: '编辑' }).click()
    return '/team/501'
  },
  // The request carries the old name along with the new description. The name typed in the form
  // must still win, as it is saved later.
  change: ({ name }) => ['', { name, description: '周三加一节力量' }],
  edit: (page) => page.getByLabel('名称').fill('江湾晨跑团'),
  holds: expect.objectContaining({ name: '江湾晨跑团', description: '周三加一节力量' }),
}

const recruitment: Edited<TeamRecruitment> = {
  person: 'captain',
  async open(page) {
    await page.goto('/#/groups/501/members')
    await page.getByRole('button', { name: '管理工具' }).click()
    await page.getByRole('menuitem', { name: '团队申请' }).click()
    // Waits until the form is there before the path is returned. Otherwise the phone's change
    // could come first, and the form would load it instead of having to merge it.
    await expect(page.getByLabel('常训城市')).toBeVisible()
    return '/team/501/recruitment'
  },
  change: (notice) => ['', { ...notice, open: false, pitch: '满员，明年再来' }],
  edit: (page) => page.getByLabel('常训城市').fill('上海 杨浦'),
  holds: expect.objectContaining({ open: false, pitch: '满员，明年再来', city: '上海 杨浦' }),
}

const paceGroups: Edited<DiscussionMessage> = {
  person: 'captain',
  async open(page) {
    await page.goto('/#/groups/501/discussion')
    // 86,400,000 ms are one day, so the sign-up starts in the future.
    const soon = new Date(Date.now() + 86_400_000).toISOString()
    const groups = [{ name: '快组' }, { name: '慢组' }]
    const signup = { kind: 'SIGNUP', title: '早上见', startAt: soon, paceGroups: groups }
    // Posts its own message, so the case doesn't depend on a sign-up in the sample. Its id becomes
    // part of the path that is read later.
    const { data } = await callAs(page, 'captain', 'POST', '/team/501/discussion/messages', signup)
    await page
      .getByRole('article')
      .filter({ hasText: '早上见' })
      .getByRole('button', { name: '改组' })
      .click()
    return `/team/501/discussion/messages/${data.id}`
  },
  // Gives both existing groups a pace and appends a third one without any. With the first group
  // renamed in the form, the result must be 飞组 6:00, 慢组 6:00 and 走跑组 with null: the rename and the
  // new pace meet in the same group.
  change: ({ id, signup }) => [
    `/team/501/discussion/messages/${id}/signup-groups`,
    { groups: [...signup!.paceGroups!.map((group) => ({ ...group, pace: '6:00' })), { name: '走跑组' }] },
  ],
  edit: (page) => page.getByLabel('第 1 组名称').fill('飞组'),
  holds: expect.objectContaining({
    signup: expect.objectContaining({
      paceGroups: ['飞组', '慢组', '走跑组'].map((name, place) =>
        expect.objectContaining({ name, pace: place < 2 ? '6:00' : null }),
      ),
    }),
  }),
}

const FORMS = { injury, feeling, shoe, team, recruitment, paceGroups }
for (const [what, form] of Object.entries(FORMS)) {
  // The cases have different record types, so no single type fits the argument of `change`.
  // `never` lets the loop call each of them, together with the cast where the record is passed in.
  const { person = 'runner', open, change, edit, holds } = form as Edited<never>
  test(`in the form for ${what}, a change made here is saved, and one made on the phone meanwhile is kept`, async ({
    page,
  }) => {
    await openAppAs(page, person)
    const path = await open(page)
    // Used twice: once for the record on which the phone bases its change, and again until the
    // saved result appears.
    const read = async () => (await callAs(page, person, 'GET', path)).data
    const [where, body] = change((await read()) as never)
    // Makes sure that the service accepted the phone's change. If it were refused, the last check
    // would fail for a misleading reason.
    expect(await callAs(page, person, 'PUT', where || path, body)).toMatchObject({ code: 200 })
    await edit(page)
    await save(page)
    // Pressing the button doesn't wait for the service, so the record is read repeatedly until
    // both changes are in it.
    await expect.poll(read).toEqual(holds)
  })
}

/** In which tab the session is saved. The new name was typed in the first one, while the phone changed the session. */
const PLACES: Record<string, (page: Page) => Promise<Page>> = {
  here: async (page) => page,
  // A page of the same browser context shares cookies and local storage with the first tab.
  async 'in a second tab'(page) {
    const second = await page.context().newPage()
    await second.goto('/#/records')
    return second
  },
}
for (const [place, goOn] of Object.entries(PLACES)) {
  test(`saving a session’s new name ${place} keeps the number of repetitions that the phone changed meanwhile`, async ({
    page,
  }) => {
    await openAppAs(page, 'runner', '/#/records')
    // Negative numbers lie ahead: from tomorrow to three weeks from today.
    const { soloTrainSets } = await trainingOf(page, 'runner', dayAgo(-1), dayAgo(-21))
    const planned = soloTrainSets.find(({ details }) => /上坡|× .* 米/.test(details!.name!))!
    // Reads the session afresh from the service, by its id, because a day can have several.
    const stored = async () => {
      const { soloTrainSets: now } = await trainingOf(page, 'runner', planned.date, planned.date)
      return now.find(({ id }) => id === planned.id)!
    }
    // Collects the counts at any depth of the task, in their order, for example
    // ["\"repeatance\":8"]. Without any count the result is null.
    const repeats = ({ details }: TrainSet) => JSON.stringify(details!.trainTask).match(/"repeatance":\d+/g)
    const formOn = (tab: Page) => tab.getByRole('dialog', { name: '编辑训练' })
    const dayOn = (tab: Page) => tab.locator(`[data-day="${planned.date}"]`)
    async function showDay(tab: Page) {
      await tab.getByRole('tab', { name: '课表日历' }).tap()
      // Counts the calendar weeks between the two days, not the days. From a Thursday to the
      // Tuesday after it are five days, but their Mondays are seven apart, so one press is needed.
      const weeks = daysBetween(mondayOf(todayKey()), mondayOf(planned.date)) / 7
      for (let week = 0; week < weeks; week += 1) await tab.getByRole('button', { name: '往后七天' }).tap()
      // A closed day may only show an easier session that the coach suggests.
      await dayOn(tab)
        .getByRole('button', { name: /，(展开|收起)$/ })
        .waitFor()
      const closed = dayOn(tab).getByRole('button', { name: /，展开$/ })
      // `count` doesn't wait, so it is only reliable after the button in either state has appeared
      // above.
      if (await closed.count()) await closed.tap({ position: { x: 20, y: 20 } })
      await expect(dayOn(tab)).toContainText(' × ')
    }
    async function edit(tab: Page) {
      await dayOn(tab)
        .getByRole('button', { name: /^计划.* × / })
        .tap()
      await tab.getByRole('button', { name: '去日历编辑/删除' }).tap()
      await tab.getByRole('button', { name: '编辑', exact: true }).tap()
      await expect(formOn(tab)).toBeVisible()
    }
    await showDay(page)
    // Opening the form and cancelling it changes nothing.
    await edit(page)
    await formOn(page).getByRole('button', { name: '取消' }).tap()
    await expect(formOn(page)).toBeHidden()
    await edit(page)

    // Without the g flag only the first match is replaced. Counts from 2 to 99 match, so 8 becomes
    // 3, while a single 1 stays as it is.
    const task = JSON.parse(
      JSON.stringify(planned.details!.trainTask).replace(/"repeatance":([2-9]|\d\d)\b/, '"repeatance":3'),
    )
    const changed = { ...planned, details: { ...planned.details, trainTask: task } }
    await phone(page, 'PUT', `/schedule/trainset/${planned.id}`, changed)
    const now = repeats(await stored())
    // Guards the test itself: had the first count been 3 already, the phone would have changed
    // nothing and the last check would prove nothing.
    expect(now).not.toEqual(repeats(planned))
    const nameOn = (tab: Page) => formOn(tab).getByLabel('名称', { exact: true }).last()
    await nameOn(page).fill('江边的坡')
    const tab = await goOn(page)
    // The first tab still has its form open. A new one has to go to the day and open the form
    // there.
    if (tab !== page) {
      await showDay(tab)
      await edit(tab)
    }
    // In the second tab this shows that the unsaved name has come over from the first.
    await expect(nameOn(tab)).toHaveValue('江边的坡')
    await formOn(tab).getByRole('button', { name: '保存' }).tap()
    await expect(formOn(tab)).toBeHidden()
    expect((await stored()).details!.name).toBe('江边的坡')
    // Compares with what the service held after the phone's change, not with the session as it was
    // planned.
    expect(repeats(await stored())).toEqual(now)
  })
}
