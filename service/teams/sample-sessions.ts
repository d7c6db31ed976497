/*
 * Turns the session templates into dated records for the sample world. Dates hang on the runner's
 * today, and one attendance test, built per session, filters both the participant list and the
 * group assignments, so the two agree about who is resting.
 */
import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import { mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { sampleId, todayOf } from '../people.ts'
import { sessionDetails } from '../runs/planned.ts'
import { SAMPLE_RUNNERS } from '../runs/runners.ts'
import { TEAM_SESSIONS, type TeamSession } from '../runs/with-team.ts'
import type { World } from '../world.ts'

/** Threshold paces of the groups, the fastest first. Sessions without groups are run by feel. */
const GROUP_THRESHOLDS = [250, 295, 345]

/** The app only lets sessions start on a quarter of an hour, so any other time goes into the description. */
const timeOf = (clock: string, text: string) =>
  /:(00|15|30|45)$/.test(clock)
    ? { scheduledTime: clock, description: text }
    : { description: `${clock} 集合。${text}` }

/**
 * Variants and assignments both build their ids here, so an assignment resolves only if both count
 * places in the same `versions` array.
 */
const versionId = ({ id }: TeamSession, place: number) => `team-session-${id}-${place + 1}`

function detailsOf(session: TeamSession, comes: (userId: number) => boolean): TrainSetDetails {
  const { name, place, clock, text, versions } = session
  const [first] = versions
  const workoutOf = (place: number) => {
    // The place picks both the version and its threshold, so versions must be listed fastest
    // first, with no more of them than thresholds.
    const { paceRange: _, ...details } = sessionDetails(versions[place]!.session, GROUP_THRESHOLDS[place]!, 0)
    return details
  }
  // The slot is a string comparison, so hours need two digits: '07:30' gives AM, but '7:30' would
  // give PM.
  const common = {
    ...workoutOf(0),
    setType: 'GROUP',
    name,
    location: place,
    slot: clock < '12' ? 'AM' : 'PM',
    openToTeamJoin: true,
    ...timeOf(clock, text),
  }
  if (!first!.group) return common
  return {
    ...common,
    trainTask: null,
    teamPlanGroups: {
      variants: versions.map(({ group }, place) => ({
        id: versionId(session, place),
        name: group!,
        details: { ...workoutOf(place), name: group, description: null, setType: 'GROUP' },
      })),
      assignments: Object.fromEntries(
        versions.flatMap(({ members }, place) =>
          members
            .map((person) => sampleId[person])
            .filter(comes)
            .map((userId) => [userId, versionId(session, place)]),
        ),
      ),
    },
  }
}

const WRITTEN_DAYS_BEFORE = 5

/** What the sample teams have planned, counted from the world's current week */
export function sampleSessions(world: World): TrainSet[] {
  const today = todayOf(world, sampleId.runner)
  const monday = mondayOf(today)
  const resting = new Map(
    Object.entries(SAMPLE_RUNNERS).flatMap(([person, runner]) =>
      runner.restsFor
        ? [[sampleId[person as keyof typeof sampleId], shiftDateKey(today, -runner.restsFor)] as const]
        : [],
    ),
  )
  return TEAM_SESSIONS.map((session) => {
    const { id, teamId, week, weekday, participants, said } = session
    // Weekdays count from 0 for Monday: week 1, weekday 2 is nine days on, next week's Wednesday.
    const date = shiftDateKey(monday, week * 7 + weekday)
    // A runner resting for 3 days misses sessions from three days ago onwards; '9999' sorts after
    // the date keys, so others keep coming.
    const comes = (userId: number) => date < (resting.get(userId) ?? '9999')
    // A session six days ahead was written yesterday; one further ahead would get today or later,
    // so yesterday is used instead.
    const writtenOn = shiftDateKey(date, -WRITTEN_DAYS_BEFORE)
    return {
      id,
      teamId,
      date,
      createdAt: `${writtenOn < today ? writtenOn : shiftDateKey(today, -1)}T12:00:00Z`,
      details: detailsOf(session, comes),
      engagedUsers: participants.map((person) => sampleId[person]).filter(comes),
      declinedUsers: said.flatMap(([person, response]) => (response === 'DECLINED' ? sampleId[person] : [])),
    }
  })
}
