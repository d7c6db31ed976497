import type { DateKey } from '../time'
import { readList } from './forms'
import type { JobQueue } from './jobs'
import type { AiPlanSession } from './plan-sessions'
import type { TrainSetDetails } from './records'
import { backgroundOptions, get, patch, post, put, remove } from '../requests/requests'
import { TRAINING_KEY } from './schedule'
import { bodyKey } from './status'

/** Plans that the coach makes, and easier days that he offers */

/** A day of a plan that the coach has drafted. An AI writes it, so a field may be missing or hold anything. */
export interface PlanDraftDay {
  date?: unknown
  isRestDay?: unknown
  sessions?: unknown
  [more: string]: unknown
}

/** A long plan that the coach made, or sessions that he drafted in a conversation */
export interface GeneratedPlanRecord {
  id: number
  /** DRAFT, APPLIED or REJECTED; if missing, DRAFT */
  status?: string | null
  /** PERSONAL or TEAM; if missing, PERSONAL */
  scopeType?: string | null
  /** For a team's plan: the team, and whether the runner may apply, reject or undo the plan */
  teamId?: number | null
  teamName?: string | null
  canManage?: boolean | null
  /** Whether the runner can still use `undoGeneratedPlan` */
  canUndo?: boolean | null
  planResultJson?: Record<string, unknown> | null
  satisfactionSubmitted?: boolean | null
}

/** One version of one of the runner's plans */
export interface PlanVersion {
  id: number
  /** The same for all versions of one long plan, which is made block by block */
  arcKey?: string | null
  /** The weeks of the long plan that this version covers. A missing first week means 1. */
  firstWeekNumber?: number | null
  lastWeekNumber?: number | null
  weekCount?: number | null
  arcWeeks?: number | null
  startDate?: DateKey | null
  raceDate?: DateKey | null
  raceProject?: string | null
  /** For a plan without a race */
  goal?: string | null
  createdAt?: string | null
  applied?: boolean | null
  latest?: boolean | null
  latestInSegment?: boolean | null
  satisfactionSubmitted?: boolean | null
}

/** What the runner can and wants to do on one weekday */
export interface PlanDayProfile {
  trainable: boolean
  maxSessions: number
  preferredTags?: string[]
  interSessionGapHours?: number
  venue?: string
  maxDurationMin?: number
}

/** What the runner wants from a plan. Requests for a further block also have fields about the plan so far. */
export interface PlanRequest {
  startDate: DateKey
  raceDate?: DateKey
  raceProject?: string
  goal?: string
  goalWeeks?: number
  weeklyTrainableDays: number
  reasoningEffort?: string
  targetPaceSecPerKm?: number
  availableWeekdays?: number[]
  qualityWeekdays?: number[]
  dayProfiles?: Record<number, PlanDayProfile>
  analyzeHistory?: boolean
  wantsEliteCasebook?: boolean
  wantsCrossTraining?: boolean
  wantsPlyometric?: boolean
  wantsCore?: boolean
  wantsStrength?: boolean
  wantsTechnique?: boolean
  wantsMetcon?: boolean
  wantsMobility?: boolean
  [ofNextBlock: string]: unknown
}

/** How a block of a plan went, and what would come after it */
export interface BlockCompletion {
  raceInThisBlock?: boolean
  blockEnded?: boolean
  /** 0 to 1 */
  completionRate?: number | null
  plannedDays?: number
  completedDays?: number
  firstWeekNumber?: number | null
  weekCount?: number
  days?: unknown[]
  nextBlockStartDate?: DateKey | null
  nextFirstWeekNumber?: number | null
  nextBlockWeeks?: number | null
  nextStageName?: string | null
  arcDesign?: unknown
  inheritedConstraints?: Partial<PlanRequest> | null
}

/** What the runner thinks of a plan, 0 to 5 each */
export type PlanRatingScores = Record<'volume' | 'intensity' | 'rhythm' | 'overall', number>

/** The changed fields of a session, or `restoreCoach` to restore the coach's version */
export interface PlanSessionChange {
  date: DateKey
  /** Its index among the day's sessions */
  index: number
  restoreCoach?: boolean
  [change: string]: unknown
}

export const planSkeletonApi = {
  /** Returns the job that makes the plan */
  create: (request: PlanRequest) =>
    post<{ jobId?: string | number; status?: string | null; queue?: JobQueue | null }>(
      '/ai/plan-skeletons/jobs',
      request,
    ),
  queueEstimate: (reasoningEffort: string) =>
    get<JobQueue>('/ai/plan-skeletons/queue-estimate', { params: { reasoningEffort }, ...backgroundOptions }),
  /** The newest first */
  listVersions: (limit?: number) => readList<PlanVersion>(get('/ai/plan-skeletons', { params: { limit } })),
  blockCompletion: (planId: number) =>
    get<BlockCompletion>('/ai/plan-skeletons/block-completion', { params: { planId } }),
  /** Returns the changed plan, as a record or JSON text, and how many calendar sessions and proposals were updated */
  editSession: (planId: number, change: PlanSessionChange) =>
    put<{ planResultJson?: unknown; pendingRefreshed?: number | null } | null>(
      `/ai/plan-skeletons/${planId}/sessions`,
      change,
    ),
  /** Restores the day as the coach planned it */
  restoreDay: (planId: number, date: DateKey) => post(`/ai/plan-skeletons/${planId}/days/${date}/restore`),
  /** Returns the plan from which a calendar session comes, and the session's position there */
  calendarSession: (trainSetId: number) =>
    get<{ planId: number; date: DateKey; index: number } | null>(
      `/ai/plan-skeletons/calendar-session/${trainSetId}`,
    ),
}

