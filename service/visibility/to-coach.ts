import { hasAgreed } from '../consents.ts'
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
