import { defineAsyncComponent, type Component } from 'vue'
import { readShownMove } from '@/strength/demos/shown-move'
import { readPendingChart } from '../cards/chart/pending-chart'
import { readTrainingChart } from '../cards/chart/training-chart'
import TrainingChartCard from '../cards/chart/TrainingChartCard.vue'
import { readHeartRateDraft } from '../cards/corrections/heart-rate-draft'
import { readLapDraft } from '../cards/corrections/lap-draft'
import { readInjuryDraft } from '../cards/injury/injury-draft'
import {
  readGoalReceipt,
  readRememberedFact,
  readSuggestedFact,
  readSuggestedNote,
} from '../cards/memory/memory-cards'
import { readGrowingPlan, readPlanRequestResult } from '../cards/plan/plan-run'
import { readQuestionCard } from '../cards/question/question-card'
import { readRemoval } from '../cards/removal/removal'
import { readReportedActivities } from '../cards/reported/reported'
import { readWorkouts } from '../cards/watch/workouts'
import type { ToolResult } from '../process/tool-result'

/**
 * Cards: what the coach sends besides words, such as a draft, a receipt or a question. Most are below their answer.
 * Each kind is one row here; its component is in `coach/cards/` or in another room. `DraftFrame` frames what the runner
 * has to decide. A new tool also needs its label in `coach/process/tools.ts`, an example in `src/kit/coach-cards.ts` and,
 * to try it, an answer of the scripted coach that hands it over (`service/coach/README.md`).
 */

export type CardData = object & {
  /**
   * Names what the card shows. If an earlier turn already has a card with the same name, this one gets `isRepeated`.
   */
  once?: string
  isRepeated?: boolean
}

export interface CardKind {
  /** The card's data, or null if this kind of card can't show the result */
  read: (result: ToolResult, tool: string) => CardData | null
  /** Gets the result of `read` as `data` */
  card: Component
  /** Waits for the runner's answer, so no next questions are suggested. Only the latest such card can be answered. */
  asks?: true
}

export const CARDS: readonly CardKind[] = [
  {
    read: readQuestionCard,
    card: defineAsyncComponent(() => import('../cards/question/QuestionCard.vue')),
    asks: true,
  },
  { read: readPlanRequestResult, card: defineAsyncComponent(() => import('../cards/plan/PlanRunCard.vue')) },
  {
    read: readGrowingPlan,
    card: defineAsyncComponent(() => import('../cards/plan/making/GrowingPlanCard.vue')),
  },
  {
    read: readReportedActivities,
    card: defineAsyncComponent(() => import('../cards/reported/ReportedCard.vue')),
  },
  {
    read: readHeartRateDraft,
    card: defineAsyncComponent(() => import('../cards/corrections/HeartRateDraftCard.vue')),
  },
  { read: readLapDraft, card: defineAsyncComponent(() => import('../cards/corrections/LapDraftCard.vue')) },
  { read: readInjuryDraft, card: defineAsyncComponent(() => import('../cards/injury/InjuryDraftCard.vue')) },
  { read: readWorkouts, card: defineAsyncComponent(() => import('../cards/watch/WorkoutsCard.vue')) },
  {
    read: readRememberedFact,
    card: defineAsyncComponent(() => import('../cards/memory/RememberedCard.vue')),
  },
  { read: readGoalReceipt, card: defineAsyncComponent(() => import('../cards/memory/GoalCard.vue')) },
  {
    read: readSuggestedFact,
    card: defineAsyncComponent(() => import('../cards/memory/SuggestedFactCard.vue')),
  },
  {
    read: readSuggestedNote,
    card: defineAsyncComponent(() => import('../cards/memory/SuggestedNoteCard.vue')),
  },
  { read: readRemoval, card: defineAsyncComponent(() => import('../cards/removal/RemovalCard.vue')) },
  { read: readShownMove, card: defineAsyncComponent(() => import('@/strength/demos/ShownMoveCard.vue')) },
  { read: readTrainingChart, card: TrainingChartCard },
  { read: readPendingChart, card: defineAsyncComponent(() => import('../cards/chart/PendingChartCard.vue')) },
]

/** The first kind of card that can show a tool's result */
export function findCard(result: ToolResult, tool: string, kinds: readonly CardKind[] = CARDS) {
  if (result.hasFailed) return null
  for (const { read, card, asks } of kinds) {
    const data = read(result, tool)
    if (data) return { card, asks, data }
  }
  return null
}
