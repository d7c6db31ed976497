/*
 * Puts best times and race results into sentences or tables. `bestTimesAnswer` hands a question
 * that contains a time to `underTimeAnswer`; otherwise it names the best over one distance or
 * lists all distances. `racesAnswer` gets its races from the caller and describes the last one or
 * tabulates several. All of them read the parsed question from the glance inside
 * `RequestedRecords`, and a requested period narrows the best times.
 */
import { bestEffortDistanceLabel } from '../../../src/home/bests/efforts.ts'
import type { BestEffort } from '../../../src/lib/api/schedule.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import type { Run } from '../../figures/glance.ts'
import { halvesOf } from '../../figures/runs.ts'
import { dayText, paceText, tableOf } from '../../figures/words.ts'
import { bestEffortsOf } from '../../profile/best-efforts.ts'
import { dayOf } from '../../runs/activity.ts'
import { EFFORT_DISTANCES, effortsAtDistance } from '../../runs/efforts.ts'
import { isWithinPeriod, requestedPeriodsOf, type RequestedRecords } from './runs-meant.ts'

/** Answers about the best time over a distance, when a time was first beaten, and races */

export const bestEffortMetres = (km: number | null) =>
  km ? EFFORT_DISTANCES.find((metres) => Math.abs(metres / (km * 1000) - 1) < 0.02) : undefined

/** Which distance a time suggests: 破三 a marathon, 40 minutes 10 km */
const DISTANCES_BY_TIME: [least: number, metres: number][] = [
  [2.2 * 3600, 42_195],
  [64 * 60, 21_097],
  [27 * 60, 10_000],
  [13 * 60, 5000],
  [0, 3000],
]

/**
 * A best without a date gets the words for a time noted in the profile instead of a day.
 */
const whenRun = ({ date }: BestEffort, { glance }: RequestedRecords) =>
  date ? dayText(date.slice(0, 10), glance.today) : '训练档案里记的'

/**
 * Sorts a copy, since the input is readonly. Of equal times the one earlier in the list wins; an
 * empty list gives undefined.
 */
const fastestOf = (efforts: readonly BestEffort[]) =>
  [...efforts].sort((a, b) => a.elapsedSeconds - b.elapsedSeconds)[0]

/** In front of others, hidden runs don't count, so 最快 alone would be wrong. */
const whose = ({ name, glance }: RequestedRecords): string =>
  name || (glance.readers ? '大家能看到的记录里，' : '')

/** 破三过吗: the first result under that time */
function underTimeAnswer(records: RequestedRecords, seconds: number): string[] {
  // A distance in the question wins over the guess from the time. The guess takes the first row
  // whose minimum is reached: 90 minutes are 5400 s, less than 7920 but at least 3840, so a half
  // marathon. The last row starts at 0, so a row is found for any time and the `!` holds.
  const metres =
    bestEffortMetres(records.glance.parsed.km) ?? DISTANCES_BY_TIME.find(([least]) => seconds >= least)![1]
  const label = bestEffortDistanceLabel(metres)
  const [period] = requestedPeriodsOf(records)
  const efforts = effortsAtDistance(records.activities, metres).filter(
    ({ date }) => !period || isWithinPeriod(period)(date.slice(0, 10)),
  )
  // Strictly less: a marathon in exactly 3:00:00 (10800 s) hasn't broken three hours.
  const done = efforts.filter(({ elapsedSeconds }) => elapsedSeconds < seconds)
  const time = formatClockDuration(seconds)
  const when = `${whose(records)}${period?.name ?? ''}`
  const best = fastestOf(efforts)
  if (!best) return [`${when}没有${label}的记录。`]
  if (!done[0])
    return [
      `${when}${label}还没进过${time}，最快${formatClockDuration(best.elapsedSeconds)}，${whenRun(best, records)}。`,
    ]
  // `done[0]` counts as the first success without any sorting here, so this sentence depends on
  // `effortsAtDistance` returning the efforts oldest first.
  return [
    `${when}第一次${label}进${time}是${whenRun(done[0], records)}，${formatClockDuration(done[0].elapsedSeconds)}。`,
    ...(done.length > 1 ? [`一共进过${done.length}次。`] : []),
  ]
}

