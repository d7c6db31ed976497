/*
 * Requests everything about teams: their details, photos, members, recruitment, invitations and
 * bot. Where the form of an answer varies or texts may be blank, `convertAnswer` passes it to a
 * reader such as `ownTeamsIn` or `membersIn`; elsewhere `readRecord` and `readList` just get the
 * lists that must be there. The readers work on plain data and share `privilegeOf` for roles. For
 * pictures, a finished URL takes precedence over one made from the stored object.
 */
import { personName } from '../person-name'
import { RefusedError } from '../requests/envelope'
import type { RequestOptions } from '../requests/http'
import { get, patch, post, put, remove, upload } from '../requests/requests'
import { convertAnswer, listOf, readList, readRecord } from './forms'
import { fillAvatarUrl, objectAccessUrl } from './objects'
import type { ObjectRef } from './records'

/** Most cache keys about a team begin with it and the team's id. */
export const TEAM_KEY = 'team'
/**
 * Doesn't begin with `TEAM_KEY`, so refreshing by one team's key leaves this list as it was. After
 * a change to a team's name or picture it has to be refreshed separately.
 */
export const ownTeamsKey = ['own-teams'] as const
/**
 * `teamKey(501, 'members')` is `['team', 501, 'members']`, so everything stored about a team can
 * be matched by its first two parts.
 */
export const teamKey = (teamId: number, ...part: unknown[]) => [TEAM_KEY, teamId, ...part] as const
/** Teams that look for runners, with the state of the runner's requests to join */
export const recruitingTeamsKey = ['found-teams'] as const

// ---- The records ----

export type TeamPrivilege = 'OWNER' | 'ADMIN' | 'MEMBER' | 'VIEWER'

/** A team that the runner belongs to */
export interface OwnTeam {
  id: number
  name: string
  avatarUrl?: string
  privilege: TeamPrivilege
  /** The runner's name in the team */
  groupNickname?: string | null
}

export interface TeamDetail {
  id: number
  name: string
  description?: string | null
  contact?: string | null
  avatarObject?: ObjectRef | null
  avatarUrl?: string | null
  openForJoinRequests?: boolean
}

export interface TeamMember {
  userId: number
  accountName: string
  groupNickname: string | null
  /** Their name in the team: `groupNickname`, or else `accountName` */
  username: string
  avatarUrl?: string
  avatarObject?: ObjectRef | null
  privilege: TeamPrivilege
}

/** A named group of members that can be chosen at once */
export interface ParticipantTag {
  id: number
  name: string
  userIds: number[]
}

export interface TeamPhoto {
  id: number
  description?: string | null
  photoObject?: ObjectRef | null
}

/** How a team presents itself to runners who are looking for one */
export interface TeamRecruitment {
  open: boolean
  pitch: string | null
  city: string | null
  contact: string | null
  tags: string[]
}

/**
 * Every field of the notice can be missing here, `tags` included. The calls that read these
 * records name no lists for `readList`, so check `tags` and `reasons` before use.
 */
export interface RecruitingTeam extends Partial<Omit<TeamRecruitment, 'open'>> {
  id: number
  name: string
  avatarObject?: ObjectRef | null
  coverPhotoObject?: ObjectRef | null
  description?: string | null
  memberCount?: number | null
  /** Why it is recommended */
  reasons?: string[]
  joinRequestStatus?: 'PENDING' | 'MEMBER' | null
}

export interface JoinRequest {
  id: number
  requesterId: number
  requesterName: string | null
  intro?: string | null
  note?: string | null
  status?: 'PENDING' | 'APPROVED' | 'REJECTED' | null
}

export interface TeamInvitation {
  id: number
  teamId: number
  invitor: number
  invitee: number
  status: string
}

/** Anybody who has the code can join without approval. */
export interface TeamInviteCode {
  code: string | null
  useCount: number
}

export interface InvitingTeam {
  teamId: number
  name: string
  memberCount: number
  description?: string | null
  avatarObject?: ObjectRef | null
  alreadyMember: boolean
}

/**
 * All three names can be missing, so only `id` can be relied on to tell people apart.
 */
export interface FoundUser {
  id: number
  username?: string | null
  name?: string | null
  nickname?: string | null
}

// ---- Reading the service's answers ----

