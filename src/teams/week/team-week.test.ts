/*
 * Checks which month and week a team's page is on, and what the summary of a week says. The first
 * test runs `useTeamWeek` below a provided team and moves the system clock past midnight. The
 * others mount `WeekSummary` with props made by hand or by `weekStats`, so they need no team
 * around it.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { h, ref } from 'vue'
import { provideTeam } from '../useTeam'
import type { TrainingView } from './look'
import { shownTeamSession, weekStats } from './shown-team-sessions'
import { useTeamWeek, type TeamWeek } from './useTeamWeek'
import WeekSummary from './WeekSummary.vue'

// The first test sets the system time, which would otherwise carry over into the tests after it.
afterEach(() => void vi.useRealTimers())

test('the month follows the shown week, also if the page stays open while a new month begins', async () => {
  vi.setSystemTime('2026-03-31T23:59:00+08:00')
  const look = ref<TrainingView>('week')
  let week!: TeamWeek
  // What a component provides reaches its descendants but not itself, so the composable runs in a
  // child of the one that calls `provideTeam`.
  const Week = () => h({ setup: () => ((week = useTeamWeek(look)), () => null) })
  mount({
    setup() {
      provideTeam(() => ({ id: 501, name: '江湾跑团', privilege: 'MEMBER' }))
      return () => h(Week)
    },
  })
  const shown = () => [week.month.value, week.away.value]
  look.value = 'month'
  // Four days of this week are in April.
  expect(shown()).toEqual(['2026-04', 1])
  vi.setSystemTime('2026-04-01T00:00:30+08:00')
  // Stands for a runner who comes back to the open page after midnight. The month shown stays
  // April, but it is now the current one, so its distance drops from 1 to 0.
  window.dispatchEvent(new Event('focus'))
  await expect.poll(() => week.today.value).toBe('2026-04-01')
  expect(shown()).toEqual(['2026-04', 0])
  week.turn(-1)
  week.turn(-1)
  expect(shown()).toEqual(['2026-02', -2])
  // Zero leads back to the current month from wherever the page is.
  week.turn(0)
  expect(shown()).toEqual(['2026-04', 0])
  week.showWeekOf('2026-05-20')
  look.value = 'month'
  expect(shown()).toEqual(['2026-05', 1])
})

test('of the members who did nothing this week, those whose injury forbids them to run are shown as injured', () => {
  const idle = { average: 0, reason: '周一、周三没做', planId: 1 }
  const page = mount(WeekSummary, {
    props: {
      stats: weekStats([]),
      attention: [
        { ...idle, userId: 1, name: '高明' },
        { ...idle, userId: 2, name: '何苗' },
        { ...idle, userId: 3, name: '安然', average: 33 },
      ],
      current: true,
      // Member 3 must rest as well but has an average of 33, so the share is shown; the injury
      // replaces the badge just for those at 0.
      mustRest: (userId) => userId !== 1,
    },
  })
  const badges = page.findAll('li').map((row) => /没练|有伤|\d+%/.exec(row.text())?.[0])
  expect(badges).toEqual(['没练', '有伤', '33%'])
})

test('a team’s week says whether nothing is planned, nobody has joined yet, or the runner has declined', () => {
  const plan = { id: 1, date: '2026-06-05', details: { name: '间歇' }, engagedUsers: [] }
  // A session without participants still counts as planned, which sets this week apart from an
  // empty one.
  const unjoined = weekStats([shownTeamSession(plan, [], '2026-06-05', 1)])
  const textOf = (props: Partial<InstanceType<typeof WeekSummary>['$props']>) =>
    mount(WeekSummary, {
      props: { stats: weekStats([]), attention: [], current: true, mustRest: () => false, ...props },
    }).text()
  expect(textOf({})).toBe('本周未排团队课')
  expect(textOf({ stats: unjoined })).toBe('尚无人加入')
  expect(textOf({ hasDeclined: true })).toBe('本周没有你的团队课')
  // In the runner's own view, others may well have joined.
  expect(textOf({ stats: unjoined, attention: null })).toBe('本周没有你的团队课')
})
