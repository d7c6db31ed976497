import type { ActivityFeedback } from '@/lib/api/activity-feedback'

/** The answers about an activity while the runner fills in the form. Null means not answered yet, which isn't a no. */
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

export const feedbackFormOf = (feedback?: ActivityFeedback | null): FeedbackForm => ({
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

/** Without pain, the details about it are left out, even if some had been chosen. */
export function feedbackFromForm(form: FeedbackForm): Omit<ActivityFeedback, 'exists'> {
  const { painPlaces, painKind, painSeverity, painImpact, note, ...answers } = form
  const places = splitPainLocations(painPlaces)
  const pain = { painKind, painSeverity, painLocations: places.length ? places : null, painImpact }
  return { ...answers, ...(form.painPresent ? pain : NO_PAIN), note: note.trim() || null }
}
