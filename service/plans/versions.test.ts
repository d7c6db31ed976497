/*
 * Checks that a runner's name, note and 今天不练 outlast edits, new paces, easier days, moves,
 * deletions and switches between plans. Each test begins with its own `followPlan()`, writes
 * through the calendar (`/schedule/trainset`), the plan (`/ai/plan-skeletons`) or a proposal, and
 * then reads the calendar, the plan or both, because a session shows up on both sides. Restoring a
 * day is the usual way back to the first version. The last test takes seeded random steps instead
 * of a fixed script and compares the calendar before and after. Calls within a test build on each
 * other, so their order matters.
 */
import { expect, test } from 'vitest'
import type { PlanProposal } from '../../src/lib/api/generated-plans.ts'
import type { PlanDay } from '../../src/lib/api/plan-skeleton.ts'
import type { AthleteProfile } from '../../src/lib/api/profile.ts'
import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import { mondayOf, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { followPlan, runOver } from '../../tests/support/followed-plan.ts'
import { sampleId } from '../people.ts'
import { seededRandom } from '../random.ts'
import { diaryOf } from '../training/diary.ts'
import { changeDays, unfinishedTrainSets } from './calendar-days.ts'

/**
 * Derived from `followPlan`, so helpers that take this state follow along when its result changes.
 */
type Begun = Awaited<ReturnType<typeof followPlan>>

/**
 * Generates easier days and accepts them for the followed plan. The expectation at the end guards
 * the callers: had the day of `hard` no adjustment, a later restore would have nothing to undo and
 * could pass without testing anything.
 */
async function acceptEasierDays({ call, followed, dayOf, hard }: Begun) {
  await call('POST', '/ai/plan-adaptive/generate')
  await call('POST', `/ai/plan-adaptive/${followed}/accept`)
  expect(await dayOf(hard.date)).toMatchObject({ adjustment: { source: 'ADAPTIVE' } })
}

test('what the runner wrote about a session stays, and so does 今天不练, if the session changes in the plan or another version is tried', async () => {
  const { call, followed, other, calendar, hard } = await followPlan()
  const skipped = (await calendar(shiftDateKey(hard.date, 1))).find(
    ({ details }) => details?.name === '有氧跑',
  )!
  const words = { name: '和小李跑江边', description: '带水' }
  // Details are merged here because the save carries the whole session: only the given fields
  // differ from what the calendar returned.
  const change = (one: TrainSet, details: object) =>
    call('PUT', `/schedule/trainset/${one.id}`, { ...one, details: { ...one.details, ...details } })
  await change(hard, { ...words, source: null })
  await change(skipped, { planSkipped: true })
  // Looks sessions up by day, not by id, so the check also holds if a change of plan puts a
  // session with another id there.
  const now = async () => {
    const sets = await calendar()
    const on = (day: DateKey) => sets.filter(({ date }) => date === day).map(({ details }) => details)
    return [on(hard.date), on(skipped.date)]
  }
  // Other sessions may share the day, so each list only has to contain a match.
  const expected = [
    expect.arrayContaining([expect.objectContaining(words)]),
    expect.arrayContaining([expect.objectContaining({ planSkipped: true })]),
  ]
  // Checked before any edit, so that a later failure points to the edit or the switch and not to
  // the first save.
  expect(await now()).toEqual(expected)

  for (const { id, date } of [hard, skipped]) {
    // The plan addresses a session by date and index, not by its calendar id, so the id is
    // translated first.
    const { data } = await call<{ index: number; day: PlanDay }>(
      'GET',
      `/ai/plan-skeletons/calendar-session/${id}`,
    )
    // A changed distance in each segment gives the plan another version of the session, while the
    // edit itself says nothing about name, note or skip mark.
    const segments = data.day.sessions![data.index]!.segments!.map((one) => ({ ...one, distanceKm: 1.2 }))
    const edit = { date, index: data.index, segments }
    expect(await call('PUT', `/ai/plan-skeletons/${followed}/sessions`, edit)).toMatchObject({ code: 200 })
  }
  expect(await now()).toEqual(expected)
  // Switches away and back. The check after the loop sees the followed plan applied again, so the
  // words must have outlasted the time in which the other one was.
  for (const id of [other, followed]) await call('POST', `/ai/generated-plans/${id}/apply`)
  expect(await now()).toEqual(expected)
})

test('a name and a note that the runner writes in the calendar don’t change the plan', async () => {
  const { call, followed, dayOf, calendar, hard } = await followPlan()
  const before = await dayOf(hard.date)
  const details = { ...hard.details, source: null, name: '和小李跑江边', description: '带水' }
  await call('PUT', `/schedule/trainset/${hard.id}`, { ...hard, details })
  // Words are kept beside the plan's session and not in it, so the whole day must equal the one
  // read before the save.
  expect(await dayOf(hard.date)).toEqual(before)

  // What kind of session it is doesn't change with its name, not even after a change in the plan.
  const [first, ...others] = before.sessions![0]!.segments!
  // The edit carries the full list of segments, so the unchanged ones are sent along with the
  // first, which grows by 1 km.
  const segments = [{ ...first!, distanceKm: first!.distanceKm! + 1 }, ...others]
  const edit = { date: hard.date, index: 0, segments }
  expect(await call('PUT', `/ai/plan-skeletons/${followed}/sessions`, edit)).toMatchObject({ code: 200 })
  // `hard` still holds the details from before both changes, so these are the original purpose and
  // category.
  const { purpose, category } = hard.details!
  expect((await calendar()).find(({ id }) => id === hard.id)?.details).toMatchObject({
    purpose,
    category,
    name: '和小李跑江边',
    description: '带水',
  })
})

test('a proposed session that the runner has renamed keeps its name and note if new paces follow from their threshold', async () => {
  const { call, today, other, slowDown } = await followPlan()
  await call('POST', `/ai/generated-plans/${other}/propose`)
  const path = '/ai/plan-proposals'
  const to = shiftDateKey(today, 30)
  // Called again after the paces change, so the test counts on the same session being first in the
  // list both times.
  const first = async () =>
    (await call<PlanProposal[]>('GET', `${path}?dateFrom=${today}&dateTo=${to}&generatedPlanId=${other}`))
      .data[0]!
  const { id, details } = await first()
  const renamed = { ...details, name: '和小李跑江边', description: '带水', source: null }
  // A proposal takes the bare details as its body, unlike a calendar session, which is sent whole
  // with `details` inside.
  await call('PATCH', `${path}/${id}`, renamed)
  await slowDown()
  const { name, description } = renamed
  const now = (await first()).details!
  expect(now).toMatchObject({ name, description })
  // Proves that the proposal really got new paces. Without this, one that was never updated would
  // pass, too.
  expect(now.paceRange).not.toBe(renamed.paceRange)
})

test('6 × 1500 米 turn a recovery run into a session of its own until they are removed, 6 × 100 米 don’t, and the runner’s note stays', async () => {
  const { call, today, followed, dayOf, calendar } = await followPlan()
  const run = (await calendar(shiftDateKey(today, 1))).find(({ details }) => details?.name === '恢复跑')!
  const { date, id } = run
  const noted = { ...run.details, source: null, description: '带水' }
  await call('PUT', `/schedule/trainset/${id}`, { ...run, details: noted })
  const { data } = await call<{ index: number }>('GET', `/ai/plan-skeletons/calendar-session/${id}`)
  const { index } = data
  const session = async () => (await dayOf(date)).sessions![index]!
  // Read once, before the first edit, so that each `become` starts from the run's own segments and
  // not from earlier repeats.
  const { segments } = await session()
  const recovery = { mode: 'jog', distanceKm: 0.2 }
  // Sends the original segments plus one block of six repeats for each given distance in km, so a
  // call without arguments removes earlier blocks. It returns zone and purpose from the plan, the
  // name from the calendar, and whether the pace range is still the first one.
  const become = async (...added: number[]) => {
    const reps = added.map((distanceKm) => ({ zone: 'Z4', distanceKm, repeat: 6, recovery }))
    const edit = { date, index, segments: [...segments!, ...reps] }
    await call('PUT', `/ai/plan-skeletons/${followed}/sessions`, edit)
    const { details } = (await calendar()).find((one) => one.id === id)!
    const { zone, purpose } = await session()
    expect(details!.description).toBe('带水')
    return [zone, purpose, details!.name, details!.paceRange === run.details!.paceRange]
  }
  // Six times 0.1 km is 600 m: zone, purpose and paces stay those of the recovery run, and the
  // name only gains the repeats.
  expect(await become(0.1)).toEqual(['Z1', '恢复跑', '恢复跑 + 6 × 100 米', true])
  // Six times 1.5 km is 9 km, which takes over the session: its name no longer mentions the
  // recovery run.
  expect(await become(1.5)).toEqual(['Z4', '临界配速间歇', '6 × 1500 米', false])
  expect(await become()).toEqual(['Z1', '恢复跑', '恢复跑', true])
})

test('the coach’s sentence stays among his reasons if the runner changes the workout, and then writes a note', async () => {
  const { call, calendar, today, hard } = await followPlan()
  const easy = (await calendar(shiftDateKey(today, 1))).find(({ details }) => details?.name === '有氧跑')!
  // Each run is saved twice with a new workout, first with the coach's sentence still as its
  // description, then with the note in its place. The second save is the one that could lose the
  // sentence.
  for (const run of [easy, hard])
    for (const description of [run.details!.description, '带水']) {
      const details = { ...run.details, source: null, trainTask: runOver(5), description }
      await call('PUT', `/schedule/trainset/${run.id}`, { ...run, details })
      const path = `/ai/plan-skeletons/calendar-session/${run.id}`
      const { index, day } = (await call<{ index: number; day: PlanDay }>('GET', path)).data
      const { coachIntent, task } = day.sessions![index]!
      // The sentence may be in either place here; the next check tells which, as only the easy run
      // has a `coachIntent`.
      expect([coachIntent, task?.focus]).toContain(run.details!.description)
      // The sentences on hard sessions are a part of the coach's notes, which describe the workout as he planned it.
      expect(coachIntent === undefined).toBe(run === hard)
    }
})

test('a session that the runner turns into another kind keeps the coach’s sentence only as its description, and restoring the day brings it back', async () => {
  const { call, followed, dayOf, hard } = await followPlan()
  const before = await dayOf(hard.date)
  // Purpose and category are cleared along with the new workout, so nothing ties the session to
  // the kind that the coach planned.
  const easy = { source: null, purpose: null, category: null, planCoach: {}, trainTask: runOver(5) }
  const sentences = []
  // Three saves: the coach's sentence, the runner's note, and no description. Only the first
  // leaves a sentence in the plan, hence one text and two `undefined` below.
  for (const description of [hard.details!.description, '带水', null]) {
    const details = { ...hard.details, ...easy, description }
    await call('PUT', `/schedule/trainset/${hard.id}`, { ...hard, details })
    const path = `/ai/plan-skeletons/calendar-session/${hard.id}`
    const { index, day } = (await call<{ index: number; day: PlanDay }>('GET', path)).data
    sentences.push(day.sessions![index]!.coachIntent)
  }
  expect(sentences).toEqual([hard.details!.description, undefined, undefined])
  await call('POST', `/ai/plan-skeletons/${followed}/days/${hard.date}/restore`)
  expect(await dayOf(hard.date)).toEqual(before)
})

test('a name that the runner writes for another workout is in the plan, too, and goes with that workout', async () => {
  const { call, calendar, today, followed, dayOf } = await followPlan()
  const run = (await calendar(shiftDateKey(today, 1))).find(({ details }) => details?.name === '有氧跑')!
  // `writeWords` doesn't pass on a name that comes without a purpose. The first version therefore
  // keeps 有氧跑, which the restore below has to bring back.
  const ride = { activityType: 'RIDE', purpose: null, category: null, planCoach: {}, trainTask: runOver(20) }
  // The first pass brings the new workout with a name, the second changes only the name of the
  // ride that is already there. The plan must show both as the purpose.
  for (const name of ['骑车', '和小李骑车']) {
    await call('PUT', `/schedule/trainset/${run.id}`, { ...run, details: { ...run.details, ...ride, name } })
    expect((await dayOf(run.date)).sessions!.map(({ purpose }) => purpose)).toContain(name)
  }
  await call('POST', `/ai/plan-skeletons/${followed}/days/${run.date}/restore`)
  const names = (await calendar(run.date, run.date)).map(({ details }) => details!.name)
  expect(names).toContain('有氧跑')
  expect(names).not.toContain('和小李骑车')
})

// Three ways for a session to lose its form or its day. Each title fills the `%s` in the test's
// name.
test.each<[string, (begun: Begun) => Promise<unknown>]>([
  ['was made easier', acceptEasierDays],
  [
    'was moved',
    ({ call, hard }) =>
      call('PUT', `/schedule/trainset/${hard.id}`, { ...hard, date: shiftDateKey(hard.date, 1) }),
  ],
  ['was deleted', ({ call, hard }) => call('DELETE', `/schedule/trainset/${hard.id}`)],
])('a session that %s has the runner’s name again once its day is restored', async (_, change) => {
  const begun = await followPlan()
  const { call, followed, calendar, dayOf, hard } = begun
  const before = await dayOf(hard.date)
  const own = { ...hard, details: { ...hard.details, name: '和小李跑江边' } }
  await call('PUT', `/schedule/trainset/${hard.id}`, own)
  // The change gets the renamed session as `hard`. With the old one, the move would send the
  // coach's name back and so undo the rename itself.
  await change({ ...begun, hard: own })
  const there = async () =>
    (await calendar()).filter(({ date }) => date === hard.date).map(({ details }) => details)
  const restore = () => call('POST', `/ai/plan-skeletons/${followed}/days/${hard.date}/restore`)
  // Makes sure that the change took effect, as otherwise the restore would have nothing to bring
  // back.
  expect(await there()).not.toContainEqual(own.details)
  await restore()
  expect([await there(), await dayOf(hard.date)]).toEqual([expect.arrayContaining([own.details]), before])
})

test('restoring a day brings back what the runner wrote and 今天不练, with today’s paces', async () => {
  const begun = await followPlan()
  const { call, followed, calendar, dayOf, hard, slowDown } = begun
  const restore = () => call('POST', `/ai/plan-skeletons/${followed}/days/${hard.date}/restore`)
  // Found by its date and key session mark, so the test doesn't depend on an id outlasting the
  // restore.
  const now = async () =>
    (await calendar()).find(({ date, details }) => date === hard.date && details?.planKeySession)!
  const own = { name: '和小李跑江边', description: '带水', planSkipped: true }
  const put = (session: TrainSet, details: object) =>
    call('PUT', `/schedule/trainset/${session.id}`, {
      ...session,
      details: { ...session.details, ...details },
    })
  await put(hard, own)
  await restore()
  // Full equality: apart from the runner's own words, the restore may change nothing.
  expect((await now()).details).toEqual({ ...hard.details, ...own })

  // Starts from the session as it was restored, so only the skip mark changes and the other words
  // are sent along.
  await put(await now(), { planSkipped: false })
  // Easier days and new paces both come after the last words, so the restore has to drop the one,
  // keep the other and still find the words.
  await acceptEasierDays(begun)
  await slowDown()
  await restore()
  const { details } = await now()
  expect(details).toMatchObject({ ...own, planSkipped: false })
  // The threshold is 5:00 now, so neither steps nor notes have a faster pace.
  expect(JSON.stringify(details)).not.toMatch(/4'\d\d|"from":2/)
  expect((await dayOf(hard.date)).adjustment).toBeUndefined()
})

// With fixed seeds a failing sequence can be run again by its number.
test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'whatever runner and coach do with several plans, no session is there twice, and the first plan can be restored with all that the runner wrote (seed %d)',
  async (seed) => {
    const { world, call, today, followed, versions, daysOf, calendar } = await followPlan()
    const { pick, whole, chance } = seededRandom(seed)
    const userId = sampleId.runner
    // Sessions are named, moved and finally restored within these dates, so all three must use the
    // same window. It starts tomorrow.
    const dates = datesFrom(shiftDateKey(today, 1), 14)
    const plan = (id: number, path: string, body?: object) =>
      call<{ trainSetIds?: number[] } | null>('POST', `/ai/generated-plans/${id}/${path}`, body)
    /** Without the plan for last year's race */
    const others = async () => (await versions()).filter(({ id }) => id >= followed - 1 && id !== followed)
    await call('POST', '/sample/plans', { pace: 0 })

    /** What the runner has last written about each session, by the session's first name */
    const words = new Map<string, Record<string, unknown>>()
    // Finds a session by its present name, since `words` maps the first name, which never changes,
    // to the latest. This needs names that are unique. Sessions that got no name at the start,
    // such as those of plans made later, give `undefined` and stay out of the checks.
    const firstNameOf = ({ details }: Pick<TrainSet, 'details'>) =>
      [...words.keys()].find((name) => words.get(name)!.name === details?.name)
    const named = async () => (await calendar()).filter(firstNameOf)
    /** Sends the change as the form does, also for a session that waits for confirmation. */
    const write = async (session: TrainSet | PlanProposal, more: object) => {
      const details = { ...session.details, ...more, source: null }
      // Only a proposal has a `planSession`, which decides where the change goes.
      if ('planSession' in session) await call('PATCH', `/ai/plan-proposals/${session.id}`, details)
      else await call('PUT', `/schedule/trainset/${session.id}`, { ...session, details })
    }
    // Date, first name and distance to 10 m are what a restore must bring back exactly. Paces are
    // left out, because `changePaces` may rightly have changed them.
    const inShort = (session: TrainSet) => {
      const { date, details } = session
      return [date, firstNameOf(session), treeDistanceKm(details?.trainTask).toFixed(2)].join(' ')
    }
    for (const [at, session] of (await calendar(dates[0], dates.at(-1))).entries()) {
      // Consecutive characters, 课一 and then 课丁, make each name different. They have no digits,
      // because numbers in a name follow the workout.
      const name = `课${String.fromCodePoint(0x4e00 + at)}`
      words.set(name, { name, description: session.details!.description })
      await write(session, { name })
    }
    const before = (await named()).map(inShort).sort()

    // Counts up with each text, so no two sessions can get the same name, which `firstNameOf`
    // relies on.
    let lastWritten = 0x5000
    const writeAbout = async (own: TrainSetDetails, workout = {}) => {
      const { data: waiting } = await call<PlanProposal[]>('GET', '/ai/plan-proposals')
      const all = [...(await named()), ...waiting.filter(firstNameOf)]
      // Only a note that is there can be deleted.
      const session = pick(own.description === null ? all.filter(({ details }) => details!.description) : all)
      if (!session) return
      // The entry is looked up before `own` replaces the recorded name; afterwards the old name in
      // `session` would no longer lead to it.
      Object.assign(words.get(firstNameOf(session)!)!, own)
      await write(session, { ...own, ...workout })
    }
    const steps: Record<string, () => Promise<unknown>> = {
      async writeWords() {
        const text = String.fromCodePoint(lastWritten++)
        await writeAbout(pick([{ name: `和${text}` }, { description: `带${text}` }, { planSkipped: true }]))
      },
      async deleteNote() {
        await writeAbout({ description: null })
      },
      // Note and workout go out in one save, but only the note is recorded in `words`: the end
      // expects the note together with the first distance.
      async shortenWithNote() {
        const description = `带${String.fromCodePoint(lastWritten++)}`
        await writeAbout({ description }, { trainTask: runOver(whole(1, 9)) })
      },
      async move() {
        const session = pick(await named())
        if (session) await call('PUT', `/schedule/trainset/${session.id}`, { ...session, date: pick(dates) })
      },
      // Nothing is noted in `words`, so the session must come back at the end with all its words.
      async removeSession() {
        const session = pick(await named())
        if (session) await call('DELETE', `/schedule/trainset/${session.id}`)
      },
      // Works on the world directly instead of through a call. Each entry lists what a day has
      // afterwards: the first session leaves one day and joins the end of the other.
      async moveByCoach() {
        const [from, to] = [pick(dates), pick(dates)]
        const on = (day: DateKey) =>
          unfinishedTrainSets(diaryOf(world, userId), day).flatMap(({ details }) => details ?? [])
        const [first, ...rest] = on(from)
        // With the same day twice, the entries would contradict each other: one without the
        // session, one with it two times.
        if (!first || from === to) return
        const days = [
          { date: from, after: rest },
          { date: to, after: [...on(to), first] },
        ]
        changeDays(world, userId, days, { source: 'CHAT' })
      },
      async editSegments() {
        const id = pick([followed, ...(await others()).map((one) => one.id)])
        const day = pick((await daysOf(id)).filter((one) => dates.includes(one.date!) && !one.adjustment))
        // The -1 stands for a plan without a fitting day as well as for a day without a run.
        // Either way the step does nothing.
        const index = day?.sessions!.findIndex(({ activityType }) => activityType === 'RUN') ?? -1
        if (index < 0) return
        const segments = day!.sessions![index]!.segments!.map((one) => ({ ...one, distanceKm: whole(1, 9) }))
        const edit = { date: day!.date, index, ...(chance(0.3) ? { restoreCoach: true } : { segments }) }
        await call('PUT', `/ai/plan-skeletons/${id}/sessions`, edit)
      },
      async ease() {
        await call('POST', '/ai/plan-adaptive/generate')
        await call('POST', `/ai/plan-adaptive/${followed}/accept`)
      },
      async restore() {
        await restoreDay(pick(dates))
      },
      async changePaces() {
        const { data: profile } = await call<AthleteProfile>('GET', '/ai/athlete-profile')
        // Starting at 10 keeps the seconds at two digits, so the pace needs no padding.
        const lactateThreshold = { ...(profile.lactateThreshold as object), pace: `4:${whole(10, 59)}` }
        await call('PUT', '/ai/athlete-profile', { ...profile, lactateThreshold })
      },
      async changeRace() {
        const race = { planRace: chance(0.7), targetRaceName: '城市十公里', distanceKm: 10 }
        await call('PUT', '/ai/athlete-profile/races/mine', { ...race, targetRaceDate: pick(dates) })
      },
      async makePlan() {
        // Counted before the request, because the job finishes some time after its answer. The
        // poll waits for one more version, and the first in the list is then taken as the new
        // plan.
        const { length } = await versions()
        const startDate = pick([today, shiftDateKey(mondayOf(today), 7)])
        const wanted = { startDate, goal: 'BASE', goalWeeks: pick([4, 12]), weeklyTrainableDays: 4 }
        expect(await call('POST', '/ai/plan-skeletons/jobs', wanted)).toMatchObject({ code: 200 })
        await expect.poll(async () => (await versions()).length).toBe(length + 1)
        await plan((await versions())[0]!.id, 'apply')
      },
      async apply() {
        await plan(pick(await versions()).id, 'apply')
      },
      async putBeside() {
        const id = pick([followed, ...(await others()).map((one) => one.id)])
        await plan(id, 'propose')
        const date = pick(dates)
        // Confirms either a single day or the whole plan. The ids that come back are what `undo`
        // needs to take the same sessions out again.
        const { data } = await plan(id, `confirm${pick(['', `?dateFrom=${date}&dateTo=${date}`])}`, {})
        if (chance(0.3)) await plan(id, 'undo', { trainSetIds: data?.trainSetIds })
      },
      async remove() {
        // `others` leaves out the followed plan, so the one to be restored at the end is never
        // deleted.
        const other = pick(await others())
        if (other) await call('DELETE', `/ai/generated-plans/${other.id}`)
      },
    }
    const restoreDay = (date: DateKey) => call('POST', `/ai/plan-skeletons/${followed}/days/${date}/restore`)
    const taken: string[] = []
    const checkNames = async () => {
      const names = (await named()).map(firstNameOf)
      // Duplicates would make the list longer than its set. `taken` is on both sides only so that
      // a failure prints the steps that led to it.
      expect({ taken, names }).toEqual({ taken, names: [...new Set(names)] })
    }
    // Names are checked after each step, so the last entry in `taken` is the step that broke the
    // rule.
    for (let left = 14; left; left--) {
      const step = pick(Object.keys(steps))
      taken.push(step)
      await steps[step]!()
      await checkNames()
    }

    // The other plans go first, so that their sessions can't mix with those that confirming,
    // applying and restoring the followed plan bring back.
    for (const { id } of await others()) await call('DELETE', `/ai/generated-plans/${id}`)
    await plan(followed, 'confirm', {})
    await checkNames()
    await plan(followed, 'apply')
    for (const date of dates) await restoreDay(date)
    const now = await named()
    expect({ taken, sessions: now.map(inShort).sort() }).toEqual({ taken, sessions: before })
    // Words aren't part of `inShort`, so they are compared here. A deleted note must be there as
    // `null`.
    for (const session of now) expect(session.details).toMatchObject(words.get(firstNameOf(session)!)!)
  },
)
