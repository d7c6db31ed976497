/*
 * Checks how step names and grouping decide what counts as repetition, warm-up or cool-down. Each
 * case builds a small task tree, runs it through `sessionFacts`, and compares the result as one
 * line of text. The same tree also goes through `plannedShape`, so that both agree that there is
 * work in it.
 */
import { expect, test } from 'vitest'
import type { TrainTaskNode } from '@/lib/api/records'
import { quantityText } from '../quantities'
import { sessionFacts } from './facts'
import { plannedShape } from './planned-shape'
import { repsText } from './reps'

const metres = (value: number, name = ''): TrainTaskNode => ({
  name,
  targetType: 'DISTANCE',
  targetValue: { value, unit: 'M' },
})
/**
 * Without a name, the group gives no hint about its role.
 */
const group = (repeatance: number, children: TrainTaskNode[], name = ''): TrainTaskNode => ({
  name,
  repeatance,
  children,
})

/** Watches, coaches and other apps all use their own names for warm-ups and rests. */
test.each<[string, TrainTaskNode, string]>([
  [
    'a jog before and after',
    group(1, [
      metres(2000, '热身跑'),
      group(6, [metres(800), metres(200, '组间慢走')]),
      metres(1000, '冷身'),
    ]),
    '6 × 800 米, 热身 2 公里, 放松 1 公里',
  ],
  [
    'in English, with drills',
    group(1, [
      metres(1500, 'Warm-up'),
      group(3, [metres(30, '高抬腿')]),
      group(5, [metres(1000), metres(400, 'Rest')]),
      metres(1000, 'cool down'),
    ]),
    '5 × 1000 米, 热身 1.5 公里, 放松 1 公里',
  ],
  [
    'a warm-up of several steps',
    group(1, [group(1, [metres(1500), group(4, [metres(200)])], '热身'), group(8, [metres(400)])]),
    '8 × 400 米',
  ],
  [
    'a workout that is named after its drills',
    group(1, [group(6, [metres(400)])], '马克操 + 6 × 400 米'),
    '6 × 400 米',
  ],
  ['an easy run that is called a cool-down', group(1, [metres(8000, '放松跑')]), '8 公里'],
])('the repetitions, warm-up and cool-down of a session are recognised: %s', (_, trainTask, text) => {
  // Warm-up and cool-down appear only if recognised: the 8 km called 放松跑 must give 8 公里 alone.
  const { reps, whole, warmup, cooldown } = sessionFacts({ activityType: 'RUN', trainTask })
  const around = [warmup && `热身 ${quantityText(warmup)}`, cooldown && `放松 ${quantityText(cooldown)}`]
  // Without repetitions, `whole` is present because these cases plan distances only.
  expect([reps ? repsText(reps) : quantityText(whole!), ...around].filter(Boolean).join(', ')).toBe(text)
  // At least one bar must be work, not warm-up or rest.
  expect(plannedShape(trainTask).some(({ rest }) => !rest)).toBe(true)
})
