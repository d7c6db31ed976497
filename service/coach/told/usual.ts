/*
 * Judges runs against what is normal for the same runner. judgedTold is the way in: it settles
 * which runs are meant, then tries a race against earlier races, the repetitions of a session, a
 * group of one kind, and heart rate in hard runs. What none of these takes goes to besideUsual,
 * which sets the runs beside those before them. Helpers return null when there is too little to
 * compare, and the next reading takes over.
 */
import { meanOf } from '../../../src/lib/checks.ts'
import { daysBetween, shiftDateKey } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import type { Run } from '../../figures/glance.ts'
import { lengthOf } from '../../figures/periods.ts'
import { isHard, isRace, repsOf } from '../../figures/which-run.ts'
import { dayText, paceText } from '../../figures/words.ts'
import { dayOf } from '../../runs/activity.ts'
import type { FigureAsked, Measure } from '../reading/figure-asked.ts'
import {
  cadenceOf,
  heartOf,
  highestHeart,
  KIND_NAMES,
  kmOf,
  kmText,
  measured,
  paceOfAll,
  secondsOf,
  timeText,
  total,
  whenOf,
} from './amounts.ts'
import { currentOf } from './beside.ts'
import { repsHeartTold } from './heart.ts'
import { runsMeant, type Teller } from './runs.ts'
import { setsTold } from './splits.ts'
import { areAlike } from './two-races.ts'

/** 高不高, 算多吗: beside what is usual */

const USUAL_DAYS = 84
const FEWEST = 6
/** A fifth more or less is felt. */
const FELT = 0.2

/** A minute: with fewer most people step out too far. */
const FEW_STEPS = 165

/**
 * The position carries the meaning: 0 for less, 1 for the same, 2 for more. For pace, more means
 * faster, so callers must pass a change that grows with speed.
 */
const LEVELS: Partial<Record<Measure, readonly [less: string, same: string, more: string]>> = {
  pace: ['比平时慢', '跟平时差不多', '比平时快'],
  heart: ['不高，比平时还低', '不高，跟平时差不多', '比平时高'],
}
const AMOUNT_LEVELS = ['比平时少', '跟平时差不多', '比平时多'] as const

/** What it is beside the twelve weeks before; null where too little is known */
export function besideUsual(
  teller: Teller,
  asked: FigureAsked,
  runs: readonly Run[],
): { level: string; usual: string } | null {
  const { today } = teller.glance
  const { measure, sport, periods } = asked
  const [only] = runs
  const period = periods[0] ?? (runs.length === 1 ? { from: only!.day, to: only!.day } : undefined)
  if (!period || !only) return null
  const to = 'to' in period && period.to < today ? period.to : today
  // A year is beside the year before, and no autumn.
  const length = lengthOf({ from: period.from, to })
  const [begun] = teller.activities
  const known = begun ? daysBetween(dayOf(begun), period.from) : 0
  // Up to 84 days are set beside the 84 before. A longer span is set beside one of its own length,
  // as far as records reach: 365 days with 200 known use 200, while 150 are under half and give
  // null.
  const usualDays = length > USUAL_DAYS ? Math.min(length, known) : USUAL_DAYS
  if (usualDays < length / 2) return null
  const since = shiftDateKey(period.from, -usualDays)
  // Ends the day before the period, so that the runs being judged don't count towards their own
  // standard.
  const before = runsMeant(
    teller,
    { ...asked, isMain: false },
    { from: since, to: shiftDateKey(period.from, -1) },
  )
  const isOne = runs.length === 1
  const isOfRun = measure === 'pace' || measure === 'heart' || measure === 'cadence'
  // A tempo run is measured by other tempo runs.
  const alike =
    isOne && isOfRun ? before.filter(({ entry }) => entry.intensity === only.entry.intensity) : before
  if (alike.length < FEWEST) return null
  // A change of exactly the least amount still counts as the same.
  const levelOf = (change: number, least: number, names = LEVELS[measure] ?? AMOUNT_LEVELS) =>
    names[change > least ? 2 : change < -least ? 0 : 1]
  // Usual minus current, because fewer seconds are faster: 300 against 290 is 10, over the 5
  // needed, and reads as 比平时快.
  if (measure === 'pace')
    return {
      level: levelOf(paceOfAll(alike) - paceOfAll(runs), 5),
      usual: `同样的课你平时${paceText(paceOfAll(alike))}。`,
    }
  if (measure === 'cadence')
    return {
      level: (cadenceOf(runs) ?? 0) < FEW_STEPS ? '偏低，步子可以小一点、密一点' : '不低，不用改',
      usual: `同样的课你平时${measured.cadence(alike, sport)}。`,
    }
  if (isOfRun)
    return {
      level: levelOf((heartOf(runs) ?? 0) - (heartOf(alike) ?? 0), 4),
      usual: `同样的课你平时${measured[measure](alike, sport)}。`,
    }
  const valueOf = measure === 'time' || sport === 'STRENGTH' ? secondsOf : kmOf
  const textOf = valueOf === kmOf ? kmText : timeText
  // A single run is held against the mean run, not the mean day: 12.5 km where 10 are usual is
  // 0.25 more, above FELT.
  if (isOne && period.from === period.to) {
    const usual = total(alike, valueOf) / alike.length
    return {
      level: levelOf(valueOf(only) / usual - 1, FELT),
      usual: `你平时一次${textOf(usual)}。`,
    }
  }
  const days = lengthOf({ from: period.from, to })
  // Rest days count in this mean, so it scales to any length: 420 km in 84 days are 5 a day and
  // 150 in 30 days. 190 km in those 30 are then 27% more.
  const daily = total(alike, valueOf) / usualDays
  const isMonth = days > 10
  const level = levelOf(total(runs, valueOf) / (daily * days) - 1, days > USUAL_DAYS ? FELT / 2 : FELT)
  return days > USUAL_DAYS
    ? { level: level.replace('平时', '之前'), usual: `之前同样长的时间里${textOf(daily * days)}。` }
    : { level, usual: `你平时一${isMonth ? '个月' : '周'}${textOf(daily * (isMonth ? 30.44 : 7))}。` }
}

