/*
 * Compares the finished weeks with the runner's days, usual kilometres, target pace and race
 * distance, and appends a note to `frame.notes` where they don't fit together. Nothing is
 * returned, and a second call with the same frame would repeat the notes. Days and kilometres are
 * judged by the block's own weeks, but the longest run by all weeks, since the block may end long
 * before the race.
 */
import { sumOf } from '../../src/lib/checks.ts'
import { paceClockText } from '../../src/training/quantities.ts'
import type { PlanFrame } from './frame.ts'
import { kmText } from './texts.ts'
import { isLighterWeek } from './arc.ts'
import { SHORT_WEEK_SHARE } from './week-note.ts'
import type { PlanWeek } from './week.ts'

/** The coach's notes on the whole plan */

const kmIn = ({ days }: PlanWeek) => sumOf(runsIn(days))
/**
 * A race counts as 0, so it neither fills up a week nor passes for the longest training run.
 */
const runsIn = (days: PlanWeek['days']) =>
  days.flatMap(({ sessions }) =>
    sessions.map(({ purpose, distanceKm = 0 }) => (purpose === '比赛' ? 0 : distanceKm)),
  )

/** The first week that should contain all of a usual week's kilometres */
function firstUsualWeek(weeks: readonly PlanWeek[], { first, returnRamp, arc }: PlanFrame) {
  // With `first` = 1 and a return ramp of two weeks, week 3 is the earliest candidate. If no week
  // qualifies, the notes about days and kilometres are both skipped.
  const isUsual = ({ week, days }: PlanWeek) =>
    week - first >= returnRamp.shares.length && days.length === 7 && !isLighterWeek(arc, week)
  return weeks.find(isUsual)
}

/**
 * The share of the race that the longest run should reach. Below `long` (or `short`, for shorter races) the aim is just
 * to finish; below `least` even that is out of reach.
 */
const REACH = { fromKm: 5, longFromKm: 20, long: 0.6, short: 0.75, least: 0.5 }

function reachNote({ request, aim, aimText, runner, returnRamp }: PlanFrame, allWeeks: readonly PlanWeek[]) {
  const raceKm = aim.km ?? 0
  // During a return to running, the long runs from before it don't count; only planned ones do.
  const before = returnRamp.shares.length ? 0 : runner.longestKm
  const longestKm = Math.max(before, ...allWeeks.flatMap(({ days }) => runsIn(days)))
  // Without a race distance this divides by 0, but the `fromKm` check returns before the result is
  // used.
  const share = longestKm / raceKm
  if (!request.raceDate || raceKm < REACH.fromKm) return null
  if (share >= (raceKm > REACH.longFromKm ? REACH.long : REACH.short)) return null
  const reached = `到比赛前最长只能稳妥地加到 ${kmText(longestKm)}`
  // For a race of 21.1 km, a longest run of 11 km is a share of 0.52 and leads to the advice just
  // to finish; 10 km is 0.47 and leads to the advice to change the race.
  return share < REACH.least
    ? {
        code: 'OUT_OF_REACH',
        text: `${reached}，不到${aimText}的一半：换一场短一点的，或者改报晚几个月的，跑得完也不容易伤。`,
      }
    : { code: 'FINISH_FIRST', text: `${reached}，${aimText}先以完赛为目标，后半程可以跑走结合。` }
}

/** `weeks` are those of the block, `allWeeks` also those after it. */
export function planNotesFor(
  frame: PlanFrame,
  weeks: readonly PlanWeek[],
  allWeeks: readonly PlanWeek[],
  reminder: string | null,
) {
  const { request, runner, trainingDays, threshold, racePace, notes } = frame
  const add = (code: string, text: string, editable = false) =>
    notes.push({ code, text, week: null, date: null, editable })
  const usualText = runner.isAssumed ? '刚起步' : `按你每周 ${kmText(runner.weekKm)}的量`
  const usual = firstUsualWeek(weeks, frame)
  const days = Math.max(...weeks.map((week) => week.days.filter(({ isRestDay }) => !isRestDay).length))
  if (usual && days < trainingDays.size) {
    add(
      'FEWER_DAYS_THAN_ALLOWED',
      `你能练 ${trainingDays.size} 天，这份计划最多排 ${days} 天：${usualText}，休息比多跑一次更值。`,
      true,
    )
  }
  if (usual && !runner.isAssumed && kmIn(usual) < runner.weekKm * SHORT_WEEK_SHARE) {
    add(
      'KM_BEYOND_DAYS',
      `每周练 ${trainingDays.size} 天，放不下你平时的 ${kmText(runner.weekKm)}；这份计划保住重点课和长距离，想保住跑量就多留一天。`,
      true,
    )
  }
  if (reminder) add('HABIT_FASTER_THAN_ESTIMATE', reminder)
  const { targetPaceSecPerKm: target } = request
  // Paces are in seconds per kilometre, so the smaller number is the faster one.
  if (target && target < racePace) {
    add(
      'TARGET_AHEAD_OF_FORM',
      `目标配速 ${paceClockText(target)} 比现在的能力快：按你 ${paceClockText(threshold)} 的阈值，训练先用 ${paceClockText(racePace)}，跑稳了再往前提。`,
    )
  }
  const reach = reachNote(frame, allWeeks)
  if (reach) add(reach.code, reach.text)
  if (runner.injury)
    add(
      'INJURY',
      `${runner.injury.site}还在恢复，计划里没有上坡、冲刺和跳跃；连着两天疼，就把那周的重点课换成轻松跑。`,
    )
}
