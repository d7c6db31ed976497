import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import type { Exchange } from '../plans/day-changes.ts'
import type { Team } from './teams.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'

/** Sessions that a team trains together; they stand in the calendar of whoever takes part. */

const planned = worldPart('team-sessions', () => ({ all: [] as TrainSet[], nextId: 1 }))

export const teamSessionsOf = (world: World, userId: number, from: DateKey, to: DateKey): TrainSet[] =>
  planned(world).all.filter(
    ({ date, engagedUsers }) => date >= from && date <= to && engagedUsers?.includes(userId),
  )

export const takesPartIn = (world: World, userId: number, trainSetId: unknown): boolean =>
  planned(world).all.some(({ id, engagedUsers }) => id === trainSetId && engagedUsers?.includes(userId))

export interface Participants {
  defaultEngagedUsers?: readonly number[]
  /** Sessions for others, each by its place in the day */
  participantOverrides?: readonly { date: DateKey; ordinal: number; engagedUsers: readonly number[] }[]
}

/** For exactly those who were chosen, or why for nobody */
export function planForTeam(
  world: World,
  { id: teamId, members }: Team,
  sessions: readonly { date: DateKey; details: TrainSetDetails }[],
  { defaultEngagedUsers = [], participantOverrides = [] }: Participants,
): Exchange | string {
  const participantsOf = (date: DateKey, place: number) => {
    const ordinal = sessions.slice(0, place).filter((earlier) => earlier.date === date).length
    const own = participantOverrides.find((one) => one.date === date && one.ordinal === ordinal)
    return [...(own?.engagedUsers ?? defaultEngagedUsers)]
  }
  const chosen = sessions.map(({ date }, place) => participantsOf(date, place))
  if (!chosen.every((userIds) => userIds.length)) return 'generated-plan-participants-required'
  if (!chosen.flat().every((userId) => members.has(userId))) return 'participant-not-in-team'
  const book = planned(world)
  const created = sessions.map(({ date, details }, place): TrainSet => ({
    id: book.nextId++,
    teamId,
    date,
    details,
    engagedUsers: chosen[place],
    declinedUsers: [],
  }))
  book.all.push(...created)
  return { created, replaced: [] }
}

const hasBeenRun = (world: World, { id, engagedUsers = [] }: TrainSet): boolean =>
  engagedUsers!.some((userId) =>
    diaryOf(world, userId).activities.some(({ item }) => item.trainResult.correspondingTeamTrainSetId === id),
  )
/** As it was planned, and run by nobody */
export const isUntouched = (world: World, session: TrainSet): boolean =>
  planned(world).all.includes(session) && !hasBeenRun(world, session)

export function cancelForTeam(world: World, sessions: readonly TrainSet[]) {
  const book = planned(world)
  book.all = book.all.filter((session) => !sessions.includes(session))
}
