/*
 * Checks plans in two ways: by rules that must hold for many random runners, and by fixed cases
 * with known limits. For the random ones, someone invents a request and a runner, makePlan plans a
 * block, and faultsOf walks through its weeks and lists each broken rule as text. If more weeks
 * follow, the next block is planned from the first one's results and checked alike. The fixed
 * cases cover returning to running, beginners, and a week that is recalculated after a session was
 * removed.
 */
import { expect, test } from 'vitest'
import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween, shiftDateKey } from '../../src/lib/time.ts'
import { seededRandom, type Random } from '../random.ts'
import { AIMS } from './aims.ts'
import { trainingDaysOf, weekdayOf } from './days.ts'
import { makePlan, type MadePlan } from './plan.ts'
import type { PlanRequest, PlanRunner } from './records.ts'
import { recalculatedWeek } from '../plans/changed-week.ts'

const RUNNERS = 120
const WISHES = ['Strength', 'Core', 'Plyometric', 'Metcon', 'Mobility', 'Technique', 'CrossTraining']

/**
 * Day 7 is trainable in each set of profiles, so a random draw can't close the whole week.
 */
function profiles(random: Random): PlanRequest['dayProfiles'] {
  const tags = [['EASY'], ['QUALITY'], ['LSD'], ['DOUBLE_THRESHOLD']]
  return Object.fromEntries(
    [1, 2, 3, 4, 5, 6, 7].map((day) => [
      day,
      {
        trainable: day === 7 || random.chance(0.6),
        maxSessions: random.whole(1, 2),
        preferredTags: random.pick(tags),
        ...(random.chance(0.25) && { maxDurationMin: random.pick([45, 60, 90, 120]) }),
        ...(random.chance(0.3) && { venue: random.pick(['track', 'treadmill', 'trail']) }),
      },
    ]),
  )
}

function someone(random: Random): { request: PlanRequest; runner: PlanRunner } {
  const weekKm = random.chance(0.3) ? random.whole(10, 25) : random.whole(20, 120)
  // More kilometres a week go with a faster threshold: 20 km gives 350 to 410 seconds, 120 km
  // gives 200 to 260. Runners thus stay plausible, while the spread still varies them.
  const thresholdPace = Math.round(400 - weekKm * 1.5 + random.between(-20, 40))
  // The shift of up to 60 days lets plans start on different weekdays, so first weeks with fewer
  // than seven days are tested too.
  const startDate = shiftDateKey('2026-01-05', random.whole(0, 60))
  const races = Object.keys(AIMS).filter((aim) => AIMS[aim]!.km)
  // This can come out empty; the request then leaves out availableWeekdays and keeps the random
  // number of days.
  const days = [1, 2, 3, 4, 5, 6, 7].filter(() => random.chance(0.6))
  return {
    runner: {
      weekKm,
      longestKm: Math.max(3, Math.round(weekKm * random.between(0.25, 0.4))),
      thresholdPace,
      ...(random.chance(0.6) && { age: random.whole(18, 70) }),
      ...(random.chance(0.15) && {
        injury: { site: '左小腿', status: random.pick(['NORMAL', 'REDUCED', 'STOPPED'] as const) },
      }),
    },
    request: {
      startDate,
      ...(random.chance(0.7)
        ? { raceProject: random.pick(races), raceDate: shiftDateKey(startDate, random.whole(28, 160)) }
        : {
            goal: random.pick(['FASTER', 'FARTHER', 'BASE', 'MAINTAIN']),
            goalWeeks: random.pick([4, 6, 8]),
          }),
      weeklyTrainableDays: random.whole(1, 7),
      ...(days.length && random.chance(0.4) && { availableWeekdays: days, weeklyTrainableDays: days.length }),
      ...(random.chance(0.3) && { dayProfiles: profiles(random) }),
      ...Object.fromEntries(
        WISHES.filter(() => random.chance(0.4)).map((wish) => [`wants${wish}`, random.chance(0.7)]),
      ),
    },
  }
}

