/*
 * Draws how the runner's pace falls with duration, from a critical speed, and derives a goal from
 * it. `draw` first settles on one race, because the curve is made to go exactly through that
 * race's expected time; the earlier curves use the same race, so that they can be compared. The
 * finished data then passes through `readCapability` and `capabilityDecision`, which gives a
 * headline based on the same numbers that the picture receives. There is no picture without a
 * speed, or while the runner may not run.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { parseClockTime } from '../../../src/training/ability/estimate.ts'
import { shiftDateKey } from '../../../src/lib/time.ts'
import { profileFormOf } from '../../../src/profile/form.ts'
import { readCapability } from '../../../src/visuals/capability-curve/capability.ts'
import { capabilityDecision } from '../../../src/visuals/capability-curve/goal-tiers.ts'
import { paceAtDuration } from '../../../src/visuals/capability-curve/pace-model.ts'
import { recentEquivalents } from '../../figures/ability.ts'
import { mayRun } from '../../figures/limits.ts'
import { nextRace } from '../../figures/races.ts'
import { activitiesOf, glanceAt, runsOfDays, type Glance } from '../../figures/glance.ts'
import { profileOf } from '../../profile/athlete-profile.ts'
import { plansOf } from '../../plans/saved-plans.ts'
import { bestEfforts } from '../../runs/efforts.ts'
import { round } from '../../numbers.ts'
import { criticalSpeedOf, expectedRaceTimes } from '../critical-speed.ts'
import { injuryContext } from '../injury.ts'
import type { SignaturePicture } from '../index.ts'

const DAY = 86_400_000
const EIGHT_WEEKS = 56
/** Best efforts that were more than 6 % slower than the curve weren't all-out. */
const HELD_BACK = 1.06
/** Times of shorter races depend on the speed reserve, not on the curve. */
const SHORT_RACE = 2000
const SHORTEST_ROAD_RACE = 5000
const USUAL_RACE = '10 公里'

const ERAS: readonly (readonly [key: string, daysAgo: number])[] = [
  ['season', 91],
  ['year', 364],
]

function erasOf(glance: Glance, race: string) {
  return ERAS.flatMap(([key, daysAgo]) => {
    // Repeats the whole calculation as of an earlier moment. The offsets are whole weeks, 13 and
    // 52. An era for which no speed comes out is left out.
    const now = new Date(glance.now.getTime() - daysAgo * DAY)
    const speed = criticalSpeedOf(glanceAt(glance.world, glance.userId, { now }), race)
    const month = Number(shiftDateKey(glance.today, -daysAgo).slice(5, 7))
    return speed ? [{ key, label: `${key === 'year' ? '去年 ' : ''}${month} 月`, ...speed }] : []
  })
}

function profileContext(glance: Glance) {
  const { world, userId, today } = glance
  const form = profileFormOf(profileOf(world, userId), today)
  const race = nextRace(glance)
  // Their sum is divided by 8 even if some weeks had no run: 240 km gives 30 a week. Without any
  // runs, the 0 in `Math.max` prevents -Infinity.
  const kilometres = runsOfDays(glance, EIGHT_WEEKS).map(({ entry }) => entry.distanceKm ?? 0)
  const best = (clock: string) => parseClockTime(clock) ?? undefined
  return {
    vdot: recentEquivalents(glance)?.vdot,
    speedReserve: { pb800Sec: best(form.pb800m), pb1500Sec: best(form.pb1500m) },
    ...(race && race.days > 0 && { goalRace: { name: race.name, daysToRace: race.days } }),
    injury: injuryContext(glance),
    enduranceBase: {
      weeklyAvgKm: Math.round(sumOf(kilometres) / 8),
      longestKm: Math.round(Math.max(0, ...kilometres)),
    },
    paceBands: plansOf(world, userId).at(-1)?.plan.paceBandTable ?? [],
  }
}

export default {
  kind: 'capability_curve',
  draw(glance) {
    const races = expectedRaceTimes(glance)
    const km = glance.parsed.km ?? nextRace(glance)?.km ?? 0
    // The distance asked for goes before that of the next race. Less than 100 m of difference
    // counts as the same race, so 10.05 km finds one of 10,000 m. A race without an expected time
    // isn't in the list and also falls back to `USUAL_RACE`.
    const label = races.find(({ metres }) => Math.abs(metres / 1000 - km) < 0.1)?.name ?? USUAL_RACE
    const speed = criticalSpeedOf(glance, label)
    // It leads to trial runs.
    if (!speed || !mayRun(glance)) return null

    const efforts = bestEfforts(activitiesOf(glance), glance.today).distances.flatMap(
      ({ distanceM, best, recent }) => {
        if (!recent) return []
        const t = recent.elapsedSeconds
        // 5000 m in 1250 s is 250 s per kilometre. If the curve gives 240 for that duration, the
        // limit is 254.4 and the effort is kept.
        const pace = (t * 1000) / distanceM
        const isEffort = pace < paceAtDuration(speed, t) * HELD_BACK
        return isEffort ? [{ t, pace: round(pace, 1), best: best === recent }] : []
      },
    )
    // A race below `SHORTEST_ROAD_RACE` gets in only as the chosen one, and brings its own
    // `seconds` only if it is also below `SHORT_RACE`.
    const data = {
      ...speed,
      efforts,
      eras: erasOf(glance, label),
      predictions: races
        .filter(({ name, metres }) => metres >= SHORTEST_ROAD_RACE || name === label)
        .map(({ name, metres, seconds }) => ({
          label: name,
          meters: metres,
          ...(metres < SHORT_RACE && { model: 'speed_reserve', seconds }),
          reliable: true,
        })),
      defaultRaceLabel: label,
      profileContext: profileContext(glance),
    }
    const { predictions, firstRace, context } = readCapability(data)
    const { options, recommendedKey, injuryMode } = capabilityDecision(
      predictions[firstRace]!,
      speed,
      context ?? {},
    )
    const goal = options.find(({ key }) => key === recommendedKey)!
    const isFar = goal.tone === 'bad'
    return {
      headline: injuryMode
        ? '先养好，再定目标'
        : `${goal.displayTime}，${isFar ? '一个周期还不够' : goal.tag}`,
      context: label,
      method:
        '曲线由近 90 天的最快一段推算：撑得越久越慢，一小时以上再慢一些。点是实际跑出来的，虚线是那时的能力。',
      ...data,
    }
  },
} satisfies SignaturePicture