const HOW = /怎么?样|咋样|如何|好[吗不]/

const repsPaceOf = (runs: readonly Run[]) =>
  meanOf(runs.flatMap((run) => repsOf(run).map(({ paceSecPerKm }) => paceSecPerKm ?? null)))

const MOST_NAMED = 5

/** 上个月的间歇跑得怎么样: how fast they were, beside those of the weeks before, and each of them */
function ofKindTold(teller: Teller, asked: FigureAsked, runs: readonly Run[]): string[] {
  const { today } = teller.glance
  const isOfSets = asked.kind === 'reps'
  const paceOf = isOfSets ? repsPaceOf : paceOfAll
  const [period] = asked.periods
  const isYear = lengthOf(period!) > USUAL_DAYS
  // Looks back 84 days, or as long as the period itself if that is longer.
  const from = shiftDateKey(period!.from, -Math.max(USUAL_DAYS, lengthOf(period!)))
  const before = paceOf(runsMeant(teller, asked, { from, to: shiftDateKey(period!.from, -1) }))
  const pace = paceOf(runs)!
  // Positive means faster: 310 before and 302 now give 8. Without an earlier pace it is 0, and the
  // comparison is left out of the sentence.
  const gain = before ? Math.round(before - pace) : 0
  const beside = gain
    ? `，比${isYear ? '之前同样长的时间' : '再往前三个月'}${gain > 0 ? '快' : '慢'}${Math.abs(gain)}秒`
    : ''
  const each = runs.slice(-MOST_NAMED).map((run) => {
    const own = paceText(isOfSets ? repsPaceOf([run]) : run.entry.paceSecondsPerKm)
    return `- ${dayText(run.day, today)}：${run.entry.name}，${isOfSets ? '每组' : kmText(run.entry.distanceKm ?? 0)}${isOfSets ? '' : '，'}${own}`
  })
  return [
    `${teller.name}${whenOf(asked)}跑了${runs.length}次${KIND_NAMES[asked.kind!]}，${isOfSets ? '每组' : ''}平均${paceText(pace)}${beside}。`,
    each.join('\n'),
  ]
}

const MANY_YEARS = 3650
/** Wind, heat and hills alone make as much of a difference. */
const NEAR_BEST = 0.03
const ASKS_HOW_GOOD = /[好差]|怎么?样|咋样|如何|发挥|满意/

