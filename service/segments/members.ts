import { preferencesOf } from '../account/preferences.ts'
import { people, sampleId, type SampleName } from '../people.ts'
import { teammatesOf, teamsOf, type Team } from '../teams/teams.ts'
import { worldPart, type World } from '../world.ts'
import { defaultCourse, plausibleEffortsOf } from './efforts.ts'
import { sampleDetailsOf, segments, type Segment } from './segments.ts'

/** The participants of a segment's board, the teams for which they run, and which of them others see */

interface Choice {
  joined: boolean
  /** Undefined if the runner hasn't chosen a team; null to run for none */
  teamId?: number | null
}

const keyOf = (segment: Segment, userId: number) => `${segment.id}:${userId}`

/** The id of the segment over which 林越 drove home while her watch was still recording */
const DRIVEN_OVER = 15

/** 林越 has left all boards except those whose sample data names her, and that of `DRIVEN_OVER`. */
const choices = worldPart('segment-members', (world) => {
  const { runner } = sampleId
  const left = segments(world).filter(
    (segment) =>
      segment.id !== DRIVEN_OVER &&
      !sampleDetailsOf(segment)?.board.some(({ who }) => sampleId[who as SampleName] === runner),
  )
  return new Map<string, Choice>(left.map((segment) => [keyOf(segment, runner), { joined: false }]))
})

/**
 * Runners with a result take part, unless they have chosen otherwise. `keepJoined` must be called before they switch
 * this off.
 */
export function hasJoined(world: World, segment: Segment, userId: number): boolean {
  const choice = choices(world).get(keyOf(segment, userId))
  if (choice) return choice.joined
  return (
    preferencesOf(world, userId).segmentAutoJoin !== false &&
    plausibleEffortsOf(world, userId, defaultCourse(segment)).length > 0
  )
}

export const joinSegment = (world: World, segment: Segment, userId: number, teamId: number | null) =>
  choices(world).set(keyOf(segment, userId), { joined: true, teamId })

export const leaveSegment = (world: World, segment: Segment, userId: number) =>
  choices(world).set(keyOf(segment, userId), { joined: false })

/** Runners who no longer join new segments stay on the boards on which they are. */
export function keepJoined(world: World, userId: number) {
  for (const segment of segments(world)) {
    const key = keyOf(segment, userId)
    if (!choices(world).has(key) && hasJoined(world, segment, userId))
      choices(world).set(key, { joined: true })
  }
}

/** The team for which somebody runs on the segment, by default their first; undefined if they run for none */
export function representedTeam(world: World, segment: Segment, userId: number): Team | undefined {
  const own = teamsOf(world, userId)
  const chosen = choices(world).get(keyOf(segment, userId))?.teamId
  return chosen === undefined ? own[0] : own.find(({ id }) => id === chosen)
}

// ---- Who sees whom ----

export interface Viewer {
  id: number
  /** The team whose board it is; null for the board of all runners */
  team: Team | null
  teammates: ReadonlySet<number>
}

export const viewerOf = (world: World, id: number, team: Team | null = null): Viewer => ({
  id,
  team,
  teammates: teammatesOf(world, id),
})

export const isSelfOrTeammate = ({ id, teammates }: Viewer, userId: number) =>
  id === userId || teammates.has(userId)

/** Those who may appear on the board */
export function visibleRunners(world: World, viewer: Viewer): number[] {
  if (viewer.team) return [...viewer.team.members.keys()]
  return [...people(world).keys()].filter(
    (userId) =>
      isSelfOrTeammate(viewer, userId) || preferencesOf(world, userId).segmentGlobalVisible !== false,
  )
}

/** Strangers only see the first character. */
export function nameFor(world: World, viewer: Viewer, userId: number): string {
  const nickname = people(world).get(userId)?.nickname ?? ''
  return isSelfOrTeammate(viewer, userId)
    ? (viewer.team?.nicknames.get(userId) ?? nickname)
    : `${[...nickname][0] ?? ''}**`
}

/**
 * A stranger's id, or that of their run, would tell who they are. The app still needs ids that differ within a list, so
 * strangers get `-1 - index`.
 */
export const idFor = (viewer: Viewer, userId: number, index: number, id = userId): number =>
  isSelfOrTeammate(viewer, userId) ? id : -1 - index
