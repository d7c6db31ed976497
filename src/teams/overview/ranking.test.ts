/*
 * Checks the summing and ranking of a team's activities on one shared set of results. The three
 * runners cover equal distances in different ways, so that the order depends on the tie-breaks.
 */
import { expect, test } from 'vitest'
import type { TrainResultItem } from '@/lib/api/records'
import type { NamedMember } from '@/training/teams/own-teams'
import { hasAnySession, hoursText, rankTeam, sumOfTeam, teamTotals, type RankingKey } from './ranking'

/**
 * The index serves as user id: 高明 is 0, 何苗 1, 安然 2 and 罗一 3.
 */
const members = ['高明', '何苗', '安然', '罗一'].map(
  (username, userId) => ({ userId, username }) as NamedMember,
)
/**
 * Without a distance there is no summary at all, as for an activity recorded without figures.
 */
const done = (userId: number, activityType: string, distance?: number, exerciseTime?: string) =>
  ({
    trainResult: { userId, activityType },
    summary: distance === undefined ? undefined : { distance, exerciseTime },
  }) as TrainResultItem

/**
 * Each runner has 10 km: 高明 in 3000 seconds, 何苗 in 3600, and 安然 in 3000 over three sessions. The
 * mixed spellings of running must end up as one sport.
 */
const totals = teamTotals([
  done(0, 'running', 10, 'PT50M'),
  done(1, '跑步', 10, 'PT1H'),
  done(1, 'STRENGTH', 0, 'PT40M'),
  done(2, 'RUN', 6, 'PT30M'),
  done(2, 'RUN', 4, 'PT20M'),
  done(2, 'RUN'),
  done(0, 'cycling', 40, 'PT1H30M'),
  // A private run, which doesn't count
  {
    ...done(3, 'RUN', 30),
    trainResult: { userId: 3, activityType: 'RUN', visibility: 'PRIVATE' },
  } as TrainResultItem,
])

test.each<[sport: 'RUN' | 'STRENGTH' | 'ALL', by: RankingKey, descending: boolean, names: string]>([
  // Of equal distances, the longer time comes first, then more sessions, even in ascending order.
  ['RUN', 'km', true, '何苗 安然 高明 罗一'],
  ['RUN', 'km', false, '罗一 何苗 安然 高明'],
  ['RUN', 'sessions', true, '安然 何苗 高明 罗一'],
  ['STRENGTH', 'sessions', true, '何苗 安然 高明 罗一'],
  ['ALL', 'seconds', true, '高明 何苗 安然 罗一'],
])('ranking the members in %s by %s (descending: %s) gives “%s”', (sport, by, descending, names) => {
  const ranked = rankTeam(members, totals, { sport, by, descending })
  expect(ranked.map(({ member }) => member.username).join(' ')).toBe(names)
})

test('a run without figures counts as a session, and the team’s totals are the sums of its members’ totals', () => {
  const [anran] = rankTeam(members, totals, { sport: 'RUN', by: 'sessions' })
  // Two runs give 6 + 4 km and 1800 + 1200 seconds; the third adds a session and nothing else.
  expect(anran).toMatchObject({ km: 10, seconds: 3000, sessions: 3 })
  expect(rankTeam(members, totals, { sport: 'RUN', by: 'km' }).filter(hasAnySession)).toHaveLength(3)
  // The seconds are 8400 + 6000 + 3000, across all sports. The private 30 km are missing from the
  // distance.
  expect(sumOfTeam(totals)).toEqual({ km: 70, seconds: 17_400, sessions: 7 })
  // 1770 seconds are 29.5 minutes, which round up to 30.
  expect([5400, 1770, 0].map(hoursText)).toEqual(['1:30', '0:30', '0:00'])
})
