/*
 * Checks the rows, groups, categories and times of notices against literal results. The `notice`
 * helper fills in what a case leaves out, and `names` stands for the names known now, with one
 * team and one person. The expected times and days are those of China, eight hours ahead of the
 * UTC timestamps.
 */
import { expect, test } from 'vitest'
import type { AppNotification } from '@/lib/api/notifications'
import { groupNotices, isGroup } from './groups'
import { categoryOf, isAboutPain } from './notice'
import { noticeTime, rowOf } from './texts'

/**
 * Grows with each call, so no two notices share an id.
 */
let lastId = 0
/**
 * Unread unless `more` says otherwise, which matters for kinds that wait for an answer.
 */
const notice = (type: string, content: AppNotification['content'], more: Partial<AppNotification> = {}) => ({
  id: (lastId += 1),
  type,
  title: '',
  content,
  isRead: false,
  createdAt: '2026-12-23T04:00:00Z',
  ...more,
})
/**
 * Ids other than 501 and 7 are unknown, so those cases fall back on the names in the notice.
 */
const names = {
  team: (id: number) => (id === 501 ? '江湾跑团' : undefined),
  person: (id: number) => (id === 7 ? '老高' : undefined),
}

test.each([
  [
    notice('TEAM_INVITATION', { teamId: 503, teamName: '北山越野队', invitorName: '白野' }),
    ['', '「北山越野队」入队邀请 · 群主 白野'],
  ],
  [
    notice('TEAM_INVITATION', { teamId: 501, trainSetName: '两桥一圈' }),
    ['', '「江湾跑团」训练套装邀请 · 群主 未知用户'],
  ],
  [
    notice('TEAM_JOIN_REQUEST', { teamId: 501, requesterId: 9, requesterName: '白露' }),
    ['白露', '申请加入「江湾跑团」'],
  ],
  // The name that the runner gave this teammate replaces the one in the text.
  [
    notice('TEAM_STATUS', { teamId: 501, actorId: 7, text: '高明 身体状态：一般' }),
    ['老高', '身体状态：一般'],
  ],
  [
    notice('TEAM_ACTIVITY_UPLOADED', { targetUserId: 7, targetName: '高明', activityName: '夜跑' }),
    ['老高', '上传了训练：夜跑'],
  ],
  [
    notice('TEAM_SIGNUP', { teamId: 501, text: '周日长距离 开始报名了' }),
    ['江湾跑团', '周日长距离 开始报名了'],
  ],
  [notice('TEAM_PLAN_DECLINED', { date: '2025-3-9' }), ['', '有队员不参加的课']],
  [notice('TEAM_PLAN_CHANGED', {}), ['', '有队员临时调整了一节任务。']],
  [
    notice('TEAM_PLAN_CHANGED', { teamId: 501, text: '早起慢跑改到 12月28日 周一 07:00' }),
    ['江湾跑团', '早起慢跑改到 12月28日 周一 07:00'],
  ],
  // The text names no person, so the row carries the team's name.
  [
    notice('TEAM_SEGMENT', { teamId: 501, text: '江北公园直道有新的队内最快成绩' }),
    ['江湾跑团', '江北公园直道有新的队内最快成绩'],
  ],
  [notice('TEAM_GROWTH_WEEKLY', { teamId: 501 }), ['江湾跑团', '上周全队共跑 0.0 公里']],
  [
    notice('SOCIAL', JSON.stringify({ event: 'RUN_INVITE_REMINDER', inviteAt: '2026-12-23T23:05:00Z' })),
    ['', '7:05 开跑'],
  ],
  [notice('SOMETHING_NEW', '明早停水'), ['', '明早停水']],
])('the notice %j has the name and text %j', (received, [name, text]) => {
  // `rowOf` also returns `subject` and `team`, which this comparison ignores.
  expect(rowOf(received, names)).toMatchObject({ name, text })
})

test.each([
  ['右膝还是疼', true],
  ['很累，昨天的课很吃力', true],
  ['状态不错，没有伤痛', false],
  ['膝盖不疼了', false],
  ['没受伤', false],
  ['旧伤已恢复', false],
])('somebody who writes “%s” is unwell: %s', (text, expected) => {
  // The type matters: with `TEAM_INJURY` the result would be true whatever the text.
  expect(isAboutPain('TEAM_STATUS', text)).toBe(expected)
})

test('three notices about teammates share a row if they came on the same day in the runner’s time zone', () => {
  const upload = (id: number, createdAt: string) =>
    notice('TEAM_ACTIVITY_UPLOADED', { teamId: 501, targetUserId: id }, { createdAt })
  // 07:30, 07:50 and 08:20 in China
  const morning = [
    upload(1, '2026-12-22T23:30:00Z'),
    upload(2, '2026-12-22T23:50:00Z'),
    upload(2, '2026-12-23T00:20:00Z'),
  ]
  // This is 07:00 on December 24 in China. By UTC dates, the four uploads would split into two and
  // two, and no group would form.
  const nextDay = upload(3, '2026-12-23T23:00:00Z')
  const rows = groupNotices([nextDay, ...morning])
  // Runner 2 uploaded twice, so three members make two people. The later upload stays first
  // because the input order is kept.
  expect(rows).toMatchObject([{ id: nextDay.id }, { label: '2 位队友上传了新训练', concern: 0 }])
  expect(rows.map(isGroup)).toEqual([false, true])
})

test('an invitation needs an answer until it is read, and a notice has a date only if it isn’t from today', () => {
  const invitation = notice('TEAM_INVITATION', {})
  expect(categoryOf(invitation)).toBe('respond')
  expect(categoryOf({ ...invitation, isRead: true })).toBe('jianghu')
  // In China it is 21:00 on December 23.
  const now = Date.parse('2026-12-23T13:00:00Z')
  const times = ['2026-12-23T12:52:00Z', '2026-12-22T13:14:00Z', '2025-01-01T00:00:00Z', 'soon']
  // A time that can't be parsed gives an empty string, not an error.
  expect(times.map((time) => noticeTime(time, now))).toEqual(['20:52', '12/22 21:14', '2025/01/01 08:00', ''])
})
