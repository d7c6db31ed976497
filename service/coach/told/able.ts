/*
 * Answers questions about a runner's ability in short Chinese sentences, worked out from the
 * recorded runs in a glance. A teller reads a period, distance or number from the question, picks
 * the runs that count, and returns its lines, or null where the question or the data don't
 * suffice. The comparisons over time share one path: the best effort of a span becomes a half
 * marathon time, scaled so that the present one agrees with the forecast. Several tellers take the
 * first or last run as the oldest or latest, so the activities must come oldest first. ableTellers
 * ties the tellers to their keys.
 */
import { bestEffortDistanceLabel, gainText, vdotCandidates } from '../../../src/home/bests/efforts.ts'
import { raceTimes } from '../../../src/home/bests/race-times.ts'
import { meanOf } from '../../../src/lib/checks.ts'
import { formatClock } from '../../../src/lib/durations.ts'
import { daysBetween, shiftDateKey } from '../../../src/lib/time.ts'
import { parseClockTime } from '../../../src/training/ability/estimate.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { buildFigures, openInjuries } from '../../figures/body.ts'
import { activitiesOf, once, runOf, runsOfDays, type Glance, type Run } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { raceNamed, timeNamed } from '../../figures/question.ts'
import { hoped, nextRace } from '../../figures/races.ts'
import { easyFlatRunsOf } from '../../figures/weeks.ts'
import { isHard, repsOf } from '../../figures/which-run.ts'
import { dayText, numberIn, paceText } from '../../figures/words.ts'
import { forecastOver } from '../../figures/ability.ts'
import { hopeNamed } from '../../figures/race-times.ts'
import { raceEquivalents } from '../../profile/race-equivalents.ts'
import { dayOf, isRun } from '../../runs/activity.ts'
import { bestEfforts, effortsOver } from '../../runs/efforts.ts'
import { ALL_RUNS } from '../reading/figure-asked.ts'
import { distanceIn } from '../reading/figure-parts.ts'
import { distanceText, kmOf, kmText, runInWords, secondsOf, timeText, total } from './amounts.ts'
import { siteOf } from './hopes.ts'
import { ownRecords, runsMeant, within } from './runs.ts'
import type { Tellers } from './tellers.ts'

/** What the training shows of what somebody can do */

const ownRuns = (glance: Glance): Run[] => activitiesOf(glance).filter(isRun).map(runOf)

/**
 * Takes the first period in the question that has begun by today. Without one, isIn lets every run
 * through and period stays undefined, so that callers choose their own words for the time.
 */
const inTime = ({ question, today }: Glance) => {
  const [period] = periodsIn(question, today).filter(({ from }) => from <= today)
  return { period, isIn: (run: Run) => !period || within(period)(run) }
}

// ---- Enough for a race ----

const BLOCK_DAYS = 56
/** A week's kilometres, and the longest run, that carry one to the end of it */
const NEEDED: [upTo: number, weekly: number, longest: number][] = [
  [10.5, 15, 8],
  [22, 30, 16],
  [43, 45, 28],
]

/** Kilometres a week that carry to a marathon in less than so many seconds */
const FOR_TIME: [upTo: number, weekly: number][] = [
  [10_860, 75],
  [11_700, 65],
  [12_900, 55],
  [Infinity, 45],
]

