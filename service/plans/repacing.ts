/*
 * Scales the paces of saved plans by the ratio of new to old threshold, or of new to old race
 * pace. A fresh plan is made from the saved request and runner, but only its paces, pace table and
 * inputs are taken over; the sessions come from the saved plan. The new sessions then go into the
 * first and the current plan, the stored versions, the unfinished calendar entries and the entries
 * that other plans have replaced. All of these steps share one cached function, so that a session
 * object has one successor wherever it occurs.
 */
import type { TrainSet } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { paceClockText } from '../../src/training/quantities.ts'
import { makePlan, type MadePlan } from '../plan-maker/plan.ts'
import type { PlanDay, PlanSegment, PlanSession } from '../plan-maker/records.ts'
import { pacedSegment, runOf } from '../plan-maker/runs.ts'
import { paceLimitsText } from '../plan-maker/texts.ts'
import type { PlanWeek } from '../plan-maker/week.ts'
import { todayOf } from '../people.ts'
import { thresholdOf } from '../profile/threshold.ts'
import { toPlanSession } from '../runs/plan-sessions.ts'
import { diaryOf, replaceRecord } from '../training/diary.ts'
import type { World } from '../world.ts'
import { unfinishedTrainSets } from './calendar-days.ts'
import { daysOf, plansOf, type SavedPlan } from './saved-plans.ts'
import { addVersion, calendarDetails } from './versions.ts'

/** After the runner's threshold has changed, the coach's sessions from today on stay the same, but get new paces. */

type Paces = Pick<MadePlan, 'threshold' | 'racePace'>
type Repaced = (session: PlanSession) => PlanSession

/**
 * Only work segments count: the warm-up of a race still follows the threshold. The id must end in
 * the suffix, so "a-longRace" matches and "a-race-b" doesn't.
 */
const isAtRacePace = ({ purpose, designKeyId = '' }: PlanSession, { segmentRole }: PlanSegment) =>
  segmentRole === 'work' && (purpose === '比赛' || /-(race|longRace)$/.test(designKeyId))

function sessionsRepaced(before: Paces, { threshold, racePace, plan }: MadePlan): Repaced {
  const frame = { bands: plan.paceBandTable, threshold }
  // Keyed by object identity. Versions are stored per session object, so asking twice has to give
  // the same object, not an equal copy.
  const known = new Map<PlanSession, PlanSession>()
  const repaced: Repaced = (session) => {
    const { segments } = session
    // Sessions that the runner has edited keep their paces.
    if (!segments?.some(({ workPaceRange }) => workPaceRange) || session.userEdited) return session
    const now = segments.map((segment) => {
      const { workPaceRange: range, distanceKm = 0 } = segment
      if (!range) return segment
      // If the threshold goes from 300 to 285, the share is 0.95, and a range of 290 to 310
      // becomes 275.5 to 294.5.
      const share = isAtRacePace(session, segment) ? racePace / before.racePace : threshold / before.threshold
      const paced = pacedSegment(distanceKm, { fast: range.fast * share, slow: range.slow * share }, frame)
      return { ...segment, ...paced, distanceKm }
    })
    const { zone, pace, paceBand, durationMin } = runOf(now, frame, {})
    // Without a pace for the whole run, the session keeps its old pace and band.
    return { ...session, segments: now, zone, durationMin, ...(pace && { pace, paceBand }) }
  }
  return (session) => {
    const now = known.get(session) ?? repaced(session)
    known.set(session, now)
    return now
  }
}

/** Returns a function that replaces the old paces in the coach's texts. */
function paceReplacer(days: readonly PlanDay[], repaced: Repaced, before: Paces, now: Paces) {
  const texts = new Map([
    [paceClockText(before.threshold)!, paceClockText(now.threshold)!],
    [paceClockText(before.racePace)!, paceClockText(now.racePace)!],
  ])
  // Notes may quote sessions that have since been changed, so the original day's ranges are
  // collected, too.
  const sessionsOn = ({ sessions, originalDay }: PlanDay) => [...sessions, ...(originalDay?.sessions ?? [])]
  for (const session of days.flatMap(sessionsOn))
    for (const [index, { workPaceRange }] of (session.segments ?? []).entries())
      if (workPaceRange)
        texts.set(
          paceLimitsText(workPaceRange),
          paceLimitsText(repaced(session).segments![index]!.workPaceRange),
        )
  // A regular expression takes the first alternative that fits, so a range has to come before a
  // single pace with which it starts.
  const longestFirst = [...texts.keys()].sort((one, other) => other.length - one.length)
  // One pass replaces everything at once. If 5:00 becomes 4:45 and 4:45 becomes 4:30, replacing
  // one after the other would turn 5:00 into 4:30.
  return (text: string) => text.replaceAll(new RegExp(longestFirst.join('|'), 'g'), (old) => texts.get(old)!)
}

