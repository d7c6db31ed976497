/*
 * Runs the dialog of a planned session against a started service with its sample runner. Each test
 * calls `begin` to sign in and read the schedule, picks a session by its properties, and mounts
 * the dialog with `open`. Assertions then look at the text of the page, at the events the dialog
 * emits, and at what the service has stored afterwards. Changes that go through the service are
 * polled, as they arrive later than the press.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { clientFor } from '../../../tests/support/people.ts'
import { signPageInAs } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import type { AthleteProfile } from '@/lib/api/profile'
import type { ScheduleData, TrainSet, TrainSetDetails } from '@/lib/api/records'
import { scheduleApi } from '@/lib/api/schedule'
import { useConfirmDialog } from '@/lib/confirm'
import { shiftDateKey, todayKey } from '@/lib/time'
import { asRecordList } from '@/training/races/race-goals'
import PlanDetailDialog from './PlanDetailDialog.vue'

/**
 * `read` and `goals` ask the service anew at each call, so they show what is stored, not what the
 * dialog believes. `schedule` is the state before the test changes anything.
 */
async function begin() {
  const service = await startService()
  const runner = clientFor(service, 'runner')
  const userId = await signPageInAs('runner')
  const range = `dateFrom=${shiftDateKey(todayKey(), -120)}&dateTo=${shiftDateKey(todayKey(), 120)}`
  const read = async () => (await runner<ScheduleData>('GET', `/schedule/query?${range}`)).data
  const goals = async () =>
    asRecordList((await runner<AthleteProfile>('GET', '/ai/athlete-profile')).data.raceGoals).map(
      ({ goalId }) => goalId,
    )
  return { userId, read, goals, schedule: await read() }
}

type Props = InstanceType<typeof PlanDetailDialog>['$props']
async function open(props: Props) {
  const dialog = mount(PlanDetailDialog, {
    props: { open: true, ...props },
  })
  await nextTick()
  // Reads the whole body, not just the wrapper, so text of any other mounted dialog would be
  // included. Whitespace is collapsed so that patterns can span elements.
  const page = () => document.body.textContent!.replaceAll(/\s+/g, ' ')
  // An `aria-label` takes precedence over the visible text, and the match must be exact. If
  // several buttons match, the first in the document is pressed.
  const press = (text: string) => {
    const button = [...document.querySelectorAll('button')].find(
      (candidate) => (candidate.getAttribute('aria-label') ?? candidate.textContent?.trim()) === text,
    )
    if (!button) throw new Error(`No button ${text}`)
    button.click()
  }
  return { dialog, page, press }
}

test('a half-finished session shows its completion, and runs can be unlinked and linked', async () => {
  const { schedule } = await begin()
  // A completion of 0 or none is passed over as well, since the test needs a session that was
  // begun but falls short.
  const plan = schedule.soloTrainSets.find(({ completionPercentage: done }) => done && done < 90)!
  const run = schedule.trainResults.find(
    ({ trainResult }) => trainResult.correspondingTrainSetId === plan.id,
  )!
  const { id } = run.trainResult
  const { dialog, page, press } = await open({ plan, linkedActivities: [{ id, label: '昨天 4.87 公里' }] })
  expect(page()).toContain(`已关联 1 次训练 · 完成度 ${Math.round(plan.completionPercentage!)}%未达计划量`)
  press('解除关联')
  press('再关联一条训练')
  // The dialog only reports these two wishes, with the plan and, for unlinking, the id of the run;
  // changing the links is left to its parent.
  expect(dialog.emitted()).toMatchObject({ unlink: [[plan, id]], link: [[plan]] })
})

test('deleting a race also deletes its goal and closes the dialog; cancelling changes nothing', async () => {
  const { schedule, read, goals } = await begin()
  const race = schedule.soloTrainSets.find(({ date, details }) => date > todayKey() && details?.raceGoalId)!
  const { dialog, page, press } = await open({ plan: race })
  expect(page()).toContain('比赛计划详情')
  expect(page()).toContain(race.details!.name)

  press('删除')
  // The confirmation's state is shared, so calling this outside the dialog reaches the question
  // that the dialog has just asked.
  const { confirmState, handleCancel } = useConfirmDialog()
  expect(confirmState.description).toContain('比赛目标会一并删除')
  handleCancel()
  await nextTick()
  // Cancelling must emit nothing at all, not even a request to close.
  expect(dialog.emitted()).toEqual({})
  expect(await goals()).toContain(race.details!.raceGoalId)

  press('删除')
  useConfirmDialog().handleConfirm()
  // Exact equality also rules out a second `deleted` or further events.
  await expect.poll(() => dialog.emitted()).toEqual({ 'update:open': [[false]], deleted: [[race.id]] })
  expect((await read()).soloTrainSets.map(({ id }) => id)).not.toContain(race.id)
  // The goal is stored in the athlete profile, apart from the schedule, so its removal has to be
  // checked separately.
  expect(await goals()).not.toContain(race.details!.raceGoalId)
})

