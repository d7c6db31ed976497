import type { TrainSetDetails } from '@/lib/api/records'
import { paceRangeFromText, parseWhyField } from '../workout/coach-words'
import { trainTaskShape } from '../workout/targets'
import { sessionFacts } from './facts'
import { taskAmountText } from './texts'

/** A planned session in the words of an export or a question. */
export interface SessionCardSummary {
  title: string | null
  target: string | null
  pace: string | null
  why: string | null
}

export function sessionCardSummary(details: TrainSetDetails | null | undefined): SessionCardSummary {
  const { trainTask: tree, activityType, description, paceRange } = details ?? {}
  return {
    title: sessionFacts(details).title,
    target: trainTaskShape(tree, { activityType }).short ?? taskAmountText(tree),
    pace: paceRangeFromText(paceRange),
    why: parseWhyField(tree?.description).why ?? parseWhyField(description).why,
  }
}
