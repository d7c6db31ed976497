/*
 * Checks the quick editor for runs from both ends: seeded random runs for what no one would think
 * to list, and fixed examples for names, summaries, watch steps and limits. A random run starts
 * from the defaults, goes through a dozen segment and tree edits, is written as a stored workout
 * and read back. The result must be identical, or, once a step has been changed from outside, the
 * workout must either keep all its content or be refused. Since all randomness comes from one seed
 * per run, a failing seed can be replayed alone.
 */
import { expect, test } from 'vitest'
import { seededRandom, type Random } from '../../../service/random.ts'
import type { TrainTaskNode } from '@/lib/api/records'
import { childrenOf, isGroupNode } from '@/training/workout/tree'
import { ZONE_KEYS } from '@/training/workout/zone-names'
import * as nodes from './node-edits'
import {
  defaultIntervalSegment,
  defaultQuickRun,
  worksOf,
  type QuickRunSegment,
  type QuickRunWorkout,
  type Recovery,
} from './quick-run'
import { normalizedTask } from '../tree/stored-tree'
import { trainTaskToQuickRun } from './quick-run-reading'
import { quickRunToTrainTask, quickRunWatchSteps } from './quick-run-task'
import * as segments from './segment-edits'
import { isRecoveryLeaf, isSameTrainTask } from './task-nodes'

/**
 * The trip through JSON drops undefined fields and shares no objects with the input, so a copy can
 * be changed without touching the original.
 */
const stored = <T>(value: T): T => JSON.parse(JSON.stringify(value))

// ---- Random runs: a default one, changed a dozen times ----

const pace = ({ whole, chance }: Random) => {
  // The slow end is at most 30 above the fast one and never below it, so `isValidPaceRange`
  // accepts each range: fast 400 gives slow 400 to 430.
  const fast = whole(150, 400)
  return chance(0.4) ? { fast, slow: fast + whole(0, 30) } : null
}
const rest = (random: Random): Recovery => {
  // A standing recovery has to be timed and without a pace. `recoveryOf` forces both, so any other
  // combination here would come back changed and fail the comparison for no good reason.
  const isStanding = random.chance(0.5)
  return {
    kind: isStanding ? 'STAND' : 'JOG',
    mode: isStanding || random.chance(0.5) ? 'TIME' : 'DISTANCE',
    seconds: random.whole(1, 100) * 5,
    meters: random.whole(1, 200) * 10,
    pace: isStanding ? null : pace(random),
  }
}
/**
 * There is no `workTask` or `recoveryBefore` in the result, so `changeWork` keeps those of the
 * interval it is merged into. An undefined target stands for a distance.
 */
const work = (random: Random) => ({
  workTarget: random.pick([undefined, 'TIME' as const]),
  workDistanceMeters: random.whole(1, 900) * 10,
  workSeconds: random.whole(1, 4000),
  zone: random.pick(ZONE_KEYS),
  pace: pace(random),
})

/**
 * Makes one random edit somewhere in the tree. A group may pass the edit on to one of its
 * children, so the recursion ends at a leaf or at a group that is changed itself.
 */
