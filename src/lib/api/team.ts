import { get, post, upload } from './requests'

export interface OwnTeam {
  id: number
  name: string
}

export const teamApi = {
  getUserTeams: (userId: number) => get<OwnTeam[]>(`/user/${userId}/teams`),
  uploadDiscussionAttachment(teamId: number, file: File) {
    const form = new FormData()
    form.append('file', file, file.name)
    return upload<{ id: number }>(`/team/${teamId}/discussion/attachments`, form)
  },
  createDiscussionMessage: (
    teamId: number,
    message: { body: string | null; clientRequestId: string; attachmentIds?: number[] },
  ) => post(`/team/${teamId}/discussion/messages`, message),
}
