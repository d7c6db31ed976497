/*
 * Gathers the title, target, pace and reason of a planned session from the helpers that read its
 * details and task tree.
 */
import type { TrainSetDetails } from '@/lib/api/records'
import { paceRangeFromText, parseWhyField } from '../workout/coach-words'
import { trainTaskShape } from '../workout/targets'
import { buildSessionDisplay } from './display'
import { sessionFacts } from './facts'
import { repsText } from './reps'
import { taskAmountText } from './texts'

/** A planned session in short */
export interface SessionCardSummary {
  title: string | null
  target: string | null
  pace: string | null
  why: string | null
}

/**
 * Missing details become an empty object, so null takes the same path. The target prefers the
 * tree's short shape, then the repeats, then the amount; the reason prefers the tree's description
 * to the session's.
 */
export function sessionCardSummary(details: TrainSetDetails | null | undefined): SessionCardSummary {
  const { trainTask: tree, activityType, description } = details ?? {}
  const { title, reps } = sessionFacts(details)
  return {
    title,
    target: trainTaskShape(tree, { activityType }).short ?? (reps ? repsText(reps) : taskAmountText(tree)),
    pace: paceRangeFromText(buildSessionDisplay(details).pace),
    why: parseWhyField(tree?.description).why ?? parseWhyField(description).why,
  }
}