/** 今年的量够不够跑一月份那个半马 */
export function enoughTold(glance: Glance): string[] | null {
  // A distance in the question goes before that of the next race, which only fills in when none is
  // named.
  const race = nextRace(glance)
  const km = raceNamed(glance.question) ?? race?.km
  // The first row that reaches the distance counts: 21.1 km takes the row up to 22, so 30 km a
  // week and a longest run of 16. Beyond 43 km there is no row, and the answer is null.
  const needed = km && NEEDED.find(([upTo]) => km <= upTo)
  const runs = runsOfDays(glance, BLOCK_DAYS)
  if (!needed || !runs.length) return null
  const [, weekly, longest] = needed
  // Divides by all eight weeks, also those without a run, so a break lowers the average. The check
  // above keeps Math.max from an empty list, which would give -Infinity.
  const [own, far] = [total(runs, kmOf) / (BLOCK_DAYS / 7), Math.max(...runs.map(kmOf))]
  const told = `最近八周平均一周${kmText(own)}，最长${kmText(far)}`
  // 每周 75 公里够不够跑 305: of those that it names
  const [, named] = /(?:每周|一周|周跑量|周量)\D{0,3}(\d{2,3})(?!\d|:)/.exec(glance.question) ?? []
  const seconds = hoped(glance)?.wanted
  // From here the weekly figure in the question is judged, not the training: the runner's own
  // kilometres are only quoted beside it.
  if (named && km > 22) {
    const [, wanted] = FOR_TIME.find(([upTo]) => (seconds ?? Infinity) < upTo)!
    const aim = seconds ? `全马${formatClockDuration(seconds)}` : '跑完全马'
    return [
      `${Number(named) >= wanted ? '够' : '少了点'}，${aim}一周${wanted}公里上下就行，${told}。`,
      ...(openInjuries(glance)[0] ? [`${siteOf(openInjuries(glance)[0]!)}没好以前，先跑一半。`] : []),
    ]
  }
  // A condition that is met leaves false, which the filter drops. With 25 km a week and a longest
  // run of 18 before a half marathon, only 一周到30公里 remains.
  const missing = [own < weekly && `一周到${weekly}公里`, far < longest && `最长跑到${longest}公里`].filter(
    Boolean,
  )
  return missing.length
    ? [`还差一点，${told}。`, `${distanceText(km)}要的是${missing.join('，')}，慢慢加，一周最多多一成。`]
    : [`够，${told}。`, `${distanceText(km)}有一周${weekly}公里、最长${longest}公里就能好好跑完。`]
}

/** So much more each week */
const GROWTH = 1.1

/** 我能不能一周跑 80 公里 */
function weekKmTold(glance: Glance): string[] | null {
  // Takes the 80 of 80公里 but not the 90 of 90分钟. The lookarounds for digits keep a part of a
  // longer number from matching.
  const [, named] = /(?<!\d)(\d{2,3})(?!\d|[点分号天次组]|:)/.exec(glance.question) ?? []
  // Without a match this is NaN, which is falsy, so the check below ends in null.
  const wanted = Number(named)
  const runs = runsOfDays(glance, 28)
  if (!wanted || !runs.length) return null
  const own = total(runs, kmOf) / 4
  const [hurt] = openInjuries(glance)
  const told = `最近四周平均一周${kmText(own)}`
  // Up to a tenth above the present average is one week's step and needs no plan.
  if (wanted <= own * GROWTH) return [hurt ? `平时能，${siteOf(hurt)}没好先减半，${told}。` : `能，${told}。`]
  // The smallest number of weeks whose compounded growth reaches the goal: from 40 to 80 km, log 2
  // / log 1.1 is 7.27, so 8 weeks.
  const weeks = Math.ceil(Math.log(wanted / own) / Math.log(GROWTH))
  return [
    `${hurt ? `现在不行，先养好${siteOf(hurt)}` : `能，慢慢加，${weeks}周后到`}：${told}，每周最多多一成。`,
    '加三周退一周，多的都放在慢跑上；睡不好或者哪里疼，就先停在原地。',
  ]
}

// ---- Repetitions, of all sessions the best ----