interface Membership {
  user?: {
    id: number
    name?: string | null
    nickname?: string | null
    avatarUrl?: string
    avatarObject?: ObjectRef | null
  }
  role?: string | null
  groupNickname?: string | null
}

/** Some services send the word `string`, `null` or `undefined` instead of an empty text. */
const isBlank = (text: unknown) =>
  typeof text !== 'string' || /^(?:string|null|undefined)?$/i.test(text.trim())

/**
 * Reduces the roles that services send, in English or Chinese, to four privileges. Case doesn't
 * matter, and the English words may be part of a longer one: `team_admin` gives `ADMIN` and
 * `Leader` gives `OWNER`. The Chinese words must match as a whole.
 */
function privilegeOf(role: string | null | undefined): TeamPrivilege {
  const text = (role ?? '').toUpperCase()
  // Tested first, so a role that contains both `OWNER` and `ADMIN` counts as the owner's.
  if (/OWNER|LEADER/.test(text) || text === '群主') return 'OWNER'
  if (text.includes('ADMIN') || text === '管理员') return 'ADMIN'
  // Whatever is left, a missing or unknown role included, becomes `MEMBER`.
  return text.includes('VIEWER') ? 'VIEWER' : 'MEMBER'
}

/**
 * Flattens a membership into the form of a finished member record. A user with id 7, nickname `he`
 * and the team nickname ` 小禾 ` gets the `accountName` `he` and both `groupNickname` and `username`
 * `小禾`.
 */
function memberFrom({ user, role, groupNickname }: Membership): TeamMember {
  const { id, name, nickname, avatarUrl, avatarObject } = user ?? ({} as Partial<NonNullable<typeof user>>)
  // Somebody without any name is still shown as something: id 7 gives `用户7`.
  const accountName = personName({ nickname, name }) || `用户${id}`
  // The `||` turns a nickname of nothing but spaces into null. That matters for `username` below,
  // where `??` passes over null but would keep an empty text.
  const ofTeam = groupNickname?.trim() || null
  return {
    userId: id!,
    accountName,
    groupNickname: ofTeam,
    username: ofTeam ?? accountName,
    avatarUrl: avatarUrl || objectAccessUrl(avatarObject) || undefined,
    avatarObject,
    privilege: privilegeOf(role),
  }
}

/** Services send either finished `TeamMember` records or memberships. */
export const membersIn = (data: unknown): TeamMember[] =>
  listOf<Membership | TeamMember>(data).map((entry) =>
    'userId' in entry
      ? {
          ...entry,
          accountName: entry.accountName || entry.username,
          avatarUrl: entry.avatarUrl || objectAccessUrl(entry.avatarObject) || undefined,
        }
      : memberFrom(entry),
  )

/** A team always has members, so an empty list means that the answer is missing. */
function someMembersIn(data: unknown): TeamMember[] {
  const members = membersIn(data)
  // Makes `getTeamMembers` fail instead of yielding an empty list that callers could take for a
  // real answer.
  if (!members.length) throw new RefusedError('')
  return members
}

/**
 * Here the team's fields and the runner's role stand side by side in one record, whereas a
 * `Membership` nests the user.
 */
type OwnTeamRecord = Pick<TeamDetail, 'id' | 'name' | 'avatarObject' | 'avatarUrl'> & {
  role?: string | null
  groupNickname?: string | null
}
/**
 * `listOf` finds the entries in a list, a page or a page within a list, and none in null. Entries
 * without a finite id or a real name are dropped, for example `{ id: 502, name: 'null' }`. An
 * empty result is valid here, unlike for members, since a runner may have no team.
 */
export const ownTeamsIn = (data: unknown): OwnTeam[] =>
  listOf<OwnTeamRecord>(data)
    .filter(({ id, name }) => Number.isFinite(id) && !isBlank(name))
    .map(({ id, name, avatarObject, avatarUrl, role, groupNickname }) => ({
      id,
      name,
      avatarUrl: avatarUrl || objectAccessUrl(avatarObject) || undefined,
      privilege: privilegeOf(role),
      groupNickname,
    }))

