/*
 * Follows a strength log from a draft to the payload that is sent. Drafts start empty, from a
 * calendar session or from a session of the coach, then go through the steppers and the
 * current-set helper, which change them in place. `strengthLogFault` checks the result, and
 * `buildStrengthLogPayload` joins it with one identity per exercise. `TODAY` is passed in as the
 * current date and library lookups resolve at once, so neither the clock nor a network decides a
 * result.
 */
import { expect, test } from 'vitest'
import type { TrainSet, TrainTaskNode } from '@/lib/api/records'
import type { StrengthSet } from '@/lib/api/strength'
import type { AiStrengthSession } from '@/training/strength/ai-sessions'
import {
  addPlannedSession,
  exerciseModeOf,
  linkedPlanText,
  logDraftOfCoach,
  logDraftOfPlan,
  newStrengthExerciseDraft,
  newStrengthLogDraft,
  stepLogDuration,
  type StrengthLogDraft,
} from './draft'
import { buildStrengthLogPayload, strengthLogFault, verifyExerciseIdentity } from './payload'
import { newStrengthSetDraft, stepSetField, type SteppedField } from '@/training/strength/sets'
import { useCurrentSet } from './useCurrentSet'

const TODAY = '2026-12-24'

/**
 * A given `set` replaces the default of 8 reps as a whole: with `{ weightKg: 60 }` the reps stay
 * empty. `changes` is spread last, so its `exercises` replace the squat together with the values
 * of `set`.
 */
function draftWith(changes: Partial<StrengthLogDraft> = {}, set: Partial<StrengthSet> = { reps: 8 }) {
  const exercise = newStrengthExerciseDraft('深蹲')
  Object.assign(exercise.sets[0]!, set)
  const whole = { title: '下肢', durationMin: 40, rpe: 7, exercises: [exercise] }
  return { ...newStrengthLogDraft(TODAY), ...whole, ...changes }
}

// The check stops at the first fault, so a row should break just one rule, and '' means no fault.
// An empty date sorts before today as a string, so only the test for a valid date key catches it.
// The 41 sets are one object repeated, which is enough because sets are counted before they are
// read one by one.
test.each<[string, Partial<StrengthLogDraft>, Partial<StrengthSet>?]>([
  ['', { durationMin: 240 }, { weightKg: 0, reps: 10, restSec: 0 }],
  ['', { kind: 'POWER' }, { distanceM: 0.5 }],
  // Weights that were typed before the kind changed don't count.
  ['', { kind: 'METCON' }, { weightKg: 60, rounds: 3 }],
  ['日期不能晚于今天', { date: '2026-12-25' }],
  ['日期不能晚于今天', { date: '' }],
  ['请选 1–240 分钟时长', { durationMin: 241 }],
  ['请选 1–10 整课 RPE', { rpe: null }],
  ['请填课名', { title: ' ' }],
  ['请填动作名称', { exercises: [newStrengthExerciseDraft()] }],
  ['有重量时需选次数', {}, { weightKg: 60 }],
  ['每组至少填一项完成量', { kind: 'CORE' }, { restSec: 30 }],
  ['次数/时长/距离/轮次需 > 0，除距离外用整数', {}, { reps: 2.5 }],
  ['单组超限：重≤10000kg、次≤1000、休≤3600s、距≤100km、轮≤1000、时≤86400s', {}, { reps: 1001 }],
  [
    '最多 40 组',
    { exercises: [{ ...newStrengthExerciseDraft('深蹲'), sets: Array(41).fill(newStrengthSetDraft()) }] },
  ],
])(
  'the fault is 「%s」 if a valid log gets the values %o, and its set the values %o',
  (text, changes, set) => {
    expect(strengthLogFault(draftWith(changes, set), TODAY)?.text ?? '').toBe(text)
  },
)

// An empty field takes the planned value as it is, so the first step up gives 62.5 and not more.
// Without a plan, a step up gives 10 kg and a step down 0. Once there is a value the plan no
// longer matters: 62.5 goes to 65 although 60 was planned. Stepping down from 1 rep empties the
// field, and rest stops at 3600 seconds.
test.each<[SteppedField, number | null, 1 | -1, number | undefined, number | null]>([
  ['weightKg', null, 1, undefined, 10],
  ['weightKg', null, -1, undefined, 0],
  ['weightKg', null, 1, 62.5, 62.5],
  ['weightKg', 62.5, 1, 60, 65],
  ['reps', 1, -1, 8, null],
  ['restSec', 3590, 1, undefined, 3600],
])(
  'stepping %s from %s in the direction %i, with %s planned, gives %s',
  (field, from, direction, planned, to) => {
    const set = { ...newStrengthSetDraft(), [field]: from }
    stepSetField(set, field, direction, planned)
    expect(set[field]).toBe(to)
  },
)

test('adding a set fills the empty fields of the current one with the expected values', () => {
  const draft = newStrengthLogDraft('2026-03-09')
  const hand = useCurrentSet(draft)
  hand.set.value.reps = 6
  // The 6 typed reps stay, because only empty fields are filled; the weight becomes 45. The new
  // set is made from the last one after this filling, so it repeats 6 reps and not the expected 8.
  hand.addSet({ weightKg: 45, reps: 8 })
  expect(draft.exercises[0]!.sets).toMatchObject([
    { weightKg: 45, reps: 6 },
    { weightKg: 45, reps: 6 },
  ])
})

