import type { ChatMessage } from '@/lib/api/coach'
import type { TrainingChartSpec } from '@/visuals/card/spec'
import type { TurnCard } from '../../messages/turns'

/** The coach may place a chart between his words, by a picture or a link that leads to its key. */
export const chartKeyOf = (target: string): string | null =>
  /(?:^|[/:])["']?(training-chart-[^/"']+)["']?$/.exec(target.replace(/[?#].*$/, ''))?.[1] ?? null

const keysOf = ({ data }: TurnCard): readonly string[] => ('keys' in data ? (data.keys as string[]) : [])

/** Some of its charts; what tells of all of them stands with the first. */
function partOf(spec: TrainingChartSpec, charts: TrainingChartSpec['charts']): TrainingChartSpec {
  const title = (charts.length === 1 && charts[0]!.title) || spec.title
  if (charts.includes(spec.charts[0]!)) return { ...spec, title, charts }
  const ofAll = { figures: [], guide: null, story: null, signature: null, concept: null, codeImage: null }
  return { ...spec, ...ofAll, title, charts }
}

/** Only the chart that is meant */
export function chartWithKey(cards: readonly TurnCard[], key: string): TrainingChartSpec | null {
  const card = cards.find((card) => keysOf(card).includes(key))
  if (!card) return null
  const spec = card.data as TrainingChartSpec
  const chart = spec.charts.find((chart) => chart.key === key)
  return chart && spec.charts.length > 1 ? partOf(spec, [chart]) : spec
}

/** After the key of a link stands its end, its query or its title. */
const AFTER_KEY = [')', '?', '#', ' ', '"', "'"]

/** What no answer has placed stands under it. */
export function cardsUnder(
  cards: readonly TurnCard[],
  replies: readonly Pick<ChatMessage, 'content'>[],
): readonly TurnCard[] {
  const said = replies.map(({ content }) => content).join('\n')
  const isPlaced = (key: string) => AFTER_KEY.some((end) => said.includes(key + end))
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

/** Where several cards have the same figures, they stand with the first. */
export function withFiguresOnce(cards: readonly TurnCard[]): TurnCard[] {
  const shown = new Set<string>()
  return cards.map((card) => {
    const figures = 'figures' in card.data ? JSON.stringify(card.data.figures) : ''
    const isRepeated = shown.has(figures)
    if (figures) shown.add(figures)
    return isRepeated ? { ...card, data: { ...card.data, figures: [] } } : card
  })
}