function detailFrom(team: TeamDetail): TeamDetail {
  // Its result isn't used, so it has to work on the record itself, and it must run before the
  // spread below copies the fields.
  fillAvatarUrl(team)
  const { name, description, contact } = team
  // A blank name becomes an empty text and not null, because `name` is required in `TeamDetail`. A
  // description of `undefined`, sent as a word, becomes null.
  return {
    ...team,
    name: isBlank(name) ? '' : name,
    description: isBlank(description) ? null : description,
    contact: isBlank(contact) ? null : contact,
  }
}

/**
 * Builds the form for new and for changed photos. Without a file it holds only the metadata, so a
 * description can change while the picture stays. `JSON.stringify` leaves out undefined fields,
 * such as a description that wasn't given.
 */
function photoForm(metadata: object, file?: File | null) {
  const form = new FormData()
  // The blob gives this part its own content type, `application/json`. A plain string would be
  // sent as an ordinary text field.
  form.append('metadata', new Blob([JSON.stringify(metadata)], { type: 'application/json' }), 'metadata.json')
  if (file) form.append('file', file, file.name)
  return form
}
function fileForm(file: File) {
  const form = new FormData()
  form.append('file', file, file.name)
  return form
}

const tagsOf = (teamId: number) => `/team/${teamId}/participant-tags`

