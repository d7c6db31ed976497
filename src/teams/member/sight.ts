import { friendsKey } from '@/lib/api/friends'
import { friendTrainingApi, memberTrainingApi } from '@/lib/api/member-training'
import { teamKey } from '@/lib/api/team'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'

/** What of their training somebody lets their team see, or their friends */
export interface Sight {
  /** All of it, only what was done for the team's sessions, or nothing */
  level: 'FULL' | 'MATCHED' | 'NONE'
  /** How many activities there are to see */
  total: number
  // Of what is reckoned from all activities, and so never shown of some
  fitness: boolean
  stamina: boolean
  bestEfforts: boolean
}

/** A switch may be turned off while somebody looks. */
const NEWS_MS = 30_000

const COUNT_ONLY = { page: 1, size: 1 }

async function readSight(teamId: number | null, userId: number) {
  const [person, activities] = await Promise.all(
    teamId
      ? [
          memberTrainingApi.getTeamMemberProfile(teamId, userId),
          memberTrainingApi.getTeamMemberActivities(teamId, userId, COUNT_ONLY),
        ]
      : [friendTrainingApi.trainingProfile(userId), friendTrainingApi.activities(userId, COUNT_ONLY)],
  )
  const { shareFitnessWithTeam, shareStaminaWithTeam, shareBestEffortsWithTeam } = unwrapEnvelope(person).data
  const { shared, level, total } = unwrapEnvelope(activities).data
  const isOwn = userId === runnerId.value
  const isNone = !isOwn && (shared === false || level === 'NONE')
  const isAll = isOwn || (!isNone && level !== 'MATCHED')
  const isShown = (choice: unknown) => isOwn || (isAll && choice !== false)
  const data: Sight = {
    level: isNone ? 'NONE' : isAll ? 'FULL' : 'MATCHED',
    total,
    fitness: isShown(shareFitnessWithTeam),
    stamina: isShown(shareStaminaWithTeam),
    bestEfforts: isShown(shareBestEffortsWithTeam),
  }
  return { code: 200, data }
}

/** Without a team as a friend */
export const useSight = (teamId: () => number | null, userId: () => number) =>
  useRead(
    () => {
      const team = teamId()
      return team ? teamKey(team, 'sight', userId()) : [...friendsKey, 'sight', userId()]
    },
    () => readSight(teamId(), userId()),
    { every: NEWS_MS },
  )

/** In the words of the switch that hides it */
export const HIDDEN_TEXTS = {
  NONE: '该成员未向本团队展示训练动态',
  MATCHED: '该成员仅展示与团队计划关联的活动',
} as const
