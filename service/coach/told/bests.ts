import { bestEffortDistanceLabel, gainText } from '../../../src/home/bests/efforts.ts'
import type { BestEffort } from '../../../src/lib/api/schedule.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { dayText, tableOf } from '../../figures/words.ts'
import { bestEffortsOf } from '../../profile/best-efforts.ts'
import { dayOf } from '../../runs/activity.ts'
import { EFFORT_DISTANCES, effortsOver } from '../../runs/efforts.ts'
import type { FigureAsked } from '../reading/figure.ts'
import { within, type Teller } from './runs.ts'

/** The fastest over a distance, and who has ever been under a time */

const distanceFor = (km: number | null) =>
  km ? EFFORT_DISTANCES.find((metres) => Math.abs(metres / (km * 1000) - 1) < 0.02) : undefined

const dayOfEffort = ({ date }: BestEffort) => date?.slice(0, 10)
const whenRun = (effort: BestEffort, { glance }: Teller) => {
  const day = dayOfEffort(effort)
  return day ? dayText(day, glance.today) : '训练档案里记的'
}

/** 破三 is a marathon's, 40 minutes are a 10 km race's. */
const DISTANCES_BY_TIME: [least: number, metres: number][] = [
  [2.2 * 3600, 42_195],
  [64 * 60, 21_097],
  [27 * 60, 10_000],
  [13 * 60, 5000],
  [0, 3000],
]

function under(teller: Teller, asked: FigureAsked, seconds: number): string[] {
  const { periods, km, text } = asked
  const metres = distanceFor(km) ?? DISTANCES_BY_TIME.find(([least]) => seconds >= least)![1]
  const [period] = periods
  const label = bestEffortDistanceLabel(metres)
  const efforts = effortsOver(teller.activities, metres).filter(
    (effort) => !period || within(period)({ day: effort.date.slice(0, 10) }),
  )
  const done = efforts.filter(({ elapsedSeconds }) => elapsedSeconds < seconds)
  const time = formatClockDuration(seconds)
  const when = `${teller.name}${period?.name ?? ''}`
  if (!done.length) {
    const best = [...efforts].sort((a, b) => a.elapsedSeconds - b.elapsedSeconds)[0]
    return [
      best
        ? `${when}${label}还没进过${time}，最快${formatClockDuration(best.elapsedSeconds)}，${whenRun(best, teller)}。`
        : `${when}没有${label}的记录。`,
    ]
  }
  const isLast = /上次|最近|最后/.test(text)
  const one = done.at(isLast ? -1 : 0)!
  return [
    `${when}${isLast ? '最近一' : '第一'}次${label}进${time}是${whenRun(one, teller)}，${formatClockDuration(one.elapsedSeconds)}。`,
    ...(done.length > 1 ? [`一共进过${done.length}次。`] : []),
  ]
}

export function bestTold(teller: Teller, asked: FigureAsked): string[] {
  const { glance, userId, activities } = teller
  const [period] = asked.periods
  if (asked.seconds) return under(teller, asked, asked.seconds)
  const chosen = period
    ? activities.filter((activity) => within(period)({ day: dayOf(activity) }))
    : activities
  const known = bestEffortsOf(glance.world, userId, glance.today, chosen)
  const bests = known.distances.flatMap(({ best, distanceM }) =>
    best && (!period || best.source !== 'PROFILE') ? { ...best, distanceM } : [],
  )
  const when = `${teller.name}${period?.name ?? ''}`
  const metres = distanceFor(asked.km)
  if (metres && /提高|进步/.test(asked.text)) {
    const efforts = effortsOver(chosen, metres)
    const [first] = efforts
    const fastest = [...efforts].sort((a, b) => a.elapsedSeconds - b.elapsedSeconds)[0]
    if (first && fastest && first !== fastest)
      return [
        `${when}${bestEffortDistanceLabel(metres)}从${formatClockDuration(first.elapsedSeconds)}到了${formatClockDuration(fastest.elapsedSeconds)}，快了${gainText(first.elapsedSeconds - fastest.elapsedSeconds)}。`,
        `头一次是${whenRun(first, teller)}，最快是${whenRun(fastest, teller)}。`,
      ]
  }
  const best = bests.find(({ distanceM }) => distanceM === metres)
  if (best)
    return [
      `${when}${bestEffortDistanceLabel(best.distanceM)}最快${formatClockDuration(best.elapsedSeconds)}，${whenRun(best, teller)}。`,
      ...(best.name ? [`是在「${best.name}」里跑的。`] : []),
    ]
  if (metres) {
    const [fastest] = effortsOver(chosen, metres).sort((a, b) => a.elapsedSeconds - b.elapsedSeconds)
    const label = bestEffortDistanceLabel(metres)
    return fastest
      ? [
          `${when}最快的${label}是${formatClockDuration(fastest.elapsedSeconds)}，${whenRun(fastest, teller)}。`,
        ]
      : [`${when}没有${label}的记录。`]
  }
  if (!bests.length)
    return ['还没有成绩，先跑一次，我替你记着。', '[做：热身后全力跑 3 公里]，平路，不热的天。']
  return [
    `${when}各个距离的最好成绩在这儿。`,
    tableOf(
      ['距离', '成绩', '哪天'],
      bests.map((one) => [
        bestEffortDistanceLabel(one.distanceM),
        formatClockDuration(one.elapsedSeconds),
        whenRun(one, teller),
      ]),
    ),
  ]
}
