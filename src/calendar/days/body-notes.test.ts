/*
 * Runs painText over three days with one shared status, so that only the date and the today flag
 * decide whether the painful run, the worst injury or nothing is shown.
 */
import { expect, test } from 'vitest'
import type { MemberStatus, OpenInjury, RunFeedback } from '@/lib/api/status'
import { painText } from './body-notes'

const injury = (bodySite: string, painScore?: number): OpenInjury => ({
  id: 1,
  bodySite,
  status: 'REDUCED',
  painScore,
})
const painful: RunFeedback = {
  trainResultId: 1,
  date: '2026-03-09T18:40:00+08:00',
  painPresent: true,
  painLocations: ['右膝', '左踝', '腰'],
  painSeverity: 2,
}
/**
 * 右膝 and 腰 tie at 3, and the text expected for the second day names 右膝, which comes first.
 */
const status: MemberStatus = {
  name: '林越',
  injuries: [injury('左踝'), injury('右膝', 3), injury('腰', 3)],
  recentRuns: [painful],
  weekRuns: 1,
  weekKm: 8,
}

test.each([
  ['2026-03-09', true, '右膝、左踝疼 2/3'],
  ['2026-03-10', true, '右膝 · 3/10'],
  ['2026-03-08', false, ''],
])('the note about pain on %s (today: %s) is “%s”', (date, isToday, text) => {
  expect(painText({ date, isToday }, status)).toBe(text)
})
