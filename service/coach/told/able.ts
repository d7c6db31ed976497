import { bestEffortDistanceLabel, gainText, vdotCandidates } from '../../../src/home/bests/efforts.ts'
import { raceTimes } from '../../../src/home/bests/race-times.ts'
import { meanOf } from '../../../src/lib/checks.ts'
import { formatClock } from '../../../src/lib/durations.ts'
import { daysBetween, shiftDateKey } from '../../../src/lib/time.ts'
import { parseClockTime } from '../../../src/training/ability/estimate.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { openInjuries } from '../../figures/body.ts'
import { activitiesOf, runOf, runsOfDays, type Glance, type Run } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { raceNamed, timeNamed } from '../../figures/question.ts'
import { nextRace } from '../../figures/races.ts'
import { easyFlatRunsOf } from '../../figures/weeks.ts'
import { isHard, repsOf } from '../../figures/which-run.ts'
import { dayText, paceText } from '../../figures/words.ts'
import { raceEquivalents } from '../../profile/race-equivalents.ts'
import { dayOf, isRun } from '../../runs/activity.ts'
import { bestEfforts } from '../../runs/efforts.ts'
import { distanceIn } from '../reading/figure-parts.ts'
import { distanceText, kmOf, kmText, runInWords, secondsOf, timeText, total } from './amounts.ts'
import { siteOf } from './hopes.ts'
import { within } from './runs.ts'
import type { Tellers } from './tellers.ts'

/** What the training shows of what somebody can do */

const ownRuns = (glance: Glance): Run[] => activitiesOf(glance).filter(isRun).map(runOf)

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

/** 今年的量够不够跑一月份那个半马 */
function enoughTold(glance: Glance): string[] | null {
  const race = nextRace(glance)
  const km = raceNamed(glance.question) ?? race?.km
  const needed = km && NEEDED.find(([upTo]) => km <= upTo)
  const runs = runsOfDays(glance, BLOCK_DAYS)
  if (!needed || !runs.length) return null
  const [, weekly, longest] = needed
  const [own, far] = [total(runs, kmOf) / (BLOCK_DAYS / 7), Math.max(...runs.map(kmOf))]
  const told = `最近八周平均一周${kmText(own)}，最长${kmText(far)}`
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
  const [, named] = /(?<!\d)(\d{2,3})(?!\d|[点分号天次组]|:)/.exec(glance.question) ?? []
  const wanted = Number(named)
  const runs = runsOfDays(glance, 28)
  if (!wanted || !runs.length) return null
  const own = total(runs, kmOf) / 4
  const [hurt] = openInjuries(glance)
  const told = `最近四周平均一周${kmText(own)}`
  if (wanted <= own * GROWTH) return [hurt ? `平时能，${siteOf(hurt)}没好先减半，${told}。` : `能，${told}。`]
  const weeks = Math.ceil(Math.log(wanted / own) / Math.log(GROWTH))
  return [
    `${hurt ? `现在不行，先养好${siteOf(hurt)}` : `能，慢慢加，${weeks}周后到`}：${told}，每周最多多一成。`,
    '加三周退一周，多的都放在慢跑上；睡不好或者哪里疼，就先停在原地。',
  ]
}

// ---- Repetitions, of all sessions the best ----