export const teamApi = {
  // ---- Teams ----
  getUserTeams: (userId: number) => convertAnswer(get(`/user/${userId}/teams`), ownTeamsIn),
  createTeam: (team: { name: string; contact: string; description?: string; city?: string }) =>
    // Without an id it isn't certain that the team was created.
    convertAnswer(post<TeamDetail>('/team', team), (made) => (Number.isFinite(made?.id) ? made : null!)),
  // A missing answer is passed on as it is, because `detailFrom` needs a record to read from.
  getTeam: (teamId: number) =>
    convertAnswer(get<TeamDetail>(`/team/${teamId}`), (team) => team && detailFrom(team)),
  updateTeam: (teamId: number, changes: { name: string; description: string }) =>
    put(`/team/${teamId}`, changes),
  deleteTeam: (teamId: number) => remove(`/team/${teamId}`),
  // The answer doesn't go through `detailFrom`, so don't count on its texts being tidied as they
  // are in `getTeam`.
  uploadTeamAvatar: (teamId: number, file: File) =>
    upload<TeamDetail>(`/team/${teamId}/avatar`, fileForm(file)),
  deleteTeamAvatar: (teamId: number) => remove(`/team/${teamId}/avatar`),

  getTeamPhotos: (teamId: number) => readList<TeamPhoto>(get(`/team/${teamId}/photos`)),
  // New and changed photos share one path. A `teamId` in the metadata and the default method add a
  // photo; a `photoId` and `PUT` change an existing one.
  uploadTeamPhoto: (teamId: number, file: File, description?: string) =>
    upload('/team/photo', photoForm({ teamId, description }, file)),
  updateTeamPhoto: (photoId: number, description: string, file?: File) =>
    upload('/team/photo', photoForm({ photoId, description }, file), { method: 'PUT' }),
  deleteTeamPhoto: (photoId: number) => remove(`/team/photo/${photoId}`),

  // ---- Members ----
  getTeamMembers: (teamId: number) => convertAnswer(get(`/team/${teamId}/members`), someMembersIn),
  // Despite its name, `ids` holds pairs of a member and the new privilege, so one request can give
  // different members different ones.
  batchUpdatePrivilege: (teamId: number, ids: { id: number; privilege: TeamPrivilege }[]) =>
    put(`/team/${teamId}/member/privilege`, { ids }),
  transferOwnership: (teamId: number, userId: number) => put(`/team/${teamId}/owner`, { userId }),
  // The ids travel in `data` and not in the path, so one request removes several members.
  batchDeleteMembers: (teamId: number, userIds: number[]) =>
    remove(`/team/${teamId}/member`, { data: { userIds } }),
  getTeamMemberRemarks: (teamId: number) =>
    readList<{ userId: number; remark: string }>(get(`/team/${teamId}/member-remarks`)),
  // The path says `members` here but `member` for privileges and removal, so the two can't share a
  // helper as they are.
  updateTeamMemberRemark: (teamId: number, userId: number, remark: string) =>
    put(`/team/${teamId}/members/${userId}/remark`, { remark }),
  updateMyGroupNickname: (teamId: number, groupNickname: string) =>
    put(`/team/${teamId}/my-group-nickname`, { groupNickname }),
  getParticipantTags: (teamId: number) => readList<ParticipantTag>(get(tagsOf(teamId)), { userIds: [] }),
  createParticipantTag: (teamId: number, tag: Omit<ParticipantTag, 'id'>) =>
    readRecord<ParticipantTag>(post(tagsOf(teamId), tag), { userIds: [] }),
  deleteParticipantTag: (teamId: number, tagId: number) => remove(`${tagsOf(teamId)}/${tagId}`),

  // ---- Finding and joining ----
  recommendTeams: (limit?: number) =>
    readList<RecruitingTeam>(get('/teams/recommendations', { params: { limit } })),
  searchOpenTeams: (keyword: string) =>
    readList<RecruitingTeam>(get('/teams/search', { params: { keyword } })),
  getTeamRecruitment: (teamId: number) =>
    readRecord<TeamRecruitment>(get(`/team/${teamId}/recruitment`), { tags: [] }),
  saveTeamRecruitment: (teamId: number, notice: TeamRecruitment) =>
    readRecord<TeamRecruitment>(put(`/team/${teamId}/recruitment`, notice), { tags: [] }),
  // The default makes the body an empty object when the runner writes nothing.
  submitJoinRequest: (teamId: number, request: { intro?: string; note?: string } = {}) =>
    post(`/team/${teamId}/join-requests`, request),
  /** Only requests that wait for an answer */
  getJoinRequests: (teamId: number) =>
    convertAnswer(get(`/team/${teamId}/join-requests`), (data) =>
      listOf<JoinRequest>(data).filter(({ status }) => !status || status === 'PENDING'),
    ),
  // Takes the id of the request, not of the team or the runner, as `getJoinRequests` lists it.
  approveJoinRequest: (requestId: number) => patch(`/team/join-request/${requestId}/approve`),
  rejectJoinRequest: (requestId: number) => patch(`/team/join-request/${requestId}/reject`),

  // Reading, resetting and disabling the code share one path and differ only in the method.
  getTeamInviteCode: (teamId: number) => get<TeamInviteCode>(`/team/${teamId}/invite-code`),
  resetTeamInviteCode: (teamId: number) => post<TeamInviteCode>(`/team/${teamId}/invite-code`),
  disableTeamInviteCode: (teamId: number) => remove(`/team/${teamId}/invite-code`),
  previewTeamInviteCode: (code: string, options?: RequestOptions) =>
    post<InvitingTeam>('/team/invite-code/preview', { code }, options),
  // `alreadyMember` lets the caller tell a new member from somebody who was in the team before.
  joinTeamByInviteCode: (code: string) =>
    post<Pick<InvitingTeam, 'teamId' | 'name' | 'alreadyMember'>>('/team/invite-code/join', { code }),

  searchUserByUsername: (username: string) =>
    readList<FoundUser>(get('/user/search', { params: { username } })),
  // `invitee` is a user's id, as found with `searchUserByUsername`. The service expects a list in
  // `content`, even for one person.
  sendTeamInvite: (teamId: number, invitee: number) =>
    post(`/team/${teamId}/invitations`, { content: [{ invitee }] }),
  getTeamInvitations: (teamId: number) => readList<TeamInvitation>(get(`/team/${teamId}/invitations`)),
  acceptInvitation: (invitationId: number) => patch(`/team/invitation/${invitationId}/accept`, {}),
  rejectInvitation: (invitationId: number) => patch(`/team/invitation/${invitationId}/reject`, {}),
  withdrawInvitation: (invitationId: number) => patch(`/team/invitation/${invitationId}/withdraw`),

  // ---- The team's bot in QQ groups ----
  getQqBotAuthorizationStatus: (teamId: number) =>
    get<{ activeAuthorizationCount: number }>(`/teams/${teamId}/qq-bot`),
  // The code expires at `expiresAt`, so a command that is still on screen after that has to be
  // requested anew.
  createQqBotBindingCode: (teamId: number) =>
    post<{ code: string; bindCommand: string; expiresAt: string }>(`/teams/${teamId}/qq-bot/binding-codes`),
  // Withdraws the team's authorizations all at once and takes no id for a single group. The bot's
  // paths begin with `/teams`, not `/team`.
  revokeAllQqBotAuthorizations: (teamId: number) => remove(`/teams/${teamId}/qq-bot/authorizations`),
}
