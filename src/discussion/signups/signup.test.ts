/*
 * Tests the sign-up form's rules without a page or a service: pace groups, times in the runner's
 * zone, and merging two people's edits. The functions are called directly, with a fixed `now`
 * where time matters. The user's time zone is shared state, so it is reset after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { DEFAULT_TIME_ZONE, setUserTimeZone } from '@/lib/time'
import { emptySignup, fieldsOf, problemOf } from './new-signup'
import { mergePaceGroups, nextPaceGroupName, paceGroupsPayload, validatePaceGroups } from './pace-groups'

const groups = (...names: string[]) => names.map((name) => ({ name, pace: '' }))

// The two long paces have 16 and 17 characters, on either side of the limit. The duplicate name
// differs only in spaces, which shows that names are trimmed before they are compared.
test.each([
  [groups(), ''],
  [groups('快组'), '至少两个组，只有一个就不用分组'],
  [groups('快组', ' 快组 '), '有两个组都叫「快组」'],
  [groups('快组', ' '), '每个组起个名字'],
  [groups('快组', '一二三四五六七八九十一二三'), '组名最多 12 个字'],
  [groups('1', '2', '3', '4', '5', '6', '7'), '最多 6 个组'],
  [[...groups('快组'), { name: '慢组', pace: '公里七分钟，也可以再慢一点点点点' }], ''],
  [[...groups('快组'), { name: '慢组', pace: '一二三四五六七八九十一二三四五六七' }], '配速最多 16 个字'],
])('for the pace groups %j, the form’s complaint is “%s”', (drafts, problem) =>
  expect(validatePaceGroups(drafts)).toBe(problem),
)

test('a new pace group gets an unused name, and names are sent without surrounding spaces', () => {
  expect(nextPaceGroupName(groups('快组', '中组', '慢组'))).toBe('第 4 组')
  // Three groups make the search begin at 4. That name is taken once its spaces are trimmed, so 5
  // is next.
  expect(nextPaceGroupName(groups('快组', '中组', ' 第 4 组 '))).toBe('第 5 组')
  expect(paceGroupsPayload([{ id: 3, name: ' 快组 ', pace: '  ' }])).toEqual([
    { id: 3, name: '快组', pace: null },
  ])
})

afterEach(() => void setUserTimeZone(DEFAULT_TIME_ZONE))

test('a sign-up’s times are in the runner’s time zone, and the form says what must be corrected', () => {
  setUserTimeZone('America/New_York')
  const now = Date.parse('2026-12-25T09:00:00-05:00')
  const draft = { ...emptySignup(now), title: '周六早上长距离' }
  expect(draft.start).toBe('2026-12-26T07:00')
  const problem = (changes: Partial<typeof draft>) => problemOf({ ...draft, ...changes }, now)
  expect(problem({})).toBe('')
  expect(problem({ title: '长'.repeat(41) })).toBe('标题最多 40 字')
  expect(problem({ start: '2026-12-25T08:59' })).toBe('开始时间须晚于当前')
  // A deadline at the start itself is fine, while one minute later is not.
  expect(problem({ deadline: draft.start })).toBe('')
  expect(problem({ deadline: '2026-12-26T07:01' })).toBe('截止时间不能晚于开始时间')
  expect(problem({ hasGroups: true, groups: groups('快组') })).toMatch(/^至少两个组/)
  // New York is five hours behind UTC in December, so 07:00 is sent as 12:00. The empty note and
  // deadline aren't sent.
  expect(fieldsOf({ ...draft, place: ' 奥森南门 ' })).toEqual({
    title: '周六早上长距离',
    startAt: '2026-12-26T12:00:00.000Z',
    placeName: '奥森南门',
  })
})

test('what the runner changes in a sign-up’s groups is kept, and everything else is as somebody else saved it meanwhile', () => {
  const group = (id: number, name: string, goingCount = 0) => ({ id, name, pace: '', goingCount })
  const before = [group(1, '快组'), group(2, '中组'), group(3, '慢组'), group(4, '走跑组')]
  // Here groups 1 and 4 were renamed, 3 was removed and a new one was added.
  const typed = [group(1, '飞组'), group(2, '中组'), group(4, '散步组'), { name: '新人组', pace: '' }]
  const now = [group(1, '快组', 3), group(3, '慢组'), group(5, '陪跑组')]
  // Group 1 has the new name and the other person's count. Group 2, untouched here, is gone
  // because they removed it, and 3 stays removed. Group 4 was removed there but renamed here, so
  // it returns without its ID, as a new group. Their own group 5 comes last.
  expect(mergePaceGroups(typed, before, now)).toEqual([
    group(1, '飞组', 3),
    { name: '散步组', pace: '' },
    { name: '新人组', pace: '' },
    group(5, '陪跑组'),
  ])
})
