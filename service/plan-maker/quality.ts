import { clamp, sumOf } from '../../src/lib/checks.ts'
import { KEY_SESSIONS_BY_AIM } from './aims.ts'
import type { PlanFrame } from './frame.ts'
import type { PlanSegment } from './records.ts'
import {
  easyStretch,
  HILL_SHARE,
  jogSegment,
  longShareAt,
  middleOf,
  pacedSegment,
  RACE_LEEWAY,
  rangeOf,
  runDaysOf,
  runOf,
  workAndJogsOf,
} from './runs.ts'
import { roundTo } from './texts.ts'
import { KEY_SESSION_KINDS, type KeySessionKind } from './key-sessions.ts'

/** Sessions with repetitions, which become more, longer and faster over time */

const DRILLS = [
  { name: '高抬腿', sets: 2, durationS: 20, cue: '膝到腰高，脚掌轻快落地' },
  { name: '后踢腿', sets: 2, durationS: 20, cue: '脚跟找臀，大腿不往前带' },
]

/** The steps by which sessions grow: more repetitions, then longer ones, then faster ones */
const LADDER: { dose: number; length: 0 | 1 | 2; isFaster?: boolean }[] = [
  { dose: 0.7, length: 0 },
  { dose: 0.85, length: 0 },
  { dose: 1, length: 0 },
  { dose: 1, length: 1 },
  { dose: 1, length: 2 },
  { dose: 1, length: 2, isFaster: true },
]
const REPEAT_KM = [0.2, 0.3, 0.4, 0.6, 0.8, 1, 1.2, 1.6, 2, 2.5, 3, 4, 5]
const MIN_REPEATS = 3
const MAX_REPEATS = 10
/** The fewest repetitions on a day with little time */
const MIN_REPEATS_ON_SHORT_DAY = 2
const SHORT_REPEAT_KM = 0.5
/** Warm-up and cool-down of a hard session together; `warmup` is the share of the warm-up. */
const AROUND = { minKm: 2, minShare: 0.06, maxKm: 6, warmup: 0.6 }

interface Dosing {
  /** How far the session has grown: usually, how often there was one of its kind already */
  count: number
  /** The weekly kilometres that decide the size of the session */
  usualKm: number
  /** The size compared to a usual session */
  dosage: number
  weekKm: number
  /** The length of the week's long run, which other runs shouldn't exceed */
  longKm: number
  /** The kilometres of hard running that the week allows for this session */
  roomKm: number
  maxMinutes?: number
}

export function qualityRun(kind: KeySessionKind, dosing: Dosing, frame: PlanFrame) {
  const { count, usualKm, dosage, weekKm, longKm, roomKm, maxMinutes = Infinity } = dosing
  const { pace, dose, jogKm } = KEY_SESSION_KINDS[kind]
  const [minutes, share, maxKm] =
    dose ??
    KEY_SESSIONS_BY_AIM[frame.request.raceProject ?? '']?.atRacePace ??
    KEY_SESSION_KINDS.threshold.dose!
  // After the last step, the last three are repeated in turn.
  const place = count < LADDER.length ? count : LADDER.length - 3 + (count % 3)
  const { length, isFaster, ...step } = LADDER[place]!
  const flat = pace ? rangeOf(frame.threshold, pace) : rangeOf(frame.racePace, RACE_LEEWAY)
  const range = kind === 'hills' ? rangeOf(frame.threshold, [HILL_SHARE, HILL_SHARE]) : flat
  const workKm = Math.min(Math.min(usualKm * share, maxKm) * step.dose * dosage, roomKm)
  const longestKm = (minutes[length] * 60) / middleOf(range)
  const fits = (known: number) => known <= longestKm && known * MIN_REPEATS <= workKm * 1.2
  const usualKmEach = REPEAT_KM.filter(fits).at(-1) ?? REPEAT_KM[0]!
  const drills = frame.request.wantsTechnique === false ? [] : DRILLS
  const make = (repeat: number, distanceKm: number, isShort = false) => {
    const target = isFaster ? { fast: range.fast, slow: middleOf(range) } : range
    const paced = pacedSegment(distanceKm, target, frame, {
      segmentRole: 'work',
      repeat,
      recovery: jogSegment(jogKm ?? distanceKm),
    })
    // Hill repetitions have no target pace.
    const { pace: _pace, paceBand: _band, workPaceRange: _range, ...byFeel } = paced
    const runDays = Math.max(2, runDaysOf(weekKm, frame))
    const fairKm = (weekKm * (1 - longShareAt(runDays))) / (runDays - 1)
    const left = Math.min(fairKm, longKm) - sumOf(workAndJogsOf([paced], frame).map(({ km }) => km))
    const minKm = Math.max(AROUND.minKm, weekKm * AROUND.minShare)
    const aroundKm = isShort ? AROUND.minKm : clamp(left, minKm, AROUND.maxKm)
    const around = (share: number, role: 'warmup' | 'cooldown') =>
      easyStretch(Math.max(1, roundTo(aroundKm * share, 0.5)), frame, role)
    const warmup = {
      ...around(AROUND.warmup, 'warmup'),
      drills: drills.map(({ name, sets }) => `${name} ×${sets}`),
    }
    const techniques = drills.map((drill): PlanSegment => ({ kind: 'technique', category: '技术', ...drill }))
    const work = kind === 'hills' ? byFeel : paced
    return runOf([warmup, work, around(1 - AROUND.warmup, 'cooldown'), ...techniques], frame, {})
  }
  const fewest = usualKmEach < SHORT_REPEAT_KM ? MIN_REPEATS + 1 : MIN_REPEATS
  const repeats = clamp(Math.round(workKm / usualKmEach), fewest, MAX_REPEATS)
  const whole = make(repeats, usualKmEach)
  if (whole.durationMin <= maxMinutes) return whole
  // If fewer repetitions still take too long for the day, they are made shorter.
  for (const distanceKm of REPEAT_KM.filter((known) => known <= usualKmEach).reverse())
    for (let repeat = repeats; repeat >= MIN_REPEATS_ON_SHORT_DAY; repeat--) {
      const short = make(repeat, distanceKm, true)
      if (short.durationMin <= maxMinutes) return short
    }
  return make(MIN_REPEATS_ON_SHORT_DAY, REPEAT_KM[0]!, true)
}