function bestRepTold(glance: Glance): string[] | null {
  // With no distance named, repetitions of every length compete. With one, those less than 5% off
  // count, so 400 m takes in 390 but not 380.
  const km = distanceIn(glance.question)
  const { isIn, period } = inTime(glance)
  const reps = ownRuns(glance)
    .filter(isIn)
    .flatMap((run) => repsOf(run).map((rep) => ({ run, ...rep })))
    .filter(({ distanceM }) => !km || Math.abs(distanceM / (1000 * km) - 1) < 0.05)
    .sort((a, b) => a.paceSecPerKm! - b.paceSecPerKm!)
  // The list is sorted by pace, not duration, so the first is the quickest even where the lengths
  // differ a little.
  const [best] = reps
  if (!best) return [`${period?.name ?? '有记录以来'}没有这样的间歇。`]
  return [
    `${formatClock(best.durationS)}，${paceText(Math.round(best.paceSecPerKm!))}，${dayText(best.run.day, glance.today)}的${best.run.entry.name}里跑的。`,
    `${period?.name ?? ''}一共${reps.length}组${km ? `${Math.round(1000 * km)}米` : ''}。`,
  ]
}

// ---- Days in a row, and long ones ----

/** 连着两天都上强度的有几次 */
function hardInARowTold(glance: Glance): string[] {
  const { isIn, period } = inTime(glance)
  // Both ends count, so 83 days back makes 84 days, the twelve weeks of the text. It only applies
  // where the question names no period.
  const since = shiftDateKey(glance.today, -83)
  const days = [
    ...new Set(
      ownRuns(glance)
        .filter((run) => (period ? isIn(run) : run.day >= since) && isHard(run))
        .map(({ day }) => day),
    ),
  ]
  // slice(1) shifts the places by one, so days[place] is the hard day before this one. Three days
  // in a row count as two pairs.
  const pairs = days.slice(1).filter((day, place) => daysBetween(days[place]!, day) === 1)
  const when = period?.name ?? '最近十二周'
  // A pair is kept as its second day, which is why the text goes one day back for the first.
  const last = pairs.at(-1)
  return last
    ? [
        `${when}有${pairs.length}次，最近一次是${dayText(shiftDateKey(last, -1), glance.today)}和${dayText(last, glance.today)}。`,
        '强度课中间隔一天，腿才歇得过来。',
      ]
    : [`没有，${when}的强度课都隔开了。`]
}

/** 上次跑超过两个半小时是啥时候 */
function overTimeTold(glance: Glance): string[] | null {
  const seconds = timeNamed(glance.question)
  if (!seconds) return null
  const { isIn, period } = inTime(glance)
  // Exactly the named time counts too. The runs stay in the order of the activities, so the last
  // one is the latest.
  const runs = ownRuns(glance).filter((run) => isIn(run) && secondsOf(run) >= seconds)
  const last = runs.at(-1)
  const when = period?.name ?? '有记录以来'
  if (!last) return [`没有，${when}没跑过${timeText(seconds)}以上。`]
  const first = `${dayText(last.day, glance.today)}的${last.entry.name}，跑了${timeText(secondsOf(last))}`
  return [
    /几次|多少次/.test(glance.question) ? `${when}${runs.length}次，最近一次是${first}。` : `是${first}。`,
    `${runInWords(last)}。`,
  ]
}

// ---- The hardest month of the year ----

const FEWEST = 4
/** In per cent */
const FELT = 2

