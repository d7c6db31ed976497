import type { Tick } from '@/charts/plot'
import type { DateKey } from '@/lib/time'
import { formatSignatureDate, SIGNATURE_SERIES_COLORS } from '../frame/format'
import { dayIn, numberIn, recordsIn, textIn, type Fields } from '../frame/record'

/** The kinds of sessions that make up the last weeks, and what has been missing of late */

export interface SessionKind {
  id: number
  name: string
  count: number
  /** Such as 10 公里 */
  typical: string
  last: DateKey
  /** The number of sessions in each week; this week is the last. */
  weekly: number[]
  /** A variable of the theme */
  color: string
}

export interface Portrait {
  kinds: SessionKind[]
  sessions: { minutes: number; effort: number; kind: SessionKind | undefined }[]
  weeks: number
  /** A kind of session counts as neglected after so many weeks without one. */
  gapWeeks: number
  from: DateKey
}

const INTENSITIES = new Set(['recovery', 'aerobic', 'threshold', 'critical', 'interval', 'speed', 'sprint'])

/** The colour of the sessions' intensity if it is known, else a colour by index */
const colorOf = (intensity: string, index: number): string =>
  INTENSITIES.has(intensity)
    ? `--intensity-${intensity}`
    : SIGNATURE_SERIES_COLORS[index % SIGNATURE_SERIES_COLORS.length]!

/** The counts of the last `weeks` weeks, with 0 for those that are missing */
function weeksOf(counts: unknown, weeks: number): number[] {
  const known = Array.isArray(counts) ? counts.map((count) => numberIn(count) ?? 0) : []
  return Array.from({ length: weeks }, (_, week) => known[known.length - weeks + week] ?? 0)
}

const atLeastOne = (value: unknown, usual: number) => Math.max(1, Math.round(numberIn(value) ?? usual))

export function readPortrait(data: Fields): Portrait {
  const weeks = atLeastOne(data.weeks, 16)
  const kinds = recordsIn(data.clusters).map((cluster, index): SessionKind => ({
    id: numberIn(cluster.id) ?? index,
    name: textIn(cluster.name),
    count: numberIn(cluster.count) ?? 0,
    typical: textIn(cluster.typical),
    last: dayIn(cluster.last),
    weekly: weeksOf(cluster.weekly, weeks),
    color: colorOf(textIn(cluster.intensity), index),
  }))
  return {
    kinds,
    sessions: recordsIn(data.points).flatMap(({ minutes, effort, c }) => {
      const [time, weight] = [numberIn(minutes), numberIn(effort)]
      return time === undefined || weight === undefined
        ? []
        : [{ minutes: time, effort: weight, kind: kinds.find(({ id }) => id === numberIn(c)) }]
    }),
    weeks,
    gapWeeks: Math.min(weeks, atLeastOne(data.gapWeeks, 6)),
    from: dayIn(data.from),
  }
}

export const isKindNeglected = ({ weekly }: SessionKind, gapWeeks: number): boolean =>
  weekly.slice(-gapWeeks).every((count) => !count)

export const kindReading = ({ name, count, typical, last }: SessionKind) => ({
  title: `${name} · ${count} 次`,
  text: `典型：${typical} · 最近 ${formatSignatureDate(last) || '—'}`,
})

/** The question to the coach about a kind: he should schedule it again if it is neglected, otherwise review it. */
export function sessionKindQuestion(kind: SessionKind, { weeks, gapWeeks }: Portrait) {
  const { name, count, typical } = kind
  return isKindNeglected(kind, gapWeeks)
    ? {
        label: `让 Orv教练下周补一节「${name}」`,
        actionKind: 'balance_cluster',
        question: `我看训练画像里「${name}」最近几周基本空着，下周帮我合理补一节这类训练，并说说怎么和现有跑量搭配。`,
      }
    : {
        label: `让 Orv教练评估「${name}」分配`,
        actionKind: 'review_cluster',
        question: `我看训练画像里「${name}」（近 ${weeks} 周共 ${count} 次，典型：${typical}），帮我评估这类训练现在的比例和配速安排，下周怎么延续更稳。`,
      }
}

// ---- Single sessions ----

const SHORTEST = 10
const LONGEST = 240

/** The time axis is logarithmic. */
const positionOfMinutes = (minutes: number) => Math.log(Math.max(SHORTEST, minutes))

export function sessionPlot({ sessions }: Portrait) {
  const efforts = sessions.map(({ effort }) => effort)
  const low = Math.min(...efforts)
  return {
    span: { from: positionOfMinutes(SHORTEST), to: positionOfMinutes(LONGEST) },
    ticks: [
      [10, '10 分钟'],
      [30, '30 分钟'],
      [60, '1 小时'],
      [LONGEST, '4 小时'],
    ].map(([minutes, text]): Tick => ({ at: positionOfMinutes(Number(minutes)), text: String(text) })),
    scale: { low, high: Math.max(low + 0.01, ...efforts), ticks: [] },
    positionOf: ({ minutes }: { minutes: number }) => positionOfMinutes(minutes),
  }
}
