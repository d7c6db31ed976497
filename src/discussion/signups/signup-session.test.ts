/*
 * Follows one sign-up whose copy of a team session goes out of date, first because the session is
 * moved and then because it is deleted. A small component runs `useCurrentSignup` and passes its
 * result to the test, which compares what is shown before and after each load.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { nextTick, shallowRef } from 'vue'
import { clientFor } from '../../../tests/support/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import type { TrainSet } from '@/lib/api/records'
import type { TeamSignup } from '@/lib/api/team-discussion'
import { shiftDateKey, todayKey } from '@/lib/time'
import { useCurrentSignup } from './signup-session'

afterEach(signPageOut)

test('a sign-up for a team’s session shows that the session has been moved or cancelled', async () => {
  const captain = clientFor(await startService(), 'captain')
  await signPageInAs('member')
  // Tomorrow and eight days after that, so the session ends up far from the date in the copy.
  const [date, moved] = [1, 9].map((days) => shiftDateKey(todayKey(), days)) as [string, string]
  const session = { teamId: 501, date, details: { activityType: 'RUN', name: '早起慢跑', location: '西门' } }
  const { id } = (await captain<TrainSet>('POST', '/team/schedule/trainset', session)).data
  const copy: TeamSignup = {
    title: '早起慢跑',
    place: '西门',
    startAt: `${date}T07:00:00+08:00`,
    teamTrainSetId: id,
    going: [],
    goingCount: 0,
    declinedCount: 0,
  }
  const change = { date: moved, details: { ...session.details, scheduledTime: '06:30', location: '东门' } }
  // From here on the copy is wrong about date, time and place.
  await captain('PUT', `/team/schedule/trainset/${id}`, change)

  const sent = shallowRef(copy)
  let shown: ReturnType<typeof useCurrentSignup>
  mount({
    setup() {
      shown = useCurrentSignup(
        () => 501,
        () => sent.value,
      )
      return () => null
    },
  })
  // The very same object comes back as long as the session hasn't been loaded.
  expect(shown!.value).toBe(copy)
  await expect.poll(() => shown.value).toMatchObject({ place: '东门', startAt: `${moved}T06:30:00+08:00` })
  // The place set next is part of the read's key and so starts a fresh load. The session must be
  // gone by then for that load to find nothing.
  await captain('DELETE', `/team/schedule/trainset/${id}`)
  // A new copy is shown until the session has been loaded again.
  sent.value = { ...copy, place: '南门' }
  await nextTick()
  expect(shown!.value).toMatchObject({ place: '南门' })
  // A load that finds no session closes the sign-up and marks it as cancelled.
  await expect.poll(() => shown.value).toMatchObject({ closed: true, cancelled: true })
})
