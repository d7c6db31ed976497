/*
 * Creates a team with four sessions through the test service, then reads them with
 * `useTeamSessions` as the captain. The days lie on both sides of the week boundaries, which is
 * where a wrong comparison would show.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { h } from 'vue'
import { clientFor } from '../../../tests/support/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { mondayOf, shiftDateKey, todayKey } from '@/lib/time'
import { provideTeam } from '../useTeam'
import { useTeamSessions } from './useTeamSessions'

afterEach(signPageOut)

test('the captain’s desk puts Sunday into this week and Monday into the next', async () => {
  const service = await startService()
  const captain = clientFor(service, 'captain')
  const { data: team } = await captain<{ id: number; name: string }>('POST', '/team', {
    name: '夜跑',
    contact: '周遥',
  })
  const monday = mondayOf(todayKey())
  // Counted from this Monday, 6 is Sunday, 7 and 13 are next week's Monday and Sunday, and 14 is
  // the Monday after, which belongs to neither list.
  for (const away of [6, 7, 13, 14])
    await captain('POST', '/team/schedule/trainset', {
      teamId: team.id,
      date: shiftDateKey(monday, away),
      details: { name: `第 ${away} 天`, activityType: 'RUN' },
    })
  await signPageInAs('captain')

  let sessions!: ReturnType<typeof useTeamSessions>
  // A component below the one that provides the team, because the composable takes its team from
  // there.
  const Desk = () => h({ setup: () => ((sessions = useTeamSessions()), () => null) })
  const page = mount({
    setup() {
      provideTeam(() => ({ ...team, privilege: 'OWNER' }))
      return () => h(Desk)
    },
  })
  const names = (week: typeof sessions.thisWeek) => week.value?.map(({ details }) => details?.name)
  await expect.poll(() => names(sessions.thisWeek)).toEqual(['第 6 天'])
  // Needs no polling, since both weeks are computed from the same read.
  expect(names(sessions.nextWeek)).toEqual(['第 7 天', '第 13 天'])
  page.unmount()
})
