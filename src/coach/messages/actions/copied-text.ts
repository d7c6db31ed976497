import { chartKeyOf } from '../../cards/chart/placed'
import { leadsNowhere } from '../../reply/references'

/** What the coach marked to do or to stop; followed by "(" it is a link. */
const INTENT = /\[(?:做|停)[：:]([^[\]\n]+)\](?!\()/g
const REFERENCE = /(!?)\[[^[\]]*\]\(([^)\s]{1,500})(?:\s+(?:"[^"]*"|'[^']*'))?\s*\)/g

/** An answer without the coach's own signs, cut where a chart stands: its words, and the keys of the charts */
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

/** An answer outside the conversation, without the charts, which stay behind */
export const textToCopy = (answer: string): string =>
  cutAtCharts(answer)
    .map((piece) => ('text' in piece ? piece.text : ''))
    .join('')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
