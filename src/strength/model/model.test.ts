/*
 * Checks how planned sessions are understood: which strength category they have, which exercises
 * their tree of tasks contains, and which session of the coach belongs to which one in the
 * calendar. Small builders make the sessions and nodes, and extra fields passed to a node builder
 * override its defaults.
 */
import { expect, test } from 'vitest'
import type { AiPlanSession } from '@/lib/api/plan-sessions'
import type { TrainSet, TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { aiStrengthSessions, matchStrengthPlans } from '@/training/strength/ai-sessions'
import { strengthCategoryOf } from '@/training/strength/category'
import { plannedStrengthExercises, trainTaskExercises } from '@/training/strength/exercises'

const planOf = (details: TrainSetDetails, date = '2026-12-24', id = 1): TrainSet => ({ id, date, details })

// The rows show which hint wins. The type STRENGTH beats a name that says 核心. For the type OTHER,
// a `conditioningKind` of MOBILITY beats `auxType`, but one of STRENGTH gives way to it. A run has
// no category, even if its name mentions strength.
test.each<[TrainSetDetails, string | null]>([
  [{ activityType: 'STRENGTH', name: '核心' }, 'STRENGTH'],
  [{ activityType: 'OTHER', name: '核心力量' }, 'CORE'],
  [{ activityType: 'OTHER', name: 'TABATA 20 分钟' }, 'METCON'],
  [{ activityType: 'OTHER', planCoach: { format: 'Tabata' } }, 'METCON'],
  [{ activityType: 'OTHER', conditioningKind: 'MOBILITY', planCoach: { auxType: 'core' } }, 'MOBILITY'],
  [{ activityType: 'OTHER', conditioningKind: 'STRENGTH', planCoach: { auxType: 'core' } }, 'CORE'],
  [{ activityType: 'OTHER', name: '瑜伽' }, null],
  [{ activityType: 'RUN', name: '力量' }, null],
])('a session with %o has the strength category %s', (details, category) => {
  expect(strengthCategoryOf({ details })).toBe(category)
})

const step = (name: string, fields: TrainTaskNode = {}): TrainTaskNode => ({
  name,
  targetType: 'REPS',
  targetValue: { targetType: 'REPS', value: 8 },
  ...fields,
})
const group = (name: string, children: TrainTaskNode[], fields: TrainTaskNode = {}): TrainTaskNode => ({
  name,
  children,
  repeatance: 3,
  ...fields,
})

test('all exercises of a workout are listed, those of named groups with their sets, repetitions and any weight', () => {
  const trainTask = group(
    '力量训练',
    [
      group('深蹲', [step('深蹲', { targetWeightKg: 60 })], { exerciseId: '0043' }),
      // The only step of this group has another name.
      group('哑铃推举', [step('推举')], { exerciseId: '0405' }),
      group('', [step('臀桥', { restSeconds: 60 })]),
    ],
    { repeatance: 1 },
  )
  // A named group is listed under its own name, with its `repeatance` as the sets: 3 rounds of 8
  // give "3 × 8 次". The group without a name is replaced by its step, which gets no dose.
  expect(plannedStrengthExercises(planOf({ activityType: 'STRENGTH', trainTask }))).toEqual([
    { exerciseId: '0043', name: '深蹲', dose: '3 × 8 次 · 60 kg' },
    { exerciseId: '0405', name: '哑铃推举', dose: '3 × 8 次' },
    { exerciseId: null, name: '臀桥' },
  ])
  // With several different steps, the steps are listed and the name of the circuit is not.
  const circuit = group('循环', [step('开合跳'), step('深蹲')])
  expect(trainTaskExercises(planOf({ trainTask: circuit })).map(({ name }) => name)).toEqual([
    '开合跳',
    '深蹲',
  ])
})

const day = (date: string, ...sessions: AiPlanSession[]) => ({ date, sessions })
const strength: AiPlanSession = {
  slot: 'PM',
  activityType: 'STRENGTH',
  purpose: '下肢',
  durationMin: 40,
  exercises: [{ name: '深蹲', sets: 4, reps: 6 }],
}
const core: AiPlanSession = {
  slot: 'AM',
  activityType: 'OTHER',
  conditioningKind: 'CORE',
  exercises: [{ name: '死虫', sets: 3, reps: 10 }],
}

test('a session of the coach’s plan is matched with the calendar’s session of the same day and kind, or with the only one left that day', () => {
  const sessions = aiStrengthSessions({
    weeks: [
      {
        week: 6,
        days: [
          day('2026-12-24', strength, core, { activityType: 'RUN' }),
          day('2026-12-26', strength),
          day('2026-1-2', strength),
        ],
      },
    ],
  })
  // The key holds the date, the slot, the position within the day and the kind. The core session
  // is second in its day, hence the 1, yet comes first because AM is sorted before PM. The run is
  // left out, and so is 2026-1-2, which isn't a valid date key.
  expect(sessions.map(({ key, weekNumber }) => [key, weekNumber])).toEqual([
    ['2026-12-24:AM:1:CORE', 6],
    ['2026-12-24:PM:0:STRENGTH', 6],
    ['2026-12-26:PM:0:STRENGTH', 6],
  ])
  const [morning, evening, saturday] = sessions
  // On the 24th the kinds agree, so the evening session is taken and the core session remains. On
  // the 26th they differ, STRENGTH against MOBILITY, but each side has just one session left, so
  // these two are paired.
  const { matchedByPlanId, unappliedAiSessions } = matchStrengthPlans(sessions, [
    planOf({ activityType: 'STRENGTH' }, '2026-12-24', 1),
    planOf({ activityType: 'OTHER', conditioningKind: 'MOBILITY' }, '2026-12-26', 2),
  ])
  expect([...matchedByPlanId]).toEqual([
    [1, evening],
    [2, saturday],
  ])
  expect(unappliedAiSessions).toEqual([morning])
})
