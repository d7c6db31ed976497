/*
 * Compares the finished weeks with what the runner asked for and can do, and adds a note to the
 * frame's list wherever the two differ. The checks are independent of one another, so a plan may
 * get several notes or none. They read the sessions as written, so they have to run once the weeks
 * are complete.
 */
import type { PlanDayProfile } from '../../src/lib/api/generated-plans.ts'
import { paceClockText } from '../../src/training/quantities.ts'
import { AIMS } from './aims.ts'
import type { Frame } from './frame.ts'
import { kmText } from './texts.ts'
import type { PlanWeek } from './week.ts'

/** What the coach says to the whole plan */

/** What a runner's days can hold without any of them growing too long */
const MOST_A_DAY_KM = 18
export const roomOf = (open: Map<number, PlanDayProfile>) => open.size * MOST_A_DAY_KM

export function notesOn(
  { request, runner, open, threshold, racePace, aimText, notes, arc }: Frame,
  weeks: readonly PlanWeek[],
  reminder: string | null,
) {
  const add = (code: string, text: string, editable = false) =>
    notes.push({ code, text, week: null, date: null, editable })
  // The busiest week counts, and a day counts as soon as it holds a session of whatever sort.
  const days = Math.max(...weeks.map((week) => week.days.filter(({ isRestDay }) => !isRestDay).length))
  if (days < open.size) {
    add(
      'FEWER_DAYS_THAN_ALLOWED',
      `你能练 ${open.size} 天，这份计划最多排 ${days} 天：按你每周 ${kmText(runner.weekKm)}的量，休息比多跑一次更值。`,
      true,
    )
  }
  if (runner.weekKm > roomOf(open)) {
    add(
      'KM_BEYOND_DAYS',
      `每周练 ${open.size} 天，放不下你平时的 ${kmText(runner.weekKm)}；这份计划保住重点课和长距离，想保住跑量就多留一天。`,
      true,
    )
  }
  if (reminder) add('HABIT_FASTER_THAN_ESTIMATE', reminder)
  const { targetPaceSecPerKm: target } = request
  // Paces are seconds per kilometre, so the smaller number is the faster one.
  if (target && target < racePace) {
    add(
      'TARGET_AHEAD_OF_FORM',
      `目标配速 ${paceClockText(target)} 比现在的能力快：按你 ${paceClockText(threshold)} 的阈值，训练先用 ${paceClockText(racePace)}，跑稳了再往前提。`,
    )
  }
  // The race itself counts as 0; otherwise its own distance would pass for the longest training
  // run and hide the note below.
  const longest = Math.max(
    ...weeks.flatMap(({ days: all }) =>
      all.flatMap(({ sessions }) =>
        sessions.map((session) => (session.purpose === '比赛' ? 0 : (session.distanceKm ?? 0))),
      ),
    ),
  )
  const raceKm = AIMS[request.raceProject ?? '']?.km ?? 0
  // Applies only if these weeks reach the end of the arc. For a race of 42 km the note appears
  // when the longest run stays under 25.2 km.
  if (raceKm > 20 && weeks.at(-1)!.week === arc.weeks && longest < raceKm * 0.6) {
    add(
      'FINISH_FIRST',
      `到比赛前最长只能稳妥地加到 ${kmText(longest)}，${aimText}先以完赛为目标，后半程可以跑走结合。`,
    )
  }
  if (runner.injury)
    add(
      'INJURY',
      `${runner.injury.site}还在恢复，计划里没有上坡、冲刺和跳跃；连着两天疼，就把那周的重点课换成轻松跑。`,
    )
}
