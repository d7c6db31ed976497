import type { CoachContextRef } from '@/lib/api/coach'

const SUBJECT = [
  'kind',
  'trainResultId',
  'teamId',
  'userId',
  'teamTrainSetId',
  'generatedPlanId',
  'planDate',
  'planSlot',
] as const
/** The service tells more of a subject than what names it. */
export const isSameSubject = (one: CoachContextRef, other: CoachContextRef) =>
  SUBJECT.every((field) => (one[field] ?? null) === (other[field] ?? null))
