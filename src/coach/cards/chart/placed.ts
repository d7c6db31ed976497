import type { ChatMessage } from '@/lib/api/chat'
import type { TrainingChartSpec } from '@/visuals/card/spec'
import type { TurnCard } from '../../messages/turns'

/** The coach may place a chart between his words, by a picture or a link that leads to its key. */
export const chartKeyOf = (target: string): string | null =>
  /(?:^|[/:])["']?(training-chart-[^/"']+)["']?$/.exec(target.replace(/[?#].*$/, ''))?.[1] ?? null

const keysOf = ({ data }: TurnCard): readonly string[] => ('keys' in data ? (data.keys as string[]) : [])

/** Only the chart that is meant; what tells of all of them stands with the first. */
export function chartWithKey(cards: readonly TurnCard[], key: string): TrainingChartSpec | null {
  const card = cards.find((card) => keysOf(card).includes(key))
  if (!card) return null
  const spec = card.data as TrainingChartSpec
  const place = spec.charts.findIndex((chart) => chart.key === key)
  if (place < 0 || spec.charts.length < 2) return spec
  const chart = spec.charts[place]!
  return { ...spec, title: chart.title || spec.title, charts: [chart], figures: place ? [] : spec.figures }
}

/** After the key of a link stands its end, its query or its title. */
const AFTER_KEY = [')', '?', '#', ' ', '"', "'"]

/** What no answer has placed stands under it. */
export function cardsUnder(
  cards: readonly TurnCard[],
  replies: readonly Pick<ChatMessage, 'content'>[],
): readonly TurnCard[] {
  const said = replies.map(({ content }) => content).join('\n')
  return cards.filter((card) => {
    const keys = keysOf(card)
    return !keys.length || !keys.every((key) => AFTER_KEY.some((end) => said.includes(key + end)))
  })
}
