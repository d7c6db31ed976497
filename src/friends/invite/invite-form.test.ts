/*
 * Checks the invitation form as plain functions that are given the day or the moment, so no clock
 * has to be faked.
 */
import { expect, test } from 'vitest'
import { inviteOf, inviteProblem, newInviteForm, quickDays } from './invite-form'

// The first day is a Thursday: Friday and Saturday are already 明天 and 后天, so only Sunday is added.
// On the Saturday, the next weekend is a week away, hence 下周.
test.each([
  ['2026-12-24', ['明天', '后天', '周日']],
  ['2026-12-25', ['明天', '后天']],
  ['2026-12-26', ['明天', '后天', '下周六', '下周日']],
  ['2026-12-27', ['明天', '后天', '周六', '周日']],
])('on %s, the invitation form offers the days %j', (today, names) => {
  expect(quickDays(today).map(({ label }) => label)).toEqual(names)
})

test.each([
  [{ day: '' }, '请选择日期和时间'],
  [{ time: '05:59' }, '时间须晚于当前'],
  [{ distance: '0' }, '距离需在 0–300 公里间'],
  [{ distance: '301' }, '距离需在 0–300 公里间'],
  [{ distance: '很远' }, '距离需在 0–300 公里间'],
  [{ distance: '300' }, ''],
  [{ distance: '２１，1' }, ''],
  [{ distance: ' ' }, ''],
])('for an invitation with %j, the form’s complaint is “%s”', (typed, problem) => {
  // The moment is 06:00 on the chosen day, so 05:59 is one minute too early.
  const form = { ...newInviteForm('2026-12-24', null), day: '2026-12-25', ...typed }
  expect(inviteProblem(form, Date.parse('2026-12-25T06:00:00+08:00'))).toBe(problem)
})

test('an invitation’s empty fields aren’t sent, and the time is in the runner’s time zone', () => {
  const form = { ...newInviteForm('2026-12-24', null), place: ' 中桥南头 ' }
  const sent = { inviteAt: '2026-12-24T22:30:00.000Z', invitePlace: '中桥南头' }
  // Going through JSON drops undefined fields, as sending does. The form's 06:30 at +08:00 becomes
  // 22:30 UTC on the day before.
  expect(JSON.parse(JSON.stringify(inviteOf(form).fields))).toEqual(sent)
  expect(inviteOf({ ...form, distance: '21,1' }).fields).toMatchObject({ inviteDistanceKm: 21.1 })
})