test('the duration of a session changes in steps of five minutes, between 5 and 240 minutes', () => {
  // An empty duration is stepped as if it were 35. The limits cut a step short: 238 + 5 would be
  // 243 and gives 240, and 7 − 5 would be 2 and gives 5.
  const steps = [
    stepLogDuration(null, 5),
    stepLogDuration(null, -5),
    stepLogDuration(238, 5),
    stepLogDuration(7, -5),
  ]
  expect(steps).toEqual([40, 30, 240, 5])
})

// Neither the rest of "90s" nor the last letter of "reps" may be taken for a time in seconds.
// Where the dose is empty, the name alone decides.
test.each([
  ['深蹲', '3 × 8 次 · 休息 90s', 'reps'],
  ['深蹲', '3 × 8 reps', 'reps'],
  ['农夫行走', '3 × 30 s', 'time'],
  ['臀桥', '3 × 45 秒', 'time'],
  ['侧平板支撑', '', 'time'],
])('the exercise %s, planned as "%s", is counted by %s', (name, dose, mode) => {
  expect(exerciseModeOf(name, dose)).toBe(mode)
})

/**
 * The group's `repeatance` gives the sets and its single step the repetitions, hence "4 × 6 次" in
 * the planned dose.
 */
const exerciseNode = (name: string, targetWeightKg?: number): TrainTaskNode => ({
  name,
  repeatance: 4,
  children: [{ name, targetType: 'REPS', targetValue: { targetType: 'REPS', value: 6 }, targetWeightKg }],
})
const plan: TrainSet = {
  id: 17,
  date: TODAY,
  details: {
    activityType: 'STRENGTH',
    name: '下肢与核心',
    planCoach: { durationMin: 40 },
    trainTask: { repeatance: 1, children: [exerciseNode('深蹲', 60), exerciseNode('臀桥')] },
  },
}

test('a log for a session that is only in the coach’s plan says so, and isn’t linked to the calendar', () => {
  const session = {
    date: TODAY,
    kind: 'STRENGTH',
    title: '下肢力量',
    weekNumber: 3,
    durationMin: 35,
    exercises: [],
  }
  // The cast is needed since the object has just some of the fields of a session.
  const draft = logDraftOfCoach(session as unknown as AiStrengthSession)
  expect(linkedPlanText(draft.plan!)).toBe('来自 AI 课表：12月24日 · 第 3 周 · 下肢力量')
  expect(draft.plan!.minutes).toBe(35)
  // The key is added only for a plan with an id, which a session of the coach doesn't have. The
  // identity can be empty because its values aren't looked at here.
  expect(buildStrengthLogPayload(draft, [{} as never])).not.toHaveProperty('correspondingTrainSetId')
})

test('a log that is started from a planned session has the session’s values; one that is linked later keeps what was typed', async () => {
  const begun = logDraftOfPlan(plan)!
  expect(begun).toMatchObject({ title: '下肢与核心', plan: { id: 17, minutes: 40 } })
  expect(begun.exercises[0]).toMatchObject({
    plannedDose: '4 × 6 次 · 60 kg',
    planned: { weightKg: 60, reps: 6 },
  })

  // The empty title leaves room for the planned one, while 70 kg × 5 differs from the planned 60
  // kg × 6, so that overwritten values would show.
  const typed = draftWith({ title: '', kind: 'STRENGTH' }, { weightKg: 70, reps: 5 })
  const joined = addPlannedSession(typed, logDraftOfPlan(plan)!)
  expect(joined).toMatchObject({ title: '下肢与核心', rpe: 7 })
  // The squat is in both drafts and must appear once; the bridge, which is only planned, is added
  // after it.
  expect(joined.exercises.map(({ name }) => name)).toEqual(['深蹲', '臀桥'])
  expect(joined.exercises[0]).toMatchObject({
    plannedDose: '4 × 6 次 · 60 kg',
    sets: [{ weightKg: 70, reps: 5 }],
  })

  // The order has to be that of the exercises, since the payload picks each identity by its index.
  const identities = await Promise.all(
    joined.exercises.map((exercise) => verifyExerciseIdentity(exercise, () => Promise.resolve(null))),
  )
  expect(buildStrengthLogPayload(joined, identities)).toMatchObject({ correspondingTrainSetId: 17 })
  // `joined` still holds the plan in both cases. The link is checked again while the payload is
  // built, so a changed date or kind is enough to drop it.
  const moved = buildStrengthLogPayload({ ...joined, date: '2026-12-23' }, identities)
  const ofAnotherKind = buildStrengthLogPayload({ ...joined, kind: 'CORE' }, identities)
  for (const payload of [moved, ofAnotherKind]) expect(payload).not.toHaveProperty('correspondingTrainSetId')
})

const squat = {
  id: '0043',
  name: 'barbell full squat',
  name_zh: '杠铃深蹲',
  target: 'glutes',
  body_part: 'upper legs',
}
// The lookup finds the same entry for both rows. The id is kept only if the typed name equals one
// of the entry's two names; 深蹲 is merely a part of 杠铃深蹲, so that exercise is stored as free text.
test.each([
  ['杠铃深蹲', '0043', 'glutes'],
  ['深蹲', null, null],
])(
  'an exercise with the typed name %s is stored with the library id %s',
  async (name, exerciseId, target) => {
    const lookup = () => Promise.resolve({ ...squat, equipment: 'barbell' } as never)
    expect(await verifyExerciseIdentity({ name, exerciseId: '0043' }, lookup)).toMatchObject({
      exerciseId,
      target,
    })
  },
)
