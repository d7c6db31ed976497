/*
 * Checks the two halves of the mention search: findMention, which cuts the query out of the text
 * before the caret, and rankMentions, which filters and orders the members for that query. The
 * second half runs on two small teams that share a member.
 */
import { expect, test } from 'vitest'
import type { MentionMember } from '@/lib/api/coach'
import { findMention, rankMentions } from './mention'

test.each<[text: string, query: string | null]>([
  ['@', ''],
  ['问问 ＠zh', 'zh'],
  ['（@zhang', 'zhang'],
  ['mail@zh', null],
  ['问问@高明', '高明'],
  ['比一比 @张伟 ', null],
  [`@${'a'.repeat(20)}`, 'a'.repeat(20)],
  [`@${'a'.repeat(21)}`, null],
])('with the caret after “%s”, members are looked up by %j', (text, query) => {
  const start = text.search(/[@＠]/)
  // The characters after the caret must not end up in the query.
  expect(findMention(`${text}后面`, text.length)).toEqual(query === null ? null : { start, query })
})

/**
 * Spaces separate the characters of a name and slashes their readings: 'zeng/ceng xing' becomes
 * [['zeng', 'ceng'], ['xing']].
 */
const member = (userId: number, displayName: string, pinyin = '', more: Partial<MentionMember> = {}) => ({
  userId,
  displayName,
  remark: null,
  accountName: null,
  namePinyin: pinyin ? pinyin.split(' ').map((sign) => sign.split('/')) : [],
  remarkPinyin: [],
  accountNamePinyin: [],
  self: false,
  ...more,
})
const teams = [
  {
    teamId: 1,
    teamName: '晨跑',
    members: [
      member(1, '我', 'wo', { self: true }),
      member(2, '张伟', 'zhang wei'),
      member(3, 'Mrs Wei'),
      member(4, '曾行', 'zeng/ceng xing', { remark: 'Weiwei' }),
    ],
  },
  { teamId: 2, teamName: '夜跑', members: [member(2, '张伟', 'zhang wei'), member(5, 'Zoe')] },
]

// An empty query fits everyone equally, which leaves the teams' order; user 1 is missing as the
// runner himself, and user 2 appears once despite being in both teams.
test.each([
  ['', [2, 3, 4, 5]],
  ['zw', [2]],
  ['zhangw', [2]],
  ['ZHANG', [2]],
  ['ce', [4]],
  ['cengx', [4]],
  // Names that begin with the typed text come first, then those whose pinyin matches, then those that contain the text.
  ['z', [5, 2, 4]],
  ['wei', [4, 3]],
  ['zhangweix', []],
])('typing “%s” after the at sign offers the members %j', (query, found) => {
  expect(rankMentions(teams, query).map(({ userId }) => userId)).toEqual(found)
})