export function bestTimesAnswer(records: RequestedRecords): string[] {
  const { glance, userId, activities } = records
  const { parsed, world, today } = glance
  if (parsed.seconds) return underTimeAnswer(records, parsed.seconds)
  const [period] = requestedPeriodsOf(records)
  const chosen = period ? activities.filter((one) => isWithinPeriod(period)(dayOf(one))) : activities
  // Bests from the profile don't come from the chosen runs, so narrowing those to a period doesn't
  // remove them. They are dropped here whenever a period is asked for.
  const bests = bestEffortsOf(world, userId, today, chosen).distances.flatMap(({ best, distanceM }) =>
    best && (!period || best.source !== 'PROFILE') ? { ...best, distanceM } : [],
  )
  const when = `${whose(records)}${period?.name ?? ''}`
  const metres = bestEffortMetres(parsed.km)
  if (metres) {
    // The list of bests is tried first; a distance without an entry there is looked up among the
    // efforts of the chosen runs.
    const best =
      bests.find(({ distanceM }) => distanceM === metres) ?? fastestOf(effortsAtDistance(chosen, metres))
    const label = bestEffortDistanceLabel(metres)
    return best
      ? [
          `${when}${label}最快${formatClockDuration(best.elapsedSeconds)}，${whenRun(best, records)}。`,
          ...(best.name ? [`是在「${best.name}」里跑的。`] : []),
        ]
      : [`${when}没有${label}的记录。`]
  }
  if (!bests.length)
    return ['还没有成绩，先跑一次，我替你记着。', '[做：热身后全力跑 3 公里]，平路，不热的天。']
  const rows = bests.map((one) => [
    bestEffortDistanceLabel(one.distanceM),
    formatClockDuration(one.elapsedSeconds),
    whenRun(one, records),
  ])
  return [`${when}各个距离的最好成绩在这儿。`, tableOf(['距离', '成绩', '哪天'], rows)]
}

// ---- Races ----

/** Seconds per kilometre. Differences up to this count as an even pace. */
const FADED = 4

function halvesText(race: Run): string[] {
  const { first, second } = halvesOf(race) ?? {}
  if (!first?.pace || !second?.pace) return []
  // Positive means slower. From 300 to 310 s/km gives 10, a second half 10 seconds slower; from
  // 300 to 297 gives -3, which is within `FADED` and counts as even.
  const lost = Math.round(second.pace - first.pace)
  const course =
    lost > FADED ? `后半程每公里慢了${lost}秒` : lost < -FADED ? `后半程每公里快了${-lost}秒` : '前后很匀'
  return [`前半程${paceText(first.pace)}，后半程${paceText(second.pace)}，${course}。`]
}

/**
 * Rows in the table of races. The sentence above it still counts them all: of 12 races it says 12
 * and the table shows the last 8.
 */
const MAX = 8

/** The last race, or a table of several */
export function racesAnswer(records: RequestedRecords, races: readonly Run[]): string[] {
  const { parsed, today } = records.glance
  const [period] = requestedPeriodsOf(records)
  // Callers must pass at least one race, with the latest at the end; both this line and the
  // table's `slice` rely on that order.
  const { entry, day } = races.at(-1)!
  // A period alone leads to the table, unless the question is about the last race in it. A single
  // race is told in sentences in any case.
  if (races.length > 1 && (parsed.isAll || (period && parsed.turn !== 'last')))
    return [
      `${records.name}${period?.name ?? '有记录以来'}一共${races.length}场，成绩在这儿。`,
      tableOf(
        ['哪天', '比赛', '成绩'],
        races
          .slice(-MAX)
          .map((race) => [
            dayText(race.day, today),
            race.entry.name,
            formatClockDuration(race.entry.durationSeconds),
          ]),
      ),
    ]
  return [
    `${records.name}${dayText(day, today)}的${entry.name}跑了${formatClockDuration(entry.durationSeconds)}，平均${paceText(entry.paceSecondsPerKm)}。`,
    ...halvesText(races.at(-1)!),
  ]
}
