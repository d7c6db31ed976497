/*
 * Reads and changes the training groups of one team over HTTP. Changes are typed to answer the
 * whole TrainingGroups just as `view` does, so a caller can replace what it holds with the answer
 * instead of patching single groups. Each answer passes through `readRecord` together with the
 * same GROUPS shape.
 */
import { get, post, put, remove } from '../requests/requests'
import { readRecord } from './forms'

export interface TrainingGroup {
  id: number
  name: string
  userIds: number[]
}

export interface TrainingGroups {
  groups: TrainingGroup[]
  ungroupedUserIds: number[]
  canManage: boolean
  /** If false, only managers see all groups. */
  visibleToMembers: boolean
  myGroupId: number | null
}

/**
 * Names the list fields of TrainingGroups, including the `userIds` inside each group. All calls
 * share it, so it has to keep matching the interface.
 */
const GROUPS = { groups: [{ userIds: [] }], ungroupedUserIds: [] } as const

/** A team's training groups, such as 快组 */
export const trainingGroupApi = {
  view: (teamId: number) => readRecord<TrainingGroups>(get(`/team/${teamId}/training-groups`), GROUPS),
  // Without `userIds` an empty list is sent, not a missing field.
  create: (teamId: number, name: string, userIds: number[] = []) =>
    readRecord<TrainingGroups>(post(`/team/${teamId}/training-groups`, { name, userIds }), GROUPS),
  rename: (teamId: number, groupId: number, name: string) =>
    readRecord<TrainingGroups>(put(`/team/${teamId}/training-groups/${groupId}`, { name }), GROUPS),
  // Inside the arrow function, `remove` is the imported request function, not this property, so it
  // doesn't call itself.
  remove: (teamId: number, groupId: number) =>
    readRecord<TrainingGroups>(remove(`/team/${teamId}/training-groups/${groupId}`), GROUPS),
  /** If `groupId` is null, the members are in no group afterwards. */
  assign: (teamId: number, groupId: number | null, userIds: number[]) =>
    readRecord<TrainingGroups>(
      put(`/team/${teamId}/training-groups/assignment`, { groupId, userIds }),
      GROUPS,
    ),
  setVisibility: (teamId: number, visibleToMembers: boolean) =>
    readRecord<TrainingGroups>(
      put(`/team/${teamId}/training-groups/visibility`, { visibleToMembers }),
      GROUPS,
    ),
}
