/*
 * Checks that the pace, the facts and the roles of a session agree on whether its repeats are the
 * main part or just strides. Each case builds a small workout tree and names the pace that should
 * be shown; the test derives from that pace what the facts and the roles must say.
 */
import { expect, test } from 'vitest'
import type { TrainTaskNode } from '@/lib/api/records'
import { stretchRoles } from '../plan/segments'
import { buildSessionDisplay, sessionPace } from '../session/display'
import { sessionFacts } from '../session/facts'

/**
 * Seconds per kilometre: 307 is 5'07", 255 is 4'15" and 215 is 3'35".
 */
const PACES = { Z2: 307, Z4: 255, Z6: 215 }
const step = (targetValue: TrainTaskNode['targetValue'], zone: keyof typeof PACES, name = '') => ({
  name,
  targetType: targetValue!.targetType,
  targetValue,
  intensityType: 'RUNNING_PACE',
  intensityValue: { mode: 'ABSOLUTE', zone, from: PACES[zone], to: PACES[zone] } as const,
})
const metres = (value: number, zone: keyof typeof PACES = 'Z2', name = '') =>
  step({ targetType: 'DISTANCE', value, unit: 'M' }, zone, name)
const minutes = (count: number, name = '') =>
  step({ targetType: 'TIME', duration: `PT${count * 60}S` }, 'Z2', name)
/**
 * The recovery is as long as the repeat, so 10 × 100 m adds 2 km in all. After a 2 km warm-up,
 * that warm-up is exactly half of the distance, not more.
 */
const reps = (repeatance: number, length: number) => ({
  repeatance,
  children: [metres(length, 'Z6'), { ...metres(length), name: '恢复' }],
})

test.each<[string, TrainTaskNode[], string]>([
  ['five easy kilometres with strides', [metres(3900), reps(6, 100)], "5'07"],
  ['three easy kilometres with strides', [metres(2300), reps(4, 100)], "5'07"],
  ['forty minutes with strides', [minutes(40), reps(6, 100)], "5'07"],
  ['a tempo run with strides', [metres(2000, 'Z2', '热身'), metres(4000, 'Z4'), reps(4, 100)], "4'15"],
  ['short repeats after a warm-up', [metres(2000, 'Z2', '热身'), reps(10, 100)], "3'35"],
  ['strides alone', [minutes(10, '热身'), reps(6, 100)], "3'35"],
  ['repeats after a long warm-up', [metres(6000, 'Z2', '热身'), reps(4, 200)], "3'35"],
])('%s: pace, repetitions and main part all come from the repeats, or none does', (_, children, pace) => {
  const details = { activityType: 'RUN', trainTask: { children } }
  const isBuiltOnReps = pace === "3'35"
  const { segments } = buildSessionDisplay(details)
  expect(sessionPace(details)?.value).toBe(pace)
  expect(sessionFacts(details).reps !== null).toBe(isBuiltOnReps)
  // Segments are matched with the children by position. In these cases just the warm-ups have a
  // name at the top level.
  const roles = stretchRoles(
    segments!.map((one, at) => (children[at]!.name ? { ...one, kind: 'warmup' } : one)),
  )
  expect(roles.at(-1) === '主课').toBe(isBuiltOnReps)
})
