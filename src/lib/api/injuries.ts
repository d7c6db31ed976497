import type { DateKey } from '../time'
import { get, post, put, remove } from '../requests/requests'
import { readList, readRecord } from './forms'
import type { PainTrend } from './status'

// ---- The records ----

/** How the runner trains with the injury; `RECOVERED`: it has healed. */
export type InjuryStatus = 'NORMAL' | 'REDUCED' | 'STOPPED' | 'RECOVERED'

/** Fields with a fixed choice of values; each has a row with its codes in `INJURY_FIELDS`. */
export interface InjuryChoices {
  injuryType: string | null
  painKinds: string[]
  impact: string | null
  painTiming: string[]
  onset: string | null
  medical: string | null
  treatments: string[]
}

/** What is entered about an injury; region and side have the codes of `INJURY_OPTIONS`. */
export interface InjuryProfile extends InjuryChoices {
  /** The site as text, such as 左小腿 · 小腿肚; up to 40 characters */
  bodySite: string
  bodyRegion: string | null
  bodyPart: string | null
  side: string | null
  /** 0 to 10 */
  painScore: number | null
  /** Up to 120 characters */
  diagnosis: string | null
  /** Up to 200 characters */
  note: string | null
}

export interface InjuryPayload extends InjuryProfile {
  status: Exclude<InjuryStatus, 'RECOVERED'>
  startedOn: DateKey | null
  withProfile: true
}

export interface InjuryEvent {
  id: number
  kind: 'OPENED' | 'STATUS' | 'ACK' | 'NOTE' | 'CHECKIN' | 'DISMISS'
  fromStatus?: InjuryStatus | null
  toStatus?: InjuryStatus | null
  text?: string | null
  /** 0 to 10; only in CHECKIN and OPENED events */
  painScore?: number | null
  trend?: PainTrend | null
  authorId?: number | null
  authorName?: string | null
  createdAt?: string | null
}

/** What the runner reported after an activity: pain at the injury's site, or no pain */
export interface InjuryPainReport {
  trainResultId: number
  activityDate?: string | null
  painPresent: boolean
  painLocations?: string[] | null
  /** 1 to 3 */
  painSeverity?: number | null
  painKind?: string | null
  painImpact?: string | null
}

/** Empty fields may be missing. */
export interface InjuryRecord extends Partial<Omit<InjuryProfile, 'bodySite'>> {
  id: number
  userId: number
  userName?: string | null
  bodySite: string
  status: InjuryStatus
  startedOn: DateKey
  recoveredOn?: DateKey | null
  dayCount: number
  canEdit?: boolean
  /** For viewers other than the runner: whether they may reply and change the training status */
  canRespond?: boolean
  canDelete?: boolean
  acknowledgedByMe?: boolean
  events?: InjuryEvent[] | null
  painReports?: InjuryPainReport[] | null
}

/** What the service suggests about injuries after an activity */
export interface InjurySuggestion {
  kind: 'NONE' | 'OPEN' | 'ATTACHED' | 'RESUME' | 'RECOVER'
  reason?: string | null
  bodySite?: string | null
  painDates?: DateKey[] | null
  status?: InjuryStatus | null
  startedOn?: DateKey | null
  injuryId?: number | null
}

// ---- Injuries in a team ----

export interface TeamInjury {
  /** `awaitingResponse`: the runner has reported something to which nobody has responded yet. */
  injury: InjuryRecord & { awaitingResponse?: boolean | null }
  trainingGroupName?: string | null
  raceName?: string | null
  raceInDays?: number | null
}

export interface TeamInjuryBoard {
  canView: boolean
  sharedMemberCount: number
  memberCount: number
  items: TeamInjury[]
  recentlyRecovered: TeamInjury[]
}

/** One of a team's managers, and whether they may see the team's list of injuries */
export interface HealthAccessGrant {
  userId: number
  name: string
  role: string
  allowed: boolean
}

/** Cache keys of a runner's injuries begin with it. Suggestions, sharing and a team's list have keys of their own. */
export const injuriesKey = ['injuries'] as const
export const ownInjuriesKey = [...injuriesKey, 'mine'] as const
export const injuryKey = (injuryId: number) => [...injuriesKey, injuryId] as const
export const injurySuggestionsKey = ['injury-suggestion'] as const

// ---- Who sees injuries ----

/** A team, and what its members see of the runner's injuries */
export interface InjurySharingTeam {
  teamId: number
  teamName: string
  teammateCount?: number | null
  /** The members who may reply and change the training status; the captain has the role `OWNER`. */
  viewers?: { name: string; role: string }[] | null
  shared: boolean
  /** `ADMINS`: only the `viewers` see the injuries. Runners can keep this, but no longer choose it. */
  scope?: string | null
  /** The runner hasn't decided for this team yet. */
  needsAsk?: boolean | null
}

export interface InjurySharing {
  teams: InjurySharingTeam[]
}

/** All cache keys about sharing the runner's health data begin with it. */
export const HEALTH_SHARING_KEY = 'health-sharing'
export const injurySharingKey = [HEALTH_SHARING_KEY, 'injuries'] as const

export const injuryApi = {
  listMine: (includeRecovered = true) =>
    readList<InjuryRecord>(get('/injuries', { params: { includeRecovered } })),
  create: (injury: InjuryPayload) => post<InjuryRecord>('/injuries', injury),
  detail: (injuryId: number) => get<InjuryRecord>(`/injuries/${injuryId}`),
  updateDetails: (injuryId: number, details: InjuryPayload) =>
    put<InjuryRecord>(`/injuries/${injuryId}`, details),
  updateStatus: (injuryId: number, status: InjuryStatus) =>
    put<InjuryRecord>(`/injuries/${injuryId}/status`, { status }),
  addNote: (injuryId: number, text: string) => post<InjuryRecord>(`/injuries/${injuryId}/notes`, { text }),
  acknowledge: (injuryId: number) => post<InjuryRecord>(`/injuries/${injuryId}/ack`),
  dismissPrompt: (injuryId: number, prompt: string) => post(`/injuries/${injuryId}/dismiss`, { prompt }),
  remove: (injuryId: number) => remove(`/injuries/${injuryId}`),
  suggestion: (trainResultId: number) =>
    get<InjurySuggestion | null>('/injuries/suggestion', { params: { trainResultId } }),

  sharing: () => readRecord<InjurySharing>(get('/injuries/sharing'), { teams: [] }),
  setSharing: (teamId: number, shared: boolean, scope?: string) =>
    readRecord<InjurySharing>(
      put(`/team/${teamId}/health-sharing`, undefined, {
        params: { shared, scope: scope || undefined },
      }),
      { teams: [] },
    ),

  teamBoard: (teamId: number) =>
    readRecord<TeamInjuryBoard>(get(`/team/${teamId}/injuries`), { items: [], recentlyRecovered: [] }),
  listForMember: (teamId: number, userId: number, includeRecovered = true) =>
    readList<InjuryRecord>(
      get(`/team/${teamId}/members/${userId}/injuries`, {
        params: { includeRecovered },
      }),
    ),
  createForMember: (teamId: number, userId: number, injury: InjuryPayload) =>
    post<InjuryRecord>(`/team/${teamId}/members/${userId}/injuries`, injury),
  healthAccess: (teamId: number) => readList<HealthAccessGrant>(get(`/team/${teamId}/health-access`)),
  setHealthAccess: (teamId: number, userId: number, allowed: boolean) =>
    put<HealthAccessGrant[] | null>(`/team/${teamId}/health-access/${userId}`, undefined, {
      params: { allowed },
    }),
}
