/*
 * Checks what a planned session is turned into for a runner: the role of each stretch, the repeats
 * done, the steps and text of a run, and its titles. Sessions are built by hand with `stretch`,
 * and the repeat tests go through `repsOfDay`, `repsDone` and `finishedShare`. The tests share
 * only constants, which none of them changes, so their order doesn't matter.
 */
import { expect, test } from 'vitest'
import type { AiPlanSession, PlanSegment } from '@/lib/api/plan-sessions'
import type { TrainResult } from '@/lib/api/records'
import { finishedShare, repsDone, repsOfDay } from './rep-match'
import { stretchRoles } from '@/training/plan/segments'
import { stepsOfRun } from '@/training/plan/steps'
import { sessionCopyText, sessionTitle, shortTitle } from '@/training/plan/words'
import { planSessionFacts } from '@/training/plan/workout'

/**
 * `more` is spread last, so it can add repeats, a recovery or a pace, and would also win over the
 * zone and distance given before it.
 */
const stretch = (zone: string, distanceKm: number, more: PlanSegment = {}): PlanSegment => ({
  zone,
  distanceKm,
  ...more,
})

// ---- What each stretch is for ----

test.each<[string, PlanSegment[], string[]]>([
  [
    'intervals',
    [stretch('Z2', 2), stretch('Z5', 1, { repeat: 6 }), stretch('Z2', 2)],
    ['热身', '主课', '放松'],
  ],
  [
    'two hard parts with an easy one between them',
    [stretch('Z4', 1, { repeat: 3 }), stretch('Z2', 1), stretch('Z3', 5, { segmentRole: 'work' })],
    ['主课', '过渡', '主课'],
  ],
  [
    'one stretch that is harder than all others',
    [stretch('Z2', 3), stretch('Z4', 5), stretch('Z2', 3)],
    ['热身', '主课', '放松'],
  ],
  ['two equally hard stretches', [stretch('Z2', 3), stretch('Z4', 5), stretch('Z4', 3)], ['', '', '']],
  ['an easy run with strides', [stretch('Z2', 8), stretch('Z6', 0.1, { repeat: 6 })], ['', '']],
])('the role of each stretch: %s', (_, segments, roles) => {
  // An empty string means that the stretch has no role. Repeats alone don't make a main part: 3 ×
  // 1 km in Z4 is one, but six strides of 100 m after an easy run leave both stretches without a
  // role.
  expect(stretchRoles(segments)).toEqual(roles)
})

// ---- Completed repeats ----

const kilometres: AiPlanSession = {
  segments: [
    stretch('Z2', 2),
    stretch('Z5', 1, { repeat: 8, recovery: { distanceKm: 0.25 } }),
    stretch('Z2', 2),
  ],
}
/**
 * Only a duration above 0 matters to `repsDone`; a quarter of the metres is simply a value that
 * grows with the distance.
 */
const reps = (...metres: number[]) => metres.map((distanceM) => ({ distanceM, durationS: distanceM / 4 }))

test('a repeat counts only if it is at most a quarter too short or too long, and no more count than were planned', () => {
  // A planned repeat is 1000 m, so 250 m either way is allowed: 750 and 1250 are just inside, 740
  // and 1260 just outside.
  expect(repsDone(kilometres, reps(1000, 750, 1250, 740, 1260))).toBe(3)
  expect(repsDone(kilometres, [{ distanceM: 1000, durationS: 0 }])).toBe(0)
  expect(repsDone(kilometres, reps(...Array.from({ length: 12 }, () => 1000)))).toBe(8)
  expect(repsDone({ segments: [stretch('Z2', 10)] }, reps(10_000))).toBe(0)
  // Each of the 8 rounds is 1 km plus 0.25 km of recovery, so the whole is 2 + 10 + 2 = 14 km.
  // After 4 rounds it is (2 + 5) / 14 = 0.5. The ends don't follow from this sum: 0 repeats give 0
  // although a warm-up is planned, and all 8 give 1 although the last 2 km are still to come.
  expect([0, 4, 8].map((done) => finishedShare(kilometres, done))).toEqual([0, 0.5, 1])
})

test('the day’s repeats are those of its first run that has more than one', () => {
  // The id doubles as the distance of every repeat, so the distances in the result tell which run
  // was picked.
  const run = (id: number, activityType: string | null, count: number) => {
    const segments = Array.from({ length: count }, (_, index) => ({
      segmentId: `${id}-${index}`,
      role: 'WORK',
      distanceM: id,
      durationS: 200,
    }))
    const structure = { type: 'INTERVAL', workSegmentIds: segments.map(({ segmentId }) => segmentId) }
    return {
      id,
      activityType,
      segmentation: { revision: 'r', segments, structure },
    } as unknown as TrainResult
  }
  const distances = (...activities: TrainResult[]) => repsOfDay(activities).map(({ distanceM }) => distanceM)
  // The ride is passed over despite its 4 repeats, and the treadmill run because it has a single
  // one. A missing type is taken as a run, so the third activity supplies the answer.
  expect(distances(run(5000, 'RIDE', 4), run(900, 'TREADMILL_RUNNING', 1), run(1000, null, 2))).toEqual([
    1000, 1000,
  ])
  // A run without segmentation gives an empty list, not an error.
  expect(distances({ id: 1, activityType: 'RUN' } as TrainResult)).toEqual([])
})

