import type { ApiEnvelope } from '../requests/envelope'
import { background, get, post, remove, upload } from '../requests/requests'

export interface OwnTeam {
  id: number
  name: string
}

export interface TeamMember {
  userId: number
  /** As the team calls them */
  username: string
}

/** Members who often train together */
export interface ParticipantTag {
  id: number
  name: string
  userIds: number[]
}

interface Membership {
  user: { id: number; name?: string | null; nickname?: string | null }
  groupNickname?: string | null
}

const memberFrom = ({ user, groupNickname }: Membership): TeamMember => ({
  userId: user.id,
  username: groupNickname?.trim() || user.nickname || user.name || `用户${user.id}`,
})

async function getTeamMembers(teamId: number): Promise<ApiEnvelope<TeamMember[]>> {
  const answer = await get<TeamMember[] | { content: Membership[] } | null>(`/team/${teamId}/members`)
  const { data } = answer
  return { ...answer, data: Array.isArray(data) ? data : (data?.content ?? []).map(memberFrom) }
}

const tagsOf = (teamId: number) => `/team/${teamId}/participant-tags`

export const teamApi = {
  getUserTeams: (userId: number) => get<OwnTeam[]>(`/user/${userId}/teams`),
  getTeamMembers,
  getParticipantTags: (teamId: number) => get<ParticipantTag[]>(tagsOf(teamId)),
  createParticipantTag: (teamId: number, tag: Omit<ParticipantTag, 'id'>) =>
    post<ParticipantTag>(tagsOf(teamId), tag),
  deleteParticipantTag: (teamId: number, tagId: number) => remove(`${tagsOf(teamId)}/${tagId}`),
  uploadDiscussionAttachment(teamId: number, file: File) {
    const form = new FormData()
    form.append('file', file, file.name)
    return upload<{ id: number }>(`/team/${teamId}/discussion/attachments`, form, background)
  },
  createDiscussionMessage: (
    teamId: number,
    message: { body: string | null; clientRequestId: string; attachmentIds?: number[] },
  ) => post(`/team/${teamId}/discussion/messages`, message, background),
}
