/*
 * Checks whose records a page requests and shows once `provideSubject` has named a runner.
 * `readAll` mounts a page with many readers, waits for its requests to settle and returns what it
 * showed along with the request lines, so that the viewer's own page can be compared with a team
 * mate's and a friend's. The other tests cover a sharing level that changes while a page is open,
 * and the access path for opening a run. A service is started and the runner signed in before each
 * test.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { sampleId } from '../../../service/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { watchRequests } from '../../../tests/support/requests.ts'
import { startService } from '../../../tests/support/service.ts'
import { useEffortHistory } from '@/home/bests/history'
import { useFitness } from '@/home/fitness/useFitness'
import { useLoadChart } from '@/home/load/useLoadChart'
import { publishNews } from '@/lib/news'
import { queryClient } from '@/lib/requests/read'
import { shiftDateKey, todayKey } from '@/lib/time'
import { useStrengthDays } from '@/strength/useStrengthDays'
import { useBestEfforts } from '../ability/useBestEfforts'
import { useLoadTrend } from '../load/useLoadTrend'
import { useStamina } from '../stamina/useStamina'
import {
  accessPathOf,
  provideSubject,
  useActivityCoverage,
  useOtherPerson,
  useProfile,
  useTraining,
  type AccessPath,
  type OtherRunner,
} from '.'

let service: Awaited<ReturnType<typeof startService>>
beforeEach(async () => {
  service = await startService()
  await signPageInAs('runner')
})

/** Reads what pages about a runner show */
async function readAll(who: OtherRunner | null) {
  const requested = new Set<string>()
  const watching = watchRequests((line) => void requested.add(line))
  // The fields start empty, so one that is still empty after the wait means that nothing was shown
  // for it.
  const read = { distances: '', loads: '', runs: '', stamina: '', name: '' }
  /** The whole record, because two people may have the same totals */
  const whole = (value: unknown) => (value ? JSON.stringify(value) : '')
  const All = defineComponent(() => {
    const { training } = useTraining({ dateFrom: shiftDateKey(todayKey(), -27), dateTo: todayKey() })
    const { efforts } = useBestEfforts()
    const { trend } = useLoadTrend()
    const { status } = useStamina()
    const { data: person } = useOtherPerson()
    const others = [useActivityCoverage(), useProfile(), useFitness(todayKey), useEffortHistory(() => 5000)]
    const charts = [useLoadChart(), useStrengthDays()]
    // The values are read while rendering, so each answer that arrives renders again and `read`
    // ends up with the last state.
    return () => {
      read.runs = whole(training.value?.trainResults[0])
      read.distances = whole(efforts.value?.distances)
      read.loads = whole(trend.value?.days.find(({ dailyLoad }) => dailyLoad))
      read.stamina = whole(status.value)
      read.name = person.value?.username ?? ''
      return h('p', others.length + charts.length)
    }
  })
  // The parent provides the subject in its setup, before the child exists, so the readers in `All`
  // find it when they are set up.
  const page = mount(defineComponent(() => (provideSubject(who), () => h(All))))
  // Nothing is being fetched before the first request either, so the wait also needs more than
  // five different requests to have been seen.
  await expect.poll(() => requested.size > 5 && !queryClient.isFetching()).toBe(true)
  page.unmount()
  watching.mockRestore()
  return { read: { ...read }, requested: [...requested] }
}

test('a page about another runner neither requests nor shows the viewer’s own records', async () => {
  const own = await readAll(null)
  expect(own.requested.filter((line) => /team|friends/.test(line))).toEqual([])

  const mate = await readAll({ userId: sampleId.captain, teamId: 501 })
  // The closing slash keeps out ids that merely begin with the same digits, as 12 would match 123.
  const his = `GET /team/501/members/${sampleId.captain}/`
  expect(mate.requested.filter((line) => !line.startsWith(his))).toEqual([])
  expect(mate.read).toMatchObject({ name: '周遥' })
  // A part counts as wrong if it is empty or equals the viewer's own, so both a missing record and
  // a mixed-up one fail the test.
  const isTheSame = ([part, value]: [string, unknown]) =>
    !value || value === own.read[part as keyof typeof own.read]
  expect(Object.entries(mate.read).filter(isTheSame)).toEqual([])

  const friend = await readAll({ userId: sampleId.captain })
  expect(friend.requested.filter((line) => !line.startsWith(`GET /friends/${sampleId.captain}/`))).toEqual([])
  // For a friend these three stay empty; the distances are left open here.
  expect(friend.read).toMatchObject({ runs: '', loads: '', stamina: '' })
  await signPageOut()
})

test('when the viewer returns to a page, it no longer shows best times that a team mate has hidden meanwhile', async () => {
  const captain = clientFor(service, 'captain')
  const View = defineComponent(() => {
    const { efforts, error } = useBestEfforts()
    return () => h('p', error.value ? 'hidden' : efforts.value && 'shown')
  })
  // A ref, so that the page can turn to another runner while it stays mounted.
  const who = ref<OtherRunner>({ userId: sampleId.captain, teamId: 501 })
  const page = mount(defineComponent(() => (provideSubject(who), () => h(View))))
  await expect.poll(() => page.text()).toBe('shown')
  await captain('PUT', '/user/team-sharing/501', { level: 'MATCHED' })
  // Another client changed the sharing level; this news makes the open page read again. `View`
  // looks at the error first, so it says 'hidden' even if earlier times are still held.
  publishNews('training', 'recent')
  await expect.poll(() => page.text()).toBe('hidden')

  // The captain's best times aren't shown under the next runner's name.
  await captain('PUT', '/user/team-sharing/501', { level: 'FULL' })
  who.value = { userId: sampleId.admin, teamId: 501 }
  await nextTick()
  // Checked after a single tick instead of polling, while the next runner's answer is still on its
  // way: times kept from the captain would show up as 'shown'.
  expect(page.text()).toBe('')
  await signPageOut()
})

// No runner and the viewer's own id both give an empty path, even with a team, while a message
// decides the path although the owner is unknown.
test.each<[whose: string, otherRunner: OtherRunner | null, path: AccessPath]>([
  ['the runner’s own', null, {}],
  ['the runner’s own in a team', { userId: sampleId.runner, teamId: 501 }, {}],
  ['a team mate’s', { userId: sampleId.captain, teamId: 501 }, { teamId: 501 }],
  ['a friend’s', { userId: sampleId.captain }, { friendUserId: sampleId.captain }],
  ['one in a message, whoever sent it', { userId: null, messageId: 7 }, { messageId: 7 }],
])('a run is opened with the access path that makes it visible: %s', async (_, otherRunner, path) => {
  expect(accessPathOf(otherRunner)).toEqual(path)
  await signPageOut()
})