// ---- In words ----

const repPaces = (...texts: string[]) => texts.map((repText, index) => ({ rep: index + 1, repText }))

test('a run is described step by step, with its own paces or else those of its zones', () => {
  const session: AiPlanSession = {
    pace: '3:50-3:55/km',
    segments: [
      stretch('Z2', 2, { drills: ['高抬腿 ×2'], segmentRole: 'warmup' }),
      stretch('Z5', 0.4, {
        repeat: 3,
        recovery: { mode: 'jog', distanceKm: 0.2 },
        repPaces: repPaces('92"', '90"'),
      }),
      stretch('', 2, { pace: '5:40/km' }),
      { kind: 'technique', name: '高抬腿', cue: '膝到腰高' },
    ],
  }
  // The paces are seconds per kilometre: 280 to 329 becomes 4'40" to 5'29". Z1 has no slow end, so
  // the stretch at 5:40, which is 340 seconds, falls into it although it names no zone.
  const table = [
    { key: 'Z1', zone: 'Z1', name: '恢复', fast: 330, slow: null, text: '慢于 5:30/公里' },
    { key: 'Z2', zone: 'Z2', name: '有氧', fast: 280, slow: 329, text: '4:40–5:29/公里' },
  ]
  // Four segments make three steps, and `toMatchObject` also checks that length: the technique
  // segment becomes a note of the warm-up instead of a step.
  expect(stepsOfRun(session, { table, repsDone: 2 })).toMatchObject([
    { role: '热身', amount: '2 公里', pace: `4'40"–5'29" /公里`, notes: ['高抬腿 ×2', '高抬腿：膝到腰高'] },
    {
      role: '主课',
      amount: '3 × 400 米',
      pace: `3'50"–3'55" /公里`,
      notes: ['组间慢跑 200 米', '逐组 92" · 90"', '已跑 2/3 组'],
    },
    { role: '放松', zone: 'Z1', name: '训练', pace: `5'40" /公里` },
  ])
  expect(sessionCopyText({ ...session, slot: 'AM' }, '2026-05-06', '间歇').split('\n')).toEqual([
    '周三 5/6 上午 · 间歇',
    '有氧基础 2 公里',
    '3 × 400 米 @ 3:50–3:55/公里',
    '组间慢跑 200 米',
    '训练 2 公里 @ 5:40/km',
    '技术：高抬腿',
  ])
})

test('a session is named after its purpose or, if that is too long, its type; its reps, distance and warm-up are found', () => {
  const session = { ...kilometres, activityType: 'RUN', purpose: '最大摄氧量间歇' }
  expect(sessionTitle(session)).toBe('最大摄氧量间歇')
  // The expected title can't come from the purpose here, since that was replaced by the long one.
  expect(sessionTitle({ ...session, purpose: '把比赛后半程要用的速度耐力一点一点练出来' })).toBe(
    '最大摄氧量间歇',
  )
  // 13.75 km is 2 + 8 + 7 × 0.25 + 2: no recovery is counted after the last repeat, whereas
  // `finishedShare` counts one for each round.
  expect(planSessionFacts(session)).toMatchObject({
    reps: [{ count: 8, steps: [{ value: '1000', unit: '米' }] }],
    isJogged: true,
    whole: { value: '13.75', unit: '公里' },
    warmup: { value: '2' },
  })
})

// The zone alone doesn't decide: two of these sessions are in Z2 and get different titles. The
// last one has no zone, role or type and ends up with the general word for a run.
test.each([
  [{ purpose: '变速跑', zone: 'Z3' }, '变速跑'],
  [{ purpose: '最大摄氧量间歇', zone: 'Z5' }, '间歇'],
  [{ purpose: '有氧基础', zone: 'Z2' }, '有氧'],
  [{ purpose: '赛前激活', zone: 'Z2', sessionRole: 'ACTIVATION' }, '激活'],
  [{ purpose: '有氧骑行', activityType: 'RIDE' }, '骑行'],
  [{ purpose: '按感觉跑一跑' }, '跑'],
])('the short title of %j is %s', (session, title) => {
  expect(shortTitle(session)).toBe(title)
})
