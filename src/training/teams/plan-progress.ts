import type { MemberPlanProgress, TrainSet, TrainSetDetails } from '@/lib/api/records'
import { finiteNumberOrNull, sumOf } from '@/lib/checks'
import { nameForOthers, personName, type PersonNames } from '@/lib/person-name'
import { participantIdsOf } from './who-comes'

/** How much of a team's session each member has done */

export type MemberPlanStatus = 'complete' | 'incomplete' | 'matched' | 'pending'

/** `TeamPlanProgressSummary.groups` has this order. */
export const MEMBER_PLAN_STATUS_LABELS: Record<MemberPlanStatus, string> = {
  complete: '已完成',
  incomplete: '未完成',
  matched: '已匹配',
  pending: '待完成',
}
const STATUSES = Object.keys(MEMBER_PLAN_STATUS_LABELS) as MemberPlanStatus[]

/** The percentage from which a session counts as completed; higher if the runner changed the session */
const ENOUGH = { asPlanned: 70, changed: 80 }

export function memberPlanStatus(progress: MemberPlanProgress | null | undefined): MemberPlanStatus {
  if (!progress) return 'pending'
  const percentage = finiteNumberOrNull(progress.completionPercentage)
  if (percentage === null) return 'matched'
  return percentage >= (progress.changedDetails ? ENOUGH.changed : ENOUGH.asPlanned)
    ? 'complete'
    : 'incomplete'
}

export type CompletionTone = 'green' | 'lime' | 'yellow' | 'orange' | 'unknown'
const TONES = [
  [90, 'green'],
  [70, 'lime'],
  [40, 'yellow'],
  [-Infinity, 'orange'],
] as const

export function completionTone(percentage: number | null | undefined): CompletionTone {
  const known = finiteNumberOrNull(percentage)
  return known === null ? 'unknown' : TONES.find(([least]) => known >= least)![1]
}

/** Counts a mean of 69.9999999999 as 70. */
export const floorPercent = (value: number): number => Math.floor(value + 1e-9)

type Person = PersonNames & { userId: number; avatarUrl?: string }

export const memberDisplayName = (member: PersonNames | undefined, userId: number): string =>
  personName(member) || `成员 ${userId}`

export interface PlanMember {
  userId: number
  name: string
  /** As the rest of the team knows them */
  nameForOthers: string
  status: MemberPlanStatus
  avatarUrl?: string
  /** Null without an activity that can be rated */
  percentage: number | null
  /** The session as they changed it for themselves */
  changed: TrainSetDetails | null
  /** Newest first */
  activityIds: readonly number[]
}

export interface TeamPlanProgressSummary {
  total: number
  /**
   * The mean: members without an activity count as 0, and those whose activity can't be rated are left out. Null
   * without members, or if there are activities but none can be rated.
   */
  completion: number | null
  /** Statuses that nobody has are left out. */
  groups: readonly { status: MemberPlanStatus; members: readonly PlanMember[] }[]
}

const collator = new Intl.Collator('zh-CN')
export const byName = (one: { name: string }, other: { name: string }) =>
  collator.compare(one.name, other.name)

/** Everybody who comes is counted once; members who declined count only if they did it anyway. */
export function summarizeMemberProgress(
  plan: Pick<TrainSet, 'engagedUsers' | 'declinedUsers' | 'memberProgress'>,
  members: readonly Person[],
): TeamPlanProgressSummary {
  const memberById = new Map(members.map((member) => [member.userId, member]))
  const progressById = new Map(plan.memberProgress?.map((progress) => [progress.userId, progress]))
  const rows = participantIdsOf(plan, [...memberById.keys()]).map((userId): PlanMember => {
    const [member, progress] = [memberById.get(userId), progressById.get(userId)]
    return {
      userId,
      name: memberDisplayName(member, userId),
      nameForOthers: nameForOthers(member) || `成员 ${userId}`,
      status: memberPlanStatus(progress),
      avatarUrl: member?.avatarUrl,
      percentage: finiteNumberOrNull(progress?.completionPercentage),
      changed: progress?.changedDetails ?? null,
      activityIds: progress?.activityIds ?? [],
    }
  })
  rows.sort((one, other) => (other.percentage ?? -1) - (one.percentage ?? -1) || byName(one, other))

  const measured = rows.filter(({ status }) => status !== 'matched')
  const isUnknown = measured.length < rows.length && measured.every(({ percentage }) => percentage === null)
  return {
    total: rows.length,
    completion:
      measured.length && !isUnknown
        ? sumOf(measured.map(({ percentage }) => percentage ?? 0)) / measured.length
        : null,
    groups: STATUSES.map((status) => ({
      status,
      members: rows.filter((row) => row.status === status),
    })).filter((group) => group.members.length),
  }
}

export const memberCountOf = ({ groups }: TeamPlanProgressSummary, status: MemberPlanStatus): number =>
  groups.find((group) => group.status === status)?.members.length ?? 0
