import { friendsKey } from '@/lib/api/friends'
import { friendTrainingApi, memberTrainingApi } from '@/lib/api/member-training'
import { teamKey } from '@/lib/api/team'
import { answerWith, unwrapEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'

/** How much of somebody's training the viewer can see through a team or as a friend */
interface MemberVisibility {
  /** All that isn't private, only what was done for the team's sessions, or nothing */
  level: 'FULL' | 'MATCHED' | 'NONE'
  /** How many activities the viewer can see */
  total: number
  // Calculated from many activities, and therefore only shared if `level` is `FULL`
  fitness: boolean
  stamina: boolean
  bestEfforts: boolean
}

/** The other person may stop sharing while the page is open. */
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
  const data: MemberVisibility = {
    level: isNone ? 'NONE' : isAll ? 'FULL' : 'MATCHED',
    total,
    fitness: isShown(shareFitnessWithTeam),
    stamina: isShown(shareStaminaWithTeam),
    bestEfforts: isShown(shareBestEffortsWithTeam),
  }
  return answerWith(data)
}

/** If `teamId` is null, this is what a friend shares. */
export const useMemberVisibility = (teamId: () => number | null, userId: () => number) =>
  useRead(
    () => {
      const team = teamId()
      return team ? teamKey(team, 'sight', userId()) : [...friendsKey, 'sight', userId()]
    },
    () => readSight(teamId(), userId()),
    { every: NEWS_MS },
  )

/** Keep the terms the same as in the setting that hides the training. */
export const HIDDEN_TRAINING_TEXTS = {
  NONE: '该成员未向本团队展示训练动态',
  MATCHED: '该成员仅展示与团队计划关联的活动',
} as const