function editNode(node: TrainTaskNode, random: Random): TrainTaskNode {
  const inside = (index: number) =>
    nodes.replaceAt(childrenOf(node), index, editNode(childrenOf(node)[index]!, random))
  // An edit that would leave a group without children is dropped and the node stays as it was.
  // That also makes an empty array the way to say that nothing changes.
  const withChildren = (children: TrainTaskNode[]) => (children.length ? { ...node, children } : node)
  // Recoveries leave here, before the leaf edits below, which set targets, paces and zones of work
  // steps.
  if (isRecoveryLeaf(node)) return nodes.withRecovery(node, rest(random))
  const index = random.whole(0, childrenOf(node).length - 1)
  const zone = random.pick(ZONE_KEYS)
  // The options are functions, and only the picked one is called, so edits that don't fit the node
  // are never tried. Going deeper is listed twice to double its chance. Unwrapping a child that
  // isn't a group falls back to an empty array, which `withChildren` ignores.
  return isGroupNode(node)
    ? random.pick([
        () => withChildren(inside(index)),
        () => withChildren(inside(index)),
        () => ({ ...node, repeatance: random.whole(1, 9) }),
        () => nodes.addWork(node),
        () => nodes.moveWorkInLoop(node, index, random.whole(0, 3)),
        () => withChildren(nodes.insertBetweenWorkRecovery(childrenOf(node), index)),
        () => withChildren(nodes.removeChildWithRecovery(childrenOf(node), index)),
        () => nodes.withTrailingRecovery(node, random.chance(0.5) ? nodes.newRecovery() : null),
        () => withChildren((isGroupNode(childrenOf(node)[index]) && nodes.unwrapChild(node, index)) || []),
      ])()
    : random.pick([
        () => nodes.withTarget(node, 'TIME', random.whole(1, 4000)),
        () => nodes.withTarget(node, 'DISTANCE', random.whole(1, 900) * 10),
        () => nodes.withPace(node, pace(random), nodes.zoneOfWork(node, 'Z5')),
        () => nodes.withZone(node, zone),
        () => nodes.wrapInLoop(node),
      ])()
}

/**
 * Applies one edit as the quick editor would. An edit that isn't possible for the chosen interval
 * returns the segment unchanged, so some presses have no effect.
 */
function editSegment(segment: QuickRunSegment, random: Random): QuickRunSegment {
  const works = worksOf(segment)
  // `worksOf` returns at least the first interval, so the range is never empty.
  const index = random.whole(0, works.length - 1)
  const { workTask, recoveryBefore } = works[index]!
  // Nine different edits and three copies of the tree edit make twelve options, so loops are
  // edited in a quarter of the picks. Removing the only interval gives null, hence the fallback to
  // the segment. The first interval can't have a recovery before it, so index 0 skips that edit.
  return random.pick([
    () => ({ ...segment, repeats: random.whole(1, 99) }),
    () => segments.withSegmentRecovery(segment, rest(random)),
    () => (workTask ? segment : segments.changeWork(segment, index, work(random))),
    () => segments.addWork(segment),
    () => segments.removeWork(segment, index) ?? segment,
    () => segments.moveWork(segment, index, random.whole(0, 3)),
    () => (workTask ? segment : segments.wrapWorkInLoop(segment, index)),
    () => (workTask && segments.unwrapWork(segment, index)) || segment,
    () =>
      index
        ? segments.changeWork(segment, index, {
            recoveryBefore: random.chance(0.8)
              ? segments.replaceRecovery(recoveryBefore, rest(random))
              : null,
          })
        : segment,
    ...Array.from({ length: 3 }, () => () => {
      // Only an interval that holds a `workTask` has a tree to edit; the wrapping edit above
      // creates these.
      if (!workTask) return segment
      return segments.changeWork(
        segment,
        index,
        segments.workWithTask(works[index]!, editNode(workTask, random)),
      )
    }),
  ])()
}

function runOf(random: Random): QuickRunWorkout {
  // Amounts are drawn as whole seconds and hundredths of a kilometre, then divided: 36,000 seconds
  // make 600 minutes and 20,000 hundredths make 200 km, the largest values that the limits test
  // below accepts.
  const run: QuickRunWorkout = {
    ...defaultQuickRun(),
    kind: random.chance(0.9) ? 'INTERVAL' : 'CONTINUOUS',
    continuousTarget: random.pick(['TIME', 'DISTANCE']),
    durationMinutes: random.whole(1, 36_000) / 60,
    distanceKm: random.whole(1, 20_000) / 100,
    continuousIntensity: random.pick([null, ...ZONE_KEYS]),
    continuousPace: pace(random),
    warmupMinutes: random.pick([0, 10, 12.5, 95]),
    warmupPace: pace(random),
    cooldownMinutes: random.pick([0, 10]),
    cooldownPace: pace(random),
    segments: Array.from({ length: random.whole(1, 3) }, () => defaultIntervalSegment()),
  }
  for (let press = 0; press < 12; press++) {
    // Drawn again for each press, because a move can remove a segment and shorten the list.
    const index = random.whole(0, run.segments.length - 1)
    run.segments[index] = editSegment(run.segments[index]!, random)
    // Undefined for the last segment, which has no next one, and null if the next one is full.
    // Neither replaces the list.
    const moved = run.segments[index + 1] && segments.moveWorkAcrossSegments(run.segments, index, 0, 1)
    if (moved && random.chance(0.1)) run.segments = moved
  }
  return run
}

