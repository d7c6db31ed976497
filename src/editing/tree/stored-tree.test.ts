/*
 * Checks that reading a stored workout into the editor's tree and writing it back keeps its
 * meaning. Random workouts in many stored forms go through `normalizedTask` and are compared by
 * what other code reads from them, since the raw fields may change. A table then fixes how
 * particular odd forms are read, and the last test edits a step through its targets and follows
 * the fields derived from them.
 */
import { expect, test } from 'vitest'
import { seededRandom, type Random } from '../../../service/random.ts'
import type { TrainTaskNode } from '@/lib/api/records'
import { intensityText } from '@/training/workout/tree'
import { primaryTarget } from '@/training/workout/targets'
import { trainTaskTotals, walkWorkout } from '@/training/workout/walk'
import { newStep } from './nodes'
import { normalizedTask, storedTree } from './stored-tree'
import { setTargets, toggleTarget, type TargetType } from './targets'

const step = (fields: TrainTaskNode): TrainTaskNode => ({ kind: 'SINGLE', ...fields })

// ---- Workouts as old and new clients, the coach and the service may have stored them ----

const theirs = { by: 'coach' }

/**
 * Combines one of 12 amounts with one of 7 intensities, so the two can also disagree, for example
 * a pace in the list of targets beside a heart rate in the intensity fields.
 */
function storedStep(random: Random): TrainTaskNode {
  // Picked once per step, so that a zone in the list of targets and one in the intensity fields
  // are the same.
  const zone = random.pick(['Z1', 'Z4', 'Z7'])
  // The forms differ in where the amount stands: in `targetValue`, with or without a type beside
  // it, or only in `trainingTargets`. Some lack a unit or a value, or carry unknown fields.
  const amount = random.pick([
    { targetType: 'TIME', targetValue: { targetType: 'TIME', duration: 'PT1H5M' } },
    { targetType: 'DISTANCE', targetValue: { targetType: 'DISTANCE', value: 1.6, unit: 'KM', note: 'new' } },
    { targetType: 'DISTANCE', targetValue: { value: 400, unit: 'M' } },
    { targetType: 'DISTANCE', targetValue: { value: 5 } },
    { targetType: 'REPS', targetValue: { targetType: 'REPS', value: 12 } },
    { targetType: 'LOAD', targetValue: { targetType: 'LOAD', value: 80.5, unit: 'TL', method: 'HR' } },
    { targetType: 'FREE', targetValue: { targetType: 'FREE', any: 0 } },
    { targetType: 'TIME', targetValue: null },
    { targetValue: { targetType: 'TIME', duration: 'PT90S' } },
    {
      trainingTargets: [
        { type: 'DISTANCE', value: 3, unit: 'KM' },
        { type: 'WEATHER', sky: 'blue' },
      ],
    },
    {
      trainingTargets: [
        { type: 'TIME', duration: 'PT8M' },
        { type: 'PACE', zone },
      ],
    },
    {},
  ])
  const intensity = random.pick<TrainTaskNode>([
    { intensityType: 'RUNNING_PACE', intensityValue: { intensityType: 'RUNNING_PACE', mode: 'ZONE', zone } },
    {
      intensityType: 'RUNNING_PACE',
      intensityValue: { intensityType: 'RUNNING_PACE', mode: 'ABSOLUTE', from: 230, to: 236, ...theirs },
    },
    {
      intensityType: 'CYCLING_POWER',
      intensityValue: { intensityType: 'CYCLING_POWER', mode: 'FTP_PERCENT', from: 80, to: 90 },
    },
    { intensityType: 'MAXIMUM_HEART_RATE', intensityValue: { from: 70, to: 80 } },
    { intensityType: 'NO_SET', intensityValue: { intensityType: 'NO_SET', any: 0 } },
    { intensityType: 'RUNNING_PACE', intensityValue: null },
    {},
  ])
  // A chance that fails spreads `false`, which adds no field at all. A weight of 0 is among the
  // values because it must not be taken for a missing one.
  return step({
    name: random.pick(['热身', '重复跑', null]),
    ...amount,
    ...intensity,
    ...(random.chance(0.4) && { targetWeightKg: random.pick([0, 22.5]) }),
    ...(random.chance(0.4) && { restSeconds: 90 }),
    ...(random.chance(0.3) && { tempo: { down: 3, up: [1, 2] } }),
  })
}

function storedWorkout(random: Random, depth = 0): TrainTaskNode {
  // Groups occur at depths 0 to 3 and deeper nodes are steps, so the recursion ends.
  if (depth > 3 || random.chance(0.4)) return storedStep(random)
  return {
    kind: 'GROUP',
    name: random.pick(['主训练', '深蹲', null]),
    description: random.pick(['慢慢来', null]),
    repeatance: random.whole(1, 9),
    ...(random.chance(0.3) && { exerciseId: 'squat' }),
    ...(random.chance(0.3) && { sidePerRound: true }),
    children: Array.from({ length: random.whole(0, 4) }, () => storedWorkout(random, depth + 1)),
  }
}

