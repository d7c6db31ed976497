import type { Point, Tick } from '@/charts/plot'
import { meanOf, sumOf } from '@/lib/checks'
import { formatClockDuration } from '@/training/format'
import { PACE_UNIT_SHORT, paceGapText, paceText } from '@/training/quantities'
import { formatRaceGap } from '../frame/format'
import { numberIn, recordsIn, textIn, type Fields } from '../frame/record'
import { detectFastStart, simulateEvenStart } from './pacing'

/** A race split by split: where time was lost, and what a calmer start might have saved. */

interface RaceSplit {
  /** As the record counts the splits, from 1 */
  index: number
  /** Seconds per kilometre, on a track too */
  pace: number
  km: number
  seconds: number
  heartRate: number | null
  /** 第 17 公里, 第 3 圈, or the lap's own label */
  name: string
}

export interface Race {
  splits: RaceSplit[]
  inLaps: boolean
  /** How many splits count as the start */
  early: number
  averageKm: number
  /** The pace with which the splits are compared, in seconds per kilometre */
  reference: number
  referenceName: string
  isFastStart: boolean
  payback: number
  totalSeconds: number
  /** `index` of the split with the worst fade */
  worst: number | null
  /** `index` of the split to look at first: the worst or, if that is unknown, the one where the fade began */
  wall: number | null
}

const positive = (value: unknown) => {
  const number = numberIn(value)
  return number !== undefined && number > 0 ? number : null
}

function splitIn(fields: Fields, recordIndex: number, inLaps: boolean): RaceSplit[] {
  const pace = positive(fields.pace)
  const index = numberIn(fields.index) ?? recordIndex + 1
  if (!pace || fields.partial === true) return []
  const km = positive(fields.km) ?? 1
  return [
    {
      index,
      pace,
      km,
      seconds: positive(fields.seconds) ?? pace * km,
      heartRate: positive(fields.avgHr),
      name: (inLaps && textIn(fields.label)) || `第 ${index} ${inLaps ? '圈' : '公里'}`,
    },
  ]
}

export function readRace(data: Fields): Race {
  const inLaps = data.splitUnit === 'lap'
  const splits = recordsIn(data.splits).flatMap((fields, recordIndex) => splitIn(fields, recordIndex, inLaps))
  const predicted = inLaps ? null : positive(data.predictedPace)
  const reference = predicted ?? meanOf(splits.map(({ pace }) => pace)) ?? 0
  const usual = inLaps ? Math.floor(splits.length / 2) : 5
  const early = Math.max(1, Math.round(numberIn(data.earlyWindow) ?? usual))
  const worst = positive(data.wallSplit) ?? positive(data.wallKm)
  return {
    splits,
    inLaps,
    early,
    averageKm: meanOf(splits.map(({ km }) => km)) || 1,
    reference,
    referenceName: predicted ? '赛前预测' : '全程平均',
    isFastStart: detectFastStart(splits, reference, early),
    payback: numberIn(data.payback) ?? 1.6,
    totalSeconds: numberIn(data.totalSeconds) ?? 0,
    worst,
    wall: worst ?? positive(data.fadeStartKm),
  }
}

// ---- The start as it might have been ----

interface EvenStart {
  paces: number[]
  /** The simulated finish time */
  finish: string
  /** Seconds, to a tenth */
  saved: number
}

/** Simulates a start that is `slowerBy` seconds per kilometre slower. */
export function evenStart(race: Race, slowerBy: number): EvenStart {
  const { splits, reference, payback, early, totalSeconds, inLaps } = race
  const paces = simulateEvenStart(splits, reference, { slowerBy, payback, earlyCount: early })
  const change = sumOf(splits.map(({ pace, km }, column) => (paces[column]! - pace) * km))
  const seconds = totalSeconds + change
  return {
    paces,
    finish: inLaps ? formatRaceGap(seconds) : formatClockDuration(seconds),
    saved: Math.round(-change * 10) / 10,
  }
}

/** How many seconds longer each lap of the start takes */
const perLap = ({ averageKm }: Race, slowerBy: number) => (slowerBy * averageKm).toFixed(1)

const STEPS = [5, 10]
export function startOptions(race: Race) {
  const { early, inLaps } = race
  const tags = inLaps ? ['温和留出末圈余力', '明显保守压节奏'] : ['温和压住起步', '明显保守开跑']
  return [
    inLaps
      ? { key: '0', title: '实测分圈', tag: '本场实际圈速', lines: [] }
      : { key: '0', title: '实际跑法', tag: '本场实测配速', lines: [] },
    ...STEPS.map((step, index) => ({
      key: String(step),
      title: inLaps ? `前 ${early} 圈每圈稳 ${perLap(race, step)}s` : `前 ${early} 公里慢 ${step} 秒`,
      tag: tags[index]!,
      lines: [],
    })),
  ]
}

// ---- Words ----

export function splitReading({ reference, referenceName, inLaps, worst }: Race, split: RaceSplit) {
  const { index, pace, seconds, heartRate, name } = split
  const away = Math.round(pace - reference)
  const heart = heartRate ? `，心率 ${heartRate}` : ''
  const speed = inLaps
    ? `${formatRaceGap(seconds)}（等效 ${paceText(pace, { unit: PACE_UNIT_SHORT })}）`
    : paceText(pace)
  return {
    title: `${name} · ${speed}${index === worst ? '（掉速最明显）' : ''}`,
    text: `比${referenceName}${away > 0 ? '慢' : '快'} ${paceGapText(Math.abs(away), PACE_UNIT_SHORT)}${heart}。`,
  }
}

