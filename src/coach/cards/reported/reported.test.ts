/*
 * Checks how reported training is read from typed text, described and refused, and that a strength
 * draft survives the way into the log's payload.
 */
import { expect, test } from 'vitest'
import { buildStrengthLogPayload } from '@/strength/log/payload'
import { newStrengthSetDraft } from '@/training/strength/sets'
import {
  draftedAmounts,
  hintText,
  parseTypedKm,
  parseTypedSeconds,
  reportFault,
  summaryOf,
  type ReportedItem,
} from './reported'
import { asStrengthLog } from './strength-log'

// Plain numbers are minutes, so 25 gives 25 × 60 = 1500. Clock parts are folded from the left:
// 1:05:00 is (1 × 60 + 5) × 60 = 3900, also with full-width colons. Zero counts as no time.
test.each([
  ['25', 1500],
  ['44:18', 2658],
  ['1：05：00', 3900],
  ['0', null],
  ['1:2:3:4', null],
  ['半小时', null],
])('the typed time “%s” is read as this number of seconds: %s', (text, seconds) =>
  expect(parseTypedSeconds(text)).toBe(seconds),
)

const run: ReportedItem = {
  draftId: 'a',
  date: '2026-03-09',
  startTime: '',
  activityType: 'RUN',
  label: '跑步',
  distanceKm: 10,
  durationSeconds: 3000,
  isEstimated: true,
  note: '',
  sameDay: [],
  looksDuplicate: false,
  strength: null,
}

test('an estimated distance is marked as such until the runner changes it', () => {
  // 3000 seconds over 10 km make 300 seconds per km, hence the pace of 5'00".
  const typed = draftedAmounts(run)
  expect([summaryOf(run, typed), hintText(run, typed)]).toEqual([
    `约 10 公里 · 50 分钟 · 5'00"/km`,
    '距离按时长估算，可编辑',
  ])
  // Any text other than the drafted '10' ends the estimate; a decimal comma is accepted.
  typed.distance = '9,5'
  expect([parseTypedKm(typed.distance), hintText(run, typed)]).toEqual([9.5, ''])
})

// An unreadable amount is a fault even if the other one is fine.
test.each([
  [{ distance: '10公里', duration: '50' }, '日期、时长或距离有误'],
  [{ distance: '10', duration: '半小时' }, '时长格式：25 或 44:18'],
  [{ distance: ' ', duration: '' }, '时长和距离至少填一项'],
  [{ distance: '10', duration: '' }, ''],
])('a report needs a time or a distance, and neither may be unreadable: %j', (typed, fault) =>
  expect(reportFault(run, typed)).toBe(fault),
)

test('weights and efforts that the coach drafted for a core session are still there after 编辑', () => {
  // The id belongs to the draft in the editor and isn't expected in the payload.
  const { id: _, ...empty } = newStrengthSetDraft()
  const sets = [{ ...empty, reps: 12, weightKg: 8, rpe: 7 }]
  const exercise = {
    exerciseId: null,
    name: '俄罗斯转体',
    nameZh: null,
    target: null,
    bodyPart: null,
    equipment: null,
  }
  const session = {
    date: '2026-03-09',
    startTime: null,
    title: '核心',
    kind: 'CORE',
    durationMin: 20,
    rpe: 6,
    note: null,
  }
  const log = asStrengthLog('a', { ...session, exercises: [{ ...exercise, sets }] })
  expect(buildStrengthLogPayload(log, [exercise]).exercises[0]!.sets).toEqual(sets)
})
