/*
 * Judges how the runner is doing: signs of tiredness, fitness against fatigue, easy runs of now
 * and earlier, and the latest best beside that of the year. signsOfTiredness feeds both the answer
 * on being tired and the one on a week of rest. easyRunsCompared feeds the questions on form and
 * on easy heart rate, with the two spans chosen by timesMeant. Its measure is the heartbeats spent
 * on a kilometre, so that a lower heart rate from slower running isn't taken for progress. Null is
 * returned where the data is too thin for a verdict.
 */
import { bestEffortDistanceLabel, gainText, vdotCandidates } from '../../../src/home/bests/efforts.ts'
import { meanOf } from '../../../src/lib/checks.ts'
import { shiftDateKey } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { MEMORY, nextLoadState } from '../../../src/visuals/form-forecast/load-projection.ts'
import { recoveryOf } from '../../body/recovery.ts'
import { staminaScores } from '../../body/stamina.ts'
import { easyHeartRate } from '../../figures/ability.ts'
import { bodySituations, injuryFigures } from '../../figures/body.ts'
import { activitiesOf, runsOfDays, type Glance, type Run } from '../../figures/glance.ts'
import { easyFlatRuns, loadFigures } from '../../figures/weeks.ts'
import { periodsIn, type Period } from '../../figures/periods.ts'
import { isEasy, isLong, lastRace } from '../../figures/which-run.ts'
import { dayText, paceText } from '../../figures/words.ts'
import { dayOf, isRun } from '../../runs/activity.ts'
import { bestEfforts, effortsOver } from '../../runs/efforts.ts'
import { daysUntil } from '../../training/loads.ts'
import { heartOf } from './amounts.ts'
import { forecastBesideBest } from './hopes.ts'
import { weeksTold } from './planned/amounts.ts'
import { within } from './runs.ts'
import type { Tellers } from './tellers.ts'

/** How the runner is doing: tired or fresh, on the way up or down, and how far from the best of the year */

// ---- Tired ----

const TIRED = 40
const HEAVY = 1.3

/** What speaks for it, and what doesn't */
export function signsOfTiredness(glance: Glance): { bad: string[]; good: string[] } {
  // Collects one list of signs and splits it into bad and good. A source without data adds to
  // neither, so two empty lists mean that nothing is known.
  const { world, userId, today } = glance
  // A reading from an earlier day says nothing about today and is left out.
  const nights = recoveryOf(world, userId).recovery.filter(({ latestDate }) => latestDate === today)
  // One direction speaks for tiredness in each figure. A state other than that one counts as good,
  // even if it strays to the opposite side, such as a resting heart rate below the usual.
  const names: Record<string, [wrong: string, worse: string, name: string]> = {
    'resting-heart-rate': ['ABOVE', '静息心率偏高', '静息心率'],
    hrv: ['BELOW', 'HRV 偏低', 'HRV'],
    sleep: ['BELOW', '昨晚睡得少', '睡眠'],
  }
  const score = staminaScores(world, userId, { from: shiftDateKey(today, -1), to: today, today }).at(
    -1,
  )?.score
  // 0 stands for no ratio and adds no sign. 1.3 itself is still good, 1.31 is not.
  const ratio = Number(loadFigures(glance).ratio ?? 0)
  const signs: [isBad: boolean, worse: string, name: string][] = [
    ...nights.flatMap(({ key, state }): [boolean, string, string][] => {
      const found = names[key]
      return found ? [[state === found[0], found[1], found[2]]] : []
    }),
    ...(ratio ? [[ratio > HEAVY, `负荷比到了${ratio}`, `负荷比${ratio}`] as [boolean, string, string]] : []),
    ...(score ? [[score < TIRED, `体力只有${score}`, `体力${score}`] as [boolean, string, string]] : []),
  ]
  return {
    bad: signs.flatMap(([isBad, worse]) => (isBad ? worse : [])),
    good: signs.flatMap(([isBad, , name]) => (isBad ? [] : name)),
  }
}

