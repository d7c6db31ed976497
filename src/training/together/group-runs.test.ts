import { expect, test } from 'vitest'
import type { TrainResultItem, TrainSet } from '@/lib/api/records'
import { encodePolyline } from '../../../service/runs/courses.ts'
import { detectGroupRuns, groupRunTime, groupRunTitle, groupRunWith, planMatesOf } from './group-runs'

/** Along a river, so many metres east; `aside` lies that far north. */
const way = (metres: number, aside = 0, from = 0) =>
  encodePolyline(
    Array.from({ length: 21 }, (_, step): [number, number] => [
      120 + (from + (metres * step) / 20) / 96_300,
      30 + aside / 111_195,
    ]),
  )

interface Told {
  user: number
  at?: string
  minutes?: number
  km?: number
  route?: string | null
  plan?: number
  sport?: string
  hidden?: boolean
}
let nextId = 1
const run = ({
  user,
  at = '07:00:00',
  minutes = 60,
  km = 10,
  route = way(10_000),
  plan,
  sport,
  hidden,
}: Told) =>
  ({
    trainResult: {
      id: nextId++,
      userId: user,
      date: at.includes('T') ? at : `2026-03-07T${at}+08:00`,
      activityType: sport ?? 'RUN',
      visibility: hidden ? 'PRIVATE' : 'TEAM',
      correspondingTeamTrainSetId: plan,
    },
    summary: {
      distance: km,
      totalTime: `PT${minutes}M`,
      exerciseTime: `PT${minutes}M`,
      routePolyline: route,
    },
  }) as TrainResultItem

/** Who ran with whom, a group by its members */
const crews = (runs: Told[]) =>
  detectGroupRuns(runs.map(run))
    .map(({ members }) =>
      members
        .map(({ userId }) => userId)
        .sort()
        .join('+'),
    )
    .sort()

test.each<[what: string, runs: Told[], crews: string[]]>([
  ['two side by side', [{ user: 1 }, { user: 2, at: '07:05:00' }], ['1+2']],
  ['a quarter of an hour later still', [{ user: 1 }, { user: 2, at: '07:15:00' }], ['1+2']],
  ['a second more and no longer', [{ user: 1 }, { user: 2, at: '07:15:01' }], []],
  ['half of the longer time', [{ user: 1 }, { user: 2, minutes: 30, km: 9 }], ['1+2']],
  ['less of it', [{ user: 1 }, { user: 2, minutes: 29 }], []],
  ['a record with the clock alone', [{ user: 1 }, { user: 2, at: '2026-03-07T07:02:00' }], ['1+2']],
  ['the other bank, 400 metres away', [{ user: 1 }, { user: 2, route: way(10_000, 420) }], []],
  [
    'the same session on other ways',
    [
      { user: 1, plan: 5 },
      { user: 2, plan: 5, route: way(10_000, 2000) },
    ],
    [],
  ],
  [
    'one of them on a treadmill',
    [
      { user: 1, plan: 5 },
      { user: 2, plan: 5, route: null },
    ],
    ['1+2'],
  ],
  ['who hides it', [{ user: 1 }, { user: 2, hidden: true }], []],
  ['beside a bicycle', [{ user: 1 }, { user: 2, sport: 'RIDE' }], []],
  ['two devices are one runner', [{ user: 1 }, { user: 1 }], []],
  [
    'whom both meet goes with whom she shares more',
    [
      { user: 1, route: way(6000) },
      { user: 2, route: way(9000, 0, 1000) },
      { user: 3, route: way(9000, 0, 5500) },
    ],
    ['1+2'],
  ],
])('%s', (_, runs, expected) => {
  expect(crews(runs)).toEqual(expected)
})

test('two devices, a late start and a pause are one run, in which everybody stands once', () => {
  const plans = [{ id: 5, details: { name: ' 四桥长距离 ' } }] as TrainSet[]
  const first = [
    run({ user: 1, km: 9.8, plan: 5 }),
    run({ user: 1, at: '07:01:00', km: 10.1, plan: 5 }),
    run({ user: 2, at: '07:06:00', minutes: 54, km: 9, plan: 5 }),
  ]
  const after = [1, 2].map((user) =>
    run({ user, at: '08:10:00', minutes: 10, km: 2, route: way(2000), plan: 5 }),
  )
  const [together, ...others] = detectGroupRuns([...first, ...after], plans)
  expect(others).toEqual([])
  expect(together!.members.map(({ userId, distanceKm }) => [userId, distanceKm])).toEqual([
    [1, 12.1],
    [2, 11],
  ])
  expect(groupRunTitle(together!)).toBe('四桥长距离')
  expect(groupRunTitle({ ...together!, teamPlan: null })).toBe('早上一起跑')
  expect(groupRunTime(together!)).toBe('3月7日 周六 07:00')
  // Each recording finds it, also the one that isn't counted.
  for (const { trainResult } of [...first, ...after])
    expect(groupRunWith([together!], trainResult.id)).toBe(together)
})

test('the team’s session names a run though one of them had a session of her own; another team’s doesn’t', () => {
  const runs = [5, 5, 9].map((plan, place) => run({ user: place + 1, plan }))
  const named = (id: number) =>
    detectGroupRuns(runs, [{ id, details: { name: '间歇' } } as TrainSet])[0]!.teamPlan
  expect(named(5)).toEqual({ id: 5, name: '间歇' })
  expect(named(9)).toBeNull()
  expect(named(6)).toBeNull()
})

test('who wrote the run down for a day did the session as well, and only runs have a pace', () => {
  const done = [run({ user: 1, sport: 'RIDE', km: 30 }), run({ user: 2 }), run({ user: 3, at: 'T', km: 8 })]
  done[2]!.trainResult.date = '2026-03-07'
  done[2]!.trainResult.nativeMetricsJson = { datePrecision: 'DATE_ONLY' }
  expect(planMatesOf(done).map(({ userId, paceSecondsPerKm }) => [userId, paceSecondsPerKm])).toEqual([
    [1, null],
    [2, 360],
    [3, 450],
  ])
})