/** Below `TRAINING_KEY`, because changed training can change plans, too */
export const planKeys = {
  all: [TRAINING_KEY, 'plans'] as const,
  versions: [TRAINING_KEY, 'plans', 'versions'] as const,
  plan: (planId: number | null) => [TRAINING_KEY, 'plans', 'plan', planId] as const,
  /** Sessions of all plans that wait in the calendar for confirmation */
  proposals: [TRAINING_KEY, 'plans', 'proposals'] as const,
  /** The easier days on offer. Below `bodyKey`, because they also depend on the runner's body. */
  adaptive: [...bodyKey, 'adaptive'] as const,
  completion: (planId: number | null) => [TRAINING_KEY, 'plans', 'completion', planId] as const,
  /** The answer of `calendarSession` */
  origin: (trainSetId: number | null) => [TRAINING_KEY, 'plans', 'origin', trainSetId] as const,
}

export interface ConfirmedSessions {
  confirmed?: number
  /** The ids of the sessions that were added to the calendar; `undoGeneratedPlan` takes them. */
  trainSetIds?: readonly number[]
}

export const PLAN_UNDO_ERROR_TEXTS = { 'generated-plan-changed-since': '有课练过或改过了，撤销不了' }

const pathOf = (planId: number | string) => `/ai/generated-plans/${planId}`

export const aiPlanApi = {
  getGeneratedPlan: (planId: number | string) => get<GeneratedPlanRecord>(pathOf(planId)),
  applyGeneratedPlan: (planId: number | string, body?: object) =>
    post<{ sameDayOthers?: unknown; createdTrainSets?: unknown[]; skipped?: { reason?: string }[] } | null>(
      `${pathOf(planId)}/apply`,
      body,
    ),
  /** Adds proposals to the calendar for the plan's remaining days. */
  proposeGeneratedPlan: (planId: number) => post<{ written?: number }>(`${pathOf(planId)}/propose`),
  confirmGeneratedPlan: (planId: number, range?: { dateFrom: DateKey; dateTo: DateKey }) =>
    post<ConfirmedSessions>(`${pathOf(planId)}/confirm`, {}, { params: range }),
  /**
   * Undoes an applied draft, or the confirmations of a long plan, and makes the plan a draft again. With `trainSetIds`,
   * only the confirmation that added these sessions is undone. Refused, for instance, if one of the sessions was done
   * or changed since.
   */
  undoGeneratedPlan: (planId: number | string, trainSetIds?: readonly number[]) =>
    post(`${pathOf(planId)}/undo`, trainSetIds && { trainSetIds }),
  rejectGeneratedPlan: (planId: number | string) => post(`${pathOf(planId)}/reject`),
  discardPlanProposals: (planId: number) => remove<{ deleted?: number }>(`${pathOf(planId)}/proposals`),
  deleteGeneratedPlan: (planId: number) => remove(pathOf(planId)),
  ratePlan: (planId: number, scores: PlanRatingScores) => post(`${pathOf(planId)}/satisfaction`, scores),
}

/** A reason to change the coming days */
export interface AdaptiveSignal {
  /**
   * Why training should be easier. `FORBIDDEN` rules out today's training, because of what the runner told the coach.
   */
  code: string
  /** What `FORBIDDEN` leaves: everything but running, lifting and jumping. If missing, it leaves nothing. */
  allowed?: 'no-run' | null
  title: string
  detail?: string | null
}

/** One day, before and after the change */
export interface AdaptivePreviewDay {
  date: DateKey
  afterSummary?: string | null
  beforeSummary?: string | null
  restDay?: boolean | null
}

export interface AdaptivePlanState {
  trigger?: {
    /** Whether a change can be generated now */
    eligible: boolean
    planId?: number | null
    summaryLine?: string | null
    signals?: AdaptiveSignal[] | null
  } | null
  pending?: {
    planId: number
    /** PENDING: waits for the runner's answer; NO_CHANGE: nothing would change */
    status: string
    headline?: string | null
    coachRationale?: string | null
    signals?: AdaptiveSignal[] | null
    days?: AdaptivePreviewDay[] | null
  } | null
}

/** Easier days that replace the planned ones if the runner accepts them (微调) */
export const adaptivePlanApi = {
  current: () => get<AdaptivePlanState | null>('/ai/plan-adaptive/current', backgroundOptions),
  generate: () => post<AdaptivePlanState | null>('/ai/plan-adaptive/generate'),
  accept: (planId: number) =>
    post<{ changedDates?: DateKey[] | null } | null>(`/ai/plan-adaptive/${planId}/accept`),
  dismiss: (planId: number) => post(`/ai/plan-adaptive/${planId}/dismiss`),
}

/** A session of a plan that waits in the calendar for the runner's confirmation */
export interface PlanProposal {
  id: number
  generatedPlanId: number
  /** Begins with the date; a time may follow. */
  date: string
  /** Its index among the day's sessions */
  ordinal?: number | null
  details: TrainSetDetails
  /** The session as it is in the plan */
  planSession?: AiPlanSession | null
}

export const planProposalApi = {
  list: (range: { dateFrom: DateKey; dateTo: DateKey }) =>
    readList<PlanProposal>(get('/ai/plan-proposals', { params: range, ...backgroundOptions })),
  confirm: (proposalId: number) => post<ConfirmedSessions>(`/ai/plan-proposals/${proposalId}/confirm`),
  discard: (proposalId: number) => remove(`/ai/plan-proposals/${proposalId}`),
  update: (proposalId: number, details: TrainSetDetails) =>
    patch(`/ai/plan-proposals/${proposalId}`, details),
}