/**
 * Fixed seeds give the same runs each time, and the failed assertion lists the seeds to replay.
 */
const seeds = Array.from({ length: 2000 }, (_, seed) => seed)

test('a run built in the quick editor opens there again unchanged, even after the tree editor has saved it', () => {
  const changed = seeds.filter((seed) => {
    // `built` holds the task with its suggested name and summary, so the comparison below covers
    // all three.
    const built = quickRunToTrainTask(runOf(seededRandom(seed)))
    const read = trainTaskToQuickRun(built && stored(built.task))
    const readFromTree = trainTaskToQuickRun(built && normalizedTask(built.task))
    // The direct copy must match as text, down to the order of fields. The one from the tree
    // editor is compared with `isSameTrainTask`, which ignores null fields and how a duration is
    // written.
    return (
      !read ||
      JSON.stringify(quickRunToTrainTask(read)) !== JSON.stringify(built) ||
      !isSameTrainTask(readFromTree && quickRunToTrainTask(readFromTree)?.task, built?.task)
    )
  })
  expect(changed).toEqual([])
})

/** How other clients may have changed a step of a workout */
const foreign: ((node: TrainTaskNode, random: Random) => object)[] = [
  () => ({ targetWeightKg: 12 }),
  () => ({ restSeconds: 0 }),
  () => ({ coachNote: { text: '放松肩膀' } }),
  () => ({ description: '下坡' }),
  () => ({ name: '山坡' }),
  ({ intensityValue }) => ({ intensityValue: { ...intensityValue, cadence: 180 } }),
  ({ targetType, targetValue }) => ({
    trainingTargets: [
      { type: targetType, targetValue },
      { type: 'LOAD', targetValue: { value: 3 } },
    ],
  }),
  ({ children }, { whole }) => ({ children: children?.slice(whole(0, 1)) }),
  // These mean the same as a missing field.
  () => ({ description: undefined }),
  () => ({ trainingTargets: [] }),
]
/**
 * Returns the nodes themselves, not copies, so changing one of them changes the task that it
 * belongs to.
 */
const allNodes = (node: TrainTaskNode): TrainTaskNode[] => [node, ...childrenOf(node).flatMap(allNodes)]
/**
 * Removes null fields and empty arrays, which say nothing, but keeps 0 and empty strings: { a:
 * null, b: [], c: 0 } becomes { c: 0 }.
 */
const said = (value: unknown): unknown =>
  JSON.parse(JSON.stringify(value), (_, field) =>
    Array.isArray(field) && !field.length ? undefined : (field ?? undefined),
  )

test('a workout that other clients have changed either loses nothing in the quick editor or doesn’t open there', () => {
  let opened = 0
  const lost = seeds.filter((seed) => {
    const random = seededRandom(seed)
    // Copied before the change, since `Object.assign` below writes into a node of this very task.
    const task = stored(quickRunToTrainTask(runOf(random))!.task)
    const node = random.pick(allNodes(task))
    Object.assign(node, random.pick(foreign)(node, random))
    const read = trainTaskToQuickRun(stored(task))
    // Refusing to open the workout counts as a success, because nothing can be lost then.
    if (!read) return false
    opened++
    return JSON.stringify(said(quickRunToTrainTask(read)!.task)) !== JSON.stringify(said(task))
  })
  expect(lost).toEqual([])
  // Without these two bounds the test could pass while checking nothing: if no workout opened,
  // `lost` would be empty as well. Both outcomes have to occur often among the 2000 seeds.
  expect(opened).toBeGreaterThan(300)
  expect(opened).toBeLessThan(1700)
})

