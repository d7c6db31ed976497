/*
 * Turns an untyped record into a typed chart spec, or into null when nothing in it can be drawn.
 * `readChartSpec` hands each part to its own reader, which checks the shape and returns null or a
 * fallback for bad input. A broken part therefore costs only itself: a rejected concept leaves the
 * charts in place. Charts and the story are read in their own modules, and the readers here share
 * no state.
 */
import { isRecord } from '@/lib/checks'
import { CONCEPT_VISUALS, SIGNATURE_VISUALS, type Concept, type SignatureVisual } from '../kinds'
import { readChart, type MetricChart } from './metrics/chart'
import { readStory, type Story } from './story/story'
import { fieldsIn, listOrEmpty, numberIn, recordsIn, textIn } from '../frame/record'

/** A drawing by the coach, without its invalid parts */
export interface TrainingChartSpec {
  title: string
  /** The coach's text refers to charts and pictures by these. */
  keys: readonly string[]
  signature: SignatureVisual | null
  concept: Concept | null
  /** Drawn by code that the coach has written and run */
  codeImage: CodeImage | null
  figures: readonly ChartFigure[]
  charts: readonly MetricChart[]
  guide: ChartGuide | null
  story: Story | null
}

export interface CodeImage {
  /** Not checked yet: `sanitizeChartSvg` must clean it before it is shown. */
  svg: string
  conversationId: string
  lightId: string
  darkId: string
  /** Width divided by height */
  ratio: number
  alt: string
  code: string
}

export interface ChartFigure {
  key: string
  label: string
  value: number
  unit: string
  format: string
}

export interface ChartGuide {
  legend: readonly { symbol: string; label: string; meaning: string }[]
  reading: string
  findings: readonly { label: string; text: string; tone: string }[]
  method: string
  caveats: readonly string[]
}

export function readChartSpec(record: Readonly<Record<string, unknown>>): TrainingChartSpec | null {
  if (record.kind !== 'training_visualization' || record.resultKind === 'ascii_pseudo_chart') return null
  const signature = readSignature(record.visual)
  const concept = readConcept(record.concept)
  const codeImage = readCodeImage(record.codeImage, textIn(record.title))
  const charts = recordsIn(record.charts).map(readChart)
  // Figures, guide and story can't carry a spec alone. A chart without points doesn't count as
  // drawable either, but it stays in `charts` if something else does.
  if (!signature && !concept && !codeImage && !charts.some(({ points }) => points.length)) return null
  // The keys are read from the raw record, so a drawing that its reader has rejected can still
  // have its key listed.
  return {
    title: textIn(record.title),
    keys: [...recordsIn(record.charts), record.visual, record.concept, record.codeImage]
      .map((drawn) => textIn(fieldsIn(drawn).chartKey))
      .filter(Boolean),
    signature,
    concept,
    codeImage,
    figures: recordsIn(record.figures).flatMap((figure) => readFigure(figure) ?? []),
    charts,
    guide: readGuide(record.guide),
    story: readStory(record.story),
  }
}

function readSignature(value: unknown): SignatureVisual | null {
  if (!isRecord(value) || !isRecord(value.data)) return null
  const { kind, data } = value
  // `Object.hasOwn` keeps inherited names such as `toString` from passing as a kind.
  const isDrawable = typeof kind === 'string' && Object.hasOwn(SIGNATURE_VISUALS, kind)
  return isDrawable && typeof data.headline === 'string' && data.headline.trim() ? { kind, data } : null
}

function readConcept(value: unknown): Concept | null {
  if (!isRecord(value)) return null
  const { id, data, markers } = value
  if (typeof id !== 'string' || !Object.hasOwn(CONCEPT_VISUALS, id)) return null
  // Unlike a signature, a concept can do without data: it gets an empty object instead of being
  // dropped.
  return { id, data: isRecord(data) ? data : {}, markers: listOrEmpty(markers) }
}

const USUAL_RATIO = 1144 / 814

function readCodeImage(value: unknown, title: string): CodeImage | null {
  if (!isRecord(value)) return null
  const svg = typeof value.svg === 'string' ? value.svg : ''
  const lightId = textIn(value.lightAttachmentId)
  // Either source is enough. An empty id converts to 0 and a non-numeric one to NaN, and both fail
  // the comparison.
  if (!svg && !(Number(lightId) > 0)) return null
  // 600 by 400 gives 1.5. A missing size gives NaN and a zero height Infinity or NaN, so these
  // fall back to the usual ratio, about 1.41.
  const ratio = Number(value.width) / Number(value.height)
  return {
    svg,
    lightId,
    darkId: textIn(value.darkAttachmentId) || lightId,
    conversationId: textIn(value.conversationId),
    ratio: ratio > 0 && Number.isFinite(ratio) ? ratio : USUAL_RATIO,
    alt: textIn(value.alt) || title || '训练图表',
    code: typeof value.code === 'string' ? value.code : '',
  }
}

/** Null if the value isn't a number, so that a missing heart rate isn't shown as 0 */
function readFigure({
  key,
  label,
  value,
  unit,
  format,
}: Readonly<Record<string, unknown>>): ChartFigure | null {
  const amount = numberIn(value)
  // Compared with undefined, not tested for truthiness, so that a real 0 is kept.
  return amount === undefined
    ? null
    : { key: textIn(key), label: textIn(label), value: amount, unit: textIn(unit), format: textIn(format) }
}

/**
 * Any record gives a guide, even one whose texts and lists all end up empty.
 */
function readGuide(value: unknown): ChartGuide | null {
  if (!isRecord(value)) return null
  return {
    legend: recordsIn(value.legend).map(({ symbol, label, meaning }) => ({
      symbol: textIn(symbol),
      label: textIn(label),
      meaning: textIn(meaning),
    })),
    reading: textIn(value.reading),
    findings: recordsIn(value.findings).map(({ label, text, tone }) => ({
      label: textIn(label),
      text: textIn(text),
      tone: textIn(tone),
    })),
    method: textIn(value.method),
    caveats: listOrEmpty(value.caveats).map(textIn).filter(Boolean),
  }
}
