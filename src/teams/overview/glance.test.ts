/*
 * Checks how members are sorted into condition groups, and how the recordings and kilometres of a
 * group run are marked. Both tests use plain data, without a service or a page.
 */
import { expect, test } from 'vitest'
import type { MemberStatusEntry } from '@/lib/api/status'
import { groupByCondition } from './glance'
import { colorOverlaidRuns, markUnusualKilometres } from './overlay'

/**
 * A fixed time, passed on to `groupByCondition`, keeps the results independent of the day on which
 * the tests run.
 */
const now = Date.parse('2026-05-20T08:00:00Z')
const daysAgo = (days: number) => new Date(now - days * 86_400_000).toISOString()
/**
 * The defaults describe a member in good condition, so each case states just what differs.
 */
const status = (name: string, more: Partial<MemberStatusEntry>): MemberStatusEntry => ({
  userId: 1,
  name,
  stamina: 70,
  injuries: [],
  recentRuns: [],
  lastActivityAt: daysAgo(1),
  weekRuns: 2,
  weekKm: 12,
  ...more,
})

// Several members fit two groups on purpose: “a week away” has stamina 20 but was last seen 8 days
// ago, so silence wins. “only checked in” last trained 30 days ago, but the check-in 2 days ago
// keeps them out of `silent`.
test('every member is in exactly one group: an injury counts before a long silence, and a silence before tiredness', () => {
  const knee = { id: 1, bodySite: '右膝', status: 'REDUCED', painScore: 3 } as const
  const glance = groupByCondition(
    [
      status('fine', {}),
      status('unknown strength', { stamina: null }),
      status('tired', { stamina: 40 }),
      status('spent', { stamina: 12 }),
      status('a week away', { lastActivityAt: daysAgo(8), stamina: 20 }),
      status('never there', { lastActivityAt: null }),
      status('only checked in', {
        lastActivityAt: daysAgo(30),
        checkin: { overall: 'GOOD', at: daysAgo(2) },
      }),
      status('knee', { injuries: [knee], stamina: 12 }),
      status('hurt and away', { injuries: [{ ...knee, status: 'STOPPED' }], lastActivityAt: daysAgo(20) }),
    ],
    now,
  )
  const names = Object.entries<MemberStatusEntry[]>({ ...glance }).map(([group, found]) => [
    group,
    found.map(({ name }) => name),
  ])
  // The order within a group matters too: stamina 12 comes before 40, and the stopped member
  // before the one with reduced training.
  expect(Object.fromEntries(names)).toEqual({
    care: ['hurt and away', 'knee'],
    silent: ['a week away'],
    unknown: ['never there'],
    tired: ['spent', 'tired'],
    unscored: ['unknown strength'],
    fine: ['fine', 'only checked in'],
  })
})

test('recordings are coloured by training group, or by runner if nobody has a group; slow and fast kilometres are marked', () => {
  const way = (name: string, groupId: number | null, groupName?: string) => ({
    trainResultId: 1,
    name,
    groupId,
    groupName,
    points: [],
  })
  // Two recordings share group 4 and one has no group, so the legend needs an extra entry for the
  // latter.
  const grouped = colorOverlaidRuns([way('高明', 4, '快组'), way('安然', null), way('何苗', 4, '快组')])
  const [first, alone, second] = grouped.drawn.map(({ color }) => color)
  expect(first).toBe(second)
  expect(alone).not.toBe(first)
  expect(grouped.legend.map(({ name }) => name)).toEqual(['快组', '未分组'])
  expect(grouped.rows.map(({ name }) => name)).toEqual(['高明', '何苗', '安然'])
  // Without any group, each recording gets its own colour and the legend stays empty.
  const { drawn, legend } = colorOverlaidRuns([way('高明', null), way('何苗', null)])
  expect([new Set(drawn.map(({ color }) => color)).size, legend]).toEqual([2, []])
  // The known paces are 300, 320, 330 and 345, and the upper middle one, 330, is the median. 300
  // is 30 seconds faster; 345 is exactly 15 slower, which is enough to be marked; 320 is too
  // close.
  expect(markUnusualKilometres([300, 320, null, 330, 345])).toEqual(['faster', null, null, null, 'slower'])
})
