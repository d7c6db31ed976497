/*
 * Checks what a share gives away and what it has to keep. The route tests draw small lines near
 * the point 0, 0, encode them and measure what is left after the cut. The others build a snapshot
 * and look for words that must not appear, or compare its figures with those of the diary.
 */
import { expect, test } from 'vitest'
import type { TrainResultItem, TrainSetDetails } from '../../src/lib/api/records.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { METRES_PER_DEGREE } from '../../src/maps/distance.ts'
import { decodePolyline } from '../../src/maps/polyline.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { createWorld } from '../index.ts'
import { sampleId } from '../people.ts'
import { encodePolyline } from '../runs/courses.ts'
import { diaryOf, scheduleBetween } from './diary.ts'
import { activitySnapshot, calendarSnapshot, planSnapshot, withoutRouteEnds } from './share-snapshots.ts'

test('a shared route lacks 200 metres at each end, even if its line has few points', () => {
  // One metre in degrees. Near the equator it is the same to the north and to the east, so plain
  // arithmetic is enough for these lines.
  const metre = 1 / METRES_PER_DEGREE
  const line = encodePolyline([
    [0, 0],
    [0, 1000 * metre],
  ])
  // `encodePolyline` takes east first and `decodePolyline` returns north first, so the first
  // number of each point is the distance along this line.
  const [[from], [to]] = decodePolyline(withoutRouteEnds(line)) as [[number, number], [number, number]]
  expect([from / metre, to / metre].map((at) => Math.round(at / 10) * 10).sort((a, b) => a - b)).toEqual([
    200, 800,
  ])
  // On 390 metres even the middle is only 195 metres from both ends, so nothing may be left.
  expect(
    withoutRouteEnds(
      encodePolyline([
        [0, 0],
        [0, 390 * metre],
      ]),
    ),
  ).toBe('')
})

test('a shared route doesn’t show the runner’s home, even if the run passed it again on the way', () => {
  const metre = 1 / METRES_PER_DEGREE
  const door = [0, 0] as const
  // Twice around the block, and past the door between the rounds
  const round = [
    [0, 900],
    [900, 900],
    [900, 0],
    [0, 40],
  ].map(([x, y]) => [x! * metre, y! * metre])
  // The round ends 40 metres from the door, so cutting only the two ends would still show the door
  // in the middle of the route.
  const shown = decodePolyline(withoutRouteEnds(encodePolyline([door, ...round, ...round, door] as never)))
  expect(shown.length).toBeGreaterThan(3)
  const distances = shown.map(([north, east]) => Math.hypot(north, east) / metre)
  // One metre less than 200 allows for the rounding of coordinates in an encoded line.
  expect(Math.min(...distances)).toBeGreaterThanOrEqual(199)
})

test('a shared session leaves out who runs it, where they meet, and the coach’s reasons', () => {
  const details = {
    activityType: 'RUN',
    name: '间歇',
    description: '{"why":"膝盖还疼"}',
    location: '南门',
    planCoach: { detail: '膝盖还疼' },
    planAuxiliary: [{ name: '臀桥', why: '膝盖还疼' }],
    teamPlanGroups: {
      variants: [{ id: 'a', name: 'A组', details: { activityType: 'RUN', description: '匀速' } }],
      assignments: { 1007: 'a' },
    },
  } as TrainSetDetails
  const shown = planSnapshot({ id: 3, teamId: 501, date: '2026-12-26', details, engagedUsers: [1007] })
  // Each private detail above contains one of these words, so a single search covers them all.
  expect(JSON.stringify(shown)).not.toMatch(/膝盖|南门|1007/)
  // The group has no title of its own and takes it from the plan, while its own description
  // replaces the plan's.
  expect(shown).toMatchObject({
    sourceType: 'TEAM_PLAN',
    details: { name: '间歇', planAuxiliary: [{ name: '臀桥' }] },
    groups: [{ name: 'A组', details: { name: '间歇', description: '匀速' } }],
  })
})

test('a shared calendar has the whole distance of every session, and says how much of a long run is at race pace', () => {
  const diary = diaryOf(createWorld(), sampleId.runner)
  const range = ['2000-01-01', '2100-01-01'] as const
  const { plans } = calendarSnapshot(diary, ...range)
  const own = scheduleBetween(diary, ...range).soloTrainSets.filter(({ details }) => !details?.planSkipped)
  // The snapshot rounds each distance, so the sums only have to be close.
  expect(sumOf(plans!.map(({ target }) => treeDistanceKm({ targetValue: target })))).toBeCloseTo(
    sumOf(own.map(({ details }) => treeDistanceKm(details?.trainTask))),
    1,
  )
  const long = plans!.find(({ name }) => name === '长距离带比赛配速')!
  expect(long.paceRange).toMatch(/^其中 \d+ 公里 \d:\d\d–\d:\d\d\/公里$/)
})

test.each([
  ['2026-03-07', { datePrecision: 'DATE_ONLY', activityDate: '2026-03-07' }],
  ['2026-03-07T00:00:00+08:00', undefined],
])('the shared date of a run is %s if its record says %o', (date, nativeMetricsJson) => {
  // Both cases have the same midnight timestamp. Only a record marked as date-only loses its time.
  const trainResult = { id: 1, userId: 1, date: '2026-03-07T00:00:00+08:00', nativeMetricsJson }
  expect(activitySnapshot({ trainResult } as TrainResultItem, {}, '林越').date).toBe(date)
})
