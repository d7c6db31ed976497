import type { TeamPlanVariant, TrainSet, TrainSetDetails } from '@/lib/api/records'
import { changedFields, conflictingFields, isSame, mergeFields } from '@/lib/form'
import { slotTimeLabel } from '@/training/plan/plan-pickers'
import { toComparable } from '../run/task-nodes'
import { teamFormOf } from '../team-plan/team-form'
import { normalizedTask } from '../tree/stored-tree'
import { planFormOf } from './plan-form'

/** Merges changes that two people made to one session, or one person on two devices. */

/**
 * The parts of `details` that are merged as a whole, by their label. Sport, workout and what is said about it are merged
 * as one part, because they only fit each other.
 */
const FIELDS: Record<string, readonly (keyof TrainSetDetails)[]> = {
  时间: ['slot', 'scheduledTime'],
  地点: ['location'],
  开放到团队加入: ['openToTeamJoin'],
  名称: ['name'],
  说明: ['description'],
  训练内容: [
    'activityType',
    'conditioningKind',
    'trainTask',
    'category',
    'purpose',
    'paceRange',
    'planAuxiliary',
    'planKeySession',
    'planCoach',
    'teamPlanGroups',
  ],
}

const groupsOf = ({ details }: TrainSet): readonly TeamPlanVariant[] =>
  details?.teamPlanGroups?.variants ?? []
const workoutOf = (details: TrainSetDetails | null | undefined) =>
  toComparable(normalizedTask(details?.trainTask))

/** The session as its dialog reads it, so that only what somebody has changed counts as different */
function thingsIn(session: TrainSet, isByGroup = false): Record<string, unknown> {
  const { date, name, description, ...sport } = planFormOf(session)
  const { session: half, time, location, isOpen } = teamFormOf(session)
  const groups = groupsOf(session).map((group) => [group.id, [group.name, workoutOf(group.details)]] as const)
  return {
    日期: date,
    时间: slotTimeLabel(half, time),
    地点: location,
    开放到团队加入: isOpen,
    名称: name,
    说明: description,
    ...(isByGroup ? Object.fromEntries(groups) : { 训练内容: [sport, workoutOf(session.details), groups] }),
  }
}

/** Ignores who takes part */
export const hasSameContent = (one: TrainSet, other: TrainSet) => isSame(thingsIn(one), thingsIn(other))

/** The group of each participant; an empty text if they have none */
const assignmentsIn = ({ engagedUsers, details }: TrainSet): Record<string, string | undefined> => ({
  ...Object.fromEntries((engagedUsers ?? []).map((userId) => [userId, ''])),
  ...details?.teamPlanGroups?.assignments,
})

/** Without groups, every participant counts as assigned. */
const isAssigned = (groups: readonly TeamPlanVariant[], groupId: string | undefined) =>
  groups.length ? groups.some(({ id }) => id === groupId) : groupId !== undefined

/**
 * The participants with their groups. `missing` has people without a group, and people whom the planner assigned but
 * who declined or were removed elsewhere meanwhile. Others who left are in neither list.
 */
function peopleFor(groups: readonly TeamPlanVariant[], edited: TrainSet, opened: TrainSet, now: TrainSet) {
  const [mine, before, theirs] = [assignmentsIn(edited), assignmentsIn(opened), assignmentsIn(now)]
  const hasDeclined = (userId: number) =>
    now.declinedUsers?.includes(userId) && !opened.declinedUsers?.includes(userId)
  const isTakenOut = (userId: string) =>
    theirs[userId] === undefined && isAssigned(groupsOf(now), before[userId])
  const wanted = Object.entries(mergeFields(mine, before, theirs)).filter(
    ([, groupId]) => groupId !== undefined,
  )
  const coming = wanted.filter(
    ([userId, groupId]) => isAssigned(groups, groupId) && !hasDeclined(Number(userId)) && !isTakenOut(userId),
  )
  const missing = wanted.filter((person) => !coming.includes(person))
  return { coming, missing: missing.map(([userId]) => Number(userId)) }
}

const haveLikeGroups = (sessions: readonly TrainSet[]): boolean => {
  const sports = sessions
    .map(planFormOf)
    .map(({ activityType, conditioningKind }) => `${activityType} ${conditioningKind}`)
  return sessions.every((session) => groupsOf(session).length) && new Set(sports).size === 1
}

/**
 * Applies the planner's changes to the session as it is stored now. If all three versions have groups and the same
 * sport, each group is merged separately if possible. `conflicts` names what was changed differently in `edited` and
 * `now`.
 */
export function mergedSession(
  edited: TrainSet,
  opened: TrainSet,
  now: TrainSet,
  isByGroup = haveLikeGroups([edited, opened, now]),
): { session: TrainSet; conflicts: string[]; missing: number[] } {
  const mine = thingsIn(edited, isByGroup)
  const before = thingsIn(opened, isByGroup)
  const changed = changedFields(mine, before)

  const fields = changed.flatMap((thing) => FIELDS[thing] ?? [])
  const details: TrainSetDetails = {
    ...now.details,
    ...Object.fromEntries(fields.map((field) => [field, edited.details?.[field]])),
  }
  const known = new Map([...groupsOf(now), ...groupsOf(edited)].map(({ id, name }) => [id, name]))
  const groups = isByGroup
    ? [...known.keys()].flatMap(
        (id) => groupsOf(changed.includes(id) ? edited : now).find((group) => group.id === id) ?? [],
      )
    : (details.teamPlanGroups?.variants ?? [])
  // Each person may have deleted a different group, or both may have added a group C. A session can't have only one
  // group, or two of the same name, so the groups are then merged as a whole.
  if (isByGroup && (groups.length < 2 || new Set(groups.map(({ name }) => name)).size < groups.length))
    return mergedSession(edited, opened, now, false)
  const { coming, missing } = peopleFor(groups, edited, opened, now)

  const session: TrainSet = {
    ...now,
    date: changed.includes('日期') ? edited.date : now.date,
    ...(edited.engagedUsers && { engagedUsers: coming.map(([userId]) => Number(userId)) }),
    details: {
      ...details,
      // A session that was shown as skipped counts again on its new day.
      ...(changed.includes('日期') && opened.details?.planSkipped && { planSkipped: false }),
      teamPlanGroups: details.teamPlanGroups && {
        variants: groups,
        assignments: Object.fromEntries(coming) as Record<string, string>,
      },
    },
  }
  const conflicts = conflictingFields(mine, before, thingsIn(now, isByGroup)).map((thing) =>
    known.has(thing) ? `${known.get(thing)}的训练内容` : thing,
  )
  return { session, conflicts, missing }
}
