/*
 * Checks the way of a plan's sessions from proposal to calendar and back, through the service's
 * HTTP calls. Proposing a plan leaves the calendar alone, confirming moves sessions into it, and
 * undoing returns them to the waiting proposals. Each test starts from `followPlan` and works on
 * the plan `other`, reading proposals, calendar and plan days anew after each step, because the
 * steps build on one another and the expected counts add up.
 */
import { expect, test } from 'vitest'
import type { PlanProposal } from '../../src/lib/api/generated-plans.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { isPlannedRace } from '../../src/training/entries/plan-entries.ts'
import { datesOf, followPlan, runOver } from '../../tests/support/followed-plan.ts'

test('proposed days are only added to the calendar once the runner confirms them, which can be undone', async () => {
  const { call, today, other, calendar } = await followPlan()
  const races = async () => (await calendar()).filter(isPlannedRace)
  const [race] = await races()
  const before = (await calendar()).length
  const waiting = async () =>
    (
      await call<PlanProposal[]>(
        'GET',
        `/ai/plan-proposals?dateFrom=${today}&dateTo=${shiftDateKey(today, 366)}&generatedPlanId=${other}`,
      )
    ).data
  const { data } = await call<{ written: number }>('POST', `/ai/generated-plans/${other}/propose`)
  const proposals = await waiting()
  expect(datesOf(proposals)).toHaveLength(data.written)
  expect(await calendar()).toHaveLength(before)

  // One proposal is refused and another confirmed. Confirming the latter again finds nothing, so a
  // proposal can be used only once.
  const [first, refused] = proposals
  await call('DELETE', `/ai/plan-proposals/${refused!.id}`)
  expect(await call('POST', `/ai/plan-proposals/${first!.id}/confirm`)).toMatchObject({ code: 200 })
  expect(await call('POST', `/ai/plan-proposals/${first!.id}/confirm`)).toMatchObject({
    msg: 'plan-proposal-not-found',
  })
  const to = shiftDateKey(today, 7)
  // Both ends of the range count, so this covers today and the seven days after it, without the
  // two proposals answered above.
  const week = (await waiting()).filter(({ date }) => date <= to)
  const range = `dateFrom=${today}&dateTo=${to}`
  const confirm = async (query = '') =>
    (
      await call<{ confirmed: number; trainSetIds: number[] }>(
        'POST',
        `/ai/generated-plans/${other}/confirm?${query}`,
        {},
      )
    ).data
  const { confirmed, trainSetIds } = await confirm(range)
  expect(confirmed).toBe(week.length)
  // The 1 is the session confirmed on its own before the week.
  expect(await calendar()).toHaveLength(before + 1 + week.length)

  // Undoing the last confirmation turns only its sessions back into proposals; what was added to the calendar since
  // stays.
  const rest = await waiting()
  // Without a range, everything that still waits is confirmed. `rest` was read before, to compare
  // with what the undo brings back.
  const late = await confirm()
  expect(await waiting()).toEqual([])
  // Confirming may alter other fields of the race, but it neither adds a second one nor changes
  // its id or date. After the undo, the whole entry must equal the old one.
  expect(await races()).toEqual([expect.objectContaining({ id: race!.id, date: race!.date })])
  // Written on the day of a confirmed session, so that an undo which cleared whole days would be
  // noticed.
  const written = { date: rest[0]!.date, details: { name: '在手机上写的' } }
  await call('POST', '/schedule/trainset', written)
  const undo = (ids?: number[]) =>
    call('POST', `/ai/generated-plans/${other}/undo`, ids && { trainSetIds: ids })
  expect(await undo(late.trainSetIds)).toMatchObject({ code: 200 })
  expect(await waiting()).toEqual(rest)
  expect(await races()).toEqual([race])
  // The 2 are the session confirmed on its own and the one written by hand.
  expect(await calendar()).toHaveLength(before + 2 + week.length)

  // A confirmation can't be undone once one of its sessions has changed.
  const changed = (await calendar()).find(({ id }) => id === trainSetIds[0])!
  // The changed session belongs to the week's confirmation, not to the one already undone. The
  // refusal must hold for the entire week: the count below shows that its unchanged sessions stay
  // as well.
  await call('PUT', `/schedule/trainset/${changed.id}`, { ...changed, details: { name: '慢一点' } })
  for (const refusal of [await undo(trainSetIds), await undo()])
    expect(refusal).toMatchObject({ msg: 'generated-plan-changed-since' })
  expect(await calendar()).toHaveLength(before + 2 + week.length)

  await call('DELETE', `/ai/generated-plans/${other}/proposals`)
  expect(await waiting()).toEqual([])
})