function repace(world: World, saved: SavedPlan, now: MadePlan, today: DateKey) {
  const before = { threshold: saved.threshold, racePace: saved.racePace }
  const repaced = sessionsRepaced(before, now)
  // If the first and the current plan share a day object, they share its successor, too.
  const days = new Map<PlanDay, PlanDay>()
  const dayNow = (day: PlanDay): PlanDay => {
    const { originalDay } = day
    const changed = days.get(day) ?? {
      ...day,
      sessions: day.sessions.map(repaced),
      ...(originalDay && { originalDay: dayNow(originalDay) }),
    }
    days.set(day, changed)
    return changed
  }
  const weekNow = (week: PlanWeek): PlanWeek => {
    // Weeks that are over stay the same objects, with their old paces and texts.
    if (week.days.at(-1)!.date < today) return week
    const quoted = paceReplacer(week.days, repaced, before, now)
    // In the current week, a key session that was due before today keeps its texts, because they
    // describe the paces it had then.
    const over = week.days.flatMap(({ date, sessions }) => (date < today ? sessions : []))
    return {
      ...week,
      days: week.days.map((day) => (day.date < today ? day : dayNow(day))),
      intensityKeySessions: week.intensityKeySessions.map((design) =>
        over.some(({ designKeyId }) => designKeyId === design.id)
          ? design
          : { ...design, note: quoted(design.note), progression: quoted(design.progression) },
      ),
    }
  }
  const { paceAnchor, paceBandTable } = now.plan
  const planNow = (plan: SavedPlan['plan']) => ({
    ...plan,
    paceAnchor,
    paceBandTable,
    weeks: plan.weeks.map(weekNow),
  })
  const { threshold, racePace, madeFrom } = now
  const [first, plan] = [planNow(saved.first), planNow(saved.plan)]
  // Has to be read before the plans are overwritten below: the old session objects are needed to
  // find their versions.
  const ahead = [...daysOf({ plan: saved.first }), ...daysOf(saved)].filter(({ date }) => date >= today)
  Object.assign(saved, { first, plan, threshold, racePace, madeFrom })

  const versionNow = (session: PlanSession) => {
    addVersion(saved, session, repaced(session))
    return repaced(session)
  }
  for (const { sessions } of ahead) sessions.forEach(versionNow)
  // Entries of other plans, and sessions whose paces don't change, come back as the same object.
  // Otherwise only the coach's part, the pace range and the task are replaced; the other details
  // stay.
  const trainSetNow = (trainSet: TrainSet): TrainSet => {
    const { id, details } = trainSet
    const session = saved.trainSetIds.has(id) && toPlanSession(details!)
    if (!session || versionNow(session) === session) return trainSet
    const { planCoach, paceRange, trainTask } = calendarDetails(saved, versionNow(session))
    return { ...trainSet, details: { ...details, planCoach, paceRange, trainTask } }
  }
  const diary = diaryOf(world, saved.userId)
  const coming = daysOf(saved).flatMap(({ date }) => (date >= today ? date : []))
  // Finished sessions keep the paces with which they were run.
  for (const trainSet of coming.flatMap((date) => unfinishedTrainSets(diary, date)))
    replaceRecord(diary.trainSets, trainSet, trainSetNow(trainSet))
  // Sessions that another plan has replaced return if that is deleted.
  for (const other of plansOf(world, saved.userId))
    other.replaced = other.replaced.map((one) => (coming.includes(one.date) ? trainSetNow(one) : one))
}

export function updatePlanPaces(world: World, userId: number) {
  const threshold = thresholdOf(world, userId)
  const today = todayOf(world, userId)
  for (const saved of plansOf(world, userId)) {
    const { request, runner } = saved.madeFrom
    // Without a threshold nothing changes. Plans whose last day is before today are skipped.
    if (threshold && saved.threshold !== threshold && daysOf(saved).at(-1)!.date >= today)
      repace(world, saved, makePlan(request, { ...runner, threshold }), today)
  }
}
