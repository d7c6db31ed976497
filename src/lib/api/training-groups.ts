import { get, post, put, remove } from '../requests/requests'

export interface TrainingGroup {
  id: number
  name: string
  userIds: number[]
}

export interface TrainingGroups {
  groups: TrainingGroup[]
  ungroupedUserIds: number[]
  canManage: boolean
  /** Otherwise each member sees only their own. */
  visibleToMembers: boolean
  myGroupId: number | null
}

/** A team's groups by level; each follows its own version of the team's sessions. */
export const trainingGroupApi = {
  view: (teamId: number) => get<TrainingGroups>(`/team/${teamId}/training-groups`),
  create: (teamId: number, name: string, userIds: number[] = []) =>
    post<TrainingGroups>(`/team/${teamId}/training-groups`, { name, userIds }),
  rename: (teamId: number, groupId: number, name: string) =>
    put<TrainingGroups>(`/team/${teamId}/training-groups/${groupId}`, { name }),
  remove: (teamId: number, groupId: number) =>
    remove<TrainingGroups>(`/team/${teamId}/training-groups/${groupId}`),
  /** Without a group the members belong to none. */
  assign: (teamId: number, groupId: number | null, userIds: number[]) =>
    put<TrainingGroups>(`/team/${teamId}/training-groups/assignment`, { groupId, userIds }),
  setVisibility: (teamId: number, visibleToMembers: boolean) =>
    put<TrainingGroups>(`/team/${teamId}/training-groups/visibility`, { visibleToMembers }),
}
