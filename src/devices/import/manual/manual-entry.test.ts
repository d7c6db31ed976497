/*
 * Checks against a fixed clock that a manually entered run has a date and doesn't end in the
 * future.
 */
import { expect, test, vi } from 'vitest'
import { manualFault, newManualActivity, startOfJustEnded } from './manual-entry'

test('a run of any length can be entered once it has ended, but not before', () => {
  vi.useFakeTimers({ now: new Date('2026-05-03T08:00:00+08:00') })
  const run = (date: string, hours: number) => ({ ...newManualActivity(), date, seconds: hours * 3600 })
  // 30 hours before 08:00 on 3 May is 02:00 on 2 May, so this run ends exactly now, which is
  // allowed.
  expect(startOfJustEnded(30 * 3600)).toBe('2026-05-02T02:00')
  expect(manualFault(run('2026-05-02T02:00', 30))).toBe('')
  expect(manualFault(run('2026-05-03T07:30', 1))).toContain('还没结束')
  expect(manualFault(run('2026-05-04T07:30', 0))).toContain('还没结束')
  expect(manualFault(run('', 1))).toBe('请选择日期')
  vi.useRealTimers()
})
