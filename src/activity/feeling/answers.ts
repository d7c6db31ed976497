import type { ActivityFeedback } from '@/lib/api/activity-feedback'

/** What a runner answers about a run while it is being filled in; null isn't answered yet, which is not a no. */
export interface FeedbackForm {
  completionFeeling: string | null
  perceivedEffort: number | null
  painPresent: boolean | null
  /** 左膝、右踝 */
  painPlaces: string
  painKind: string | null
  painSeverity: number | null
  painImpact: string | null
  illnessPresent: boolean | null
  note: string
}

export const splitPainLocations = (text: string): string[] =>
  text
    .split(/[,，、]/)
    .map((place) => place.trim())
    .filter(Boolean)

export const joinPainLocations = (places: readonly string[]) => places.join('、')

export const formOf = (feedback?: ActivityFeedback | null): FeedbackForm => ({
  completionFeeling: feedback?.completionFeeling ?? null,
  perceivedEffort: feedback?.perceivedEffort ?? null,
  painPresent: feedback?.painPresent ?? null,
  painPlaces: joinPainLocations(feedback?.painLocations ?? []),
  painKind: feedback?.painKind ?? null,
  painSeverity: feedback?.painSeverity ?? null,
  painImpact: feedback?.painImpact ?? null,
  illnessPresent: feedback?.illnessPresent ?? null,
  note: feedback?.note ?? '',
})

const NO_PAIN = { painKind: null, painSeverity: null, painLocations: null, painImpact: null }

/** Where nothing hurts, nothing is told of pain, whatever was chosen before. */
export function feedbackFromForm(form: FeedbackForm): Omit<ActivityFeedback, 'exists'> {
  const { painPlaces, painKind, painSeverity, painImpact, note, ...answers } = form
  const places = splitPainLocations(painPlaces)
  const pain = { painKind, painSeverity, painLocations: places.length ? places : null, painImpact }
  return { ...answers, ...(form.painPresent ? pain : NO_PAIN), note: note.trim() || null }
}
