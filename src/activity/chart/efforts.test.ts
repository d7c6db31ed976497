/*
 * Checks how an activity is split into coloured stretches, with their names, rep numbers and
 * sample ranges. A helper builds sessions from a list of roles, so that segment boundaries fall on
 * every tenth sample; the last test passes load segments alone and takes the path by distance.
 */
import { expect, test } from 'vitest'
import type { LoadSegment } from '@/lib/api/records'
import type { ActivitySegment, SegmentRole } from '@/training/zones/segmentation'
import { effortsOf } from './efforts'
import { trackOfColumns } from '../test-tracks'

/** Each role lasts ten seconds, at 3 m/s; `STAND` is a recovery without any distance. */
function sessionOf(roles: (SegmentRole | 'STAND')[], workBouts?: string[][], after: number[] = []) {
  // Distance starts with a sample at second 0, so segment n runs from sample 10n to 10n + 10,
  // sharing its boundary with the next one.
  let metres = 0
  const distance = [0]
  const segments = roles.map((role, index): ActivitySegment => {
    const distanceStartM = metres
    for (let second = 0; second < 10; second += 1) distance.push((metres += role === 'STAND' ? 0 : 3))
    return {
      segmentId: `s${index}`,
      role: role === 'STAND' ? 'RECOVERY' : role,
      distanceStartM,
      distanceEndM: metres,
      elapsedStartS: index * 10,
      elapsedEndS: index * 10 + 10,
    }
  })
  // One load for each segment, with the same revision and zone.
  const loads = segments.map(({ segmentId }): LoadSegment => ({
    segmentationRevision: 'r1',
    segmentIds: [segmentId],
    zone: 'Z5',
  }))
  const segmentation = { revision: 'r1', segments, structure: { type: 'INTERVAL', workBouts } }
  return effortsOf(trackOfColumns({ distance: [...distance, ...after] }), segmentation, loads)
}

// Segments s3 and s4 form one bout and share the number 2, so s6 becomes the third rep although it
// is the fifth work segment.
test('the parts of an interval session are named, and its reps are numbered', () => {
  const efforts = sessionOf(
    ['WARMUP', 'WORK', 'STAND', 'WORK', 'WORK', 'RECOVERY', 'WORK', 'COOLDOWN'],
    [['s1'], ['s3', 's4'], ['s6']],
  )
  expect(efforts.map(({ name }) => name)).toEqual([
    '热身',
    '第 1 组',
    '组间',
    '第 2 组',
    '第 2 组',
    '组间',
    '第 3 组',
    '放松',
  ])
  expect(efforts.map(({ isEasy }) => isEasy)).toEqual([true, false, true, false, false, true, false, true])
  // A standing recovery belongs to neither of the reps around it.
  expect(efforts[2]!.span).toEqual({ from: 20, to: 30 })
  expect(new Set(efforts.map(({ intensity }) => intensity))).toEqual(new Set(['interval']))
})

// Without a warm-up, recovery or cool-down there is nothing to tell the work apart from, so even
// the rep numbers are left out.
test('the parts of a steady run have no names', () => {
  expect(sessionOf(['WORK', 'WORK']).map(({ name, isEasy }) => ({ name, isEasy }))).toEqual([
    { name: '', isEasy: false },
    { name: '', isEasy: false },
  ])
})

test('stretches that belong to no segment are listed, too, except for a gap of one second between segments', () => {
  // The five extra samples extend the track to sample 25, while the last segment ends at 20. A gap
  // of 5 is above the rounding limit of 2, so it becomes an effort of unknown intensity.
  const efforts = sessionOf(['WORK', 'WORK'], undefined, [61, 62, 63, 64, 65])
  expect(efforts.map(({ span, intensity }) => [span.from, span.to, intensity])).toEqual([
    [0, 10, 'interval'],
    [10, 20, 'interval'],
    [20, 25, null],
  ])
  const seconds = Array.from({ length: 30 }, (_, second) => second + 0.5)
  const loads = [0, 10].map((start): LoadSegment => ({
    startDistanceM: start,
    endDistanceM: start + 9.9,
    zone: 'Z1',
  }))
  const rounded = effortsOf(
    trackOfColumns({ seconds, distance: seconds.map((second) => second - 0.5) }),
    null,
    loads,
  )
  // The loads cover samples 0 to 9 and 10 to 19. The gap of one sample is closed by starting the
  // second effort at 9, while the ten samples after 19 are listed separately.
  expect(rounded.map(({ span }) => span)).toEqual([
    { from: 0, to: 9 },
    { from: 9, to: 19 },
    { from: 19, to: 29 },
  ])
})