/** 今年几月份开始跑不动的: what an easy kilometre cost in heartbeats, month by month */
function hardMonthsTold(glance: Glance): string[] | null {
  const year = glance.today.slice(0, 4)
  // A Map keeps the order of insertion, so the months follow the order of the runs, and the slices
  // and at(-1) below depend on that.
  const byMonth = new Map<string, Run[]>()
  for (const run of easyFlatRunsOf(ownRuns(glance).filter(({ day }) => day.startsWith(year))))
    byMonth.set(run.day.slice(0, 7), [...(byMonth.get(run.day.slice(0, 7)) ?? []), run])
  // Months with fewer than four easy flat runs drop out. The cost is heart rate times seconds per
  // kilometre, averaged over the runs: 140 at 360 s gives 50,400, sixty times the 840 beats of
  // that kilometre. Only its ratio between months matters, so it isn't divided by 60.
  const months = [...byMonth]
    .filter(([, runs]) => runs.length >= FEWEST)
    .map(([month, runs]) => ({
      name: `${Number(month.slice(5))}月`,
      pace: meanOf(runs.map(({ entry }) => entry.paceSecondsPerKm))!,
      heart: Math.round(meanOf(runs.map(({ entry }) => entry.heartRate))!),
      cost: meanOf(runs.map(({ entry }) => entry.heartRate! * entry.paceSecondsPerKm!))!,
    }))
  if (months.length < 3) return null
  // 近三个月哪个月状态最好
  if (/最(好|轻松|强|省力)/.test(glance.question)) {
    const [, count] = /(\d|[两三四五六])个月/.exec(glance.question) ?? []
    // A negative start takes the last ones: 近三个月 gives slice(-3), and no count gives slice(0), the
    // whole list. It counts months that had enough runs, so they needn't be the last calendar
    // months.
    const some = months.slice(count ? -numberIn(count) : 0)
    // The fewest beats for a kilometre is best. The copy keeps some in order of time for the
    // comparison below.
    const [best] = [...some].sort((a, b) => a.cost - b.cost)
    return [
      `${best!.name}最好，慢跑${paceText(best!.pace)}、心率${best!.heart}。`,
      `${some
        .filter((one) => one !== best)
        .slice(-3)
        .map(({ name, pace, heart }) => `${name}${paceText(pace)}、心率${heart}`)
        .join('；')}。`,
    ]
  }
  // Each month weighs the same here, however many runs it has.
  const usual = meanOf(months.map(({ cost }) => cost))!
  const hardest = [...months].sort((a, b) => b.cost - a.cost)[0]!
  // The latest month with enough runs, which needn't be the current one.
  const now = months.at(-1)!
  const told = ({ name, pace, heart }: typeof now) => `${name}慢跑${paceText(pace)}、心率${heart}`
  // With a usual cost of 50,000, a hardest month of 50,900 is 1.8% above it and still passes for
  // flat.
  if (100 * (hardest.cost / usual - 1) < FELT) return ['数据上一直很平，没有哪个月跑不动。', `${told(now)}。`]
  // The first month at or over the limit, perhaps earlier than the hardest. One exists, since the
  // hardest itself has just passed the same test.
  const begun = months.find(({ cost }) => 100 * (cost / usual - 1) >= FELT)!
  return [
    `${begun.name}开始费劲，${hardest.name}最费劲${now.cost < usual ? '，现在回来了' : ''}。`,
    `${told(hardest)}；${told(now)}。`,
  ]
}

// ---- What the best runs are worth ----

const QUARTER = 91
/** Seconds over a half marathon */
const NOTHING = 30

/**
 * The day from is left out and the day to counts, so two spans that meet on a date don't count its
 * runs twice. worthTold relies on this.
 */
const runsBetween = (glance: Glance, from: string, to: string) =>
  activitiesOf(glance).filter((one) => isRun(one) && dayOf(one) > from && dayOf(one) <= to)

interface Span {
  from: string
  to: string
}
const lateOf = (today: string): Span => ({ from: shiftDateKey(today, -QUARTER), to: today })

/**
 * Takes the first candidate as the best effort of the span and turns it into equivalents over
 * other distances. A span without a candidate gives null.
 */
function worthIn(glance: Glance, { from, to }: Span) {
  const [best] = vdotCandidates(bestEfforts(runsBetween(glance, from, to), to).distances)
  return best ? raceEquivalents(best.effort.distanceM, best.effort.elapsedSeconds) : null
}

function halfOf(glance: Glance, span: Span): number | null {
  const known = worthIn(glance, span)
  // The equivalents come as clock text in a table, so the row 半马 is looked up by its name and
  // parsed back into seconds.
  return parseClockTime(known && raceTimes(known).find(({ name }) => name === '半马')?.time)
}

