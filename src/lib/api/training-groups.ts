import { get, post, put, remove } from '../requests/requests'
import { filled } from './forms'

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
  view: (teamId: number) =>
    filled(get<TrainingGroups>(`/team/${teamId}/training-groups`), 'groups', 'ungroupedUserIds'),
  create: (teamId: number, name: string, userIds: number[] = []) =>
    filled(
      post<TrainingGroups>(`/team/${teamId}/training-groups`, { name, userIds }),
      'groups',
      'ungroupedUserIds',
    ),
  rename: (teamId: number, groupId: number, name: string) =>
    filled(
      put<TrainingGroups>(`/team/${teamId}/training-groups/${groupId}`, { name }),
      'groups',
      'ungroupedUserIds',
    ),
  remove: (teamId: number, groupId: number) =>
    filled(
      remove<TrainingGroups>(`/team/${teamId}/training-groups/${groupId}`),
      'groups',
      'ungroupedUserIds',
    ),
  /** Without a group the members belong to none. */
  assign: (teamId: number, groupId: number | null, userIds: number[]) =>
    filled(
      put<TrainingGroups>(`/team/${teamId}/training-groups/assignment`, { groupId, userIds }),
      'groups',
      'ungroupedUserIds',
    ),
  setVisibility: (teamId: number, visibleToMembers: boolean) =>
    filled(
      put<TrainingGroups>(`/team/${teamId}/training-groups/visibility`, { visibleToMembers }),
      'groups',
      'ungroupedUserIds',
    ),
}
