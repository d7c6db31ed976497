/*
 * Brings a plan week's derived figures back in line with its days once their sessions have
 * changed. Runs are picked out of the days, gaps in their segments are filled from paces, and the
 * load is computed from those filled copies. Runs on race day count towards distance and load, but
 * not towards the note, which compares training distance with the first plan.
 */
import { sumOf } from '../../src/lib/checks.ts'
import { paceSecondsInText } from '../../src/training/zones/intensity-distribution.ts'
import type { PlanDay, PlanSegment, PlanSession } from '../plan-maker/records.ts'
import { loadOf, middleOf } from '../plan-maker/runs.ts'
import { kmText, roundTo } from '../plan-maker/texts.ts'
import type { PlanWeek } from '../plan-maker/week.ts'
import type { SavedPlan } from './saved-plans.ts'

/** Recalculates distance, load and note of a week whose days have changed. */

type Paced = Pick<SavedPlan, 'plan' | 'threshold'>

export function zonePacesOf({ zone }: PlanSegment, { plan }: Pick<Paced, 'plan'>) {
  const band = plan.paceBandTable.find((one) => one.zone === zone)
  return band?.fast && band.slow ? { fast: band.fast, slow: band.slow, text: band.text } : undefined
}

/**
 * The stored range counts only while its text equals the pace. Once the pace was rewritten, its
 * numbers are read from the new text, and the zone decides if that has none.
 */
export function pacesOf(segment: PlanSegment, saved: Pick<Paced, 'plan'>) {
  const { pace, workPaceRange } = segment
  if (workPaceRange?.text === pace) return workPaceRange
  const ends = paceSecondsInText(pace)
  // A text with a single pace gives the same value for both ends.
  if (ends.length) return { fast: ends[0]!, slow: ends.at(-1)!, text: pace! }
  return zonePacesOf(segment, saved)
}

/** Adds missing paces and distances: sessions that the runner has written may lack them. */
function paced(session: PlanSession, saved: Paced): PlanSession {
  const run = session.segments?.filter(({ kind }) => kind !== 'technique')
  const segments = run?.map((segment) => {
    const workPaceRange = pacesOf(segment, saved)
    const pace = workPaceRange ? middleOf(workPaceRange) : saved.threshold
    // A distance of 0 is filled in like a missing one: 1800 s at 300 s per km become 6 km. Without
    // a duration it stays 0.
    return { ...segment, workPaceRange, distanceKm: segment.distanceKm || (segment.durationS ?? 0) / pace }
  })
  return { ...session, segments }
}

const runsIn = (days: readonly PlanDay[]) =>
  days.flatMap(({ sessions }) => sessions.filter(({ activityType }) => activityType === 'RUN'))
/**
 * Adds up the sessions' own distances, so those filled in for segments affect only the load.
 */
const kmOf = (runs: readonly PlanSession[]) => sumOf(runs.map(({ distanceKm = 0 }) => distanceKm))

/** If the week's distance has changed by less, the coach's original note stays. */
const NO_CHANGE_KM = 0.5

function noteOf(km: number, firstKm: number, firstNote: string): string {
  const more = km - firstKm
  // Comes before the check for zero, so a week that never had training runs keeps its note. From
  // 40 km to 34 km, `more` is -6 and the note says 少.
  if (Math.abs(more) < NO_CHANGE_KM) return firstNote
  if (!km) return '这周改过了，不再安排跑步。'
  return `这周改过了，现在跑 ${kmText(km)}，比原来${more > 0 ? '多' : '少'} ${kmText(Math.abs(more))}。`
}

/** `first` is the week as it was first planned. */
export function recalculatedWeek(week: PlanWeek, first: PlanWeek, saved: Paced): PlanWeek {
  const { raceDate } = saved.plan
  const trained = ({ days }: PlanWeek) => runsIn(days.filter(({ date }) => date !== raceDate))
  const raced = runsIn(week.days.filter(({ date }) => date === raceDate))
  const load = (runs: readonly PlanSession[]) =>
    loadOf(
      runs.map((run) => paced(run, saved)),
      saved,
    )
  const [weekPlannedLoad, weekRaceLoad] = [load(trained(week)), load(raced)]
  return {
    ...week,
    targetKm: roundTo(kmOf([...trained(week), ...raced]), 0.1),
    weekDoseNote: noteOf(kmOf(trained(week)), kmOf(trained(first)), first.weekDoseNote),
    loadPerception: {
      ...week.loadPerception,
      weekPlannedLoad,
      weekRaceLoad,
      weekTotalLoad: weekPlannedLoad + weekRaceLoad,
    },
  }
}
