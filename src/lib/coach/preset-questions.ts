/**
 * Some buttons send the coach a long question, but the runner sees a short one. The long one is recognised by its fixed
 * parts, so that this works on every device. If you change such a question, add a row, because earlier conversations
 * keep the old wording.
 */
const LONG_QUESTIONS: readonly (readonly [question: RegExp, pressed: string])[] = [
  [/^分析活动 ID \d+，评估.*，给出下次训练建议。\n\n活动信息：\n.*$/s, '复盘这次训练'],
  [/^生成 \S+ 至 \S+ 周训练计划：结合.*结构化计划草案。$/s, '帮我排一周'],
  [/^请为我生成 \S+ 至 \S+ 的恢复训练计划。.*而不只是文字建议。$/s, '帮我排一周恢复训练'],
  [/^请分析我 \S+ 这节课(「.*」)：.*，这节课该(怎么.)、要注意什么。这节课\*\*还没跑\*\*.*$/s, '$1$2？'],
  [/^帮我讲一下课表上 .* 这一节(「.*」)：\n1\. 怎么练：.*这一节\*\*还没跑\*\*.*$/s, '$1怎么练？'],
  [/^这是我在几条常跑的路上近 12 周的变化：.*哪些可能是天气.*$/s, '我的体能在怎么变'],
  [/^这周我的课：.*只从我跑过、去过的地方里挑，.*$/s, '下周按地点排'],
  [/^这是我这周的赛段变化：.*最值得去哪一条、放在哪节课里跑？$/s, '本周去哪条'],
]

const rowOf = (question: string) => LONG_QUESTIONS.find(([pattern]) => pattern.test(question))

export const isLongQuestion = (question: string): boolean => rowOf(question.trim()) !== undefined

/** What the runner typed, or the short text for a long question that a button sent */
export function displayedQuestion(question: string): string {
  const typed = question.trim()
  const row = rowOf(typed)
  return row ? typed.replace(...row) : typed
}
