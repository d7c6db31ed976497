import type { TrainSet } from '@/lib/api/records'
import { teamScheduleApi } from '@/lib/api/team-schedule'
import { dataOf } from '@/lib/requests/envelope'
import { shiftDateKey, type WeekRange } from '@/lib/time'
import type { TeamPlanRef } from '@/teams/open'

/** How many days a session may have moved since `TeamPlanRef` was made */
const FARTHEST_DAYS = 180

/** The session as it is now; undefined if it can't be found */
export async function findTeamSession({ teamId, planId, date }: TeamPlanRef): Promise<TrainSet | undefined> {
  const within = async (range: WeekRange) => {
    const { teamTrainSets } = await dataOf(teamScheduleApi.getTeamTrainSets(teamId, range))
    return teamTrainSets.find(({ id }) => id === planId)
  }
  const anywhere = {
    dateFrom: shiftDateKey(date, -FARTHEST_DAYS),
    dateTo: shiftDateKey(date, FARTHEST_DAYS),
  }
  return (await within({ dateFrom: date, dateTo: date })) ?? within(anywhere)
}
