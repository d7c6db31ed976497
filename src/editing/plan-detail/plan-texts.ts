import { withTimeZone } from '@/lib/account/clock'
import { type TrainSet, type TrainSetDetails } from '@/lib/api/records'
import { trimmedText } from '@/lib/checks'
import { DEFAULT_TIME_ZONE, isDateKey } from '@/lib/time'
import { splitPlanSentences, strengthRowsOfSession } from '@/training/strength/rows'
import { formatEntryDate } from '@/training/format'
import { categoryIntensity } from '@/training/entries/plan-entries'
import { PURPOSE_LABELS } from '@/training/load/training-days'
import { plainSessionText } from '@/training/session/display'
import { quantityText, type Quantity } from '@/training/quantities'
import { recoveryLabel, sessionFacts } from '@/training/session/facts'
import { nameIncludesReps, repsDetailText, repsFigure } from '@/training/session/reps'
import { formatPaceText, isPlaceholderSessionName, localizeUnits } from '@/training/workout/coach-words'
import { hasTrainingTarget } from '@/training/workout/tree'
import { normalizeSportType, sportTypeLabel, strengthCategoryLabel } from '@/training/workout/sport'
import { SLOT_TEXTS, sessionTimeAndPlace } from '@/training/workout/time-place'

/** Texts for the dialog of a planned session */

/** 3月7日 周五 */
export function planDateLabel(date: string | null | undefined): string {
  const day = (date ?? '').slice(0, 10)
  return isDateKey(day) ? formatEntryDate(day) : (date ?? '')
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

/** 跑步 · 6 × 1000 米; without the sport if the name already says it */
export function planTitle(details: TrainSetDetails): string {
  const sport = sportName(details)
  const name = plainSessionText(details.name)
  if (isPlaceholderSessionName(name)) return sport
  const stem = sport.replaceAll(/训练|课/g, '')
  const saysSport = stem.length >= 2 && name.replaceAll(/\s/g, '').includes(stem)
  return name === sport || saysSport ? name : `${sport} · ${name}`
}

/** Includes sessions of the sport `OTHER` that have a `conditioningKind` or list strength exercises */
export function isStrengthPlan(details: TrainSetDetails): boolean {
  const sport = normalizeSportType(details.activityType)
  if (sport !== 'OTHER' || !details.activityType) return sport === 'STRENGTH'
  return Boolean(details.conditioningKind) || strengthRowsOfSession(details).length > 0
}

/** Also false for strength workouts that aren't a list of exercises: these are shown as steps, like a run. */
export const hasExerciseList = (details: TrainSetDetails): boolean =>
  isStrengthPlan(details) && (strengthRowsOfSession(details).length > 0 || !details.trainTask)

// ---- The amount ----

export interface PlanAmount extends Quantity {
  /** The other amounts, such as the recovery */
  note: string
}

/** The main figure of the dialog. Repeats that the title already says are only used if there is no other. */
export function planAmount(details: TrainSetDetails): PlanAmount | null {
  const facts = sessionFacts(details)
  const { reps, recovery, whole, sets, exerciseCount } = facts
  const repeats = reps && repsFigure(reps)
  const leads = reps && !nameIncludesReps(planTitle(details), reps)
  const figure = (leads && repeats) || (sets ?? whole ?? repeats)
  if (!figure) return null
  const notes = [
    reps && figure === repeats && repsDetailText(reps),
    exerciseCount && `${exerciseCount} 个动作`,
    whole && whole !== figure && quantityText(whole),
    recovery && `${recoveryLabel(facts)} ${quantityText(recovery)}`,
  ]
  return { ...figure, note: notes.filter(Boolean).join(' · ') }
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

/** 最大摄氧量; an unknown category is returned as it is. */
function categoryText(category: string | null | undefined): string {
  const intensity = categoryIntensity(category)
  return intensity ? PURPOSE_LABELS[intensity] : trimmedText(category)
}

/** The pace is left out if any step says how hard it is. */
export function planFacts(details: TrainSetDetails, isTeam: boolean): PlanFact[] {
  const { category, purpose, paceRange, trainTask, slot } = details
  const source = trimmedText(details.source)
  const { time, location } = sessionTimeAndPlace(details)
  const facts: [label: string, value: string | null][] = [
    ['类型', categoryText(category)],
    ['目的', plainSessionText(trimmedText(purpose))],
    ['配速', hasTrainingTarget(trainTask) ? '' : formatPaceText(localizeUnits(paceRange))],
    [
      '时段',
      isTeam
        ? withTimeZone(time ?? '', DEFAULT_TIME_ZONE)
        : (SLOT_TEXTS[trimmedText(slot).toUpperCase()] ?? trimmedText(slot)),
    ],
    ['地点', isTeam ? location : ''],
    ['来源', SOURCE_TEXTS[source.toUpperCase()] ?? source],
  ]
  return facts.flatMap(([label, value]) => (value ? [{ label, value }] : []))
}

/** The description as one paragraph, or as a list if it has more than two sentences */
export function planNotes(details: TrainSetDetails): string[] {
  const text = plainSessionText(details.description)
  const sentences = splitPlanSentences(text)
  if (sentences.length > 2) return sentences
  return text ? [text] : []
}
