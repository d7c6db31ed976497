/*
 * Covers who counts as having trained together and how a group is summed up, named and dated.
 * Short `Recording` descriptions are turned into activities by `run`; `crews` reduces the detected
 * groups to strings of user ids, so that the table of cases needs to state only who was with whom.
 * The later tests look at the details of a group: members, title, route, session and pace.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TrainResultItem, TrainSet } from '@/lib/api/records'
import { encodePolyline } from '../../../service/runs/courses.ts'
import {
  detectGroupRuns,
  groupRunTime,
  groupRunTitle,
  groupRunWith,
  sessionParticipantsOf,
} from './group-runs'

// Without fake timers this mocks only the date, so real timers keep running. It has to be undone
// after each test.
beforeEach(() => void vi.setSystemTime('2026-12-24T12:00+08:00'))
afterEach(() => void vi.useRealTimers())

/** An eastward route, `metres` long; `from` moves it east, `aside` north. */
const routeOf = (metres: number, aside = 0, from = 0) =>
  encodePolyline(
    Array.from({ length: 21 }, (_, step): [number, number] => [
      120 + (from + (metres * step) / 20) / 96_300,
      30 + aside / 111_195,
    ]),
  )

/**
 * Only `user` is required; `run` fills in the rest. `at` is a time on 2026-03-07, or a full date
 * if it contains a T. A `route` of null means no route, whereas leaving it out gives the default
 * one.
 */
interface Recording {
  user: number
  at?: string
  minutes?: number
  km?: number
  route?: string | null
  plan?: number
  sport?: string
  hidden?: boolean
}
/**
 * Counts on through all tests, so no two recordings share an id. Recordings with the same start
 * are ordered by id, that is, in the order they were built.
 */
let nextId = 1
/**
 * By default two recordings match in everything: 07:00 to 08:00, 10 km, the same route. A case
 * therefore names only the difference it is about.
 */
const run = ({
  user,
  at = '07:00:00',
  minutes = 60,
  km = 10,
  route = routeOf(10_000),
  plan,
  sport,
  hidden,
}: Recording) =>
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

/** The members of each group: `['1+2']` */
const crews = (runs: Recording[]) =>
  detectGroupRuns(runs.map(run))
    .map(({ members }) =>
      members
        .map(({ userId }) => userId)
        .sort()
        .join('+'),
    )
    .sort()

// The limits themselves still count: a gap of 15:00 minutes passes and 15:01 doesn't, 30 shared
// minutes of 60 pass and 29 don't. In the last case runner 2 shares 5 km with runner 1 and 4.5 km
// with runner 3, but 1 and 3 have only 500 metres in common. As everybody in a group must have
// been with everybody else, 3 can't join 1 and 2.
test.each<[what: string, runs: Recording[], crews: string[]]>([
  ['two who run side by side are a group', [{ user: 1 }, { user: 2, at: '07:05:00' }], ['1+2']],
  ['a start a quarter of an hour later still counts', [{ user: 1 }, { user: 2, at: '07:15:00' }], ['1+2']],
  [
    'a start more than a quarter of an hour later doesn’t count',
    [{ user: 1 }, { user: 2, at: '07:15:01' }],
    [],
  ],
  [
    'running together for half of the longer run’s time is enough',
    [{ user: 1 }, { user: 2, minutes: 30, km: 9 }],
    ['1+2'],
  ],
  [
    'running together for less than half of the longer run’s time isn’t enough',
    [{ user: 1 }, { user: 2, minutes: 29 }],
    [],
  ],
  ['a start without a time zone counts, too', [{ user: 1 }, { user: 2, at: '2026-03-07T07:02:00' }], ['1+2']],
  [
    'runners on the other bank, 400 metres away, are no group',
    [{ user: 1 }, { user: 2, route: routeOf(10_000, 420) }],
    [],
  ],
  [
    'two who did the same session on different routes are no group',
    [
      { user: 1, plan: 5 },
      { user: 2, plan: 5, route: routeOf(10_000, 2000) },
    ],
    [],
  ],
  [
    'two who did the same session are a group if one of them ran on a treadmill',
    [
      { user: 1, plan: 5 },
      { user: 2, plan: 5, route: null },
    ],
    ['1+2'],
  ],
  ['a hidden run belongs to no group', [{ user: 1 }, { user: 2, hidden: true }], []],
  ['a runner beside a bicycle is no group', [{ user: 1 }, { user: 2, sport: 'RIDE' }], []],
  ['two devices of one runner are no group', [{ user: 1 }, { user: 1 }], []],
  [
    'a runner whose route overlaps with those of two others is grouped with the one who shares more of it',
    [
      { user: 1, route: routeOf(6000) },
      { user: 2, route: routeOf(9000, 0, 1000) },
      { user: 3, route: routeOf(9000, 0, 5500) },
    ],
    ['1+2'],
  ],
])('%s', (_, runs, expected) => {
  expect(crews(runs)).toEqual(expected)
})

