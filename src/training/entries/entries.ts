import { finiteNumberOrNull, isRecord } from '@/lib/checks'
import type { TrainResult, TrainResultItem, TrainSet, TrainSetDetails } from '@/lib/api/records'
import { daysBetween, isDateKey, type DateKey } from '@/lib/time'
import { activityEntryFromRecord } from './activity-entries'
import type { SessionFacts } from '../session/facts'
import type { IntensityClass } from '../zones/anchors'
import { isPlanComplete, planEntryFromSchedule, planEntryFromTeamPlan } from './plan-entries'
import { personalTrainSetIdOf, teamTrainSetIdOf } from './plan-match'
import { isQualityIntensity } from './record-filters'

/** Finished activities and planned sessions in one list. */

interface CommonEntry {
  id: number
  date: DateKey
  /** Milliseconds; for a planned session midnight */
  startedAt: number
  name: string
  activityType: string
  activityLabel: string
  intensity: IntensityClass
  intensityLabel: string
}

export interface EntryLoad {
  kind: 'pending' | 'none' | 'manual' | 'hr' | 'unknown-method' | 'pace'
  /** Not rounded, so that sums are exact */
  value: number | null
  unit: string
  unanchored: boolean
  hint: string
}

export interface PlanLink {
  id: number
  source: 'personal' | 'team'
  name: string
  completionPercentage: number | null
  complete: boolean
}

export interface ActivityEntry extends CommonEntry {
  kind: 'activity'
  /** HH:MM; empty if only the day is known */
  clock: string
  aiNamed: boolean
  aiNaming: boolean
  isRun: boolean
  routePolyline: string | null
  noRouteReason: string
  distanceKm: number | null
  durationSeconds: number | null
  paceSecondsPerKm: number | null
  speedKmh: number | null
  heartRate: number | null
  cadence: number | null
  cadenceLabel: string
  cadenceUnit: string
  elevationMeters: number | null
  calories: number | null
  fastestKmSeconds: number | null
  load: EntryLoad
  /** Linked to a session, even if that session isn't loaded and `plan` is null */
  planned: boolean
  plan: PlanLink | null
  visibility: TrainResult['visibility'] | null
  raw: TrainResultItem
}

export interface PlanEntry extends CommonEntry {
  kind: 'plan'
  source: 'personal' | 'team'
  description: string
  /** Null if the target is a time or a load, or if there is none */
  targetKm: number | null
  /** 9.2 公里, 1:05:00 or 负荷 80; empty without a target */
  targetLabel: string
  structureLabel: string
  /** In a team plan with groups, those of the runner's group */
  details: TrainSetDetails
  facts: SessionFacts
  overdue: boolean
  completionPercentage: number | null
  /** Less than 90 % was done, though an activity is linked; always false for a team's session. */
  partial: boolean
  participantCount: number | null
  raw: TrainSet | null
  rawTeam: TrainSet | null
  /** The runner skipped it, or declined a team's session that isn't past yet. */
  declined?: boolean
  // Only for team plans
  trainingGroupName?: string | null
  canMatchTeamPlan?: boolean
}

export type TrainingEntry = ActivityEntry | PlanEntry

// ---- The list ----

const byId = (plans: readonly TrainSet[]): Map<number, TrainSet> =>
  new Map(plans.filter((plan) => plan.id).map((plan) => [plan.id, plan]))

/**
 * Every activity, and every plan that no activity fulfils yet, newest first. `keepLinkedTeamPlans` also keeps team
 * plans that were done.
 */
