/*
 * Checks that the readers in `team.ts` bring lists, pages and differently built records into one
 * form, without any request.
 */
import { expect, test } from 'vitest'
import { membersIn, ownTeamsIn } from './team'

test('the runner’s teams are read from a list, from a page, and from a page within a list', () => {
  const team = { id: 501, name: '江湾跑团', role: '群主', avatarUrl: 'https://a.b/c.png' }
  // Both must be dropped: the first has only the word `null` as its name, the second has no usable
  // id.
  const hollow = [
    { id: 502, name: 'null' },
    { id: NaN, name: '夜跑' },
  ]
  const read = { id: 501, name: '江湾跑团', privilege: 'OWNER', avatarUrl: 'https://a.b/c.png' }
  const teams = [team, ...hollow]
  for (const answer of [teams, { content: teams }, [{ content: teams }]])
    expect(ownTeamsIn(answer)).toEqual([expect.objectContaining(read)])
  expect(ownTeamsIn(null)).toEqual([])
})

test('member records and memberships are read into the same form', () => {
  const shown = { userId: 7, username: '小禾', accountName: 'he', groupNickname: '小禾', privilege: 'ADMIN' }
  expect(membersIn([shown as never])).toEqual([expect.objectContaining(shown)])
  const { accountName: _, ...unnamed } = shown
  expect(membersIn([unnamed as never])).toEqual([expect.objectContaining({ ...shown, accountName: '小禾' })])
  // Differs from `shown` in three ways that the reader must even out: the user is nested, the role
  // is `TEAM_ADMIN`, and the nickname has spaces around it.
  const membership = { user: { id: 7, nickname: 'he' }, role: 'TEAM_ADMIN', groupNickname: ' 小禾 ' }
  expect(membersIn({ content: [membership] })).toEqual([expect.objectContaining(shown)])
})