/** What other times are measured by: now it is what he says everywhere of a half marathon. */
const scaleOf = once((glance) => {
  // If the forecast says 6300 s and the table 6000, the scale is 1.05, and an older 6400 becomes
  // 6720. One factor for both spans keeps their ratio while the present figure matches the
  // forecast.
  const [told, now] = [forecastOver(glance, HALF_KM), halfOf(glance, lateOf(glance.today))]
  return told && now ? told / now : 1
})

/**
 * Gives seconds for a half marathon in the span, or null where no effort allows an estimate.
 */
function halfWorth(glance: Glance, span: Span): number | null {
  const seconds = halfOf(glance, span)
  const ran = effortsOver(runsBetween(glance, span.from, span.to), Math.round(HALF_KM * 1000 - 0.5)).map(
    ({ elapsedSeconds }) => elapsedSeconds,
  )
  // A half marathon that was really run caps the estimate: scaled to 6100 but run in 6000, the
  // span is worth 6000. Without such a run the estimate stands alone.
  return seconds && Math.min(Math.round(seconds * scaleOf(glance)), ...ran)
}

/** 阈值比夏天快了没: no old threshold is kept, but the runs of that time tell it. */
export function thresholdThenTold(glance: Glance): string[] | null {
  const { question, today } = glance
  // The question's own periods come before those in glance.said. Only one that ended before today
  // can be compared with now.
  const then = [question, glance.said ?? '']
    .flatMap((text) => periodsIn(text, today))
    .find(({ to }) => to < today)
  if (!then) return null
  // Both spans go through the same estimate, so that like is compared with like. The pattern takes
  // the first clock time in the threshold text.
  const [now, before] = [lateOf(today), then].map((span) =>
    parseClockTime(/\d+:\d\d/.exec(worthIn(glance, span)?.danielsTrainingPaces.threshold ?? '')?.[0]),
  )
  if (!now || !before) return null
  // Seconds per kilometre fall as somebody gets faster, so a positive number is a gain: 285 before
  // and 280 now gives 快了5秒.
  const gained = before - now
  return [
    `${gained ? `${gained > 0 ? '快了' : '慢了'}${Math.abs(gained)}秒` : '一样'}：按成绩推，阈值配速现在${paceText(now)}，${then.name}${paceText(before)}。`,
    '以前的阈值没有留下来，这是按各段时间跑得最好的一次推的。',
  ]
}

/**
 * Below nine tenths of the earlier amount counts as less training: against 50 km a week, 44 does
 * and 46 doesn't.
 */
const LESS = 0.9
/** From then on somebody slows for his years. */
const SLOWS = 45

