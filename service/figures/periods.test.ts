/*
 * Pins down the first day that `periodsIn` finds for dates in short months and for lunar holidays,
 * looking both back and ahead.
 */
import { expect, test } from 'vitest'
import { periodsIn, type PastOrFuture } from './periods.ts'

// A bare date skips months that lack it: on 31 January, 30号 has passed and February has none, so
// 30 March. A named month is cut to its last day instead: 下个月31号 gives 30 April. Exactly one
// period must be found.
test.each<[named: string, today: string, toward: PastOrFuture, from: string]>([
  ['29号', '2027-02-22', 'future', '2027-03-29'],
  ['30号', '2027-01-31', 'future', '2027-03-30'],
  ['31号', '2027-03-10', 'past', '2027-01-31'],
  ['28号', '2027-02-22', 'future', '2027-02-28'],
  ['20号', '2027-02-22', 'future', '2027-03-20'],
  ['20号', '2027-02-22', 'past', '2027-02-20'],
  ['下个月31号', '2027-03-10', 'future', '2027-04-30'],
  ['去年的今天', '2028-02-29', 'past', '2027-02-28'],
  ['明年春节', '2026-12-28', 'future', '2027-02-06'],
  ['春节', '2030-01-20', 'future', '2030-02-03'],
  ['春节', '2028-01-20', 'future', '2028-01-26'],
])('“%s”, said on %s about the %s, means a day that exists: %s', (named, today, toward, from) =>
  expect(periodsIn(named, today, toward)).toMatchObject([{ from }]),
)
