import type { ToolCall } from '../../src/lib/api/coach.ts'
import type { DeskReading } from './desk/answers.ts'
import type { Passage } from './desk/passages.ts'

/** What the coach does and says for one question */

export interface Step {
  thought: string
  calls: (ToolCall & { result: string; expert: string; progress: string[] })[]
}

export interface Exchange {
  /** What he looks at, then what he hands over */
  steps: Step[]
  text: string
  /** What he quotes */
  passages: readonly Passage[]
  /** A large question, at which he doesn't look alone */
  isLarge: boolean
  /** The books that lay before him */
  desk: DeskReading | null
}

/** From the paragraph on in which he was stopped, so that no table or sentence begins in its middle */
export const restOf = (exchange: Exchange, stepsDone: number, said: string): Exchange => ({
  ...exchange,
  steps: exchange.steps.slice(stepsDone),
  text: exchange.text.slice(said.lastIndexOf('\n\n') + 1).trimStart(),
})