function tiredTold(glance: Glance): string[] | null {
  // One bad sign asks for a slow run, two or more for a day off. Good signs are told beside them.
  const { bad, good } = signsOfTiredness(glance)
  if (!bad.length && !good.length) return null
  const usual = good.length ? `${good.join('、')}都正常` : ''
  if (!bad.length) return [`数据上不累，${usual}。`, '腿沉不沉，数据里没有。你觉得累，就按累的来。']
  return [
    `${bad.length > 1 ? '累了' : '有一点累'}，${bad.join('，')}。`,
    ...(usual ? [`${usual}。`] : []),
    `[做：今天${bad.length > 1 ? '歇着' : '只慢跑'}，早点睡]，明早再看。`,
  ]
}

/** 我是不是该歇一周了 */
function restDueTold(glance: Glance): string[] | null {
  // Injuries go first, because a runner who is stopped or hurt mustn't be told to train on for
  // having slept well. After that it takes two bad signs to advise rest.
  const { site } = injuryFigures(glance)
  if (bodySituations.stopped(glance)) return [`已经在歇了，${site}还在停练。`, '等它走路不疼，再谈慢跑。']
  if (bodySituations.injured(glance))
    return [`不用全歇，${site}没好，先跑平时的一半。`, '连着两周跑完不疼，再照常练。']
  const { bad, good } = signsOfTiredness(glance)
  if (!bad.length && !good.length) return null
  // Asks the teller of planned weeks with a question of its own making; the first line of its
  // answer is borrowed below.
  const easier = weeksTold({ ...glance, question: '下一个减量周' }) ?? []
  return bad.length > 1
    ? [`该歇两三天，${bad.join('，')}。`, '歇完先慢跑一周，腿轻了再上快的。']
    : [`不用，${good.join('、')}都正常。`, ...easier.slice(0, 1), '连着三天早上腿沉、没胃口，就先歇两天。']
}

// ---- Fitness and fatigue ----

const BURIED = -30
const RESTED = 5

/** CTL 多少, TSB 是负的正常吗 */
function fitnessTold(glance: Glance): string[] | null {
  const days = daysUntil(activitiesOf(glance), glance.today)
  // Both averages start from 0, so over a shorter history they would come out too low.
  if (days.length < MEMORY.ctlDays) return null
  // Each day's state builds on the one before, so the days have to run from the oldest to the
  // newest.
  const { ctl, atl } = days.reduce((state, { load }) => nextLoadState(state, load, MEMORY), {
    ctl: 0,
    atl: 0,
  })
  // Rounded before the subtraction so that the three figures told agree: 50.4 and 60.6 become 50
  // and 61, and the form is -11.
  const [fitness, fatigue] = [Math.round(ctl), Math.round(atl)]
  const form = fitness - fatigue
  const verdict =
    form < BURIED ? '太低了，这几天只慢跑' : form < RESTED ? '练着的时候这样正常' : '歇得够了，正适合跑快的'
  return [
    `体能（CTL）${fitness}，疲劳（ATL）${fatigue}，状态（TSB）${form}：${verdict}。`,
    '体能是六周攒下的底子，高一点好；状态是它减去这一周的累，比赛那天在 5 到 20 之间最舒服。',
  ]
}

// ---- Up or down ----

const LATE_DAYS = 14
const FEWEST = 3
/** In per cent, of what a kilometre costs in heartbeats */
const SAME = 1.5

/** Heartbeats for a kilometre */
const costOf = ({ entry }: Run) => (entry.heartRate! * entry.paceSecondsPerKm!) / 60

interface Times {
  late: Pick<Period, 'from' | 'to' | 'name'>
  early: Pick<Period, 'from' | 'to' | 'name'>
}

