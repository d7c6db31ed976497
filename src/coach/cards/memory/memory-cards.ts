/*
 * Turns the results of the coach's memory and goal tools into the values that cards are drawn
 * from. Each reader gets the result together with the tool's name, and gives null unless name,
 * status and the required texts all fit. The tool names they accept don't overlap, so at most one
 * reader accepts a given result.
 */
import { isRecord, knownValueOrNull, trimmedText } from '@/lib/checks'
import type { ToolResult } from '../../process/tool-result'

/** Facts, goals and notes that the coach has saved, removed or suggested */

export interface RememberedFact {
  factId: string | null
  text: string
  /** It replaced an older fact. */
  replaced: boolean
}

export function readRememberedFact({ record }: ToolResult, tool: string): RememberedFact | null {
  const text = trimmedText(record.text)
  if (tool !== 'rememberFact' || record.status !== 'remembered' || !text) return null
  // A fact without an id is still shown, with null in its place. `replaced` needs a real `true`;
  // the text "true" counts as false.
  return { factId: trimmedText(record.factId) || null, text, replaced: record.replaced === true }
}

export interface GoalReceipt {
  goalId: string
  text: string
  action: 'saved' | 'updated' | 'removed'
  /** The goal before the change; null for a new one */
  previous: Record<string, unknown> | null
}

const ACTIONS = ['saved', 'updated', 'removed'] as const

export function readGoalReceipt({ record }: ToolResult, tool: string): GoalReceipt | null {
  const action = knownValueOrNull(ACTIONS, record.status)
  const [goalId, text] = [trimmedText(record.goalRef), trimmedText(record.text)]
  const previous = isRecord(record.previous) ? record.previous : null
  if (!/^(save|remove)TrainingGoal$/.test(tool) || !action || !goalId || !text) return null
  // Only `saved` may come without the earlier goal. An `updated` or `removed` receipt that lacks
  // it gives null.
  return previous || action === 'saved' ? { goalId, text, action, previous } : null
}

export interface Suggestion {
  suggestionId: string
  text: string
}

/**
 * Takes the tool's name first and returns a reader with the same parameters as the ones above.
 */
const readSuggestion =
  (wanted: string) =>
  ({ record }: ToolResult, tool: string): Suggestion | null => {
    const [suggestionId, text] = [trimmedText(record.suggestionId), trimmedText(record.text)]
    return tool === wanted && record.status === 'suggested' && suggestionId && text
      ? { suggestionId, text }
      : null
  }
export const readSuggestedFact = readSuggestion('suggestMemory')
export const readSuggestedNote = readSuggestion('suggestCoachNote')
