/*
 * Checks that a Berlin clock reading becomes the right moment and turns back into the same
 * reading, on either side of both changes of the clocks.
 */
import { expect, test } from 'vitest'
import { localTime, momentAt, utcOffsetAt } from './clock.ts'

test.each([
  ['2026-03-29T01:30', '2026-03-29T00:30Z'],
  ['2026-03-29T03:10', '2026-03-29T01:10Z'],
  ['2026-10-25T04:00', '2026-10-25T03:00Z'],
  ['2026-10-24T23:00', '2026-10-24T21:00Z'],
])('around a change to or from summer time, %s in Berlin is %s', (reading, moment) => {
  const ms = momentAt(reading, 'Europe/Berlin')
  expect(ms).toBe(Date.parse(moment))
  expect(localTime(ms, utcOffsetAt(ms, 'Europe/Berlin')).slice(0, 16)).toBe(reading)
})
