import type { ChatMessage } from '@/lib/api/coach'
import type { TrainingChartSpec } from '@/visuals/card/spec'
import type { TurnCard } from '../../messages/turns'

/** The coach can place a chart within his text, by an image or a link whose target ends with the chart's key. */
export const chartKeyOf = (target: string): string | null =>
  /(?:^|[/:])["']?(training-chart-[^/"']+)["']?$/.exec(target.replace(/[?#].*$/, ''))?.[1] ?? null

const keysOf = ({ data }: TurnCard): readonly string[] => ('keys' in data ? (data.keys as string[]) : [])

/** The card with only these charts. What belongs to the whole card stays with its first chart. */
function partOf(spec: TrainingChartSpec, charts: TrainingChartSpec['charts']): TrainingChartSpec {
  const title = (charts.length === 1 && charts[0]!.title) || spec.title
  if (charts.includes(spec.charts[0]!)) return { ...spec, title, charts }
  const ofAll = { figures: [], guide: null, story: null, signature: null, concept: null, codeImage: null }
  return { ...spec, ...ofAll, title, charts }
}

/** The card with this key. If it is the key of a single chart, the card's other charts are left out. */
export function chartWithKey(cards: readonly TurnCard[], key: string): TrainingChartSpec | null {
  const card = cards.find((card) => keysOf(card).includes(key))
  if (!card) return null
  const spec = card.data as TrainingChartSpec
  const chart = spec.charts.find((chart) => chart.key === key)
  return chart && spec.charts.length > 1 ? partOf(spec, [chart]) : spec
}

/** What can follow the key in a link or an image */
const AFTER_KEY = [')', '?', '#', ' ', '"', "'"]

/** The cards that are shown below the replies: charts that the text refers to are left out. */
export function cardsBelowReplies(
  cards: readonly TurnCard[],
  replies: readonly Pick<ChatMessage, 'content'>[],
): readonly TurnCard[] {
  const text = replies.map(({ content }) => content).join('\n')
  const isPlaced = (key: string) => AFTER_KEY.some((end) => text.includes(key + end))
  return cards.flatMap((card) => {
    const placed = keysOf(card).filter(isPlaced)
    if (!placed.length) return card
    const spec = card.data as TrainingChartSpec
    const charts = spec.charts.filter(({ key }) => !placed.includes(key))
    const isWhole = charts.length === spec.charts.length && placed.length < spec.keys.length
    if (isWhole) return card
    return charts.length ? { ...card, data: partOf(spec, charts) } : []
  })
}

/** If several cards have the same figures, only the first one shows them. */
export function withoutRepeatedFigures(cards: readonly TurnCard[]): TurnCard[] {
  const shown = new Set<string>()
  return cards.map((card) => {
    const figures = 'figures' in card.data ? JSON.stringify(card.data.figures) : ''
    const isRepeated = shown.has(figures)
    if (figures) shown.add(figures)
    return isRepeated ? { ...card, data: { ...card.data, figures: [] } } : card
  })
}
