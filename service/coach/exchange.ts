import type { ToolCall } from '../../src/lib/api/coach.ts'
import type { DeskReading } from './desk/answers.ts'
import type { Passage } from './desk/passages.ts'

/** What the coach does and says for one question */

export interface Step {
  thought: string
  calls: (ToolCall & { result: string; expert: string; progress: string[] })[]
}

export interface Exchange {
  /** What he looks at, draws and hands over, in this order */
  steps: Step[]
  text: string
  /** The sources of the answer */
  passages: readonly Passage[]
  /** The question is long and needs several searches, so experts do them. */
  isLarge: boolean
  /** What he reads on the desk, if anything */
  desk: DeskReading | null
}

/**
 * What is left of an answer that was stopped, from the beginning of the interrupted paragraph, so that no table or
 * sentence starts in the middle
 */
export const remainingExchange = (exchange: Exchange, stepsDone: number, said: string): Exchange => ({
  ...exchange,
  steps: exchange.steps.slice(stepsDone),
  text: exchange.text.slice(said.lastIndexOf('\n\n') + 1).trimStart(),
})