/** The mistakes that a coach would find in the plan */
function faultsOf(request: PlanRequest, runner: PlanRunner, { plan, arc }: MadePlan): string[] {
  const faults: string[] = []
  // Records the fault only if the condition is false. Checking goes on afterwards, so one run
  // shows every broken rule of a plan.
  const need = (holds: boolean, fault: string) => holds || faults.push(fault)
  const open = trainingDaysOf(request)
  const hardDays: string[] = []
  const mix = { easy: 0, all: 0 }
  // Both are high-water marks. A run or week is compared with the most that came before it, so a
  // lighter week doesn't lower the limit for the one after it.
  let [longestKm, usualKm] = [runner.longestKm, runner.weekKm]
  for (const { week, days, targetKm, intensityKeySessions, weekDoseNote } of plan.weeks) {
    const isRaceWeek = days.some(({ date }) => date === plan.raceDate)
    let [hardKm, allKm] = [0, 0]
    for (const { date, sessions } of days) {
      const isRace = date === plan.raceDate
      const profile = open.get(weekdayOf(date))
      if (!isRace) {
        need(!sessions.length || profile !== undefined, `${date}: trained on a closed day`)
        // Two sessions are accepted even where the profile says one; only a profile with a higher
        // maximum raises the limit.
        need(sessions.length <= Math.max(2, profile?.maxSessions ?? 0), `${date}: too many sessions`)
        const isHilly = sessions.some(({ purpose }) => purpose === '上坡跑')
        need(!isHilly || profile?.venue !== 'track', `${date}: hills on a track`)
      }
      if (isRace || sessions.some(({ sessionRole }) => sessionRole === 'KEY')) hardDays.push(date)
      for (const {
        activityType,
        segments = [],
        distanceKm = 0,
        durationMin,
        purpose,
        designKeyId,
      } of sessions) {
        need(durationMin > 0, `${date}: ${purpose} takes no time`)
        // A session with a design key must have an entry under the same id in the week's key
        // sessions, and that entry's note must contain a digit.
        need(
          !designKeyId || intensityKeySessions.some(({ id, note }) => id === designKeyId && /\d/.test(note)),
          `${date}: ${purpose} without a reason`,
        )
        if (activityType !== 'RUN' || isRace) continue
        const run = segments.filter(({ kind }) => kind !== 'technique')
        // Recovery comes between repetitions, so there is one fewer: 5 × 1 km with 0.4 km jogs is
        // 5 + 4 × 0.4 = 6.6 km. The leeway below is for rounding.
        const km = sumOf(
          run.map(
            ({ distanceKm: each = 0, repeat = 1, recovery }) =>
              each * repeat + (recovery?.distanceKm ?? 0) * (repeat - 1),
          ),
        )
        need(Math.abs(km - distanceKm) < 0.011, `${date}: ${purpose} doesn't add up`)
        // After a longest run of 10 km, 12 km is allowed by the fixed 2 km; after 20 km, 22.4 km
        // is allowed by the 12 %.
        need(
          distanceKm <= longestKm + Math.max(2, longestKm * 0.12),
          `${date}: ${distanceKm} km after ${longestKm}`,
        )
        need(durationMin <= 190, `${date}: ${durationMin} minutes`)
        for (const { zone, distanceKm: each = 0, repeat = 1, workPaceRange: pace } of run) {
          const band = plan.paceBandTable.find((one) => one.zone === zone)
          // An open end of a band is null and sets no limit on that side. A segment without a
          // target pace fits, but its zone must still be in the table.
          const fits = !pace || (pace.fast >= (band?.fast ?? 0) && pace.slow <= (band?.slow ?? Infinity))
          need(band !== undefined && fits, `${date}: ${pace?.text} in ${zone}`)
          allKm += each * repeat
          // The digit in the zone key decides: Z3 and above are hard. Recovery jogs count neither
          // as hard nor in allKm.
          if (Number(zone?.[1]) > 2) hardKm += each * repeat
        }
      }
      const kms = isRace
        ? []
        : sessions.map(({ distanceKm = 0, activityType }) => (activityType === 'RUN' ? distanceKm : 0))
      // Raised only after the whole day was checked, so two runs on one day are both measured
      // against earlier days. The race is left out and justifies no longer run later.
      longestKm = Math.max(longestKm, ...kms)
    }
    // Finds values that were missing when the note's text was put together.
    need(!/undefined|NaN|null|\{/.test(weekDoseNote), `week ${week}: ${weekDoseNote}`)
    const isTest = intensityKeySessions.some(({ id }) => id.endsWith('-test'))
    // A test, or fewer than four training days, leaves less easy running around the hard part, so
    // a larger share is accepted. At 0.32, a week of 50 km may have 16.8 hard ones.
    const maxHard = isTest || open.size < 4 ? 0.42 : 0.32
    need(
      allKm < 12 || (isTest && open.size < 3) || hardKm <= allKm * maxHard + 0.8,
      `week ${week}: ${hardKm} of ${allKm} km are hard`,
    )
    mix.easy += allKm - hardKm
    mix.all += allKm

    // The target of a race week includes the race, which is no growth in training and is taken off
    // before comparing.
    const runKm = targetKm - (isRaceWeek ? AIMS[plan.raceProject!]!.km! : 0)
    // After 50 km a week may have 56 km; after 10 km the fixed 2.5 km applies and allows 12.5 km.
    need(runKm <= usualKm + Math.max(usualKm * 0.12, 2.5), `week ${week}: ${runKm} km after ${usualKm}`)
    // A week cut short by the start date has a reduced target and says nothing about what the
    // runner is used to.
    if (days.length === 7) usualKm = Math.max(usualKm, runKm)
  }
  // Dates must be at least two days apart: Monday and Wednesday pass, Monday and Tuesday don't.
  // The list runs across weeks, so a Sunday and the next Monday are caught as well.
  need(
    hardDays.every((date, index) => !index || daysBetween(hardDays[index - 1]!, date) > 1),
    `hard days in a row: ${hardDays.join()}`,
  )
  need(mix.easy >= mix.all * (open.size < 4 ? 0.65 : 0.72), `only ${mix.easy} of ${mix.all} km are easy`)
  // The leading 0 stands for the start of the plan, so the first lighter week is due by week 4.
  // Light weeks 4 and 8 pass; 4 and 9 are five apart and fail.
  const ends = [0, ...arc.lightWeeks]
  need(
    ends.every((end, index) => !index || end - ends[index - 1]! <= 4),
    `lighter weeks: ${ends.join()}`,
  )
  return faults
}

test('for random runners with random wishes, neither the plan nor its next block has mistakes', () => {
  const random = seededRandom(7)
  for (let index = 0; index < RUNNERS; index++) {
    const { request, runner } = someone(random)
    const who = `runner ${index}: ${JSON.stringify({ request, runner })}`
    const made = makePlan({ blockWeeks: 8, ...request }, runner)
    // The runner's description is on both sides, so a failure prints the request that is needed to
    // repeat it.
    expect([who, ...faultsOf(request, runner, made)]).toEqual([who])
    if (!made.nextBlock) continue
    const days = made.plan.weeks.flatMap((week) => week.days)
    // The runner as the first block leaves them: healed, used to the biggest of its last four
    // weeks, and with its longest distance as the new longest run.
    const now: PlanRunner = {
      ...runner,
      injury: undefined,
      weekKm: Math.max(10, ...made.plan.weeks.slice(-4).map(({ targetKm }) => targetKm)),
      longestKm: Math.max(
        3,
        ...days.flatMap(({ sessions }) => sessions.map(({ distanceKm = 0 }) => distanceKm)),
      ),
    }
    const { startDate, firstWeekNumber } = made.nextBlock
    // Passing the arc on keeps the phases and week numbers of the first block; without it a new
    // arc would be designed from the later start date.
    const next = { ...request, startDate, firstWeekNumber, arcDesign: made.arc, previousBlockPlan: days }
    const going = makePlan({ blockWeeks: 8, ...next }, now)
    expect([who, ...faultsOf(next, now, going)]).toEqual([who])
  }
})

const usual: PlanRunner = { weekKm: 50, longestKm: 20, thresholdPace: 290 }
/**
 * The race is on the Sunday 83 days after the Monday start, so the arc needs twelve weeks and this
 * block ends before the race.
 */
const marathon = {
  startDate: '2026-01-05',
  raceDate: '2026-03-29',
  raceProject: '全程马拉松',
  weeklyTrainableDays: 5,
  blockWeeks: 8,
}
const runsOf = ({ days }: MadePlan['plan']['weeks'][number]) =>
  days.flatMap(({ sessions }) => sessions.filter(({ activityType }) => activityType === 'RUN'))

test.each<[string, Partial<PlanRunner>, { firstKm: number; longestKm: number; calmWeeks: number }]>([
  [
    'a marathon on Sunday',
    { pause: { weeks: 0, raceKm: 42.2, weeksSince: 0 } },
    { firstKm: 16, longestKm: 7, calmWeeks: 3 },
  ],
  ['five weeks off', { pause: { weeks: 5, weeksSince: 0 } }, { firstKm: 26, longestKm: 11, calmWeeks: 2 }],
  [
    'a hurt knee',
    { injury: { site: '右膝', region: 'KNEE', status: 'REDUCED' } },
    { firstKm: 31, longestKm: 13, calmWeeks: 3 },
  ],
])(
  'because of %s, the first weeks of a plan are short and easy',
  (_, fate, { firstKm, longestKm, calmWeeks }) => {
    const { weeks } = makePlan(marathon, { ...usual, ...fate }).plan
    const first = runsOf(weeks[0]!)
    expect(weeks[0]!.targetKm).toBeLessThanOrEqual(firstKm)
    expect(Math.max(...first.map(({ distanceKm }) => distanceKm!))).toBeLessThanOrEqual(longestKm)
    const calm = weeks.slice(0, calmWeeks)
    expect(calm.flatMap(runsOf).flatMap(({ segments }) => segments!.map(({ zone }) => zone))).not.toContain(
      'Z3',
    )
    const moves = calm.flatMap(({ days }) =>
      days.flatMap(({ sessions }) => sessions.flatMap(({ exercises = [] }) => exercises)),
    )
    // Only the case with an injury must go without split squats; after a mere pause they have to
    // appear.
    expect(moves.some(({ moveKey }) => moveKey === 'split-squat')).toBe(!fate.injury)
  },
)

test('a beginner’s weeks get longer, and a note says at once if a race is out of reach', () => {
  const beginner = { weekKm: 10, longestKm: 4, thresholdPace: 400 }
  const codesFor = (raceProject: string) =>
    makePlan({ ...marathon, raceProject }, beginner).plan.planNotes.map(({ code }) => code)
  expect(codesFor('全程马拉松')).toContain('OUT_OF_REACH')
  expect(codesFor('5 公里')).not.toContain('OUT_OF_REACH')
  const { weeks } = makePlan({ ...marathon, raceProject: '10 公里', blockWeeks: 12 }, beginner).plan
  // The last two weeks are left out, since the race is in the twelfth. Before them, some week must
  // clearly exceed the 10 km that the runner started with.
  expect(Math.max(...weeks.slice(0, -2).map(({ targetKm }) => targetKm))).toBeGreaterThan(18)
})

test('after a session was removed, the week’s load and note are those of the remaining sessions', () => {
  const made = makePlan(marathon, usual)
  const first = made.plan.weeks[1]!
  // The day stays in the week with no sessions, so the week keeps its number of days.
  const withoutKey = first.days.map((day) =>
    day.date === first.keySessionDate ? { ...day, sessions: [] } : day,
  )
  const changed = recalculatedWeek({ ...first, days: withoutKey }, first, made)
  expect(changed.weekDoseNote).toContain(`现在跑 ${changed.targetKm} 公里`)
  const loadAKm = ({ loadPerception, targetKm }: typeof first) => loadPerception.weekPlannedLoad / targetKm
  // With a precision of 0 the ratio may be off by less than 0.5, as the removed key session had
  // its own load for each kilometre.
  expect(loadAKm(changed) / loadAKm(first)).toBeCloseTo(1, 0)
  expect(changed.targetKm).toBeLessThan(first.targetKm)
  // Recalculating an untouched week must change nothing.
  expect(recalculatedWeek(first, first, made)).toEqual(first)
})