export function buildTrainingEntries(
  records: readonly TrainResultItem[],
  personalPlans: readonly TrainSet[],
  today: DateKey,
  teamPlans: readonly TrainSet[] = [],
  userId: number | null = null,
  keepLinkedTeamPlans = false,
): TrainingEntry[] {
  const personalById = byId(personalPlans)
  const teamById = byId(teamPlans)
  const seen = new Set<number>()
  const linkedPersonal = new Set<number>()
  const linkedTeam = new Set<number>()
  const entries: TrainingEntry[] = []

  for (const item of records) {
    const record = item.trainResult
    if (!record?.id || seen.has(record.id)) continue
    seen.add(record.id)
    entries.push(activityEntryFromRecord(item, personalById, teamById))
    const teamId = teamTrainSetIdOf(record)
    const personalId = personalTrainSetIdOf(record)
    if (teamId) linkedTeam.add(teamId)
    if (personalId) linkedPersonal.add(personalId)
  }
  for (const plan of personalPlans) {
    const isLinked = linkedPersonal.has(plan.id)
    if (!plan.id || (isLinked && isPlanComplete(finiteNumberOrNull(plan.completionPercentage)))) continue
    entries.push(planEntryFromSchedule(plan, today, isLinked))
  }
  for (const plan of teamPlans) {
    if (!plan.id || (!keepLinkedTeamPlans && linkedTeam.has(plan.id))) continue
    entries.push(planEntryFromTeamPlan(plan, today, userId))
  }
  return entries.sort((a, b) => b.startedAt - a.startedAt)
}

/** Compares only the fields of `a`. */
const hasSameFields = <T extends object>(a: T, b: T): boolean =>
  Object.keys(a).every((key) => {
    const [one, other] = [a[key as keyof T], b[key as keyof T]]
    return one === other || (key !== 'raw' && isRecord(one) && isRecord(other) && hasSameFields(one, other))
  })

function isUnchanged(entry: TrainingEntry, earlier: TrainingEntry): boolean {
  if (!isActivityEntry(entry) || entry.raw !== earlier.raw) return hasSameFields(entry, earlier)
  // The record is the same, but its plan may have been loaded since, or the time zone may have changed.
  const { plan, startedAt } = entry
  return hasSameFields<Partial<ActivityEntry>>({ plan, startedAt }, earlier as ActivityEntry)
}

/** Entries whose content hasn't changed stay the same objects, so that they aren't drawn again. */
export function reuseUnchanged(
  before: readonly TrainingEntry[],
  entries: readonly TrainingEntry[],
): TrainingEntry[] {
  const keyOf = (entry: TrainingEntry) => `${isActivityEntry(entry) || entry.source} ${entry.id}`
  const known = new Map(before.map((entry) => [keyOf(entry), entry]))
  return entries.map((entry) => {
    const earlier = known.get(keyOf(entry))
    return earlier && isUnchanged(entry, earlier) ? earlier : entry
  })
}

// ---- Questions about an entry ----

/** Unique among all sessions */
export const planEntryKey = ({ source, id }: Pick<PlanEntry, 'source' | 'id'>) => `${source}-plan-${id}`

export const isActivityEntry = (entry: TrainingEntry): entry is ActivityEntry => entry.kind === 'activity'

/** The hard activities, newest first */
export const qualityActivityEntries = (entries: readonly TrainingEntry[]): ActivityEntry[] =>
  entries
    .filter(isActivityEntry)
    .filter((entry) => isQualityIntensity(entry.intensity))
    .sort((a, b) => b.startedAt - a.startedAt)

/** A plan that names no sport is a run. */
export function isRunEntry(entry: TrainingEntry | null | undefined): boolean {
  if (!entry) return false
  if (entry.activityType === 'RUN') return true
  if (entry.activityType !== 'OTHER' || isActivityEntry(entry)) return false
  return !entry.raw?.details?.activityType && !entry.rawTeam?.details?.activityType
}

export const daysBetweenDates = (a: DateKey, b: DateKey): number =>
  isDateKey(a) && isDateKey(b) ? Math.abs(daysBetween(a, b)) : Number.MAX_SAFE_INTEGER

const FARTHEST_TEAM_MATCH_DAYS = 2

export function canPairWithPlan(entry: TrainingEntry, activityDate: DateKey): boolean {
  if (isActivityEntry(entry)) return false
  if (entry.source === 'personal') return true
  return (
    Boolean(entry.canMatchTeamPlan) && daysBetweenDates(entry.date, activityDate) <= FARTHEST_TEAM_MATCH_DAYS
  )
}
