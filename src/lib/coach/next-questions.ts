/** An answer may end with suggested questions, under a heading of their own. */

const HEADING =
  /^\s{0,3}(?:#{1,6}\s{0,3})?(?:\*\*|__)?\s{0,3}可以接着问\s{0,3}[:：]?\s{0,3}(?:\*\*|__)?\s{0,3}[:：]?\s{0,3}$/
const ITEM = /^(?:[-*+•]|\d+[.、)])\s+(.*)$/s
const BOLD = /^(\*\*|__)(.*)\1$/
/** The beginning of a heading that is still arriving */
const UNFINISHED = /(?:^|\n)\s{0,9}(?:#{1,6}\s{0,3})?(?:\*\*|__)?(?:可|可以|可以接|可以接着)?$/
const LONGEST = 60
const MAX = 3

/** The index of the last line that is such a heading; -1 without one */
const headingIn = (lines: readonly string[]) => lines.map((line) => HEADING.test(line)).lastIndexOf(true)

export interface AnswerParts {
  body: string
  questions: string[]
}

export function extractFollowUpQuestions(text: string): AnswerParts {
  const whole = { body: text, questions: [] }
  const lines = text.split('\n')
  const heading = headingIn(lines)
  if (heading < 0) return whole

  const items = lines.slice(heading + 1).filter((line) => line.trim())
  const questions = items.map((line) => ITEM.exec(line.trim())?.[1]?.replace(BOLD, '$2').trim())
  if (questions.includes(undefined)) return whole
  const fitting = new Set(questions.filter((question) => question && question.length <= LONGEST))
  if (!fitting.size) return whole
  const body = lines.slice(0, heading).join('\n').trimEnd()
  return { body, questions: [...(fitting as Set<string>)].slice(0, MAX) }
}

/** The text of an answer that is still arriving, without its suggested questions */
export function streamedBody(text: string): string {
  const lines = text.split('\n')
  const heading = headingIn(lines)
  return heading < 0 ? text.replace(UNFINISHED, '') : lines.slice(0, heading).join('\n')
}