// ---- Names and limits ----

const quick = (fields: Partial<QuickRunWorkout>): QuickRunWorkout => ({ ...defaultQuickRun(), ...fields })
/**
 * One segment for each argument, so `intervals()` has none, which is invalid, while
 * `intervals({})` has one with default values.
 */
const intervals = (...changes: Partial<QuickRunSegment>[]) =>
  quick({ kind: 'INTERVAL', segments: changes.map((change) => ({ ...defaultIntervalSegment(), ...change })) })

// Paces are in seconds per kilometre: 330 to 345 reads 5:30–5:45, and equal ends such as 360 and
// 360 shrink to 6:00. A warm-up or cool-down of 0 is left out of the summary.
test.each([
  [quick({}), '有氧基础 1 分钟', '1 分钟 · 有氧基础'],
  [quick({ durationMinutes: 0.5, continuousIntensity: null }), '持续跑 30 秒', '30 秒 · 不设强度'],
  [
    quick({ continuousTarget: 'DISTANCE', continuousPace: { fast: 330, slow: 345 } }),
    '有氧基础 10 公里',
    '10 公里 · 有氧基础 · 5:30–5:45/公里',
  ],
  [
    quick({ kind: 'INTERVAL' }),
    '8×400m 最大摄氧量强度',
    '热身 10 分钟 · 8 × 400 米 / 原地休息 1 分钟 · 放松 10 分钟',
  ],
  [
    {
      ...intervals(
        { repeats: 8, workDistanceMeters: 400, zone: 'Z5' },
        { recoveryKind: 'JOG', recoverySeconds: 90, recoveryPace: { fast: 360, slow: 360 } },
      ),
      warmupMinutes: 12.5,
      cooldownMinutes: 0,
    },
    '8×400m+6×200m 最大摄氧量强度',
    '热身 12 分 30 秒 · 8 × 400 米 / 原地休息 1 分钟 · 6 × 200 米 / 慢跑 1 分 30 秒 · 6:00',
  ],
  [
    {
      ...intervals({
        repeats: 4,
        workDistanceMeters: 400,
        zone: 'Z5',
        pace: { fast: 230, slow: 240 },
        recoveryKind: 'JOG',
        recoveryMode: 'DISTANCE',
        extraWorks: [
          {
            workDistanceMeters: 200,
            workSeconds: 60,
            zone: 'Z6',
            pace: { fast: 210, slow: 220 },
            recoveryBefore: { kind: 'STAND', mode: 'TIME', seconds: 60, meters: 200, pace: null },
          },
        ],
      }),
      warmupMinutes: 0,
      cooldownMinutes: 0,
    },
    '4×(400m+200m) 最大摄氧量强度',
    '4 × (400 米 · 3:50–4:00/公里 + （段间原地 1 分钟）200 米 · 3:30–3:40/公里) / 慢跑 200 米',
  ],
])('the name suggested for the run $2 is $1', (run, name, summary) => {
  expect(quickRunToTrainTask(run)).toMatchObject({ suggestedName: name, summary })
})

