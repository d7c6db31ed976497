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
/** Compares only the fields that identify a subject; the service adds others. */
export const isSameSubject = (one: CoachContextRef, other: CoachContextRef) =>
  SUBJECT.every((field) => (one[field] ?? null) === (other[field] ?? null))
