/*
 * These tests take a sample runner through days and weeks and compare what the coach recommends,
 * what the home page offers and what the limits allow. Each call of begin starts a service of its
 * own, and the helpers that it returns share one world, one knee injury and one clock. A test
 * first moves the clock to a morning, then changes the runner's body or records runs, and then
 * reads the advice. Since the advice is worked out for the current time and state, swapping these
 * steps changes what is tested.
 */
import { isDeepStrictEqual } from 'node:util'
import { expect, test } from 'vitest'
import type { InjuryRecord, InjuryStatus } from '../../src/lib/api/injuries.ts'
import type { ScheduleData } from '../../src/lib/api/records.ts'
import type { CheckinOverall, PainTrend } from '../../src/lib/api/status.ts'
import { mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { runnerCalendar } from '../../src/training/days/runner-calendar.ts'
import { dayLeadOf } from '../../src/training/days/lead.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { addInjuryEvent, changeInjuryStatus, injuriesOf } from '../body/injuries.ts'
import { bodyStatusOf, saveCheckin } from '../body/status.ts'
import { createEarlierConversation } from '../coach/talk/earlier.ts'
import { limitsOn } from '../figures/limits.ts'
import { glanceAt } from '../figures/glance.ts'
import { adjustedOn, isHard, unfinishedOn } from '../figures/plan.ts'
import { sampleId, todayOf } from '../people.ts'
import { answerEasierDaysOffer, easierDaysOffer } from './adaptive.ts'
import { restoreDay } from './applying-plans.ts'
import { planOn } from './saved-plans.ts'

/**
 * Each entry holds status, pain and trend. The tests pick entries by index, so their order
 * matters: 0 is healed, 1 allows normal training, 2 asks for less. Entry 4 has the status NORMAL,
 * yet its pain of 6 is enough to rule out running.
 */
const KNEES = [
  ['RECOVERED', 0, 'BETTER'],
  ['NORMAL', 2, 'SAME'],
  ['REDUCED', 3, 'BETTER'],
  ['REDUCED', 2, 'WORSE'],
  ['NORMAL', 6, 'SAME'],
  ['STOPPED', 2, 'BETTER'],
] as const

/** In each of the tested weeks, a longer run than this is planned. */
const EASY_KM = 11

/** Days are counted from next Monday. From then on, the runner's plan has hard, easy and long days. */
async function begin() {
  const service = await startOwnService()
  const { world } = service
  const userId = sampleId.runner
  let client = clientFor(service, 'runner')
  // Looks up the client at the time of each call. Tests take call out of the returned object once,
  // and it still has to use the login that wakeOn renews later.
  const call: typeof client = (method, path, body) => client(method, path, body)
  const monday = shiftDateKey(mondayOf(todayOf(world, userId)), 7)
  // This has to be the world's own record, not a copy, because hurt and one of the tests write to
  // its fields directly.
  const knee = injuriesOf(world, userId)[0]!
  const addRace = (day: number, distanceKm: number) =>
    call('PUT', '/ai/athlete-profile/races/mine', {
      planRace: true,
      targetRaceName: '城市马拉松',
      targetRaceDate: shiftDateKey(monday, day),
      scheduledTime: '07:30',
      raceCategory: 'ROAD',
      distanceKm,
    })
  // Moves the clock to six in the morning of that day and reads the calendar from a week before to
  // two weeks after it. Other helpers, such as longest and isHardOn, move the clock through this
  // one too.
  async function wakeOn(day: number) {
    const today = shiftDateKey(monday, day)
    await call('POST', '/sample/clock', { to: `${today}T06:00:00+08:00` })
    // Signed in anew, because the login expires after 30 days.
    client = clientFor(service, 'runner')
    const range = `dateFrom=${shiftDateKey(today, -7)}&dateTo=${shiftDateKey(today, 14)}`
    return { today, training: (await call<ScheduleData>('GET', `/schedule/query?${range}`)).data }
  }
  // Leaves the clock alone, so several states of the knee can be tried on the same morning.
  const hurt = ([status, painScore, trend]: readonly [InjuryStatus, number, PainTrend]) => {
    changeInjuryStatus(world, knee, status, userId)
    knee.painScore = painScore
    addInjuryEvent(world, knee, { kind: 'CHECKIN', painScore, trend })
  }
  /** The run that the coach recommends for the day, in kilometres; 0 for none */
  const coachKm = (today: string) =>
    adjustedOn(glanceAt(world, userId), today).find(({ isRun }) => isRun)?.km ?? 0
  /** The run that the home page offers in place of the planned one; undefined if it offers no change */
  function offeredKm(today: string) {
    // Three results have to be told apart. A summary with "6.5 公里" gives 6.5, one without
    // kilometres gives 0, meaning no run, and a day that isn't among the pending ones gives
    // undefined. Callers use ?? so that 0 still counts as an offer.
    const day = easierDaysOffer(world, userId).pending?.days.find(({ date }) => date === today)
    return day && Number(/([\d.]+) 公里/.exec(day.afterSummary)?.[1] ?? 0)
  }
  /** The longest run that the coach recommends on these days; fails if the home page offers another one on any day. */
  async function longest(from: number, until = from) {
    const runs: number[] = []
    for (let day = from; day <= until; day++) {
      const { today } = await wakeOn(day)
      runs.push(coachKm(today))
      // Without an offer, the coach's distance is compared with itself and passes. An offer of 0
      // is kept by ?? and has to match.
      expect(offeredKm(today) ?? runs.at(-1)).toBe(runs.at(-1))
    }
    return Math.max(...runs)
  }
  async function isHardOn(day: number) {
    const { today } = await wakeOn(day)
    return adjustedOn(glanceAt(world, userId), today).some(isHard)
  }
  const coachSays = (question: string) =>
    createEarlierConversation(world, userId, [{ at: world.now().getTime(), question }]).messages.at(-1)!
      .content!
  // Goes by the opening words of the answer: any other opening counts as permission, so this
  // depends on the coach's exact wording.
  const mayTrainHard = () => !coachSays('今天能不能上强度').startsWith('先别上强度')
  const run = (date: string, distanceKm: number) =>
    call('POST', '/statistic/train/manual', { date: `${date}T07:30`, activityType: 'RUN', distanceKm })
  const say = (overall: CheckinOverall) => saveCheckin(world, userId, { overall, note: null, injuries: [] })
  // 照常练, because easier days would follow if the knee healed after 减量练.
  hurt(KNEES[1])
  // A function rather than a value, because the clock moves on during a test.
  const today = () => todayOf(world, userId)
  const runner = { call, world, userId, knee, addRace, wakeOn, hurt, run, say, today }
  return { ...runner, coachKm, offeredKm, longest, isHardOn, coachSays, mayTrainHard }
}
type Runner = Awaited<ReturnType<typeof begin>>

test('the coach recommends the run that 微调 offers, and none if the home page rules out the planned one', async () => {
  const { world, userId, addRace, wakeOn, hurt, coachKm, offeredKm } = await begin()
  // Day 9 is the second Wednesday, so the two weeks include a half marathon as well as ordinary
  // training.
  await addRace(9, 21.0975)
  const told: { morning: string; planned: number; isHeld: boolean; coach: string; offered: string }[] = []
  for (let day = 0; day < 14; day++) {
    const { today, training } = await wakeOn(day)
    for (const knee of KNEES) {
      hurt(knee)
      // The calendar was read before the knee changed, so the planned distance is the same for all
      // six states of a morning; only the body's status is read anew.
      const calendar = runnerCalendar(training, today, { id: userId, joined: '' })
      const { session, ruledOutBy } = dayLeadOf(calendar.day(today), bodyStatusOf(world, userId).status, 0)
      const planned = session?.km ?? 0
      // The results of 14 mornings with 6 states each are collected first, so that a failure lists
      // all the mornings that disagree. If the home page offers nothing, the planned run counts as
      // its offer.
      told.push({
        morning: `${today} ${knee.join(' ')}`,
        planned,
        isHeld: ruledOutBy !== null,
        coach: coachKm(today).toFixed(1),
        offered: (offeredKm(today) ?? planned).toFixed(1),
      })
    }
  }
  // The distances are texts by now, and "0.0" would count as true, so they are turned back into
  // numbers.
  const isNone = (km: string) => Number(km) === 0
  expect(
    told.filter(({ coach, offered, isHeld }) => coach !== offered || (isHeld && !isNone(coach))),
  ).toEqual([])
  const isEased = ({ coach, planned }: (typeof told)[number]) => !isNone(coach) && Number(coach) < planned
  // Guards against an empty success: at least one run must have been eased and at least one ruled
  // out, or the comparison above would prove little.
  expect([told.some(isEased), told.some(({ isHeld }) => isHeld)]).toEqual([true, true])
})

test('asked for intervals, the coach announces an easy run instead only if the injury rules them out', async () => {
  const { hurt, coachSays } = await begin()
  const isEasy = (knee: (typeof KNEES)[number]) => {
    hurt(knee)
    return coachSays('明天给我安排间歇').startsWith('先给你一节慢跑')
  }
  expect([isEasy(KNEES[1]), isEasy(KNEES[2])]).toEqual([false, true])
})

test('if the runner declines easier days, the coach recommends the planned run, unless they mustn’t run', async () => {
  const { world, userId, wakeOn, hurt, coachKm } = await begin()
  // A day on which repetitions are planned
  const { today } = await wakeOn(2)
  hurt(KNEES[0])
  // Declined with a healed knee too, so that the distance read next is the planned one even if
  // easier days were on offer for another reason.
  answerEasierDaysOffer(world, userId, false)
  const planned = coachKm(today)
  hurt(KNEES[2])
  // The earlier refusal doesn't carry over: a worse knee brings a new offer, which has to be
  // declined again before the planned run returns.
  expect(coachKm(today)).toBeLessThan(planned)
  answerEasierDaysOffer(world, userId, false)
  expect(coachKm(today)).toBe(planned)
  hurt(KNEES[4])
  answerEasierDaysOffer(world, userId, false)
  // Here declining changes nothing, because pain of 6 rules the run out altogether.
  expect(coachKm(today)).toBe(0)
})

test('if the runner restores an eased day, both 微调 and the coach recommend the easier run again', async () => {
  const { world, userId, wakeOn, hurt, coachKm, offeredKm } = await begin()
  const { today } = await wakeOn(2)
  hurt(KNEES[2])
  const eased = offeredKm(today)
  expect(answerEasierDaysOffer(world, userId, true)).toContain(today)
  // Once the offer is accepted, the calendar itself holds the easier day, so there is nothing left
  // to offer.
  expect(offeredKm(today)).toBeUndefined()
  restoreDay(world, planOn(world, userId, today)!, today)
  // Restoring the day brings the planned run back into the calendar. The acceptance is used up by
  // then, so the same easier run is offered as at first.
  expect([offeredKm(today), coachKm(today)]).toEqual([eased, eased])
})

test('in the first days after 有伤在身 without a recorded injury, the coach recommends no run, unless the runner feels well again', async () => {
  const { wakeOn, hurt, say, longest } = await begin()
  const WEDNESDAY = 2
  hurt(KNEES[0])
  await wakeOn(0)
  say('HURT')
  expect(await longest(0, WEDNESDAY)).toBe(0)
  // The call of longest has left the clock on Wednesday, so this check-in belongs to the same
  // morning whose advice was 0 a moment ago.
  say('GOOD')
  expect(await longest(WEDNESDAY)).toBeGreaterThan(EASY_KM)
})

test.each([
  ['STOPPED', 2],
  ['NORMAL', 6],
] as const)(
  'ten days on which the runner mustn’t run (%s, pain %i) don’t count as missed, and a week without hard runs follows',
  async (status, painScore) => {
    const { call, world, userId, knee, wakeOn, hurt, run, longest, isHardOn, mayTrainHard } = await begin()
    hurt(KNEES[0])
    const { today: startedOn } = await wakeOn(0)
    await run(startedOn, 5)
    // Copies the knee's other fields and replaces the ones that matter here. The knee itself is
    // healed, so only the ankle can hold the runner back.
    const ankle = { ...knee, bodySite: '左踝', status, painScore, startedOn }
    const { data } = await call<InjuryRecord>('POST', '/injuries', ankle)
    expect(await longest(0, 9)).toBe(0)
    await wakeOn(10)
    const injuries = [{ injuryId: data.id, painScore: 1, trend: 'BETTER' as const }]
    saveCheckin(world, userId, { overall: 'GOOD', note: null, injuries })
    await call('PUT', `/injuries/${data.id}/status`, { status: 'RECOVERED' })
    // The list must hold RESTED and nothing else: a signal for missed training beside it would
    // fail the test.
    expect(easierDaysOffer(world, userId).trigger?.signals.map(({ code }) => code)).toEqual(['RESTED'])
    expect(mayTrainHard()).toBe(false)
    const hardDays: number[] = []
    for (let day = 10; day < 24; day++) {
      // isHardOn wakes the runner on that day first, so the run recorded next falls on the same
      // day. Running 5 km daily keeps a new break from starting.
      if (await isHardOn(day)) hardDays.push(day)
      await run(todayOf(world, userId), 5)
    }
    // Day 10 is the first healthy morning, so a week without hard runs ends with day 16. If no
    // hard day were found at all, the test would fail too, as undefined can't be compared.
    expect(hardDays[0]).toBeGreaterThanOrEqual(17)
  },
)

const [SATURDAY, SUNDAY] = [5, 6]
/**
 * Hurts the knee at once, which is on Monday in the test below, and heals it on Saturday morning,
 * one day before the long run.
 */
const healOnSaturday = (knee: (typeof KNEES)[number]) => async (runner: Runner) => {
  runner.hurt(knee)
  await runner.wakeOn(SATURDAY)
  runner.hurt(KNEES[0])
}

// Each row gives what happened, whether the long run gets shorter, the Sunday to look at, and the
// events. The only run before is on day 0, so SUNDAY + 7 is day 13 and SUNDAY + 14 is day 20,
// which gives the days without a run.
test.each<[string, boolean, number, (runner: Runner) => unknown]>([
  ['减量练 until yesterday', true, SUNDAY, healOnSaturday(KNEES[2])],
  ['照常练 until yesterday', false, SUNDAY, healOnSaturday(KNEES[1])],
  ['有伤在身 and no check-in since', true, SUNDAY, ({ wakeOn, say }) => wakeOn(1).then(() => say('HURT'))],
  ['13 days without a run', false, SUNDAY + 7, () => {}],
  ['20 days without a run', true, SUNDAY + 14, () => {}],
])(
  'after %s, does the coach recommend a shorter long run than planned? %s',
  async (_, isShorter, sunday, live) => {
    const runner = await begin()
    const { world, userId, knee, hurt, wakeOn, run, coachKm } = runner
    hurt(KNEES[0])
    const { today: monday } = await wakeOn(0)
    knee.startedOn = monday
    await run(monday, 5)
    await live(runner)
    const { today } = await wakeOn(sunday)
    // Read before the refusal. Afterwards coachKm gives the planned run, since none of these cases
    // forbids running, and the two can be compared.
    const asked = coachKm(today)
    answerEasierDaysOffer(world, userId, false)
    expect(asked < coachKm(today)).toBe(isShorter)
    await run(today, 5)
    await wakeOn(sunday + 4)
    // If there is no trigger at all, some isn't called and the result is undefined, so this asks
    // for anything but true. One run has to be enough to end the effect of the rest.
    expect(easierDaysOffer(world, userId).trigger?.signals.some(({ code }) => code === 'RESTED')).not.toBe(
      true,
    )
  },
)

const become = (knee: (typeof KNEES)[number]) => (runner: Runner) => runner.hurt(knee)
/**
 * Returns a function that says all the sentences in one conversation at the current time, so that
 * later ones can correct earlier ones.
 */
const tell =
  (...said: string[]) =>
  ({ world, userId }: Runner) =>
    createEarlierConversation(
      world,
      userId,
      said.map((question) => ({ at: world.now().getTime(), question })),
    )

const ANKLE = { bodySite: '右脚踝', bodyRegion: null, status: 'STOPPED', painScore: 2 }

/** The first morning on which all is as planned again, and what happened on evenings. Day 0 is the second Monday. */
test.each<[string, number, Record<number, (runner: Runner) => unknown>]>([
  ['a long run on Sunday', 0, {}],
  ['wine at dinner', 3, { 2: tell('晚饭喝了两杯红酒') }],
  ['a friend’s sore knee', 3, { 2: tell('我朋友膝盖疼，他该歇几天') }],
  ['a short night', 3, { 2: tell('昨晚没睡好') }],
  ['a ban that the coach misheard', 3, { 2: tell('医生说别喝酒', '你误会了') }],
  [
    'a cold that was over a week ago',
    12,
    { 1: tell('感冒了，鼻塞'), 4: tell('感冒全好了', '只是鼻塞嗓子痒') },
  ],
  ['a knee that hardly hurts', 3, { 2: become(KNEES[1]) }],
  ['a long run with a sore knee that has healed', 7, { 5: become(KNEES[2]), 6: become(KNEES[0]) }],
  ['ten kilometres more than planned', 3, { 2: ({ run, today }) => run(today(), 10) }],
  [
    'a swollen ankle that was recorded and has healed',
    11,
    {
      0: async (runner) => {
        tell('右脚踝肿了')(runner)
        await runner.call('POST', '/injuries', { ...runner.knee, ...ANKLE, startedOn: runner.today() })
      },
      3: ({ call, world, userId }) => {
        // The injury got its id when it was recorded on the evening of day 0, so it is looked up
        // by its site.
        const { id } = injuriesOf(world, userId).find(({ bodySite }) => bodySite === ANKLE.bodySite)!
        return call('PUT', `/injuries/${id}/status`, { status: 'RECOVERED' })
      },
    },
  ],
])('a healthy runner trains as planned after %s', async (_, from, evenings) => {
  const runner = await begin()
  const { call, world, userId, wakeOn, hurt, run } = runner
  hurt(KNEES[0])
  const changed: string[] = []
  // The loop starts a week early, on day 0 of wakeOn, so the runner has a week of training as
  // planned behind them. With from = 3, the mornings of days 3 to 10 are compared and the ones
  // before are only lived through.
  for (let day = -7; day < from + 8; day++) {
    const { today } = await wakeOn(7 + day)
    const glance = glanceAt(world, userId)
    // Read before the day's runs are recorded, because afterwards they would no longer be
    // unfinished.
    const planned = unfinishedOn(glance, today)
    if (day >= from) {
      const { trigger } = easierDaysOffer(world, userId)
      const isSame = isDeepStrictEqual(adjustedOn(glance, today), planned)
      if (trigger || !isSame) changed.push(`${today} ${trigger?.summaryLine}`)
    }
    // Strength training is never recorded.
    for (const { km } of planned.filter(({ isRun }) => isRun)) await run(today, km)
    // The evening events have to come after the day's run, and their first effect is looked for on
    // a later morning.
    await call('POST', '/sample/clock', { to: `${today}T20:00:00+08:00` })
    await evenings[day]?.(runner)
  }
  expect(changed).toEqual([])
})

const CHEST = '跑步时胸口疼'

/** What the runner told the coach on which evening; what is allowed on some mornings after it, with the longest run */
test.each<[string, Record<number, string[]>, Record<number, string>]>([
  [
    'a fever',
    { 0: ['我发烧了'], 4: ['病好了', '好了两天以上'] },
    { 1: 'nothing', 5: 'less 5', 12: 'all 12', 25: 'all' },
  ],
  [
    'a sore knee after a fever',
    { 0: ['我发烧了'], 4: ['病好了', '好了两天以上'], 7: ['膝盖疼'] },
    { 8: 'no-run 8', 10: 'less 10', 16: 'all 16' },
  ],
  [
    'a fever that isn’t mentioned again',
    { 0: ['我发烧了'] },
    { 6: 'nothing', 7: 'less 4', 14: 'less 11', 16: 'all 13' },
  ],
  [
    'a stuffy nose',
    { 0: ['感冒了，鼻塞', '只是鼻塞嗓子痒'] },
    { 1: 'less 5', 3: 'less', 7: 'less', 8: 'all' },
  ],
  ['a hangover', { 0: ['昨晚喝多了'] }, { 1: 'all' }],
  ['chest pain that no doctor has seen', { 0: [CHEST] }, { 7: 'nothing', 30: 'nothing' }],
  ['chest pain and 只能慢跑', { 0: [CHEST, '只能慢跑'] }, { 1: 'less 5', 10: 'less 14', 30: 'less' }],
  ['chest pain and 可以跑了', { 0: [CHEST, '可以跑了'] }, { 1: 'less 5', 8: 'all 12', 21: 'all' }],
])('a runner who has told the coach of %s may train as much as he says', async (_, evenings, mornings) => {
  const runner = await begin()
  const { call, world, userId, wakeOn, hurt, run } = runner
  hurt(KNEES[0])
  const found: typeof mornings = {}
  const heard: unknown[] = []
  // Runs through all days up to the last one in question, because the runs and conversations in
  // between count as well. Only the listed mornings are compared.
  for (let day = 0; day <= Math.max(...Object.keys(mornings).map(Number)); day++) {
    const { today } = await wakeOn(day)
    const { allowed, maxKm } = limitsOn(glanceAt(world, userId))
    // The expected texts join what is allowed and the longest run: "less 5" is easy running of up
    // to 5 km. Without a finite limit, or if nothing is allowed, the word stands alone.
    const isLimited = allowed !== 'nothing' && maxKm < Infinity
    if (mornings[day]) found[day] = isLimited ? `${allowed} ${maxKm}` : allowed
    if (allowed === 'nothing') {
      const offered = easierDaysOffer(world, userId).trigger?.summaryLine
      // A runner who keeps to the plan still hears it, on this morning and the next.
      answerEasierDaysOffer(world, userId, false)
      heard.push(offered, easierDaysOffer(world, userId).trigger?.summaryLine)
    }
    // Recorded on days of illness too, so that no break in training adds limits of its own to
    // those that come from what was said.
    await run(today, 5)
    await call('POST', '/sample/clock', { to: `${today}T20:00:00+08:00` })
    if (evenings[day]) tell(...evenings[day]!)(runner)
  }
  expect(found).toEqual(mornings)
  expect(heard.filter((text) => text !== '教练说先不跑')).toEqual([])
})

test('if a doctor allows only easy runs, keeping to the plan allows no others', async () => {
  const runner = await begin()
  const { world, userId, wakeOn, coachKm, offeredKm } = runner
  const { today } = await wakeOn(2)
  const planned = coachKm(today)
  tell(CHEST, '只能慢跑')(runner)
  answerEasierDaysOffer(world, userId, false)
  expect(coachKm(today)).toBeLessThan(planned)
  // The offer is still there after the refusal. If it had gone, offeredKm would give undefined and
  // the test would fail.
  expect(offeredKm(today)).toBe(coachKm(today))
})

// With these numbers, the runner starts again on each weekday once.
test.each([15, 16, 17, 18, 19, 20, 21])(
  '%i days after the last run, the next one is short, none is hard for two weeks, and long runs get longer',
  async (back) => {
    const { wakeOn, hurt, run, longest, isHardOn } = await begin()
    hurt(KNEES[0])
    await run((await wakeOn(0)).today, 5)
    const runs: number[] = []
    for (let day = back; day < back + 14; day++) {
      expect(await isHardOn(day)).toBe(false)
      const km = await longest(day)
      // Follows the coach's advice exactly, so each later recommendation builds on the ones
      // before. A day of rest isn't recorded as a run.
      if (km) await run((await wakeOn(day)).today, km)
      runs.push(km)
    }
    expect(runs.find((km) => km > 0)).toBeLessThanOrEqual(8)
    // The 14 days are split into two weeks from the day of return, whichever weekday that is, so
    // each of them contains one day for a long run.
    const [first, second] = [runs.slice(0, 7), runs.slice(7)].map((week) => Math.max(...week))
    expect(first).toBeLessThan(15)
    expect(second).toBeGreaterThan(first!)
    expect(second).toBeLessThan(22)
  },
)

test('for two weeks after a long break, the coach recommends no repetitions', async () => {
  const { wakeOn, hurt, run, coachSays } = await begin()
  const answers: string[] = []
  const ask = () => answers.push(coachSays('怎么跑得更快').split('，')[0]!)
  hurt(KNEES[0])
  await run((await wakeOn(0)).today, 5)
  ask()
  // The break ends on day 20, and the two weeks after it last through day 33. Day 34 is the first
  // on which repetitions are advised again. The 12 days between the second and third of these runs
  // don't start a new hold.
  for (const day of [20, 21, 33, 34]) {
    const { today } = await wakeOn(day)
    ask()
    await run(today, 5)
  }
  const [held, advised] = ['这个先放着', '一周一堂快的就够：5 次 1000 米']
  expect(answers).toEqual([advised, held, held, held, advised])
})

test('an injury in the third week after a break is followed by easier days, as at any other time', async () => {
  const { world, userId, wakeOn, hurt, run } = await begin()
  const allowed = () => limitsOn(glanceAt(world, userId)).allowed
  hurt(KNEES[0])
  await run((await wakeOn(0)).today, 5)
  // The runner is back on day 15, so the two careful weeks end with day 28 and the last run, on
  // day 29, lies in the third week.
  for (let day = 15; day < 30; day++) await run((await wakeOn(day)).today, 5)
  expect(allowed()).toBe('all')
  hurt(KNEES[5])
  await wakeOn(34)
  hurt(KNEES[0])
  // The knee healed only this morning, after five days of not running, so the limits of an injury
  // apply although those of the break are over.
  expect(allowed()).toBe('less')
})

test.each(['entered', 'not entered'])(
  'a marathon that was %s as a race is followed by two weeks of short runs, which don’t count as missed if the runner skips them',
  async (where) => {
    const { world, userId, addRace, wakeOn, hurt, run, longest, mayTrainHard } = await begin()
    hurt(KNEES[0])
    // In the other case, the marathon is known only from the recorded 42.2 km, and the same easy
    // weeks have to follow.
    if (where === 'entered') await addRace(0, 42.195)
    const { today } = await wakeOn(0)
    await run(today, 42.2)
    expect(await longest(1, 5)).toBeLessThanOrEqual(5)
    easierDaysOffer(world, userId, true)
    expect(answerEasierDaysOffer(world, userId, true)).not.toEqual([])
    expect(await longest(6, 14)).toBeLessThanOrEqual(5)
    // Day 14, with no run since the marathon: the skipped easy runs must not raise a new signal,
    // although hard training is still held back.
    expect(easierDaysOffer(world, userId).trigger).toBeNull()
    expect(mayTrainHard()).toBe(false)
    await run(todayOf(world, userId), 5)
    // From day 15 on, a single run of 5 km after the pause is enough for the planned long run to
    // return.
    expect(await longest(15, 21)).toBeGreaterThan(EASY_KM)
  },
)
