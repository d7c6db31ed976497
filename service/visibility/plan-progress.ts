/*
 * Works out, for one viewer, who did a team's session and with what result. doneFor finds a
 * person's runs: linked ones first, then a sample guest's longest run of the day, then a run that
 * the calendar takes for the session. Linked runs and those of guests come back even if the viewer
 * may not see them, so callers have to filter. progressOf does so in two steps, one for the
 * percentage and a stricter one for the figures, and totalsOf adds up only what is left after
 * that.
 */
import type {
  MatchedTotals,
  MemberPlanProgress,
  TrainResultItem,
  TrainSet,
} from '../../src/lib/api/records.ts'
import { sumKnown, sumOf } from '../../src/lib/checks.ts'
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import { runnerCalendar } from '../../src/training/days/runner-calendar.ts'
import { resolveMemberVariant } from '../../src/training/entries/team-plans.ts'
import { sampleId, todayOf } from '../people.ts'
import { dayOf, isRun, kilometresOf, LOAD_BANDS, type Activity } from '../runs/activity.ts'
import { completionOf } from '../runs/planned.ts'
import { TEAM_SESSIONS } from '../runs/with-team.ts'
import { memberVersionOf } from '../teams/changed-sessions.ts'
import { sessionsInCalendar } from '../teams/sessions.ts'
import type { Team } from '../teams/teams.ts'
import { activityWithId, diaryOf, scheduleBetween } from '../training/diary.ts'
import type { World } from '../world.ts'
import { canSeeActivity, isHiddenFrom, visibilityFor, type Visibility } from './visibility.ts'

/**
 * What members did of their team's sessions. Viewers who may not see a linked run still learn how much of the session
 * was done, or, if the run is private, only that it was done.
 */

/** Sample people who ran a session without having signed up */
const guestsOf = ({ id }: TrainSet): number[] =>
  TEAM_SESSIONS.find((written) => written.id === id)?.guests.map((person) => sampleId[person]) ?? []

/** The run that clearly was this session, though it isn't linked; empty if there is none */
function likelyFor(world: World, session: TrainSet, userId: number): Activity[] {
  const diary = diaryOf(world, userId)
  const today = todayOf(world, userId)
  const { date } = session
  const schedule = scheduleBetween(diary, date, date)
  // Only people who signed up can have a likely run, and without results on that day the calendar
  // needn't be built.
  if (!schedule.trainResults.length || !session.engagedUsers?.includes(userId)) return []
  const teamTrainSets = sessionsInCalendar(world, userId, { from: date, to: date, today })
  const runner = { id: userId, joined: '', unlinked: diary.unlinked }
  // The whole day is matched, with its other plans and runs, because a run may fit another plan
  // better than this session.
  const { plans } = runnerCalendar({ ...schedule, teamTrainSets }, today, runner).day(date)
  const own = plans.find(({ entry, plan }) => entry.source === 'team' && plan.id === session.id)
  const run = own?.outcome === 'likely' && activityWithId(diary, own.ran!.entry.id)
  return run ? [run] : []
}

function doneFor(world: World, session: TrainSet, userId: number, visibility: Visibility): Activity[] {
  const { activities } = diaryOf(world, userId)
  const matched = activities.filter(({ item }) => item.trainResult.correspondingTeamTrainSetId === session.id)
  if (matched.length) return matched
  // Likely runs are filtered here already: without a link, even the fact that the session was done
  // would tell of a run that the viewer may not see.
  if (!guestsOf(session).includes(userId))
    return likelyFor(world, session, userId).filter((activity) => canSeeActivity(visibility, activity))
  return activities
    .filter((activity) => dayOf(activity) === session.date && isRun(activity))
    .sort((one, other) => kilometresOf(other) - kilometresOf(one))
    .slice(0, 1)
}

const loadOf = ({ item }: Activity) => item.summary?.avgTrainLoad ?? null
const startOf = ({ item }: Activity) => item.trainResult.date

function progressOf(world: World, viewerId: number, team: Team, session: TrainSet): MemberPlanProgress[] {
  // People who signed up count even if they aren't members; the set keeps those who are both from
  // appearing twice.
  const concerned = new Set([...team.members.keys(), ...(session.engagedUsers ?? [])])
  return [...concerned].flatMap((userId) => {
    const visibility = visibilityFor(world, viewerId, userId, [team])
    const all = doneFor(world, session, userId, visibility)
    if (!all.length) return []
    // Runs that aren't hidden count towards the percentage even if their figures may not be shown.
    // With one linked run that isn't private and a sharing level of NONE, counted has one entry
    // and done has none: the percentage is given, the distance is null.
    const counted = all.filter((activity) => !isHiddenFrom(visibility, activity))
    const done = all.filter((activity) => canSeeActivity(visibility, activity))
    const isTold = done.length > 0
    const changedDetails = memberVersionOf(world, session.id, userId)
    // The loads are stored by position, so they have to be in the order of the keys of LOAD_BANDS.
    const bands = Object.keys(LOAD_BANDS).map((band, place) => [
      band,
      sumOf(done.map(({ bandLoads }) => bandLoads[place] ?? 0)),
    ])
    return {
      userId,
      completionPercentage: counted.length
        ? completionOf(changedDetails ?? resolveMemberVariant(session, userId).details, counted)
        : null,
      changedDetails,
      activityIds: done.map(({ item }) => item.trainResult.id).reverse(),
      earliestMatchedStart: done.map(startOf).sort()[0] ?? null,
      distanceKm: isTold ? sumOf(done.map(kilometresOf)) : null,
      load: sumKnown(done.map(loadOf)),
      partialLoad: done.length < all.length || done.some((activity) => loadOf(activity) === null),
      durationSeconds: isTold
        ? sumOf(done.map(({ item }) => parseDurationSeconds(item.summary?.exerciseTime)))
        : null,
      loadBands: isTold ? Object.fromEntries(bands) : null,
    }
  })
}

/**
 * Members without a visible figure are skipped, not counted as zero. Loads of 50 and null add up
 * to 50, marked as partial; if no load is known, there is nothing to mark.
 */
function totalsOf(progress: readonly MemberPlanProgress[]): MatchedTotals {
  const load = sumKnown(progress.map((one) => one.load))
  return {
    distanceKm: sumKnown(progress.map(({ distanceKm }) => distanceKm)),
    load,
    partialLoad: load !== null && progress.some(({ partialLoad }) => partialLoad),
  }
}

export const withMemberProgress =
  (world: World, viewerId: number, team: Team) =>
  (session: TrainSet): TrainSet => {
    const memberProgress = progressOf(world, viewerId, team, session)
    // Nulls drop out before sorting; otherwise a member whose runs can't be seen could take part
    // in the search for the earliest start.
    const starts = memberProgress.flatMap(({ earliestMatchedStart }) => earliestMatchedStart ?? [])
    return {
      ...session,
      memberProgress,
      matchedTotals: totalsOf(memberProgress),
      earliestMatchedStart: starts.sort()[0] ?? null,
    }
  }

/** The session's runs, as far as the viewer may see them */
export const matchedRecords = (
  world: World,
  viewerId: number,
  team: Team,
  session: TrainSet,
): TrainResultItem[] =>
  [...team.members.keys()].flatMap((userId) => {
    const visibility = visibilityFor(world, viewerId, userId, [team])
    return doneFor(world, session, userId, visibility)
      .filter((activity) => canSeeActivity(visibility, activity))
      .map(({ item }) => item)
  })
