import type { ApiEnvelope } from '../requests/envelope'
import type { DateKey } from '../time'
import { get, post, put } from '../requests/requests'
import { readRecord } from './forms'
import { TRAINING_KEY } from './schedule'

export interface GrowthSnapshot {
  /** 1 to 100 */
  level: number
  /** Total experience */
  spiritPower: number
  /** The score that is shown as 报告分 */
  daoHeart: number
  resting: boolean
  restingReason: 'injury' | null
  expToday: number
  expCapToday: number
  /** How many gold rings the mascot has; at most 10 are drawn */
  haloLevel: number
  /** The return after a break, if it is recent and the runner hasn't read about it yet */
  comeback: { stage: string; daysOff: number } | null
  computedAt: string
}

export interface GrowthTask {
  key: string
  title: string
  subtitle?: string
  category?: string
  completed?: boolean
  /** The screen on which the task is done */
  actionTarget?: string | null
  pointsPerStep?: number
  points?: number
  /** How often the task can still earn points: today or, for weekly tasks, this week */
  remainingToday?: number
  earnedPointsToday?: number
}

export interface GrowthEvent {
  id: number
  points: number
  label: string
  occurredOn: DateKey
}

export interface GrowthMilestone {
  key: string
  title: string
  unlocked: boolean
  /** How many stages are reached */
  tier?: number
  tierTitle?: string | null
  progress: number
  /** What the next stage requires, or the last one if all are reached */
  target: number
  unit: string
  progressLabel: string
  criterion: string
  stages?: { label: string; reached: boolean; detail: string }[]
}

export interface GrowthDay {
  /** 1 is Monday, 7 is Sunday. */
  dow: number
  date?: DateKey
  trained?: boolean
  runningKm?: number
  expTotal?: number
  tasks?: GrowthTask[]
  events?: GrowthEvent[]
}

export interface GrowthProgress {
  level: number
  spiritPower: number
  /** The experience at which this level begins, and at which the next one begins */
  currentLevelExp: number
  nextLevelExp: number
  expToday: number
  expCapToday?: number
  expTodayBehavior: number
  /** Today's rewards to which the daily cap doesn't apply */
  expTodayOneOff: number
  dailyPotentialPoints: number
  recoveryMode: boolean
  recoveryReason?: string | null
  weekRunningKm?: number
  weekActiveDays: number
  weekRhythmTargetDays: number
  /** This week's target has been met. */
  weekRhythmAwarded: boolean
  weekTrainedDays: number[]
  weekDailyDetails?: GrowthDay[]
  tasks: GrowthTask[]
  optionalTasks: GrowthTask[]
  weeklyTasks: GrowthTask[]
  /** Newest first */
  recentEvents: GrowthEvent[]
  milestones: GrowthMilestone[]
}

export interface GrowthAttributeDetails {
  attrs?: {
    key: string
    label?: string
    score?: number | null
    /** `fitness` or `habit` */
    axis?: string
    gap?: string | null
    progress?: unknown[]
  }[]
  fitnessScore?: number | null
  fitnessNeiliWeight?: number
  fitnessShenfaWeight?: number
}

export interface WeeklyGrowthReport {
  weekStart?: string
  weekEnd?: string
  points?: number
  pointsLastWeek?: number
  delta?: number
  breakdown?: { key?: string; label?: string; points?: number }[]
  unlockedTierLabel?: string | null
  daysToNextLevel?: number | null
  levelNow?: number
  longestStreakDays?: number
  runningKm?: number
  activityCount?: number
  movingSeconds?: number
  days?: { date?: string; km?: number; trained?: boolean }[]
  intensityBreakdown?: { purpose?: string; label?: string; count?: number }[]
}

/** Below `TRAINING_KEY`, because growth depends on training */
export const growthKeys = {
  me: [TRAINING_KEY, 'growth', 'me'],
  tasks: [TRAINING_KEY, 'growth', 'tasks'],
  week: [TRAINING_KEY, 'growth', 'week'],
  attributes: [TRAINING_KEY, 'growth', 'attributes'],
} as const

const progress = (answer: Promise<ApiEnvelope>) =>
  readRecord<GrowthProgress>(answer, {
    weekTrainedDays: [],
    tasks: [],
    optionalTasks: [],
    weeklyTasks: [],
    recentEvents: [],
    milestones: [],
  })

export const growthApi = {
  me: () => get<GrowthSnapshot>('/growth/me'),
  tasks: () => progress(get('/growth/tasks')),
  attributes: () => get<GrowthAttributeDetails>('/growth/attributes'),
  /** On how many days a week the runner wants to train */
  setRhythmTarget: (targetDays: number) =>
    progress(put('/growth/rhythm-target', undefined, { params: { targetDays } })),
  acknowledgeComeback: () => post('/growth/comeback-seen'),
  weeklyReport: () => get<WeeklyGrowthReport>('/growth/weekly-report'),
  teamWeeklyReports: (teamId: number) => get(`/teams/${teamId}/growth/weekly-reports`),
}

export const teamGrowthApi = {
  leaderboard: (teamId: number) => get(`/teams/${teamId}/growth/leaderboard`),
}
