import type { TeamPlanVariant, TrainSet, TrainSetDetails } from '@/lib/api/records'
import { changedFields, conflictsOf, isSame, mergeFields } from '@/lib/form'
import { slotTimeLabel } from '@/training/plan/plan-pickers'
import { comparable } from '../run/task-nodes'
import { teamFormOf } from '../team-plan/team-form'
import { normalizedTask } from '../tree/stored-tree'
import { planFormOf } from './plan-form'

/** Two change one session at once: on two devices, or because both lead its team. */

/** What is changed as one thing, and the fields that hold it. A workout belongs to its sport. */
const FIELDS: Record<string, readonly (keyof TrainSetDetails)[]> = {
  时间: ['slot', 'scheduledTime'],
  地点: ['location'],
  开放到团队加入: ['openToTeamJoin'],
  名称: ['name'],
  说明: ['description'],
  训练内容: ['activityType', 'conditioningKind', 'trainTask', 'paceRange', 'teamPlanGroups'],
}

const groupsOf = ({ details }: TrainSet): readonly TeamPlanVariant[] =>
  details?.teamPlanGroups?.variants ?? []
const workoutOf = (details: TrainSetDetails | null | undefined) =>
  comparable(normalizedTask(details?.trainTask))

/** As its dialog reads it: nothing differs but what somebody has changed. */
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

/** Whoever comes to it */
export const readsTheSame = (one: TrainSet, other: TrainSet) => isSame(thingsIn(one), thingsIn(other))

/** By person, the group; empty where all run the same */
const placesIn = ({ engagedUsers, details }: TrainSet): Record<string, string | undefined> => ({
  ...Object.fromEntries((engagedUsers ?? []).map((userId) => [userId, ''])),
  ...details?.teamPlanGroups?.assignments,
})

/** Where all run the same, whoever comes has a place. */
const isPlace = (groups: readonly TeamPlanVariant[], place: string | undefined) =>
  groups.length ? groups.some(({ id }) => id === place) : place !== undefined

/**
 * Who comes, each with their group. Of a person the later word counts, unless it was said without knowing the earlier one:
 * they said no since it was opened, or were taken out. They are `missing`, and so is whose group is gone.
 */
function peopleFor(groups: readonly TeamPlanVariant[], edited: TrainSet, opened: TrainSet, now: TrainSet) {
  const [mine, before, theirs] = [placesIn(edited), placesIn(opened), placesIn(now)]
  const hasDeclined = (userId: number) =>
    now.declinedUsers?.includes(userId) && !opened.declinedUsers?.includes(userId)
  const isTakenOut = (userId: string) =>
    theirs[userId] === undefined && isPlace(groupsOf(now), before[userId])
  const wanted = Object.entries(mergeFields(mine, before, theirs)).filter(([, place]) => place !== undefined)
  const coming = wanted.filter(
    ([userId, place]) => isPlace(groups, place) && !hasDeclined(Number(userId)) && !isTakenOut(userId),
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
 * What was changed here, over the session as it stands now. Groups that all three know of are changed one by one, as long
 * as they run the same sport. `conflicts` names what both have changed.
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
  // Each took another one out, or both added a C: no session has one group alone, or two of one name.
  if (isByGroup && (groups.length < 2 || new Set(groups.map(({ name }) => name)).size < groups.length))
    return mergedSession(edited, opened, now, false)
  const { coming, missing } = peopleFor(groups, edited, opened, now)

  const session: TrainSet = {
    ...now,
    date: changed.includes('日期') ? edited.date : now.date,
    ...(edited.engagedUsers && { engagedUsers: coming.map(([userId]) => Number(userId)) }),
    details: {
      ...details,
      teamPlanGroups: details.teamPlanGroups && {
        variants: groups,
        assignments: Object.fromEntries(coming) as Record<string, string>,
      },
    },
  }
  const conflicts = conflictsOf(mine, before, thingsIn(now, isByGroup)).map((thing) =>
    known.has(thing) ? `${known.get(thing)}的训练内容` : thing,
  )
  return { session, conflicts, missing }
}
