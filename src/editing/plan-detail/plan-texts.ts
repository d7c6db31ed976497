import { trimmedText, type TrainSet, type TrainSetDetails } from '@/lib/api/records'
import { formatHoursMinutes, formatKm2 } from '@/lib/durations'
import { isDateKey, monthDayLabel } from '@/lib/time'
import { splitPlanSentences, strengthRowsOfSession } from '@/strength/session/rows'
import { weekdayName } from '@/training/format'
import { plainSessionText } from '@/training/session/display'
import { sessionHeadline } from '@/training/session/texts'
import {
  formatPaceText,
  hasTrainingTarget,
  isPlaceholderSessionName,
  localizeUnits,
  normalizeSportType,
  sessionTimeAndPlace,
  sportTypeLabel,
  strengthCategoryLabel,
} from '@/training/workout/sport'
import { trainTaskShape } from '@/training/workout/targets'
import { trainTaskTotals } from '@/training/workout/walk'

/** What the page of a planned session says about it. */

/** 3月7日 周五 */
export function planDateLabel(date: string | null | undefined): string {
  const day = (date ?? '').slice(0, 10)
  return isDateKey(day) ? `${monthDayLabel(day)} ${weekdayName(day)}` : (date ?? '')
}

export function planKindLabel({ details }: TrainSet, isTeam: boolean): string {
  if (isTeam) return '团队训练'
  return details?.setType === 'GROUP' ? '团体训练' : '个人训练'
}

function sportName({ activityType, conditioningKind }: TrainSetDetails): string {
  if (!activityType) return '训练计划'
  const isOther = normalizeSportType(activityType) === 'OTHER'
  return (isOther && strengthCategoryLabel(conditioningKind)) || sportTypeLabel(activityType)
}

/** 跑步 · 6 × 1000 米; a name that already tells the sport stands alone. */
export function planTitle(details: TrainSetDetails): string {
  const sport = sportName(details)
  const name = plainSessionText(details.name)
  if (isPlaceholderSessionName(name)) return sport
  const stem = sport.replaceAll(/训练|课/g, '')
  const saysSport = stem.length >= 2 && name.replaceAll(/\s/g, '').includes(stem)
  return name === sport || saysSport ? name : `${sport} · ${name}`
}

/** Made of exercises rather than of steps */
export function isStrengthPlan(details: TrainSetDetails): boolean {
  const sport = normalizeSportType(details.activityType)
  if (sport !== 'OTHER' || !details.activityType) return sport === 'STRENGTH'
  return Boolean(details.conditioningKind) || strengthRowsOfSession(details).length > 0
}

/** A workout that is no list of exercises is told in steps, like a run. */
export const hasExerciseList = (details: TrainSetDetails): boolean =>
  isStrengthPlan(details) && (strengthRowsOfSession(details).length > 0 || !details.trainTask)

// ---- The amount ----

export interface PlanAmount {
  value: string
  unit: string
  /** What the figure alone doesn't say */
  note: string
}

/** The whole distance or time; null for a workout that mixes both, or counts repetitions: it has no honest sum. */
function wholeAmount(details: TrainSetDetails): string | null {
  const { km = 0, seconds = 0 } = trainTaskTotals(details.trainTask) ?? {}
  const minutes = details.planCoach?.durationMin
  if (isStrengthPlan(details) || !(km || seconds)) return formatHoursMinutes((minutes ?? 0) * 60) || null
  if (km && seconds) return null
  return km ? formatKm2(km) : formatHoursMinutes(seconds)
}

/** The figure that leads the page, and the workout in short where that says more. */
export function planAmount(details: TrainSetDetails): PlanAmount | null {
  const { short } = trainTaskShape(details.trainTask, details)
  const headline = sessionHeadline(details) ?? ''
  const text = wholeAmount(details) ?? short ?? headline
  const [, value, unit] = /^(.*\d)\s*(\D*)$/.exec(text) ?? []
  if (!value) return null
  const note = headline.startsWith(text) ? headline.slice(text.length).replace(/^ [·×] /, '') : headline
  return { value: value.replaceAll(' × ', '×'), unit: unit!, note }
}

// ---- Facts and notes ----

const SOURCE_TEXTS: Record<string, string | undefined> = {
  AI: 'Orv教练生成',
  COACH: '教练排的课（AI 照抄）',
}

export interface PlanFact {
  label: string
  value: string
}

/** The pace stands with the steps where they have their own. */
export function planFacts(details: TrainSetDetails, isTeam: boolean): PlanFact[] {
  const { category, purpose, paceRange, trainTask, slot } = details
  const source = trimmedText(details.source)
  const { time, location } = sessionTimeAndPlace(details)
  const facts: [label: string, value: string | null][] = [
    ['类型', trimmedText(category)],
    ['目的', plainSessionText(trimmedText(purpose))],
    ['配速', hasTrainingTarget(trainTask) ? '' : formatPaceText(localizeUnits(paceRange))],
    ['时段', isTeam ? time : trimmedText(slot)],
    ['地点', isTeam ? location : ''],
    ['来源', SOURCE_TEXTS[source.toUpperCase()] ?? source],
  ]
  return facts.flatMap(([label, value]) => (value ? [{ label, value }] : []))
}

/** One paragraph, or a list when the coach wrote more than two sentences. */
export function planNotes(details: TrainSetDetails): string[] {
  const text = plainSessionText(details.description)
  const sentences = splitPlanSentences(text)
  if (sentences.length > 2) return sentences
  return text ? [text] : []
}