/** 为什么今年比前年慢了，是年纪还是练少了: null where it names no such time */
function whySlowerTold(glance: Glance): string[] | null {
  const { question, today } = glance
  // 今年比去年跑得少吗 asks for no reason of that kind.
  if (!/慢|[更变]?差|不如|跑不过|[退掉]/.test(question)) return null
  // Needs a finished period of at least 28 days with both ends counted, so a whole February is
  // enough but a single week isn't.
  const then = periodsIn(question, today).find(({ from, to }) => to < today && daysBetween(from, to) > 26)
  // As long as the earlier period and ending today, so that both had the same time to produce a
  // best run.
  const now = then && { from: shiftDateKey(today, -daysBetween(then.from, then.to)), to: today }
  const [worthNow, worthThen] = then ? [halfWorth(glance, now!), halfWorth(glance, then)] : []
  if (!then || !worthNow || !worthThen) return null
  // Less is faster. Up to 30 seconds more still counts as not slower, and then no cause is sought.
  if (worthNow <= worthThen + NOTHING)
    return [
      `其实没慢：按跑得最好的一次折，半马现在值${formatClockDuration(worthNow)}，${then.name}${formatClockDuration(worthThen)}。`,
    ]
  // Both ends count here, unlike in runsBetween, hence the + 1 day. Dividing by weeks makes the
  // two spans comparable.
  const [late, early] = [now!, then].map((span) => {
    const runs = ownRuns(glance).filter(({ day }) => day >= span.from && day <= span.to)
    const weeks = (daysBetween(span.from, span.to) + 1) / 7
    return { km: total(runs, kmOf) / weeks, hard: runs.filter(isHard).length / weeks }
  }) as [{ km: number; hard: number }, { km: number; hard: number }]
  const weekly = `一周${kmText(Math.round(late.km))}，${then.name}${kmText(Math.round(early.km))}`
  // A missing age becomes 0 or NaN, and neither reaches SLOWS, so age is then not given as a
  // cause.
  const age = Number(buildFigures(glance).age)
  // The order decides: fewer kilometres first, then fewer hard sessions, and age only when neither
  // fell below nine tenths. Tiredness is what remains.
  const cause =
    late.km < LESS * early.km
      ? `多半是练少了：${weekly}`
      : late.hard < LESS * early.hard
        ? `多半是快的课少了，跑量没少：${weekly}`
        : age >= SLOWS
          ? `多半是年纪，练得不比那时候少：${weekly}`
          : `不是练少了：${weekly}；多半是累着，先慢跑一周`
  return [
    `${cause}。`,
    `半马现在值${formatClockDuration(worthNow)}，${then.name}${formatClockDuration(worthThen)}${age >= SLOWS ? '；过了四十五，一年慢百分之一左右很正常' : ''}。`,
  ]
}

/** 现在比去年强多少: what the best run of each time is worth over a half marathon */
function thanThenTold(glance: Glance): string[] | null {
  // 比去年瘦了没 and 跑得少吗 ask for no strength.
  if (/[瘦胖重轻]了|体重|体脂|[跑练]得?(更|比较)?[多少]|跑量/.test(glance.question)) return null
  const { question, today } = glance
  // 跟去年比我瘦了没 stands in the profile.
  if (/[瘦胖]|体重/.test(question)) return null
  // 今年状态好还是去年好: what is still going on is the other one.
  const then = periodsIn(question, today).find(
    ({ from, to }) => to < today && from < shiftDateKey(today, -QUARTER / 2),
  ) ?? {
    from: shiftDateKey(today, -QUARTER * 5),
    to: shiftDateKey(today, -QUARTER * 4),
    name: '一年前',
  }
  // Unless the question names a suitable time, then runs from 455 to 364 days ago: a quarter of a
  // year long like the present span, and at the same season.
  const [now, before] = [halfWorth(glance, lateOf(today)), halfWorth(glance, then)]
  if (!now || !before) return null
  const gained = before - now
  // The sign is dropped because the words around it tell the direction.
  const by = gainText(Math.abs(gained))
  // 我水平到头了吗
  const asksIfDone = /到头|极限|瓶颈|潜力|上升空间|天花板|卡住/.test(question)
  // A gain of up to 30 seconds, or a loss, counts as standing still. A bigger gain goes on to the
  // next answer.
  if (asksIfDone && gained <= NOTHING)
    return [
      `有点像，${then.name}到现在半马没再快：现在值${formatClockDuration(now)}，${then.name}${formatClockDuration(before)}。`,
      '换一样东西练六周：强度课换一种，或者每周多跑一成。',
    ]
  if (asksIfDone)
    return [
      `没到头，${then.name}到现在半马快了${by}，还在往上走。`,
      '照现在这样练，六周后再全力跑一次 10 公里看看。',
    ]
  return [
    `${Math.abs(gained) < NOTHING ? '差不多' : gained > 0 ? `强了，半马快${by}` : `弱了一点，半马慢${by}`}：现在值${formatClockDuration(now)}，${then.name}值${formatClockDuration(before)}。`,
    '都是按那段时间跑得最好的一次折的。',
  ]
}