function bestRepTold(glance: Glance): string[] | null {
  const km = distanceIn(glance.question)
  const { isIn, period } = inTime(glance)
  const reps = ownRuns(glance)
    .filter(isIn)
    .flatMap((run) => repsOf(run).map((rep) => ({ run, ...rep })))
    .filter(({ distanceM }) => !km || Math.abs(distanceM / (1000 * km) - 1) < 0.05)
    .sort((a, b) => a.paceSecPerKm! - b.paceSecPerKm!)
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
  const since = shiftDateKey(glance.today, -83)
  const days = [
    ...new Set(
      ownRuns(glance)
        .filter((run) => (period ? isIn(run) : run.day >= since) && isHard(run))
        .map(({ day }) => day),
    ),
  ]
  const pairs = days.slice(1).filter((day, place) => daysBetween(days[place]!, day) === 1)
  const when = period?.name ?? '最近十二周'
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
  const byMonth = new Map<string, Run[]>()
  for (const run of easyFlatRunsOf(ownRuns(glance).filter(({ day }) => day.startsWith(year))))
    byMonth.set(run.day.slice(0, 7), [...(byMonth.get(run.day.slice(0, 7)) ?? []), run])
  const months = [...byMonth]
    .filter(([, runs]) => runs.length >= FEWEST)
    .map(([month, runs]) => ({
      name: `${Number(month.slice(5))}月`,
      pace: meanOf(runs.map(({ entry }) => entry.paceSecondsPerKm))!,
      heart: Math.round(meanOf(runs.map(({ entry }) => entry.heartRate))!),
      cost: meanOf(runs.map(({ entry }) => entry.heartRate! * entry.paceSecondsPerKm!))!,
    }))
  if (months.length < 3) return null
  const usual = meanOf(months.map(({ cost }) => cost))!
  const hardest = [...months].sort((a, b) => b.cost - a.cost)[0]!
  const now = months.at(-1)!
  const told = ({ name, pace, heart }: typeof now) => `${name}慢跑${paceText(pace)}、心率${heart}`
  if (100 * (hardest.cost / usual - 1) < FELT) return ['数据上一直很平，没有哪个月跑不动。', `${told(now)}。`]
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

const runsBetween = (glance: Glance, from: string, to: string) =>
  activitiesOf(glance).filter((one) => isRun(one) && dayOf(one) > from && dayOf(one) <= to)

/** 现在比去年强多少: what the best run of each time is worth over a half marathon */
function thanThenTold(glance: Glance): string[] | null {
  const { question, today } = glance
  const then = periodsIn(question, today).find(({ from }) => from < shiftDateKey(today, -QUARTER / 2)) ?? {
    from: shiftDateKey(today, -QUARTER * 5),
    to: shiftDateKey(today, -QUARTER * 4),
    name: '一年前',
  }
  const worthIn = (from: string, to: string) => {
    const [best] = vdotCandidates(bestEfforts(runsBetween(glance, from, to), to).distances)
    const known = best && raceEquivalents(best.effort.distanceM, best.effort.elapsedSeconds)
    return parseClockTime(known && raceTimes(known).find(({ name }) => name === '半马')?.time)
  }
  const [now, before] = [worthIn(shiftDateKey(today, -QUARTER), today), worthIn(then.from, then.to)]
  if (!now || !before) return null
  const gained = before - now
  const by = gainText(Math.abs(gained))
  // 我水平到头了吗
  if (/到头|极限|瓶颈|潜力|上升空间|天花板/.test(question) && gained > NOTHING)
    return [
      `没到头，${then.name}到现在半马快了${by}，还在往上走。`,
      '照现在这样练，六周后再全力跑一次 10 公里看看。',
    ]
  return [
    `${Math.abs(gained) < NOTHING ? '差不多' : gained > 0 ? `强了，半马快${by}` : `弱了一点，半马慢${by}`}：现在值${formatClockDuration(now)}，${then.name}值${formatClockDuration(before)}。`,
    '都是按那段时间跑得最好的一次折的。',
  ]
}

/** 我跑力涨了没 */
function worthTold(glance: Glance): string[] | null {
  const { today } = glance
  const since = shiftDateKey(today, -QUARTER)
  const worthIn = (from: string, to: string) =>
    vdotCandidates(bestEfforts(runsBetween(glance, from, to), to).distances)[0]
  const [now, before] = [worthIn(since, today), worthIn(shiftDateKey(since, -QUARTER), since)]
  if (!now || !before) return null
  const more = Math.round(10 * (now.vdot - before.vdot)) / 10
  const label = `${bestEffortDistanceLabel(now.effort.distanceM)}${formatClockDuration(now.effort.elapsedSeconds)}`
  // 怎么掉了, where it rose
  const denied = more > 0 && /掉|低了|退|没涨|不涨/.test(glance.question) ? '没掉，' : ''
  return [
    `${denied}${more > 0 ? `涨了${more}` : more < 0 ? `没涨，低了${-more}` : '没变'}：最近三个月${now.vdot.toFixed(1)}，再往前三个月${before.vdot.toFixed(1)}。`,
    `是按最好的那次折的，${label}。没全力跑过，它就不动。`,
  ]
}

export const ableTellers: Tellers = {
  enough: enoughTold,
  'week-km': weekKmTold,
  worth: worthTold,
  'than-then': thanThenTold,
  'best-rep': bestRepTold,
  'hard-in-a-row': hardInARowTold,
  'over-time': overTimeTold,
  'hard-months': hardMonthsTold,
}
