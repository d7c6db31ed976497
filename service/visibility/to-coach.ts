import { hasAgreed } from '../consents.ts'
import type { Team } from '../teams/teams.ts'
import type { World } from '../world.ts'
import { visibilityFor, type Visibility } from './visibility.ts'

const NOTHING: Visibility = {
  isOwn: false,
  body: false,
  nights: false,
  injuries: false,
  mayRespond: false,
  training: 'NONE',
  isOfTeamPlan: () => false,
  fitness: false,
  stamina: false,
  bestEfforts: false,
}

/** Like `visibilityFor`, but hides everything of other people who haven't agreed to the use of AI */
export const visibleToCoach = (...asked: Parameters<typeof visibilityFor>): Visibility => {
  const [world, viewerId, ownerId] = asked
  const isOpen = viewerId === ownerId || hasAgreed(world, ownerId, 'AI_DATA_PROCESSING')
  return isOpen ? visibilityFor(...asked) : NOTHING
}

const LEAST_FIRST = ['NONE', 'MATCHED', 'FULL'] as const

/**
 * What the coach may say of somebody if all these people read it: only what each of them may see. In a team's
 * discussion, `through` is that team, because people who join it later read the answer, too.
 */
export function visibleToAll(
  world: World,
  viewerIds: readonly number[],
  ownerId: number,
  through?: readonly Team[],
) {
  const each = viewerIds.map((viewerId) => visibleToCoach(world, viewerId, ownerId, through))
  const levels = each.map(({ training }) => training)
  return {
    isOwn: each.every(({ isOwn }) => isOwn),
    hurt: each.every(({ body, injuries }) => body || injuries),
    bestEfforts: each.every(({ bestEfforts }) => bestEfforts),
    training: LEAST_FIRST.find((level) => levels.includes(level)) ?? 'NONE',
    isOfTeamPlan: (trainSetId: number) => each.every((one) => one.isOfTeamPlan(trainSetId)),
  }
}