const stepsOf = (task: TrainTaskNode) => {
  const steps: TrainTaskNode[] = []
  walkWorkout(task, ({ node }) => void steps.push(node))
  return steps
}
/** Fields of a step that other code or a newer client reads */
const whatItSays = (node: TrainTaskNode & { tempo?: unknown; sidePerRound?: unknown }) => {
  const { name, restSeconds, targetWeightKg, tempo, sidePerRound, exerciseId } = node
  const target = primaryTarget(node)
  // In an array, JSON writes undefined as null, so a missing field and one that is null count as
  // equal. Target and intensity go through the shared readers, so the same amount stored in two
  // forms can compare as equal.
  return JSON.stringify([
    name,
    restSeconds,
    targetWeightKg,
    tempo,
    sidePerRound,
    exerciseId,
    target,
    intensityText(node),
  ])
}

test('a workout saved without edits still means the same to all other readers, whichever client stored it', () => {
  const random = seededRandom(7)
  for (let round = 0; round < 500; round += 1) {
    const stored = storedWorkout(random)
    const before = JSON.stringify(stored)
    const written = normalizedTask(stored)!
    // Reading works on a copy, so the caller's workout stays as it was.
    expect(JSON.stringify(stored)).toBe(before)
    // A second pass changes nothing; otherwise a saved workout would look edited as soon as it is
    // opened again.
    expect(normalizedTask(written)).toEqual(written)
    expect(trainTaskTotals(written)).toEqual(trainTaskTotals(stored))
    expect(stepsOf(written).map(whatItSays)).toEqual(stepsOf(stored).map(whatItSays))
    // The ids and the mark of the structural root exist only during editing. The quotation mark
    // before `id` keeps `exerciseId` from matching.
    expect(JSON.stringify(written)).not.toMatch(/"(id|structuralRoot)":/)
  }
})

test.each<[string, TrainTaskNode, object]>([
  [
    'a time under its old name',
    step({ targetType: 'TIME', targetValue: { time: 'PT20M' } as object }),
    { targetType: 'TIME', targetValue: { targetType: 'TIME', duration: 'PT20M' } },
  ],
  [
    'one heart rate in place of two bounds',
    step({ intensityType: 'MAXIMUM_HEART_RATE', intensityValue: { percentage: 80 } as object }),
    { intensityValue: { intensityType: 'MAXIMUM_HEART_RATE', from: 80, to: 80 } },
  ],
  [
    'a pace of an unknown kind as the easiest zone',
    step({ intensityType: 'RUNNING_PACE', intensityValue: { mode: 'FEELING' } }),
    { intensityValue: { intensityType: 'RUNNING_PACE', mode: 'ZONE', zone: 'Z1' } },
  ],
  [
    'the first target with an amount as the main one',
    step({
      trainingTargets: [
        { type: 'DISTANCE', targetValue: { value: 0, unit: 'KM' } },
        { type: 'TIME', targetValue: { duration: 'PT10M' } },
      ],
    }),
    { targetType: 'TIME' },
  ],
  [
    'a step with only a pace as one without an amount',
    step({ trainingTargets: [{ type: 'PACE', intensityValue: { mode: 'ZONE', zone: 'Z3' } }] }),
    { targetType: 'FREE' },
  ],
  [
    'names without the spaces around them, and only those children that are steps',
    {
      name: '  间歇  ',
      description: ' ',
      children: [[], '热身', { $ref: '7' }, { name: '' }] as TrainTaskNode[],
    },
    { name: '间歇', description: null, repeatance: 1, children: [{ kind: 'SINGLE', name: null }] },
  ],
])('the tree editor reads %s', (_, stored, written) => {
  // Only the fields in `written` are compared, but a list has to match in length: of the four
  // children in the last case, the empty list, the text and the reference are dropped.
  expect(normalizedTask(stored)).toMatchObject(written)
})

test('the main target and intensity of a step always match its list of targets', () => {
  const node = newStep()
  const stored = () => storedTree(node)
  const toggle = (...types: TargetType[]) => types.forEach((type) => toggleTarget(node, type))

  toggle('TIME', 'PACE')
  expect(stored()).toMatchObject({ targetType: 'TIME', intensityValue: { mode: 'ZONE', zone: 'Z1' } })
  const [time, pace] = node.trainingTargets
  // Only the list is given; `setTargets` brings the step's own target and intensity into line with
  // it.
  setTargets(node, [time!, { ...pace!, intensityValue: { ...pace!.intensityValue, zone: 'Z4' } }])
  expect(intensityText(stored())).toBe('临界配速附近')

  toggle('HEART_RATE_PERCENT')
  // With two intensities in the list, the one added first stays the main one. Once the pace is
  // toggled off, the heart rate takes its place.
  expect(stored().intensityType).toBe('RUNNING_PACE')
  toggle('PACE')
  expect(intensityText(stored())).toBe('最大心率 70-85%')
  // With the last targets gone, the step returns to a free target without an intensity.
  toggle('HEART_RATE_PERCENT', 'TIME')
  expect(stored()).toMatchObject({ targetType: 'FREE', intensityType: 'NO_SET' })
  expect(normalizedTask(stored())).toEqual(stored())
})