test('a second device, a late start and a pause don’t split a group run, which lists each member once', () => {
  // The spaces around the name check that it is trimmed for the title.
  const plans = [{ id: 5, details: { name: ' 四桥长距离 ' } }] as TrainSet[]
  const first = [
    run({ user: 1, km: 9.8, plan: 5 }),
    run({ user: 1, at: '07:01:00', km: 10.1, plan: 5 }),
    run({ user: 2, at: '07:06:00', minutes: 54, km: 9, plan: 5 }),
  ]
  // The first part ends at 08:01 with the second device, so these start after a pause of 9
  // minutes. That is within the 15 allowed, and the crew is the same, so both parts become one
  // group run.
  const after = [1, 2].map((user) =>
    run({ user, at: '08:10:00', minutes: 10, km: 2, route: routeOf(2000), plan: 5 }),
  )
  const [together, ...others] = detectGroupRuns([...first, ...after], plans)
  expect(others).toEqual([])
  // Runner 1 has two overlapping recordings, of which the longer distance is kept: 10.1 + 2 = 12.1
  // km, not 21.9. Runner 2 has 9 + 2 = 11 km.
  expect(together!.members.map(({ userId, distanceKm }) => [userId, distanceKm])).toEqual([
    [1, 12.1],
    [2, 11],
  ])
  expect(groupRunTitle(together!)).toBe('四桥长距离')
  // Without a session the title is made from the clock and the sport: 07 is before 9, hence 早上.
  expect(groupRunTitle({ ...together!, teamPlan: null })).toBe('早上一起跑')
  expect(groupRunTime(together!)).toBe('3月7日 周六 07:00')
  // The group run is found by each recording, also by the one whose distance isn't counted.
  for (const { trainResult } of [...first, ...after])
    expect(groupRunWith([together!], trainResult.id)).toBe(together)
})

test('a group run that begins with a warm-up without a route has the route of its main part', () => {
  // Without routes only the shared session 5 connects these two, and their group has no route of
  // its own. The main part starts 5 minutes after they end and is joined to it, so the search for
  // a route has to go on past the first piece.
  const warmUp = [1, 2].map((user) => run({ user, minutes: 15, km: 2, route: null, plan: 5 }))
  const main = [1, 2].map((user) => run({ user, at: '07:20:00', plan: 5 }))
  const found = detectGroupRuns([...warmUp, ...main])
  expect(found.map(({ routePolyline }) => routePolyline)).toEqual([routeOf(10_000)])
})

test('a group run is named after the session that most members did, and after no other', () => {
  // All three ran the same route at the same time, so they are one group although their sessions
  // differ. Session 5 was done by 2 of 3, which is more than half; session 9 by 1 of 3, and
  // session 6 by nobody.
  const runs = [5, 5, 9].map((plan, index) => run({ user: index + 1, plan }))
  const named = (id: number) =>
    detectGroupRuns(runs, [{ id, details: { name: '间歇' } } as TrainSet])[0]!.teamPlan
  expect(named(5)).toEqual({ id: 5, name: '间歇' })
  expect(named(9)).toBeNull()
  expect(named(6)).toBeNull()
})

test('an activity that was entered without a time counts for the session, too, and only runs have a pace', () => {
  const done = [run({ user: 1, sport: 'RIDE', km: 30 }), run({ user: 2 }), run({ user: 3, at: 'T', km: 8 })]
  // With only a day the start is NaN. Group detection drops such an activity, but
  // `sessionParticipantsOf` doesn't filter by time. The pace still comes from the duration: 3600 s
  // / 8 km = 450.
  done[2]!.trainResult.date = '2026-03-07'
  done[2]!.trainResult.nativeMetricsJson = { datePrecision: 'DATE_ONLY' }
  expect(
    sessionParticipantsOf(done).map(({ userId, paceSecondsPerKm }) => [userId, paceSecondsPerKm]),
  ).toEqual([
    [1, null],
    [2, 360],
    [3, 450],
  ])
})