test('a ride that the runner planned alone can be skipped, and taken up again', async () => {
  const { userId, read } = await begin()
  const date = shiftDateKey(todayKey(), 2)
  const details = { activityType: 'RIDE', name: '骑行', trainTask: { kind: 'SINGLE', name: '骑行' } }
  const { data: ride } = await scheduleApi.createTrainSet({ date, details }, userId)
  // Asks the service, because the dialog could show the change without having stored it.
  const isSkipped = async () =>
    (await read()).soloTrainSets.find(({ id }) => id === ride!.id)!.details!.planSkipped
  const { dialog, page, press } = await open({ plan: ride })
  await expect.poll(page).toContain('跳过本节')
  press('跳过本节')
  await expect.poll(isSkipped).toBe(true)
  await expect.poll(() => dialog.emitted('update:open')).toEqual([[false]])
  // The dialog only asks to be closed; `open` belongs to the parent, which the test plays here.
  // The `plan` prop isn't replaced, so the reopened dialog has to learn of the skip in another
  // way.
  await dialog.setProps({ open: false })
  await dialog.setProps({ open: true })
  await expect.poll(page).toContain('这一节标了不练')
  press('还是要练')
  await expect.poll(isSkipped).toBe(false)
})

test("a team's session shows the steps of every group, and only participants can link a run", async () => {
  const { schedule, userId } = await begin()
  // Names with × belong to sessions with repeats. Two of them are needed, one for each group.
  const sessions = schedule.soloTrainSets.filter(({ details }) => /×/.test(details?.name ?? ''))
  const variants = ['快组', '慢组'].map((name, index) => ({
    id: name,
    name,
    details: sessions[index]!.details!,
  }))
  // The runner takes part, but `assignments` is empty, so no group is theirs yet.
  const plan: TrainSet = {
    id: 7,
    teamId: 3,
    date: todayKey(),
    engagedUsers: [userId],
    details: { activityType: 'RUN', name: '团课', teamPlanGroups: { variants, assignments: {} } },
  }
  const { dialog, page, press } = await open({ plan, source: 'team', allowTeamLink: true })
  expect(page()).toMatch(/团队训练.*快组.*热身.*慢组.*热身/)
  expect(page()).not.toContain('删除')
  press('关联训练')
  expect(dialog.emitted()).toEqual({ linkTeam: [[plan]] })

  // A participant without a group doesn't know yet what to run.
  expect(page()).not.toMatch(/看这一节怎么跑|发到高驰/)
  const copying = () => document.querySelector('[aria-label="复制"]')
  expect(copying()).toBeNull()
  // Maps the runner's id to the `id` of a variant, which here equals its name.
  const details = { ...plan.details, teamPlanGroups: { variants, assignments: { [userId]: '快组' } } }
  await dialog.setProps({ plan: { ...plan, details } })
  await expect.poll(page).toMatch(/看这一节怎么跑.*发到高驰/)
  expect(copying()).not.toBeNull()

  // Participation alone decides about linking: with nobody engaged, the button goes away.
  await dialog.setProps({ plan: { ...plan, engagedUsers: [] } })
  expect(page()).not.toContain('关联训练')
})

test('a strength session lists its exercises, a run its steps and drills', async () => {
  const { schedule } = await begin()
  const planOf = (isWanted: (details: TrainSetDetails) => unknown) =>
    schedule.soloTrainSets.find(({ details }) => details && isWanted(details))!
  const strength = await open({ plan: planOf(({ activityType }) => activityType === 'STRENGTH') })
  await expect.poll(strength.page).toMatch(/动作 \d 个.*\d × \d+ 次/)
  expect(strength.page()).not.toContain('分步')
  // Without this, the strength session's text would still be in the body when the run is read.
  strength.dialog.unmount()

  const run = await open({ plan: planOf(({ planAuxiliary }) => planAuxiliary) })
  await expect.poll(run.page).toMatch(/分步.*热身.*爆发力.*原地弹跳.*3 组 × 10 次/)
})