test('while a plan is confirmed bit by bit, a session that was changed or deleted in the calendar neither adds others nor waits again', async () => {
  const { call, other, calendar, daysOf } = await followPlan()
  const answer = (path: string) =>
    call<{ trainSetIds: number[] }>('POST', `/ai/generated-plans/${other}/${path}`, {})
  const waiting = async () =>
    (await call<PlanProposal[]>('GET', `/ai/plan-proposals?generatedPlanId=${other}`)).data
  await answer('propose')
  const all = await waiting()
  // The first of at least two sessions on one day, so that one can be confirmed while another
  // still waits.
  const run = all.find(({ id, date }) => all.some((one) => one.date === date && one.id > id))!
  const { date } = run
  const waitingThen = async () => (await waiting()).filter((one) => one.date === date).length
  const inPlan = async () => (await daysOf(other)).find((day) => day.date === date)!.sessions!.length
  const { data } = await call<{ trainSetIds: number[] }>('POST', `/ai/plan-proposals/${run.id}/confirm`)
  const confirmed = async () => (await calendar(date, date)).find(({ id }) => data.trainSetIds.includes(id))!
  const sessionsThen = (await calendar(date, date)).length

  const session = await confirmed()
  const details = { ...session.details, trainTask: runOver(3) }
  await call('PUT', `/schedule/trainset/${session.id}`, { ...session, details })
  await call('POST', `/ai/plan-skeletons/${other}/days/${date}/restore`)
  // Restoring the day must replace the edited session, not add to it: the calendar keeps its
  // count, and only the other session waits.
  expect([await waitingThen(), (await calendar(date, date)).length]).toEqual([1, sessionsThen])

  await call('DELETE', `/ai/generated-plans/${other}/proposals`)
  await answer('propose')
  // The restored session is a new entry with a higher id than the edited one, which is how it is
  // found here.
  const [restored] = (await calendar(date, date)).filter(({ id }) => id > session.id)
  await call('DELETE', `/schedule/trainset/${restored!.id}`)
  // The deleted run isn't proposed again, though the plan still lists both sessions. It leaves the
  // plan once the rest is confirmed, which takes the count from 2 to 1.
  expect([await waitingThen(), await inPlan()]).toEqual([1, 2])
  await answer('confirm')
  expect([await waitingThen(), await inPlan()]).toEqual([0, 1])
})

test('a plan that is confirmed three days late counts as applied, and its past days stay as planned', async () => {
  const { call, today, other, versions, daysOf } = await followPlan()
  // Read before anything is proposed, as the state that the plan's days must still have at the
  // end.
  const before = await daysOf(other)
  await call('POST', `/ai/generated-plans/${other}/propose`)
  // The clock moves between proposing and confirming, so the first proposed days are already over
  // when the plan is confirmed.
  await call('POST', '/sample/clock', { days: 3 })
  await call('POST', `/ai/generated-plans/${other}/confirm`, {})
  expect((await versions()).find(({ id }) => id === other)).toMatchObject({ applied: true })
  // Any change of the calendar updates the plan.
  const written = { date: shiftDateKey(today, 4), details: { name: '在手机上写的' } }
  // With the clock three days on, this date is tomorrow. The update that it sets off must not take
  // the unconfirmed past days for deleted ones.
  await call('POST', '/schedule/trainset', written)
  expect(await daysOf(other)).toEqual(before)
})