/** 我现在的水平相当于哪一年的 */
function likeYearTold(glance: Glance): string[] | null {
  const { today } = glance
  const now = halfWorth(glance, lateOf(today))
  // The oldest activity sets the first year to look at, even if it isn't a run. Years that give no
  // estimate drop out below.
  const [first] = activitiesOf(glance)
  if (!now || !first) return null
  const [begun, year] = [dayOf(first), today].map((day) => Number(day.slice(0, 4))) as [number, number]
  // The length leaves out the current year: begun in 2021 and asked in 2025, it gives 2021 to
  // 2024. Somebody who began this year gets an empty list and so null.
  const years = Array.from({ length: year - begun }, (_, place) => begun + place).flatMap((one) => {
    const worthThen = halfWorth(glance, { from: `${one}-01-01`, to: `${one}-12-31` })
    return worthThen ? { year: one, worthThen, apart: Math.abs(worthThen - now) } : []
  })
  // The smallest gap wins, and between equal gaps the later year.
  const [nearest] = years.sort((a, b) => a.apart - b.apart || b.year - a.year)
  return nearest
    ? [
        `跟${nearest.year}年最像：半马现在值${formatClockDuration(now)}，那年${formatClockDuration(nearest.worthThen)}。`,
        '都是按那段时间跑得最好的一次折的。',
      ]
    : null
}

/** 环湖半马成绩换算成全马是多少: of the last race over the distance that is named first */
function raceWorthTold(glance: Glance): string[] | null {
  const { question, today } = glance
  const named = [...question.matchAll(/半马|全马|马拉松|\d+公里/g)].map(([name]) => distanceIn(name))
  // The first distance is the one that was run, the last the one asked for: 半马成绩换算成全马 goes from
  // half to full. A single mention fills both places, and the check below ends in null.
  const [from, to] = [named[0], named.at(-1)]
  const [period] = periodsIn(question, today).filter(({ from: since }) => since <= today)
  if (!from || !to || from === to) return null
  const races = runsMeant(ownRecords(glance), { ...ALL_RUNS, kind: 'race', km: from }, period)
  const race = /最[好快]|PB/i.test(question)
    ? [...races].sort((a, b) => secondsOf(a) - secondsOf(b))[0]
    : races.at(-1)
  // Reckons with the named distance, not with what the watch recorded for the race.
  const known = race && raceEquivalents(from * 1000, secondsOf(race))
  const seconds = parseClockTime(
    known &&
      raceTimes(known).find(({ name }) => name.replace(/\s/g, '') === distanceText(to).replace(/\s/g, ''))
        ?.time,
  )
  if (!race || !seconds) return null
  return [
    `${distanceText(to)}大约${formatClockDuration(seconds)}，按${dayText(race.day, today)}的${race.entry.name}${formatClockDuration(secondsOf(race))}折的。`,
    to > from ? '长跑练够了才跑得到，天热还要再慢几分钟。' : '短的练得少，头一次会慢一点。',
  ]
}

/**
 * Functions further up use this too, which works because they run only after the module has
 * loaded.
 */
const HALF_KM = 21.0975
const FULL_KM = 42.195
/** Times the half marathon: who runs the marathon in more lacks long runs. */
const USUAL_RATIO = 2.2

/** 我全马和半马的差距正常吗 */
function halfToFullTold(glance: Glance): string[] | null {
  const { activities } = ownRecords(glance)
  // The quickest effort over each distance. With none, Math.min() gives Infinity, which the check
  // below turns into null.
  const [half, full] = [HALF_KM, FULL_KM].map((km) =>
    Math.min(
      ...effortsOver(activities.filter(isRun), Math.round(km * 1000 - 0.5)).map(
        ({ elapsedSeconds }) => elapsedSeconds,
      ),
    ),
  ) as [number, number]
  if (!Number.isFinite(half) || !Number.isFinite(full)) return null
  // 6000 s and 13,800 s give 2.30, above USUAL_RATIO, so the marathon has room left.
  const ratio = full / half
  return [
    `${ratio > USUAL_RATIO ? '大了点，全马还有余地' : '正常'}：半马${formatClockDuration(half)}，全马${formatClockDuration(full)}，是${ratio.toFixed(2)}倍。`,
    '多数人在 2.1 到 2.2 倍，长跑越够越小。',
  ]
}

