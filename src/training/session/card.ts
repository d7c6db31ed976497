import { trimmedText, type TrainSetDetails } from '@/lib/api/records'
import { taskAmountText } from './texts'
import {
  isPlaceholderSessionName,
  paceRangeFromText,
  parseWhyField,
  strengthCategoryLabel,
} from '../workout/sport'
import { trainTaskShape } from '../workout/targets'

/** What a small card says of a planned session. */
export interface SessionCardSummary {
  title: string | null
  target: string | null
  pace: string | null
  why: string | null
}

export function sessionCardSummary(details: TrainSetDetails | null | undefined): SessionCardSummary {
  const { trainTask: tree, activityType, name, purpose, paceRange, conditioningKind } = details ?? {}
  const ofTree = parseWhyField(tree?.description)
  const ofDetails = parseWhyField(details?.description)
  const titles = [
    name,
    tree?.name,
    ofTree.text,
    ofDetails.text,
    purpose,
    trimmedText(activityType).toUpperCase() === 'OTHER' ? strengthCategoryLabel(conditioningKind) : null,
  ]
  return {
    title: titles.find((title) => !isPlaceholderSessionName(title))?.trim() ?? null,
    target: trainTaskShape(tree, { activityType }).short ?? taskAmountText(tree),
    pace: paceRangeFromText(paceRange),
    why: ofTree.why ?? ofDetails.why,
  }
}
