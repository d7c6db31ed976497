import { get, post, put, remove } from '../requests/requests'

/** A team's groups by level; each follows its own version of the team's sessions. */
export const trainingGroupApi = {
  view: (teamId: number) => get(`/team/${teamId}/training-groups`),
  create: (teamId: number, name: string, userIds: number[] = []) =>
    post(`/team/${teamId}/training-groups`, { name, userIds }),
  rename: (teamId: number, groupId: number, name: string) =>
    put(`/team/${teamId}/training-groups/${groupId}`, { name }),
  remove: (teamId: number, groupId: number) => remove(`/team/${teamId}/training-groups/${groupId}`),
  /** Without a group the members belong to none. */
  assign: (teamId: number, groupId: number | null, userIds: number[]) =>
    put(`/team/${teamId}/training-groups/assignment`, { groupId, userIds }),
  setVisibility: (teamId: number, visibleToMembers: boolean) =>
    put(`/team/${teamId}/training-groups/visibility`, { visibleToMembers }),
}
