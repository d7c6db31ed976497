/*
 * Checks the line that compares a run with its plan. Small builders make the planned sessions, and
 * each row changes only those parts of a common `result` that matter to its case. Plan and outcome
 * are compared as finished texts, so rounding, wording and order are covered too.
 */
import { expect, test } from 'vitest'
import type { TrainTaskNode } from '@/lib/api/records'
import { planOutcome, type RunResult } from './plan-outcome'

/**
 * Without `from` the target is a zone instead of a pace, and the plan then names the distance
 * alone.
 */
const run = (km: number, from?: number, to?: number): TrainTaskNode => ({
  kind: 'SINGLE',
  name: '训练',
  targetType: 'DISTANCE',
  targetValue: { targetType: 'DISTANCE', value: km, unit: 'KM' },
  intensityType: 'RUNNING_PACE',
  intensityValue: from ? { mode: 'ABSOLUTE', from, to } : { mode: 'ZONE', zone: 'Z1' },
})
const warmup = { ...run(2), name: '热身' }
const jog = { ...run(0.4), name: '恢复' }
const group = (repeatance: number, ...children: TrainTaskNode[]) => ({ kind: 'GROUP', repeatance, children })
const intervals = group(1, warmup, group(6, run(1, 229, 233), jog))
const strides = group(1, run(8, 310, 320), group(6, run(0.1, 183, 187), { ...run(0.1), name: '恢复' }))
/**
 * 9 km in all, of which the plan names only the 7 at tempo. A run of 6.3 km is therefore compared
 * with the whole session: 9 − 6.3 = 2.7.
 */
const tempo = group(1, warmup, run(7, 249, 254))
/**
 * Fits `intervals` exactly: 2 + 6 × 1.4 = 10.4 km, and 232.6 rounds to 233, the slow end of the
 * range.
 */
const result = { km: 10.4, pace: 300, repPace: 232.6, repCount: 6 }

test.each<[string, TrainTaskNode, Partial<RunResult>, string, string]>([
  ['reps as planned', intervals, {}, "6 × 1000 米 · 3'49–3'53", "组均 3'53，在计划内"],
  [
    'two reps left out, and the others too fast',
    intervals,
    { repPace: 226, repCount: 4 },
    "6 × 1000 米 · 3'49–3'53",
    "组均 3'46，快 3 秒，少 2 组",
  ],
  [
    'a slow tempo run',
    tempo,
    { km: 9.1, repPace: 258, repCount: 1 },
    "7 公里 · 4'09–4'14",
    "跑了 4'18，慢 4 秒",
  ],
  [
    'a tempo run without its warm-up',
    tempo,
    { km: 6.3, pace: 252, repPace: 252, repCount: 1 },
    "7 公里 · 4'09–4'14",
    "跑了 4'12，在计划内，比整节课 9 公里少 2.7 公里",
  ],
  [
    'a long run cut short',
    run(22, 305, 320),
    { km: 18.4, pace: 310 },
    "22 公里 · 5'05–5'20",
    "跑了 5'10，在计划内，少 3.6 公里",
  ],
  ['strides after a run', strides, { km: 9.5, pace: 317 }, "9.2 公里 · 5'10–5'20", "跑了 5'17，在计划内"],
  ['an easy run without a planned pace', run(10), { km: 10.2 }, '10 公里', '按计划跑完'],
  ['a run of unknown distance', run(10), { km: null, pace: null }, '10 公里', ''],
])('a run is compared with its plan: %s', (_, trainTask, more, plan, outcome) => {
  expect(planOutcome({ trainTask }, { ...result, ...more })).toEqual({ plan, outcome })
})