/** 这周 and 上周 where the question names them, else the last two weeks and the eight before */
function timesMeant({ question, today, ...glance }: Glance): Times {
  // Sorted with the latest start first, so the newer period is late and the next one early, in
  // whatever order they were named.
  const [late, early] = periodsIn(question, today)
    .filter(({ from, of }) => from <= today && of !== 'day' && of !== 'days')
    .sort((a, b) => b.from.localeCompare(a.from))
  // 跟比赛前比呢
  const race = /赛[之以]?前|越野前|马[之以]?前/.test(question)
    ? lastRace({ question, today, ...glance })
    : undefined
  // A race asked about goes before named periods, if it was less than 56 days ago. Its own day
  // belongs to neither side, since a race would spoil the comparison of easy runs.
  if (race && race.day > shiftDateKey(today, -56))
    return {
      late: { from: shiftDateKey(race.day, 1), to: today, name: '赛后' },
      early: { from: shiftDateKey(race.day, -56), to: shiftDateKey(race.day, -1), name: '赛前八周' },
    }
  // The late span covers 14 days with today, and the early one the 56 days that end just before
  // it, so no run is counted twice.
  const since = shiftDateKey(today, -LATE_DAYS)
  return late && early
    ? { late, early }
    : {
        late: { from: shiftDateKey(since, 1), to: today, name: '这两周' },
        early: { from: shiftDateKey(since, -55), to: since, name: '再往前八周' },
      }
}

function easyRunsCompared(glance: Glance) {
  const runs = easyFlatRuns(glance).filter(({ entry }) => entry.paceSecondsPerKm)
  const times = timesMeant(glance)
  const [late, early] = [runs.filter(within(times.late)), runs.filter(within(times.early))]
  // The usual spans need three runs on each side, others one. The name decides this, so it has to
  // stay the same as the one timesMeant gives.
  const fewest = times.late.name === '这两周' ? FEWEST : 1
  if (late.length < fewest || early.length < fewest) return null
  const meansOf = (some: readonly Run[]) => ({
    cost: meanOf(some.map(costOf))!,
    heart: Math.round(meanOf(some.map(({ entry }) => entry.heartRate))!),
    pace: meanOf(some.map(({ entry }) => entry.paceSecondsPerKm))!,
  })
  const [now, before] = [meansOf(late), meansOf(early)]
  // Below zero means fewer beats for a kilometre, hence fitter. 140 beats at 360 seconds make 840
  // and 150 make 900, a change of about -6.7%.
  return { ...times, now, before, change: 100 * (now.cost / before.cost - 1) }
}

type Compared = NonNullable<ReturnType<typeof easyRunsCompared>>

const bothTold = ({ late, early, now, before }: Compared) =>
  `${late.name}慢跑${paceText(now.pace)}、心率${now.heart}，${early.name}${paceText(before.pace)}、心率${before.heart}。`

const TIRED_STEP = '多半是累攒着，[做：这周只慢跑，睡够]，再看一次。'

function formTold(glance: Glance): string[] | null {
  const found = easyRunsCompared(glance)
  // No runs at all gets advice on how to begin; runs that are too few to compare get null.
  if (!found && !activitiesOf(glance).length)
    return ['还没有跑步记录，比不出来。', '[做：戴着表慢跑四周]，我就看得到快了还是慢了。']
  if (!found) return null
  const { change } = found
  const verdict =
    Math.abs(change) < SAME
      ? '平着，没往上也没往下'
      : change < 0
        ? '往上走，慢跑更省力了'
        : '往下了一点，慢跑更费劲了'
  return [`${verdict}。`, bothTold(found), ...(change >= SAME ? [TIRED_STEP] : [])]
}

const ASKS_LEVEL = /偏高|太高|高不高|高吗|算高|超了?吗|正常/
const ASKS_CHANGE = /比|以前|原来|之前|越来越|[变降涨]|上去|下来|怎么高|为[什啥]/
const LEVEL_WEEKS = 4

/** 我轻松跑心率是不是偏高: the mean of these weeks beside the limit */
function heartLevelTold(glance: Glance): string[] | null {
  const limit = easyHeartRate(glance)
  // Long runs are judged apart: they are left out unless the question names them, and then they
  // alone count.
  const isOfLong = /长距离|长跑|lsd/i.test(glance.question)
  const runs = runsOfDays(glance, 7 * LEVEL_WEEKS).filter(
    (run) => run.entry.heartRate && isEasy(run) && isLong(run) === isOfLong,
  )
  if (!limit || !runs.length)
    return ['还看不出来，最近四周没有带心率的记录。', '跑着能整句说话，心率就不高；喘了就走一分钟。']
  const heart = Math.round(heartOf(runs)!)
  // Each run is rounded to whole beats first, so 150.4 isn't over a limit of 150. The count is
  // told when the mean itself stays within the limit.
  const over = runs.filter(({ entry }) => Math.round(entry.heartRate!) > limit).length
  const name = isOfLong ? '长跑' : '轻松跑'
  return [
    `${heart > limit ? '偏高' : '不高'}，最近四周${name}平均心率${heart}，你的上限是${limit}。`,
    heart > limit
      ? '[做：下次每公里慢 10 秒]，过了上限就走一分钟。'
      : over
        ? `${runs.length}次里有${over}次过了上限，那几次再慢一点就好。`
        : `${runs.length}次都没过上限，就照这样跑。`,
  ]
}

