/*
 * Mounts the activity page against a running test service and checks what happens when a role is
 * chosen for segments that have changed in the meantime. The helper signs a runner in, finds an
 * activity by name and opens its interval tab. The test then changes the segments behind the
 * page's back.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { toast as notices } from 'vue-sonner'
import { clientFor } from '../../../tests/support/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import type { ScheduleData, TrainResultItem } from '@/lib/api/records'
import { queryClient } from '@/lib/requests/read'
import { segmentationOf } from '@/training/zones/segmentation'
import ActivityDetailsView from '../ActivityDetailsView.vue'
import '../ActivityTabs.vue'
import './ActivityIntervalPanel.vue'

afterEach(signPageOut)

/** Opens the reps of the runner's last activity whose name matches. */
async function open(name: RegExp) {
  const call = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  const { data } = await call<ScheduleData>('GET', '/schedule/query?dateFrom=2000-01-01&dateTo=2100-01-01')
  const activityId = data.trainResults.filter(({ trainResult }) => name.test(trainResult.name!)).at(-1)!
    .trainResult.id
  const page = mount(ActivityDetailsView, { props: { id: activityId }, attachTo: document.body })
  const tab = () => page.findAll('[role=tab]').find((one) => one.text() === '间歇训练')
  // The tab appears only once the activity has loaded, hence the polling.
  await expect.poll(() => tab()?.exists()).toBe(true)
  await tab()!.trigger('mousedown')
  await expect.poll(() => page.text()).toContain('逐组明细')
  // Asks the service directly, so it shows what is stored rather than what the page has cached.
  const segments = async () =>
    segmentationOf((await call<TrainResultItem>('GET', `/statistic/train/${activityId}`)).data.trainResult)!
  return { page, activityId, segments, call }
}

test('a segment’s role isn’t changed if the segments were changed elsewhere: the runner reads why, and sees the new roles', async () => {
  const errorNotice = vi.spyOn(notices, 'error')
  const { page, activityId, segments, call } = await open(/^\d+ × 1000 米$/)
  const roleOf = (number: number) => page.get(`[aria-label^="修改第 ${number} 段角色"]`)
  await roleOf(4).trigger('click')
  // A request that is still running would already bring the change.
  await expect.poll(() => queryClient.isFetching()).toBe(0)

  // The change carries the current revision and is accepted; the page still holds the one it
  // loaded before.
  const { revision, segments: parts } = await segments()
  // Index 5 is the segment that the page calls number 6.
  const change = { segmentId: parts![5]!.segmentId, segmentationRevision: revision, role: 'WARMUP' }
  expect(await call('PUT', `/statistic/train/${activityId}/segment-role`, change)).toMatchObject({
    code: 200,
  })

  // Searched in the whole document, as a dialog may be rendered outside the mounted component.
  const choice = [...document.querySelectorAll<HTMLElement>('[role=dialog] button')]
  choice.find(({ textContent }) => textContent.trim() === '恢复')!.click()
  await expect.poll(() => roleOf(6).text()).toBe('热身')
  await expect.poll(() => errorNotice.mock.lastCall?.[0]).toBe('分段已有更新，请刷新后重新选择角色')
  // Segment 4 keeps its role: the choice made on the outdated page wasn't stored.
  expect((await segments()).segments![3]!.role).toBe('WORK')
})
