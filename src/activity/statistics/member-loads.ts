import { memberTrainingApi } from '@/lib/api/member-training'
import { sumKnown } from '@/lib/checks'
import { answerWith, businessCodeOf, dataOf, type ApiEnvelope } from '@/lib/requests/envelope'
import type { WeekRange } from '@/lib/time'
import { readTeamMembers } from '@/training/teams/own-teams'

export interface MemberLoads {
  /** By user id. Members who don't share their load are missing. */
  loads: ReadonlyMap<number, number>
  /** How many loads couldn't be read */
  failed: number
}

const WITHHELD = ['training-not-shared', 'team-metric-not-shared']
/** A large team would otherwise send dozens of slow requests together. */
const AT_ONCE = 4

/** The load of each member of a team. Fails only if none could be read. */
export async function readMemberLoads(teamId: number, days: WeekRange): Promise<ApiEnvelope<MemberLoads>> {
  const members = await readTeamMembers(teamId)
  const loads = new Map<number, number>()
  const failures: unknown[] = []
  // All readers take their next member from this one iterator.
  const remaining = members.values()
  async function readOneByOne() {
    for (const { userId } of remaining) {
      try {
        const trend = await dataOf(memberTrainingApi.getTeamMemberLoadTrend(teamId, userId, days))
        loads.set(userId, sumKnown(trend.days.map(({ dailyLoad }) => dailyLoad)) ?? 0)
      } catch (failure) {
        if (!WITHHELD.includes(businessCodeOf(failure))) failures.push(failure)
      }
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, readOneByOne))
  if (failures.length && !loads.size) throw failures[0]
  return answerWith({ loads, failed: failures.length })
}
