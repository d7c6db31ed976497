import { get, post, put, remove } from './requests'

/** Injury records, and who in a team may see them. */
export const injuryApi = {
  listMine: (includeRecovered = true) => get('/injuries', { params: { includeRecovered } }),
  create: (injury: object) => post('/injuries', injury),
  detail: (injuryId: number) => get(`/injuries/${injuryId}`),
  updateDetails: (injuryId: number, details: object) => put(`/injuries/${injuryId}`, details),
  updateStatus: (injuryId: number, status: string) => put(`/injuries/${injuryId}/status`, { status }),
  addNote: (injuryId: number, text: string) => post(`/injuries/${injuryId}/notes`, { text }),
  acknowledge: (injuryId: number) => post(`/injuries/${injuryId}/ack`),
  dismissPrompt: (injuryId: number, prompt: string) => post(`/injuries/${injuryId}/dismiss`, { prompt }),
  remove: (injuryId: number) => remove(`/injuries/${injuryId}`),
  /** What an activity hints at. */
  suggestion: (trainResultId: number) => get('/injuries/suggestion', { params: { trainResultId } }),

  sharing: () => get('/injuries/sharing'),
  setSharing: (teamId: number, shared: boolean, scope?: string) =>
    put(`/team/${teamId}/health-sharing`, undefined, { params: { shared, scope: scope || undefined } }),

  teamBoard: (teamId: number) => get(`/team/${teamId}/injuries`),
  listForMember: (teamId: number, userId: number, includeRecovered = true) =>
    get(`/team/${teamId}/members/${userId}/injuries`, { params: { includeRecovered } }),
  createForMember: (teamId: number, userId: number, injury: object) =>
    post(`/team/${teamId}/members/${userId}/injuries`, injury),
  healthAccess: (teamId: number) => get(`/team/${teamId}/health-access`),
  setHealthAccess: (teamId: number, userId: number, allowed: boolean) =>
    put(`/team/${teamId}/health-access/${userId}`, undefined, { params: { allowed } }),
}
