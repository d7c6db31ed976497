import { toEnvelope } from '../requests/envelope'
import { backgroundOptions, get, post, remove, wrapInEnvelope } from '../requests/requests'
import type { ChatMessage } from './coach'
import { addMissingLists, convertAnswer } from './forms'
import type { DateKey } from '../time'
import type { TaskTargetValue, TrainSetDetails } from './records'

export type ShareKind = 'activity' | 'calendar' | 'solo_plan' | 'team_plan' | 'conversation'

/** An activity as a link shows it, with the figures that the runner chose */
export interface ActivityShareSnapshot {
  name?: string
  activityType?: string
  /** The activity's day, or the moment when it started */
  date?: string
  distanceKm?: number
  durationSeconds?: number
  paceSecondsPerKm?: number
  avgBpm?: number
  elevationGainMeters?: number
  avgCadence?: number
  routePolyline?: string
  caption?: string
  ownerName?: string
  /** What to show, in this order */
  fields?: string[]
}

export interface SharedCalendarSnapshot {
  title?: string | null
  dateFrom: DateKey
  dateTo: DateKey
  plans?: (Pick<
    TrainSetDetails,
    'name' | 'description' | 'purpose' | 'activityType' | 'paceRange' | 'slot'
  > & { date: DateKey; target?: TaskTargetValue | null; done?: boolean })[]
  sessions?: {
    date: DateKey
    distanceKm?: number | null
    durationSeconds?: number | null
    activityType?: string | null
    dominantPurpose?: string | null
  }[]
}

/** The session's version for one of its groups */
export interface SharedPlanGroup {
  id: string
  name: string
  details: TrainSetDetails
}

/** A planned session, without its participants */
export interface PlanShareSnapshot {
  sourceType: 'TEAM_PLAN' | 'SOLO_PLAN'
  /** Null if the session was cancelled, or if the runner who shared it has left the team */
  date: DateKey | null
  details: TrainSetDetails
  groups?: readonly SharedPlanGroup[]
}

/** A shared team session, and whether the visitor can join it */
export interface PlanShareEligibility {
  joinable: boolean
  alreadyParticipant: boolean
  /** The visitor is in the team already. */
  member: boolean
  /** The session has groups, and whoever joins chooses one. */
  groupMode: boolean
  selectedGroupId?: string | null
  /** Only for a visitor whom the link also lets into the team */
  inviteCode?: string | null
  teamId?: number | null
  teamTrainSetId?: number | null
  sessionDate?: DateKey | null
  activity?: {
    teamName: string
    date: DateKey
    time?: string | null
    location?: string | null
    deadline?: string | null
    goingCount: number
  } | null
  /** The names in `members` are only sent to members of the team. */
  groups?: readonly (SharedPlanGroup & { members?: readonly string[] | null })[]
}

/** What a link shows to anybody */
export type PublicShare = {
  title: string | null
  createdAt: string | null
  updatedAt: string | null
} & (
  | { kind: 'ACTIVITY'; snapshot: ActivityShareSnapshot }
  | { kind: 'CALENDAR'; snapshot: SharedCalendarSnapshot }
  | { kind: 'TEAM_PLAN' | 'SOLO_PLAN'; snapshot: PlanShareSnapshot }
  | { kind: 'CONVERSATION'; snapshot: { messages: ChatMessage[] } }
)

export interface ActivityShareOptions {
  fields: string[]
  caption?: string
  showName: boolean
  hideRouteEnds: boolean
}

/**
 * Call it before the shared thing is deleted or made private, or its link might stay open. Usually there is no link, so
 * failures are ignored.
 */
export const disableShareLink = (kind: ShareKind, id: number) => shareApi.disable(kind, id).catch(() => {})

const linkPath = (token: string) => `/share-links/${encodeURIComponent(token)}`

/** Links with which runners show something to anybody */
export const shareApi = {
  createOrRefresh: async <Snapshot = unknown>(
    kind: ShareKind,
    id: number | string,
    options: { allowTeamJoin?: boolean } | ActivityShareOptions = {},
  ) => toEnvelope<{ shareToken: string; snapshot?: Snapshot }>(await post(`/shares/${kind}/${id}`, options)),
  disable: async (kind: ShareKind, id: number | string) => toEnvelope(await remove(`/shares/${kind}/${id}`)),
  getPublic: (token: string) =>
    convertAnswer(wrapInEnvelope<PublicShare>(get(linkPath(token))), (share) =>
      share?.kind === 'CONVERSATION'
        ? addMissingLists<typeof share>(share, { snapshot: { messages: [{ formAnswer: { answers: [] } }] } })
        : share,
    ),
  /** Whether the visitor can join the shared team session */
  planEligibility: (token: string) => get<PlanShareEligibility>(`${linkPath(token)}/plan-eligibility`),
  joinTeamPlan: (token: string, groupId: string | null, inviteCode: string | null) =>
    post(`${linkPath(token)}/join-team-plan`, { groupId, inviteCode }),
}

interface MiniProgramLink {
  available: boolean
  link?: string | null
}
const inBackground = { ...backgroundOptions, timeout: 8000 }

/** Links that open a shared session or a sign-up in the messaging platform's mini-program */
export const miniProgramLinkApi = {
  plan: (token: string) =>
    get<MiniProgramLink>('/mini-program/links/plan', { params: { token }, ...inBackground }),
  signup: (teamId: number, messageId: number, code?: string | null) =>
    get<MiniProgramLink>('/mini-program/links/signup', {
      params: { teamId, messageId, code: code || undefined },
      ...inBackground,
    }),
}
