/*
 * Turns planned sessions into the flat entries that lists show. One builder takes a runner's own
 * plan and one takes a team's; each works out what differs between them, such as intensity,
 * completion and whether it was declined, and then spreads the result of one shared function for
 * date, sport, target and facts. Missing details are read as an empty object, so labels and names
 * come from fallbacks instead. The status text is derived afterwards, from a finished entry.
 */
import { finiteNumberOrNull, trimmedText } from '@/lib/checks'
import type { TrainSet, TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { momentMillis, type DateKey } from '@/lib/time'
import { INTENSITY_LABELS, zoneIntensityClass, type IntensityClass } from '../zones/anchors'
import type { PlanEntry } from './entries'
import { formatClockDuration } from '../format'
import { distance, quantityText, type Quantity } from '../quantities'
import { zoneFromText } from '../zones/intensity-distribution'
import { plainSessionText } from '../session/display'
import { leadingFigure, sessionFacts } from '../session/facts'
import { childrenOf } from '../workout/tree'
import { formatPaceText, isPlaceholderSessionName } from '../workout/coach-words'
import { isPlannedRun, normalizeSportType, sportTypeLabel, strengthCategoryLabel } from '../workout/sport'
import { SLOT_TEXTS } from '../workout/time-place'
import { zoneNumber } from '../workout/zone-names'
import { mainStepsOf } from '../workout/strides'
import { primaryTarget } from '../workout/targets'
import { completeTotals } from '../workout/walk'
import { assignedPlanVariant } from './team-plans'

/** A planned session as lists show it, the runner's own or a team's. */

const COMPLETE_PERCENTAGE = 90

/**
 * Without a percentage a plan counts as complete, so an entry with no known progress isn't marked
 * as partial. 90 itself is complete, 89.9 isn't.
 */
export const isPlanComplete = (percentage: number | null | undefined): boolean =>
  percentage == null || percentage >= COMPLETE_PERCENTAGE

/**
 * The first name that isn't a placeholder wins, the plan's own before its task's. If that leaves
 * only blank text, the purpose and then the label of the sport stand in.
 */
export function planEntryName(details: TrainSetDetails | null | undefined): string {
  const name = [details?.name, details?.trainTask?.name].find((text) => !isPlaceholderSessionName(text))
  return trimmedText(name) || trimmedText(details?.purpose) || sportTypeLabel(details?.activityType)
}

/**
 * An addition is left out if the description already contains it or if it equals an earlier text,
 * both regardless of case. A slot without a known text is shown as it was written.
 */
export function planEntryDescription(details: TrainSetDetails | null | undefined): string {
  const slot = trimmedText(details?.slot)
  const texts = [plainSessionText(details?.description)]
  const additions = [
    trimmedText(details?.purpose),
    formatPaceText(details?.paceRange),
    SLOT_TEXTS[slot.toUpperCase()] ?? slot,
  ]
  const said = texts[0]!.toLowerCase()
  for (const text of additions) {
    const words = text.toLowerCase()
    if (!said.includes(words) && !texts.some((earlier) => earlier.toLowerCase() === words)) texts.push(text)
  }
  // Only the description can still be empty here, because an empty addition counts as contained in
  // any text. Dropping it avoids a leading separator.
  return texts.filter(Boolean).join(' · ')
}

/** How much is planned: kilometres, a time or a load */
function targetOf({ trainTask: task, activityType }: TrainSetDetails) {
  // The null distance tells planTarget to show the label instead of kilometres.
  const inWords = (targetLabel: string) => ({ targetKm: null, targetLabel })
  if (!task) return inWords('')
  const target = childrenOf(task).length ? null : primaryTarget(task)
  if (target?.targetType === 'LOAD') return inWords(`负荷 ${target.value}`)
  const { km, seconds } = completeTotals(task) ?? { km: 0, seconds: 0 }
  if (km > 0 && !(activityType === 'STRENGTH' && seconds > 0)) {
    return { targetKm: km, targetLabel: quantityText(distance(km)) }
  }
  return inWords(seconds > 0 ? formatClockDuration(seconds) : '')
}

/**
 * Empty if there is no task, or if the task has no load, distance or time to show.
 */
export const planTargetText = ({ details }: Pick<TrainSet, 'details'>): string =>
  targetOf(details ?? {}).targetLabel

/** The target or, without one, the session's most important figure: 13 组 of strength training */
export function planTarget({ targetKm, targetLabel, facts }: PlanEntry): Quantity | null {
  // The distance is turned into a quantity again to keep its unit apart from the value. A label
  // already contains its unit, hence the empty one in the next step.
  if (targetKm !== null) return distance(targetKm)
  return targetLabel ? { value: targetLabel, unit: '' } : leadingFigure(facts)
}

/**
 * A task with steps and a repeat of 4 gives "4 组". A single round, or a task without steps, gives
 * an empty text.
 */
function structureLabelOf(task: TrainTaskNode | null | undefined): string {
  const repeat = finiteNumberOrNull(task?.repeatance)
  return task && childrenOf(task).length && repeat && repeat > 1 ? `${repeat} 组` : ''
}

/**
 * The fields that are read in the same way for personal and team plans. Callers spread them last, because fields after
 * a spread are many times slower.
 */
function describePlan(plan: TrainSet, details: TrainSetDetails, today: DateKey) {
  const sport = normalizeSportType(details.activityType)
  // Names the activity only if the sport is OTHER; any other sport keeps its own label.
  const conditioning = strengthCategoryLabel(details.conditioningKind)
  const { targetKm, targetLabel } = targetOf(details)
  // Day keys are compared as text, so a plan for 2026-03-10 is overdue from 2026-03-11 on, not on
  // the day itself. A date that gives no valid moment starts at 0.
  return {
    kind: 'plan' as const,
    id: plan.id ?? 0,
    date: plan.date,
    startedAt: momentMillis(`${plan.date}T00:00`) || 0,
    activityType: sport,
    activityLabel: (sport === 'OTHER' && conditioning) || sportTypeLabel(sport),
    description: planEntryDescription(details),
    targetKm,
    targetLabel,
    structureLabel: structureLabelOf(details.trainTask),
    details,
    facts: sessionFacts(details),
    overdue: plan.date < today,
  }
}

/**
 * A category that is missing here is no error: a personal plan then shows its own label, and a
 * team plan is judged by its steps and texts.
 */
const CATEGORY_INTENSITIES: Record<string, IntensityClass> = {
  恢复: 'recovery',
  热身: 'recovery',
  有氧: 'aerobic',
  有氧阈值: 'threshold',
  无氧阈值: 'interval',
  速度: 'speed',
}

/** Null if the category doesn't name an intensity */
export const categoryIntensity = (category: string | null | undefined): IntensityClass | null =>
  CATEGORY_INTENSITIES[trimmedText(category)] ?? null

/** Whether the session is one of the runner's race goals, or the race that its plan leads to */
export const isPlannedRace = ({ date, details }: TrainSet): boolean =>
  Boolean(details?.raceGoalId) ||
  (details?.planRaceDate?.slice(0, 10) === date.slice(0, 10) && (details.activityType || 'RUN') === 'RUN')

export function planEntryFromSchedule(plan: TrainSet, today: DateKey, linked = false): PlanEntry {
  const details = plan.details ?? {}
  const category = trimmedText(details.category)
  const intensity = categoryIntensity(category) ?? 'unknown'
  // Shown only if the category names no intensity and the session isn't a race.
  const ownLabel =
    strengthCategoryLabel(details.conditioningKind) || category || trimmedText(details.purpose) || '未分类'
  // Progress counts only for a linked plan. Otherwise it is null, which isPlanComplete takes as
  // complete, so `partial` stays false.
  const completionPercentage = linked ? finiteNumberOrNull(plan.completionPercentage) : null
  return {
    source: 'personal',
    name: planEntryName(details),
    intensity,
    intensityLabel: isPlannedRace(plan)
      ? '比赛'
      : intensity === 'unknown'
        ? ownLabel
        : INTENSITY_LABELS[intensity],
    completionPercentage,
    partial: !isPlanComplete(completionPercentage),
    participantCount: null,
    raw: plan,
    rawTeam: null,
    declined: details.planSkipped === true,
    ...describePlan(plan, details, today),
  }
}

/** How hard the workout is: from the hardest of its main steps, or else from its names and description */
export function workoutIntensity(details: TrainSetDetails, title = ''): IntensityClass {
  const isRun = isPlannedRun(details)
  // A zone set on the step itself comes first. The zone that mainStepsOf found is used only for
  // runs.
  const zones = mainStepsOf(details.trainTask).map(
    ({ node, zone }) => node.intensityValue?.zone ?? (isRun ? zone : undefined),
  )
  // The 0 keeps the maximum from being -Infinity without steps, and it leads to the texts being
  // read instead.
  const highest = Math.max(0, ...zones.map(zoneNumber))
  // Joining writes a missing name or description as nothing, not as the word "undefined".
  return zoneIntensityClass(
    highest ? `Z${highest}` : zoneFromText([title, details.name, details.description].join(' ')),
  )
}

/**
 * Today still counts, but a past plan is no longer shown as declined. Without a user the answer is
 * false.
 */
export function hasDeclinedPlan(plan: TrainSet, userId: number | null | undefined, today: DateKey): boolean {
  return userId != null && plan.date >= today && Boolean(plan.declinedUsers?.includes(userId))
}

/**
 * Members of a group get the details of their group, but the name stays the team's, so all groups
 * see the same title.
 */
export function planEntryFromTeamPlan(
  plan: TrainSet,
  today: DateKey,
  userId: number | null = null,
): PlanEntry {
  const team = plan.details ?? {}
  const variant = assignedPlanVariant(plan, userId)
  const { slot, scheduledTime, location } = team
  // The team's slot, time and place come after the spread so that they replace the group's own,
  // even where the team has left them empty.
  const details: TrainSetDetails = variant
    ? { ...variant.details, slot, scheduledTime, location, trainingGroupName: variant.name }
    : team
  const category = trimmedText(details.category)
  // A known category decides before any step is looked at.
  const intensity = CATEGORY_INTENSITIES[category] ?? workoutIntensity(details)
  const ownLabel = strengthCategoryLabel(details.conditioningKind) || category || '团队安排'
  const isEngaged = userId !== null && Boolean(plan.engagedUsers?.includes(userId))
  // Matching looks at the declined users without regard to the date. A member who declined a past
  // plan therefore can't match it, although `declined` is false by then.
  return {
    source: 'team',
    name: planEntryName(team),
    intensity,
    intensityLabel: intensity === 'unknown' ? ownLabel : INTENSITY_LABELS[intensity],
    completionPercentage: null,
    partial: false,
    participantCount: plan.engagedUsers?.length ?? null,
    raw: null,
    rawTeam: plan,
    trainingGroupName: details.trainingGroupName ?? null,
    declined: hasDeclinedPlan(plan, userId, today),
    canMatchTeamPlan: isEngaged && !plan.declinedUsers?.includes(userId),
    ...describePlan(plan, details, today),
  }
}

/**
 * Declined comes before partial, and partial before overdue. A linked plan at 62.4 shows 62% even
 * when its day has passed.
 */
export function planEntryStatusText(entry: PlanEntry): string {
  if (entry.declined) return entry.source === 'team' ? '已不参加' : '不练'
  if (entry.partial && entry.completionPercentage !== null)
    return `已完成 ${Math.round(entry.completionPercentage)}%`
  return entry.overdue ? '未完成' : '待完成'
}
