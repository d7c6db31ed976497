/*
 * Checks the estimate from typed text to paces: reading a time, choosing the field that counts,
 * deriving the five zones, and turning a threshold back into race times.
 */
import { expect, test } from 'vitest'
import { formatHoursClock } from '@/lib/durations'
import { equivalentTimes, estimateThresholdPace, parseClockTime, type EstimateInput } from './estimate'

// Each part is multiplied up by 60, so 4.5:00 is 4.5 × 60 = 270, and the empty part of "4:" counts
// as 0. A lone number has no colon and gives null.
test.each([
  ['4\'30"', 270],
  ['4′30″', 270],
  [' 4’30” ', 270],
  ['4.5:00', 270],
  ['４：３０', 270],
  ['4:', 240],
  ['1:00:00', 3600],
  ['4:60', null],
  ['1:60:00', null],
  ['-1:00', null],
  ['0:00', null],
  ['1:2:3:4', null],
  ['270', null],
  ['', null],
  [undefined, null],
])('the time "%s" is read as %s seconds', (text, seconds) => {
  expect(parseClockTime(text)).toBe(seconds)
})

// For 10 km in 40:00, 2400 / 10 × 1.02 = 244.8, rounded to 245. Unreadable text falls through to
// the next field, but 15:00 is readable: it gives 92, below the limit of 120, and the half
// marathon isn't tried.
test.each<[EstimateInput, [ltSec: number, vdot: number, basis: string] | null]>([
  [{ pb10k: '40:00' }, [245, 52, 'pb10k']],
  [{ pb5k: '20:00' }, [257, 50, 'pb5k']],
  [{ pbMarathon: '3:30:00' }, [269, 45, 'pbMarathon']],
  [{ pbMarathon: '3:30:00', pb10k: '40:00' }, [245, 52, 'pb10k']],
  [{ pbMarathon: '3:30:00', pb10k: '40:00', preferredDist: 'pbMarathon' }, [269, 45, 'pbMarathon']],
  [{ pb10k: '半小时', pbHalfMarathon: '1:30:00' }, [246, 51, 'pbHalfMarathon']],
  [{ lactateThresholdPace: '6:00', pb10k: '40:00' }, [360, 32, 'lactateThresholdPace']],
  [{ lactateThresholdPace: '2:00' }, [120, 127, 'lactateThresholdPace']],
  [{ lactateThresholdPace: '12:00' }, [720, 13, 'lactateThresholdPace']],
  // The first readable value counts, even if it is impossible.
  [{ lactateThresholdPace: '1:59', pb10k: '40:00' }, null],
  [{ pb10k: '15:00', pbHalfMarathon: '1:30:00' }, null],
  [{}, null],
])('the threshold pace, ability and basis estimated from %o are %o', (input, expected) => {
  const estimate = estimateThresholdPace(input)
  expect(estimate && [estimate.ltSec, estimate.vdot, estimate.basis]).toEqual(expected)
})

// 30:15 over 5 km gives 388 seconds. The easiest offset grows to 68 × 388 / 270 ≈ 98, hence 486
// seconds or 8'06"; the faster zones keep their fixed offsets.
test.each<[string, EstimateInput, string[]]>([
  ['4:00', { lactateThresholdPace: '4:00' }, ['5\'08"', '4\'38"', '4\'00"', '3\'42"', '3\'28"']],
  ['4:30', { lactateThresholdPace: '4:30' }, ['5\'38"', '5\'08"', '4\'30"', '4\'12"', '3\'58"']],
  [
    '6:28, whose easy runs are slower still',
    { pb5k: '30:15' },
    ['8\'06"', '7\'23"', '6\'28"', '6\'10"', '5\'56"'],
  ],
])('an estimate has five paces, here for a threshold of %s', (_, input, paces) => {
  expect(estimateThresholdPace(input)!.zones.map(({ pace }) => pace)).toEqual(paces)
})

// Both directions round, yet 270 must survive: 10 km gives 2647 seconds, and 264.7 × 1.02 is
// 269.99.
test('the equivalent race times lead back to the same threshold pace', () => {
  for (const [key, seconds] of Object.entries(equivalentTimes(270)))
    expect(estimateThresholdPace({ [key]: formatHoursClock(seconds) })?.ltSec).toBe(270)
})