/** 55 岁的时候我大概能跑多少: a hundredth slower each year from the age on at which somebody slows */
function atAgeTold(glance: Glance): string[] | null {
  const [, then] = /(?<!\d)([3-8]\d)岁/.exec(glance.question) ?? []
  // The age that a question names is taken for the runner's own elsewhere.
  const age = Number(buildFigures({ ...glance, question: '' }).age)
  // Falls back from the question to the next race and then to the marathon.
  const km = distanceIn(glance.question) ?? nextRace(glance)?.km ?? FULL_KM
  const now = forecastOver(glance, km)
  if (!then || !age || !now || Number(then) <= age) return null
  // Only years after 45 slow: from 40 to 55 that makes 10, from 50 to 55 it makes 5, and from 40
  // to 43 none.
  const slower = Math.max(0, Number(then) - Math.max(age, SLOWS))
  const wanted = hopeNamed(glance.question)?.seconds
  // The slowdown compounds: 4:00:00 and ten slower years give 14,400 × 1.1046, about 4:25:07.
  // Without a hoped-for time there is no verdict, only the forecast.
  const verdict = wanted ? (now * 1.01 ** slower <= wanted ? '能，' : '差一点，') : ''
  return [
    `${verdict}${distanceText(km)}大约${formatClockDuration(Math.round(now * 1.01 ** slower))}，现在值${formatClockDuration(now)}。`,
    '按过了四十五一年慢百分之一算的；留住力量和一周一堂快的，能慢得更少。',
  ]
}

/** 我跑力涨了没 */
function worthTold(glance: Glance): string[] | null {
  const { today } = glance
  const since = shiftDateKey(today, -QUARTER)
  // Hides the outer worthIn: here the candidate itself is needed, for its vdot and the effort
  // behind it.
  const worthIn = (from: string, to: string) =>
    vdotCandidates(bestEfforts(runsBetween(glance, from, to), to).distances)[0]
  // The two quarters meet on since. A run on that day belongs to the earlier one, as runsBetween
  // leaves out its first day.
  const [now, before] = [worthIn(since, today), worthIn(shiftDateKey(since, -QUARTER), since)]
  if (!now || !before) return null
  // Rounded to a tenth, so a smaller change than half of that reads as 没变.
  const more = Math.round(10 * (now.vdot - before.vdot)) / 10
  const label = `${bestEffortDistanceLabel(now.effort.distanceM)}${formatClockDuration(now.effort.elapsedSeconds)}`
  // 怎么掉了, where it rose
  const denied = more > 0 && /掉|低了|退|没涨|不涨/.test(glance.question) ? '没掉，' : ''
  return [
    `${denied}${more > 0 ? `涨了${more}` : more < 0 ? `没涨，低了${-more}` : '没变'}：最近三个月${now.vdot.toFixed(1)}，再往前三个月${before.vdot.toFixed(1)}。`,
    `是按最好的那次折的，${label}。没全力跑过，它就不动。`,
  ]
}

/**
 * The keys name kinds of question. thresholdThenTold has no key here and is exported by itself.
 */
export const ableTellers: Tellers = {
  enough: enoughTold,
  'week-km': weekKmTold,
  worth: worthTold,
  'than-then': thanThenTold,
  'why-slower': whySlowerTold,
  'like-year': likeYearTold,
  'half-to-full': halfToFullTold,
  'at-age': atAgeTold,
  'race-worth': raceWorthTold,
  'best-rep': bestRepTold,
  'hard-in-a-row': hardInARowTold,
  'over-time': overTimeTold,
  'hard-months': hardMonthsTold,
}
