import { chartKeyOf } from '../../cards/chart/placed'
import { leadsNowhere } from '../../reply/references'

/** What the coach marked as something to do or to stop. If "(" follows, it is a link. */
const INTENT = /\[(?:做|停)[：:]([^[\]\n]+)\](?!\()/g
const REFERENCE = /(!?)\[[^[\]]*\]\(([^)\s]{1,500})(?:\s+(?:"[^"]*"|'[^']*'))?\s*\)/g

/**
 * Splits an answer into text and the keys of its charts. The text is without the coach's marks for what to do or stop,
 * and without references that lead nowhere.
 */
export function cutAtCharts(answer: string): ({ text: string } | { chartKey: string })[] {
  const text = answer.replace(INTENT, (_, words: string) => words.trim())
  const pieces: ReturnType<typeof cutAtCharts> = []
  let from = 0
  for (const { 0: reference, 1: picture, 2: target, index } of text.matchAll(REFERENCE)) {
    const chartKey = chartKeyOf(target!)
    if (!chartKey && !leadsNowhere(target!, picture === '!')) continue
    pieces.push({ text: text.slice(from, index) })
    if (chartKey) pieces.push({ chartKey })
    from = index + reference.length
  }
  return [...pieces, { text: text.slice(from) }]
}

/** An answer's text without its charts, to copy or to read aloud */
export const textToCopy = (answer: string): string =>
  cutAtCharts(answer)
    .map((piece) => ('text' in piece ? piece.text : ''))
    .join('')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