/** 最近慢跑心率怎么高了, 这周心率比上周低是好事吧 */
function easyHeartTold(glance: Glance): string[] | null {
  // A question with words of both kinds, such as 偏高 together with 比上周, goes to the comparison.
  if (ASKS_LEVEL.test(glance.question) && !ASKS_CHANGE.test(glance.question)) return heartLevelTold(glance)
  const found = easyRunsCompared(glance)
  if (!found) return null
  const { late, early, now, before, change } = found
  // More beats now are above zero, and so is a faster pace now in the gain; the minus signs below
  // turn both into plain amounts.
  const beats = now.heart - before.heart
  const gain = Math.round(before.pace - now.pace)
  if (Math.abs(beats) < 2)
    return [`没变，${late.name}慢跑平均心率${now.heart}，${early.name}${before.heart}。`, bothTold(found)]
  // The cost tells whether a lower heart rate is progress. From 150 beats at 360 seconds to 147 at
  // 368 the cost hardly moves, so the answer puts it down to running 8 seconds slower.
  if (beats < 0)
    return [
      change < -SAME
        ? `是好事，低了${-beats}下，同样的慢跑更省力了。`
        : `低了${-beats}下，是因为跑慢了，每公里慢${-gain}秒。`,
      bothTold(found),
    ]
  // The same in the other direction: more beats at nearly the same cost come from running faster,
  // otherwise it is tiredness.
  if (change < SAME) return [`高了${beats}下，是因为跑快了，每公里快${gain}秒。`, bothTold(found)]
  return [`高了${beats}下，慢跑更费劲了。`, bothTold(found), TIRED_STEP]
}

// ---- Beside the best of the year ----

const NOW_DAYS = 42

function peakTold(glance: Glance): string[] | null {
  const ofForecast = forecastBesideBest(glance)
  if (ofForecast) return ofForecast
  const { today } = glance
  const year = today.slice(0, 4)
  const runs = activitiesOf(glance).filter((one) => isRun(one) && dayOf(one).startsWith(year))
  // Drawn from this year's runs, so in the first weeks of January the span is shorter than 42
  // days.
  const late = runs.filter((one) => dayOf(one) > shiftDateKey(today, -NOW_DAYS))
  // The recent runs settle which distance is compared; the best of the year is then sought over
  // that same distance.
  const [now] = vdotCandidates(bestEfforts(late, today).distances)
  if (!now) return null
  const { distanceM, elapsedSeconds, date } = now.effort
  // The recent runs are part of the year's, so the effort found there should turn up here too, and
  // the fastest comes first.
  const best = effortsOver(runs, distanceM).sort((a, b) => a.elapsedSeconds - b.elapsedSeconds)[0]!
  const label = bestEffortDistanceLabel(distanceM)
  const missing = elapsedSeconds - best.elapsedSeconds
  // No gap means that the recent effort is itself the best of the year.
  if (missing <= 0)
    return [
      `不差，现在就是今年最好的时候。`,
      `${label}今年最快${formatClockDuration(elapsedSeconds)}，就是${dayText(date!.slice(0, 10), today)}跑的。`,
    ]
  return [
    `${label}差${gainText(missing)}：最近六周最快${formatClockDuration(elapsedSeconds)}，今年最好${formatClockDuration(best.elapsedSeconds)}。`,
    `最好的那次是${dayText(best.date.slice(0, 10), today)}。`,
  ]
}

export const formTellers: Tellers = {
  tired: tiredTold,
  'rest-due': restDueTold,
  fitness: fitnessTold,
  form: formTold,
  'easy-heart': easyHeartTold,
  peak: peakTold,
}
