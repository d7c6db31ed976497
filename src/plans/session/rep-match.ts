import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import type { AiPlanSession, PlanSegment } from '@/lib/api/plan-sessions'
import type { TrainResult } from '@/lib/api/records'
import { sumOf } from '@/lib/checks'
import type { DateKey } from '@/lib/time'
import { EASY_PACE } from '@/training/quantities'
import { useTraining } from '@/training/reading'
import { trainingKindOf } from '@/training/workout/sport'
import { buildRepStructure, type RepBout } from '@/training/zones/reps'
import { segmentationOf } from '@/training/zones/segmentation'
import { repeatsOf, segmentsOfRun } from '@/training/plan/segments'

/** How many of the planned repeats were done in the day's run */

type Rep = Pick<RepBout, 'distanceM' | 'durationS'>

/** Laps are pressed by hand and corners are cut, so the distance of a repeat may differ by this share. */
const TOLERANCE = 0.25

const plannedRepeats = (session: AiPlanSession) =>
  segmentsOfRun(session).find((segment) => repeatsOf(segment) > 1)

export function repsDone(session: AiPlanSession, reps: readonly Rep[]): number {
  const planned = plannedRepeats(session)
  const metres = Math.round((planned?.distanceKm ?? 0) * 1000)
  if (!planned || metres <= 0) return 0
  const matching = reps.filter(
    ({ distanceM, durationS }) => durationS > 0 && Math.abs(distanceM - metres) <= TOLERANCE * metres,
  )
  return Math.min(matching.length, repeatsOf(planned))
}

type Amount = Pick<PlanSegment, 'distanceKm' | 'durationS'> | null | undefined
const lengthOf = (amount: Amount) => amount?.distanceKm || (amount?.durationS ?? 0) / EASY_PACE
const roundOf = (segment: PlanSegment) =>
  lengthOf(segment) + (repeatsOf(segment) > 1 ? lengthOf(segment.recovery) : 0)

/** The share of the whole run that is done after so many repeats: 0 to 1, and always 1 after the last one */
export function finishedShare(session: AiPlanSession, repsDone: number): number {
  const segments = segmentsOfRun(session)
  const planned = plannedRepeats(session)
  if (!planned || !repsDone) return 0
  if (repsDone === repeatsOf(planned)) return 1
  const before = segments.slice(0, segments.indexOf(planned))
  const all = (those: readonly PlanSegment[]) =>
    sumOf(those.map((segment) => repeatsOf(segment) * roundOf(segment)))
  return (all(before) + repsDone * roundOf(planned)) / all(segments)
}

const isRun = ({ activityType, activitySubType }: TrainResult) =>
  trainingKindOf(activityType || 'RUN', activitySubType || activityType) === 'running'

/** The repeats of the first run that has more than one */
export const repsOfDay = (activities: readonly TrainResult[]): readonly Rep[] =>
  activities
    .filter(isRun)
    .map((activity) => buildRepStructure(segmentationOf(activity)))
    .find(({ structured, reps }) => structured && reps.length > 1)?.reps ?? []

/** 0 until the day's runs are read */
export function useRepsDone(date: () => DateKey, session: () => AiPlanSession | null | undefined) {
  const today = useToday()
  const range = computed(() => {
    const [day, planned] = [date(), session()]
    const mayBeRun = planned && plannedRepeats(planned) && day && day <= today.value
    return mayBeRun ? { dateFrom: day, dateTo: day } : null
  })
  const { training } = useTraining(range)
  return computed(() => {
    const activities = training.value?.trainResults.map(({ trainResult }) => trainResult)
    const planned = session()
    return planned && activities ? repsDone(planned, repsOfDay(activities)) : 0
  })
}