/** A race is measured by the best over the same distance before it, not by the runs of every day. */
function raceJudged(teller: Teller, asked: FigureAsked, run: Run): string[] | null {
  const { day, entry } = run
  // The distance is cleared because areAlike picks races within 5% of this one, and the window
  // ends the day before so that the race can't be its own rival.
  const before = runsMeant(
    teller,
    { ...asked, km: null, isMain: false },
    { from: shiftDateKey(day, -MANY_YEARS), to: shiftDateKey(day, -1) },
  ).filter((other) => isRace(other) && areAlike(run, other))
  const [best] = before.sort((one, other) => secondsOf(one) - secondsOf(other))
  if (!best) return null
  const lost = secondsOf(run) - secondsOf(best)
  const clock = formatClockDuration(entry.durationSeconds)
  const beside = `以前最好的是${dayText(best.day, teller.glance.today)}的${formatClockDuration(best.entry.durationSeconds)}。`
  if (lost <= 0) return [`跑得好，${clock}，比以前最好的那场快${formatClockDuration(-lost)}。`, beside]
  // With a best of 7200 s, 200 s more is 2.8% and still 不差; 300 s is 4.2% and 不算好.
  const isClose = lost / secondsOf(best) < NEAR_BEST
  return [`${isClose ? '不差' : '不算好'}，${clock}，比最好的那场慢${formatClockDuration(lost)}。`, beside]
}
export function judgedTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const isNamed = asked.periods.length > 0 || asked.isThis || asked.kind !== null
  const isOfDay = asked.periods[0]?.of === 'day'
  // 昨天那 13 公里算快吗 is beside all runs, not only those of 13 km.
  const meant = isNamed
    ? { ...asked, km: isOfDay ? null : asked.km }
    : { ...asked, periods: [currentOf('days', today)] }
  const all = runsMeant(teller, meant)
  // Without a time the last of its kind
  const runs = meant.periods.length || !all.length ? all : all.slice(-1)
  if (!runs.length) return [`${teller.name}${whenOf(meant)}没有记录，比不了。`]
  const when = meant.periods.length ? whenOf(meant) : dayText(runs[0]!.day, today)
  const [first] = runs
  const ofRace =
    runs.length === 1 && isRace(first!) && asked.sport === 'RUN' && ASKS_HOW_GOOD.test(asked.text)
      ? raceJudged(teller, asked, first!)
      : null
  if (ofRace) return ofRace
  // 跑得怎么样 of one run is about its pace.
  const isOfHow = runs.length === 1 && meant.measure === 'km' && HOW.test(asked.text)
  const isOfSets =
    runs.length === 1 && meant.measure === 'pace' && !/[快慢]/.test(asked.text) && repsOf(runs[0]!).length > 0
  if ((isOfHow || isOfSets) && asked.sport === 'RUN') {
    const [run] = runs as [Run]
    // The second call can't come back here: its measure is pace, which rules out isOfHow, and a
    // run without repetitions rules out isOfSets.
    return repsOf(run).length
      ? setsTold(teller, {
          ...meant,
          periods: [{ from: run.day, to: run.day, name: when, of: 'day' }],
          text: '',
        })
      : judgedTold(teller, { ...meant, measure: 'pace' })
  }
  if (asked.kind && asked.periods.length && runs.length > 1 && HOW.test(asked.text))
    return ofKindTold(teller, asked, runs)
  // 这个月强度多吗 is of these alone.
  const what = asked.kind && runs.length > 1 ? KIND_NAMES[asked.kind] : ''
  const said = `${teller.name}${when}${what}${measured[asked.measure](runs, asked.sport)}`
  const [only] = runs
  // Asked of the runner's own single runs alone; null lets the general heart rate answers below
  // have their turn.
  const ofReps =
    asked.measure === 'heart' && runs.length === 1 && teller.isOwn
      ? repsHeartTold(teller.glance, only!)
      : null
  if (ofReps) return ofReps
  const isOfPeak = /最高|[冲飙]到/.test(asked.text) && isHard(only!)
  // A high heart rate belongs to a race or a hard session, so these are told as normal before
  // besideUsual could call them higher than usual.
  if (asked.measure === 'heart' && runs.length === 1 && (isRace(only!) || isOfPeak))
    return [
      /低/.test(asked.text)
        ? `不低，跑${timeText(secondsOf(only!))}，这样正合适。`
        : `正常，${isRace(only!) ? '比赛' : '强度课'}里就会这么高。`,
      `${said}，最高到${highestHeart(only!)}。`,
    ]
  const beside = besideUsual(teller, meant, runs)
  // 是不是跑太多了
  const [, doubted] = /[太算偏]([多少快慢高低])/.exec(asked.text) ?? []
  // For 是不是跑太多了 the doubted word is 多. If the level is about the same, the answer opens with 不算多
  // and the numbers follow.
  const isUsual = doubted && beside?.level.includes('差不多')
  return beside
    ? isUsual
      ? [`不算${doubted}，${beside.level}。`, `${said}，${beside.usual}`]
      : [`${said}，${beside.level}。`, beside.usual]
    : [`${said}。`, '以前的记录还少，没有平时可以比。']
}
