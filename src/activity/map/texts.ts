/*
 * Turns a colouring and its sections into the Chinese texts around the route map. Captions and
 * notes on unavailable colourings are assembled from optional pieces, and a piece that doesn't
 * apply adds nothing, not even a separator. The figures of a section come from the track's
 * per-sample arrays, mostly read at both ends of its span, and a figure without a usable value is
 * dropped at the end.
 */
import { formatClock } from '@/lib/durations'
import { paceText } from '@/training/quantities'
import type { ActivityTrack } from '@/training/track'
import { MAX_LAPS } from './marks'
import type { Colouring, RouteSection } from './sections'

/** Texts that explain a coloured route, and the figures of one section */

/** One line for all colourings that aren't available; empty if all are */
export function missingTexts(colourings: readonly Colouring[]): string[] {
  const texts = colourings.flatMap(({ name, missing }) => (missing ? `${name}不可用：${missing}` : []))
  return texts.length ? [texts.join('；')] : []
}

function coloursText({ key, name, missing }: Colouring, sections: readonly RouteSection[]): string {
  if (!sections.length) return missing ?? '无可着色路段'
  if (key !== 'structure') return `按${name}分 ${sections.length} 段着色`
  // Sections without a label add nothing, because flatMap drops the empty array, and equal labels
  // count once: A, B, A and an unlabelled one make 2 groups.
  const groups = new Set(sections.flatMap(({ label }) => label ?? []))
  return `按课的结构着色，共 ${groups.size} 组`
}

export function captionOf(
  colouring: Colouring,
  sections: readonly RouteSection[],
  { hasLabels, lapCount }: { hasLabels: boolean; lapCount: number },
): string {
  return [
    coloursText(colouring, sections),
    ...(sections.length ? ['点路段可联动曲线'] : []),
    ...(sections.length && hasLabels ? [colouring.labels] : []),
    ...(lapCount > MAX_LAPS ? [`共 ${lapCount} 圈，圈号不在地图上标出`] : lapCount ? ['圆点为圈号'] : []),
  ].join('；')
}

const kilometres = (metres: number) => (metres / 1000).toFixed(2)

export function sectionReadingText(
  { span, reading }: RouteSection,
  { filledDistance }: ActivityTrack,
): string {
  const metres = filledDistance[span.to]! - filledDistance[span.from]!
  return metres > 0 ? `${reading} · ${kilometres(metres)} 公里` : reading
}

export interface SectionFact {
  name: string
  value: string
}

function averageHeartRate({ heartRate }: ActivityTrack, { span }: RouteSection): number {
  // `span.to` is inclusive while `subarray` excludes its end, hence the + 1. With no readings left
  // the mean is 0 / 0, NaN, which fails the caller's check for `heartRate > 0`.
  const readings = heartRate.subarray(span.from, span.to + 1).filter((value) => !Number.isNaN(value))
  return readings.reduce((sum, value) => sum + value, 0) / readings.length
}

/** Leaves out what wasn't measured. */
export function sectionFactsOf(section: RouteSection, track: ActivityTrack, name: string): SectionFact[] {
  const { from, to } = section.span
  const [start, end] = [track.filledDistance[from]!, track.filledDistance[to]!]
  const seconds = track.seconds[to]! - track.seconds[from]!
  const pace = paceText((seconds / (end - start)) * 1000, { marks: 'open' })
  const heartRate = averageHeartRate(track, section)
  // NaN at either end survives the rounding and is caught by `isFinite` below; a difference of 0
  // is shown as +0.
  const climbed = Math.round(track.elevation[to]! - track.elevation[from]!)
  const facts = [
    { name: '距离', value: end > start && `${kilometres(start)}–${kilometres(end)} 公里` },
    { name: '用时', value: formatClock(seconds) },
    { name: '平均配速', value: pace },
    { name: '平均心率', value: heartRate > 0 && `${Math.round(heartRate)} bpm` },
    { name: '高差', value: Number.isFinite(climbed) && `${climbed < 0 ? '' : '+'}${climbed} 米` },
    { name, value: section.value },
  ]
  return facts.flatMap(({ name, value }) => (value ? [{ name, value }] : []))
}
