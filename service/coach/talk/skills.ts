import type { AiSkill } from '../../../src/lib/api/coach.ts'
import { shiftDateKey } from '../../../src/lib/time.ts'
import { derivedProfile } from '../../profile/derived-profile.ts'
import { dayOf } from '../../runs/activity.ts'
import { teamsOf } from '../../teams/teams.ts'
import type { World } from '../../world.ts'
import library from './skills.json'
import { activitiesOf, glanceAt, type Glance } from '../../figures/glance.ts'

/** What the coach can be asked to do, and why he sometimes can't. */

const RECENT_DAYS = 30

/** Whether a runner lacks what a skill needs, by the `unavailableReason` that the client gets */
const lacks: Record<string, (glance: Glance) => boolean> = {
  'no-recent-activity': (glance) => {
    const last = activitiesOf(glance).at(-1)
    return !last || dayOf(last) < shiftDateKey(glance.today, -RECENT_DAYS)
  },
  'profile-required': ({ world, userId }) => !derivedProfile(world, userId).profileCompleted,
  'team-required': ({ world, userId }) => !teamsOf(world, userId).length,
}

export function skillsFor(world: World, userId: number): AiSkill[] {
  const glance = glanceAt(world, userId)
  return library.skills.map(({ id, label, hint, needs }) => {
    const isMissing = needs !== undefined && lacks[needs]!(glance)
    return { id, label, hint, available: !isMissing, unavailableReason: isMissing ? needs : null }
  })
}

export const skillLabel = (id: string | undefined) => library.skills.find((skill) => skill.id === id)?.label
