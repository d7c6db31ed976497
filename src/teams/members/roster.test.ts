/*
 * Tests the order, the filters and the row texts of the roster with one set of six members, of
 * whom number 1 is the runner. The time is passed in as `now`, so the results don't depend on the
 * day. `ids` reduces a roster to two lists of user ids, awake and dormant, which the table of
 * cases compares.
 */
import { expect, test } from 'vitest'
import type { MemberStatusEntry } from '@/lib/api/status'
import type { NamedMember } from '@/training/teams/own-teams'
import { memberDetailText, rosterOf, staminaOf, weekText, type RosterOptions } from './roster'

const now = Date.parse('2026-05-20T08:00:00Z')
const hoursAgo = (hours: number) => new Date(now - hours * 3_600_000).toISOString()

const member = (userId: number, username: string, more: Partial<NamedMember> = {}): NamedMember => ({
  userId,
  username,
  shownName: username,
  accountName: username,
  groupNickname: null,
  privilege: 'MEMBER',
  remark: null,
  ownRemark: null,
  teamRemark: null,
  ...more,
})
/**
 * Unless a test says otherwise, the last activity was as many hours ago as the user's id, so lower
 * ids trained more recently.
 */
const status = (userId: number, more: Partial<MemberStatusEntry> = {}): MemberStatusEntry => ({
  userId,
  name: '',
  stamina: 70,
  injuries: [],
  recentRuns: [],
  lastActivityAt: hoursAgo(userId),
  weekRuns: 2,
  weekKm: 12.34,
  ...more,
})
const calf = { id: 1, bodySite: '右小腿', status: 'STOPPED', painScore: 6, trend: 'SAME' } as const

/**
 * The runner stands last here, so coming first can only be the work of the sorting.
 */
const members = [
  member(2, '高明', { shownName: '老高（周三）', remark: '老高（周三）' }),
  member(3, '何苗'),
  member(4, '秦叔', { groupNickname: '秦叔', accountName: '秦川' }),
  member(5, '罗一'),
  member(6, 'Alexander'),
  member(1, '林越'),
]
/**
 * Number 6 has no status, as somebody who shares nothing. Number 5 last trained 20 days ago and is
 * therefore dormant, despite a stamina of 90.
 */
const statuses = new Map(
  [
    status(1, { lastActivityAt: null }),
    status(2, { stamina: 30 }),
    status(3),
    status(4, { injuries: [calf] }),
    status(5, { lastActivityAt: hoursAgo(24 * 20), stamina: 90 }),
  ].map((one) => [one.userId, one]),
)
/**
 * The group names 2 before 1, but the roster's own order decides, so the case for group 9 expects
 * 1 and then 2.
 */
const groups = {
  groups: [{ id: 9, name: '快组', userIds: [2, 1] }],
  ungroupedUserIds: [3, 4, 5, 6],
  canManage: true,
  visibleToMembers: true,
  myGroupId: 9,
}
const ids = (wish: Partial<RosterOptions>) => {
  const all = { search: '', filter: 'all', sort: 'attention', isChoosing: false, ...wish } as const
  const { awake, dormant } = rosterOf(members, { statuses, groups, ownId: 1, now }, all)
  return [awake, dormant].map((list) => list.map(({ userId }) => userId))
}

// With `stamina`, number 2 scores 100 - 30 = 70, while 3 and 4 tie at 30 and keep their order from
// `members`. Number 6, without a status, comes last.
test.each<[what: string, wish: Partial<RosterOptions>, awake: number[], dormant: number[]]>([
  [
    'starts with the runner and those who need attention, and ends with those who share nothing',
    {},
    [1, 4, 2, 3, 6],
    [5],
  ],
  ['can list the most tired first, after the runner', { sort: 'stamina' }, [1, 2, 3, 4, 6], [5]],
  [
    'can list those who trained most recently first, after the runner',
    { sort: 'recent' },
    [1, 2, 3, 4, 6],
    [5],
  ],
  ['folds nobody away while members are being selected', { isChoosing: true }, [1, 4, 5, 2, 3, 6], []],
  ['can show only those who need attention', { filter: 'care' }, [4], []],
  ['can show one training group', { filter: 9 }, [1, 2], []],
  ['can show those without a group', { filter: 'none' }, [4, 3, 6], [5]],
  ['finds members by their remark', { search: ' 周三 ' }, [2], []],
  ['finds members by the name of their account', { search: '秦川' }, [4], []],
  ['finds members whether their name is typed in upper or lower case', { search: 'aLEX' }, [6], []],
])('the roster %s', (_, wish, awake, dormant) => {
  expect(ids(wish)).toEqual([awake, dormant])
})

test('a row of the roster shows an injury before anything else, and only figures that are known', () => {
  const say = (id: number) =>
    memberDetailText(
      members.find(({ userId }) => userId === id)!,
      statuses.get(id),
      now,
    )
  // Number 2 is shown by a remark, so the username follows; number 3 has nothing to add; number 4
  // has an injury.
  expect([2, 3, 4].map(say)).toEqual(['昵称 高明', '', '右小腿 · 疼痛 6 分 · 差不多'])
  // The same member without the injury falls through to the names, where the group nickname
  // differs from the account's.
  expect(memberDetailText(members[2]!, status(4), now)).toBe('账号昵称 秦川')
  expect([undefined, status(1), status(1, { weekRuns: 0 })].map(weekText)).toEqual([
    '—',
    '2 次 · 12.3 公里',
    '没跑',
  ])
  // 104.6 rounds to 105 and is cut to 100, -3 is raised to 0, and an unknown value stays null
  // instead of becoming 0.
  expect([104.6, -3, null].map((stamina) => staminaOf(status(1, { stamina })))).toEqual([100, 0, null])
})