test('a work interval takes its recovery along to another segment, and an emptied segment disappears', () => {
  const [short, long] = [{ workDistanceMeters: 400 }, { workDistanceMeters: 1000, repeats: 3 }]
  // Moves one interval, given as segment, index and direction, and returns the new summary without
  // warm-up and cool-down. It passes on the null of a refused move.
  const summaryAfter = (...[run, ...move]: [QuickRunWorkout, number, number, 1 | -1]) => {
    const moved = segments.moveWorkAcrossSegments(run.segments, ...move)
    return (
      moved && quickRunToTrainTask({ ...run, warmupMinutes: 0, cooldownMinutes: 0, segments: moved })?.summary
    )
  }
  const rest = '原地休息 1 分钟'
  // The only interval of the first segment moves, so its segment goes and the 3 repeats of the
  // target apply. The recovery that followed it now stands between the two.
  expect(summaryAfter(intervals(short, long), 0, 0, 1)).toBe(
    `3 × (400 米 + （段间原地 1 分钟）1000 米) / ${rest}`,
  )
  // The first segment is now 6 × (400 + 1000) with nothing between the two intervals, so the next
  // move takes no recovery along.
  const two = intervals({ ...short, extraWorks: worksOf(intervals(long).segments[0]!) }, long)
  expect(summaryAfter(two, 0, 1, 1)).toBe(`6 × 400 米 / ${rest} · 3 × (1000 米 + 1000 米) / ${rest}`)
  expect(summaryAfter(two, 1, 0, -1)).toBe(`6 × (400 米 + 1000 米 + （段间原地 1 分钟）1000 米) / ${rest}`)
  // One own interval and three extra ones reach `MAX_WORKS`, so the move is refused.
  const full = { ...short, extraWorks: Array.from({ length: 3 }, () => worksOf(two.segments[1]!)[0]!) }
  expect(summaryAfter(intervals(long, full), 0, 0, 1)).toBeNull()
})

test('the steps for a watch are listed one by one, with repeats indented', () => {
  // Steps inside a repeat begin with a full-width space.
  expect(quickRunWatchSteps(quick({ kind: 'INTERVAL', cooldownPace: { fast: 360, slow: 390 } }))).toEqual([
    '热身 10 分钟',
    '重复 8 组',
    '\u3000训练 400 米',
    '\u3000原地休息 1 分钟',
    '放松 10 分钟 · 6:00–6:30/公里',
  ])
})

// Each row pairs an impossible run with a possible one that differs in the same field, so that the
// rejection can be put down to that field.
test.each([
  [quick({ durationMinutes: 0 }), quick({ durationMinutes: 600 })],
  [
    quick({ continuousTarget: 'DISTANCE', distanceKm: 0.005 }),
    quick({ continuousTarget: 'DISTANCE', distanceKm: 200 }),
  ],
  [quick({ continuousPace: { fast: 59, slow: 90 } }), quick({ continuousPace: { fast: 60, slow: 60 } })],
  [intervals(), intervals({})],
  [intervals(...Array.from({ length: 7 }, () => ({}))), intervals(...Array.from({ length: 6 }, () => ({})))],
  [intervals({ repeats: 2.5 }), intervals({ repeats: 99 })],
  [intervals({ workDistanceMeters: 5 }), intervals({ workDistanceMeters: 99_990 })],
  [
    intervals({ recoveryKind: 'JOG', recoveryMode: 'DISTANCE', recoveryMeters: 0 }),
    // A standing recovery is always timed, so its distance doesn't matter.
    intervals({ recoveryMode: 'DISTANCE', recoveryMeters: 0 }),
  ],
])('a run with a value outside its limits makes no workout (case %#)', (impossible, possible) => {
  expect(quickRunToTrainTask(impossible)).toBeNull()
  expect(quickRunToTrainTask(possible)).not.toBeNull()
})

test('two workouts are the same if only null fields and the format of durations differ', () => {
  // `more` adds or overrides top-level fields, so a pair can differ in just one respect.
  const duration = (text: string, more = {}) => ({ targetValue: { duration: text }, name: '训练', ...more })
  expect(isSameTrainTask(duration('PT60S', { description: null }), duration('PT0H1M0S'))).toBe(true)
  expect(isSameTrainTask(duration('PT60S'), duration('PT61S'))).toBe(false)
  // An empty description is a value, unlike null, and so makes a difference.
  expect(isSameTrainTask(duration('PT60S', { description: '' }), duration('PT60S'))).toBe(false)
  expect(isSameTrainTask({ value: 400 }, { value: '400' })).toBe(false)
  expect(isSameTrainTask(null, null)).toBe(false)
})
