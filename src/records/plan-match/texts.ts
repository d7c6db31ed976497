import type { MatchPlan } from '@/lib/api/plan-match'
import { type TrainResultItem } from '@/lib/api/records'
import { positiveNumberOrNull, trimmedText } from '@/lib/checks'
import { parseDurationSeconds } from '@/lib/durations'
import { formatClockDuration, slashDate } from '@/training/format'
import { distance, quantityText } from '@/training/quantities'
import { sessionCardSummary } from '@/training/session/card'
import { sessionFacts } from '@/training/session/facts'
import { repsText } from '@/training/session/reps'
import { usableSegmentation, workBoutGroups } from './work-bouts'

/** Texts about a run and about the session that it may have been. */

export const planTitle = ({ name, details }: MatchPlan): string =>
  sessionCardSummary(details).title ?? (trimmedText(name) || '跑步计划')

/**
 * 6 × 1000 米 (unless the title says it), 3'50–3'55/公里, 共 12.9 公里; only the total and the pace if the session isn't
 * about a part of it: 9.4 公里, 5'10–5'20/公里 for an easy run with strides
 */
export function planFacts(plan: MatchPlan): string[] {
  const { reps, stretch, whole, pace } = sessionFacts(plan.details)
  const part = reps ? repsText(reps) : stretch && quantityText(stretch)
  const [total, speed] = [whole, pace].map((quantity) => quantity && quantityText(quantity))
  const facts = part
    ? [!planTitle(plan).includes(part) && part, speed, total && `共 ${total}`]
    : [total, speed]
  return facts.filter((fact): fact is string => Boolean(fact))
}

export const planSourceText = ({ teamId }: MatchPlan): string => (teamId ? '团队计划' : '训练计划')

export const activityName = (activity: TrainResultItem | null | undefined): string =>
  trimmedText(activity?.trainResult.name) || '这次跑步'

/** 12/22, 12.2 公里, 1:02:31 */
export function activityFacts({ trainResult, summary }: TrainResultItem): string[] {
  const km = positiveNumberOrNull(summary?.distance)
  const seconds = parseDurationSeconds(summary?.exerciseTime) || parseDurationSeconds(summary?.totalTime)
  const facts = [slashDate(trainResult.date.slice(0, 10))]
  if (km) facts.push(quantityText(distance(km, 1)))
  if (seconds) facts.push(formatClockDuration(seconds))
  return facts
}

/** Empty if no structure was recognised */
export function structureText(activity: TrainResultItem | null | undefined): string {
  const structure = usableSegmentation(activity)?.structure
  if (!structure) return ''
  const label = trimmedText(structure.label).replace(/(\d)\s+(?=k?m)/gi, '$1')
  if (label) return label
  if (structure.type === 'CONTINUOUS') return '连续训练'
  const count = workBoutGroups(activity).length || structure.workSegmentIds?.length
  return structure.type === 'INTERVAL' ? `间歇训练 · ${count ?? 0} 组` : ''
}
