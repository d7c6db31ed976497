import { toEnvelope } from '../requests/envelope'
import { get, post, remove } from '../requests/requests'

export type ShareKind = 'activity' | 'calendar' | 'solo_plan' | 'team_plan' | 'conversation'

const linkPath = (token: string) => `/share-links/${encodeURIComponent(token)}`

/** Links that show something to people outside. */
export const shareApi = {
  createOrRefresh: async (kind: ShareKind, id: number | string, options: { allowTeamJoin?: boolean } = {}) =>
    toEnvelope<{ shareToken: string }>(await post(`/shares/${kind}/${id}`, options)),
  disable: async (kind: ShareKind, id: number | string) => toEnvelope(await remove(`/shares/${kind}/${id}`)),
  getPublic: async (token: string) => toEnvelope(await get(linkPath(token))),
  /** Whether the viewer can join the shared team plan. */
  planEligibility: (token: string) => get(`${linkPath(token)}/plan-eligibility`),
  joinTeamPlan: (token: string, groupId: string | null, inviteCode: string | null) =>
    post(`${linkPath(token)}/join-team-plan`, { groupId, inviteCode }),
}