interface RaceRequest {
  label: string
  question: string
  actionKind: string
  optionKey: string
}

function splitRequest({ inLaps }: Race, { index, pace, seconds, heartRate, name }: RaceSplit): RaceRequest {
  const heart = heartRate ? `，心率 ${heartRate}` : ''
  const time = inLaps ? `耗时 ${formatRaceGap(seconds)}，等效` : '配速'
  return {
    label: `让 Orv教练复盘第 ${index} ${inLaps ? '圈' : '公里'}`,
    question: `复盘这场比赛的${name}（${time} ${paceText(pace)}${heart}），帮我看看这里掉速或吃力的主要原因，以及下一场怎么调整。`,
    actionKind: inLaps ? 'lap_debrief' : 'km_debrief',
    optionKey: `${inLaps ? 'lap' : 'km'}_${index}`,
  }
}

function startRequest(race: Race, slowerBy: number): RaceRequest {
  const { early, inLaps } = race
  const { finish } = evenStart(race, slowerBy)
  const more = perLap(race, slowerBy)
  return {
    actionKind: 'simulate_pacing',
    optionKey: `slow_${slowerBy}`,
    ...(inLaps
      ? {
          label: `按前 ${early} 圈稳 ${more}s 问 Orv教练`,
          question: `结合这张按圈复盘图，如果我下一场把前 ${early} 圈每圈稳慢 ${more} 秒，估算完赛 ${finish}，帮我评估节奏控得住吗。`,
        }
      : {
          label: `按前 ${early} 公里慢 ${slowerBy} 秒问 Orv教练`,
          question: `结合这张赛事复盘图，如果我下一场把前 ${early} 公里每公里压慢 ${slowerBy} 秒，估算完赛 ${finish}，帮我评估这个前慢后稳策略可不可行、训练该怎么配合。`,
        }),
  }
}

/** A question to the coach about the chosen split, else about the slower start, else about the whole race */
export function raceQuestion(race: Race, split: RaceSplit | undefined, slowerBy: number): RaceRequest {
  if (split) return splitRequest(race, split)
  if (slowerBy) return startRequest(race, slowerBy)
  return {
    label: '让 Orv教练总结下场配速策略',
    question: '结合这张赛事复盘图，帮我总结这场比赛的节奏分配，以及下一场前半程和后半程该怎么跑。',
    actionKind: 'race_summary',
    optionKey: 'slow_0',
  }
}

// ---- The drawing ----

/** Splits slower than the reference by more than this many seconds per kilometre count as lost. */
const LOST = 10
const ROOM = 4
const FEW = 8
/** With more splits than this, the first number has no room for its unit. */
const MANY = 25

const isLost = ({ reference }: Race, { pace }: RaceSplit) => pace - reference > LOST

/** The unbroken stretch of lost splits around `wall`; null if `wall` itself isn't lost */
function lostAround(race: Race) {
  const { splits, wall } = race
  const column = splits.findIndex(({ index }) => index === wall)
  if (column < 0 || !isLost(race, splits[column]!)) return null
  let [from, to] = [column, column + 1]
  while (from > 0 && isLost(race, splits[from - 1]!)) from -= 1
  while (to < splits.length && isLost(race, splits[to]!)) to += 1
  return { from, to, slowest: Math.max(...splits.slice(from, to).map(({ pace }) => pace)) }
}

export function racePlot(race: Race, simulated: readonly number[] | null) {
  const { splits, reference, inLaps } = race
  const paces = [...splits.map(({ pace }) => pace), ...(simulated ?? []), reference]
  const beats = splits.flatMap(({ heartRate }) => heartRate ?? [])
  const unit = inLaps ? '圈' : '公里'
  const isNumbered = ({ index }: RaceSplit, column: number) =>
    splits.length <= FEW || !column || index % 5 === 0
  return {
    span: { from: 0, to: Math.max(1, splits.length) },
    stops: splits.map((_, column) => column + 0.5),
    /** Faster is higher. */
    scale: { low: Math.max(...paces) + ROOM, high: Math.min(...paces) - ROOM, ticks: [] },
    heartScale: { low: Math.min(...beats, 150), high: Math.max(...beats, 190), ticks: [] },
    heart: beats.length ? splits.map(({ heartRate }, column): Point => [column + 0.5, heartRate]) : null,
    /** The highest heart rate of the first splits: the line's label is written above it. */
    earlyHeart: Math.max(
      0,
      ...splits.slice(0, Math.ceil(splits.length / 6)).map(({ heartRate }) => heartRate ?? 0),
    ),
    simulated: simulated?.map((pace, column): Point => [column + 0.5, pace]) ?? null,
    numbers: splits.flatMap((split, column): Tick[] =>
      isNumbered(split, column)
        ? [
            {
              at: column + 0.5,
              text: column || splits.length > MANY ? `${split.index}` : `${split.index} ${unit}`,
            },
          ]
        : [],
    ),
    lost: splits.map((split) => isLost(race, split)),
    ring: lostAround(race),
  }
}
