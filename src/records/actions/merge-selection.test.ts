/*
 * Tests which activities may be merged and how a selection grows and shrinks. The cases are built
 * around one run from 10:00 to 10:40, with the others placed just inside or outside the allowed
 * overlap and gap.
 */
import { expect, test } from 'vitest'
import type { TrainResult } from '@/lib/api/records'
import { activityEntryFromRecord } from '@/training/entries/activity-entries'
import { activity } from '@/training/test-records'
import { canJoinMerge, createMergeSelection } from './merge-selection'

/**
 * Each record needs its own id, because `canJoinMerge` accepts a candidate whose id is already
 * chosen without checking anything else.
 */
let lastId = 0
/** A run of forty minutes that starts at this time */
const run = (time: string, record: Partial<TrainResult> = {}) =>
  activityEntryFromRecord(
    activity((lastId += 1), { date: `2026-03-10T${time}+08:00`, ...record }, { totalTime: 'PT40M' }),
  )
const first = run('10:00:00')

// The limits themselves are allowed: an overlap of exactly 5 seconds and a gap of exactly three
// hours pass. The gap counts in both directions, so a run from 06:20 to 07:00 fits before the
// first one.
test.each([
  ['follows at once', run('10:40:04'), true],
  ['overlaps by 5 seconds', run('10:39:55'), true],
  ['overlaps by 10 seconds', run('10:39:50'), false],
  ['began at 13:40, three hours after the end', run('13:40:00'), true],
  ['began a second after 13:40', run('13:40:01'), false],
  ['ended at 07:00, three hours before the start', run('06:20:00'), true],
  ['was a ride', run('11:00:00', { activityType: 'RIDE' }), false],
  ['was entered by hand', run('11:00:00', { entrySource: 'MANUAL' }), false],
  ['has no samples', run('11:00:00', { hasTimeSeries: false }), false],
  [
    'has a day, but no time of day',
    run('11:00:00', { nativeMetricsJson: { datePrecision: 'DATE_ONLY' } }),
    false,
  ],
  ['has corrected laps', run('11:00:00', { nativeMetricsJson: { lapCorrection: {} } }), false],
  ['has corrected heart rates', run('11:00:00', { nativeMetricsJson: { heartRateCorrection: {} } }), false],
])('whether an activity can be merged with one from 10:00 to 10:40 if it %s', (_, candidate, joins) => {
  expect(canJoinMerge([first], candidate)).toBe(joins)
})

test('two activities of a sport unknown to the app can be merged if their sport has the same name', () => {
  // For sports that the app doesn't know, the recorded names are compared without outer spaces and
  // regardless of case.
  const other = (time: string, activityType: string) => run(time, { activityType })
  const chosen = [other('10:00:00', 'Rowing')]
  expect(canJoinMerge(chosen, other('11:00:00', ' rowing '))).toBe(true)
  expect(canJoinMerge(chosen, other('11:00:00', 'curling'))).toBe(false)
})

test('at most six activities can be chosen, and the first one stays chosen', () => {
  // Six runs of forty minutes, each starting when the previous one ends, so neither overlap nor
  // gap can be the reason for a refusal.
  const parts = ['10:40', '11:20', '12:00', '12:40', '13:20', '14:00'].map((time) => run(`${time}:00`))
  const selection = createMergeSelection()
  // Nothing can be toggled on before `start` has set a first activity.
  selection.toggle(first)
  expect(selection.isActive.value).toBe(false)

  selection.start(first)
  for (const part of parts) selection.toggle(part)
  selection.toggle(first)
  // The first activity and five parts make six, so the part from 14:00 was turned away, and
  // toggling the first one changed nothing.
  expect(selection.chosen.value).toEqual([first, ...parts.slice(0, 5)])
  // Removing the part from 13:20 frees a place. The selection then ends at 13:20, and the part
  // from 14:00 follows after a gap of only 40 minutes.
  selection.toggle(parts[4]!)
  expect(selection.canJoin(parts[5]!)).toBe(true)
})
