/*
 * Mounts the plan dialog against a started service and works it through its button labels. The
 * first test changes the session on the service while the dialog is open, saves, and then checks
 * both the warning and the stored session. The second looks only at the calendar preview of a new
 * session. Both sign in before mounting, and unmount before signing out.
 */
import { mount } from '@vue/test-utils'
import { toast as notices } from 'vue-sonner'
import { expect, test, vi } from 'vitest'
import { sampleId } from '../../../service/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { TrainSet } from '@/lib/api/records'
import { shiftDateKey, todayKey } from '@/lib/time'
import { markToastHostReady } from '@/lib/toast'
import PlanEditDialog from '../plan-edit/PlanEditDialog.vue'

async function press(name: string) {
  // Looked up afresh for the poll and again for the click, so a button that was rendered anew in
  // between is still found.
  const button = () =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent!.trim() === name)
  await expect.poll(button).toBeTruthy()
  button()!.click()
}

test('a member who declines while the captain makes groups stays out, and the captain is told', async () => {
  markToastHostReady()
  const service = await startService()
  const { hemiao, mengxia, liangdong } = sampleId
  const trainTask = { kind: 'SINGLE', targetType: 'DISTANCE', targetValue: { value: 8, unit: 'KM' } }
  const { data: plan } = await clientFor(service, 'captain')<TrainSet>('POST', '/team/schedule/trainset', {
    teamId: 501,
    date: shiftDateKey(todayKey(), 1),
    engagedUsers: [hemiao, mengxia, liangdong],
    details: { activityType: 'RUN', name: '江边慢跑', trainTask },
  })
  const decline = (person: 'hemiao' | 'liangdong') =>
    clientFor(service, person)<TrainSet>('PUT', `/team/trainset/${plan.id}/leave`)

  await signPageInAs('captain')
  const warning = vi.spyOn(notices, 'warning')
  const { data: opened } = await decline('liangdong')
  // Attached to the document, because `press` searches there for its buttons.
  const dialog = mount(PlanEditDialog, {
    props: { open: true, teamId: 501, plan: opened },
    attachTo: document.body,
  })
  // The dialog's `plan` prop is still the earlier answer, which lists only the first member to
  // decline.
  const { data: now } = await decline('hemiao')
  expect(now.declinedUsers).toEqual([liangdong, hemiao])
  // The member who had declined before has to stay out as well.
  await press('按训练分组')
  await press('保存')
  // Only the second member is named, as the first had declined before the dialog opened. Comparing
  // the whole list also excludes further warnings up to that point.
  await expect
    .poll(() => warning.mock.calls.map(([text]) => text))
    .toEqual(['任务已更新，但名单刚变过，何苗不在里面'])
  // Fetches the session again, because the warning alone doesn't show what was stored.
  const { data } = await clientFor(service, 'captain')<{ teamTrainSets: TrainSet[] }>(
    'GET',
    `/team/schedule/query?teamId=501&dateFrom=${plan.date}&dateTo=${plan.date}`,
  )
  const stored = data.teamTrainSets.find(({ id }) => id === plan.id)!
  expect(stored.declinedUsers).toEqual([liangdong, hemiao])
  expect(stored.engagedUsers).toContain(mengxia)
  dialog.unmount()
  await signPageOut()
})

test('the preview of the members’ calendar shows only a group’s name until an amount is chosen', async () => {
  await startService()
  await signPageInAs('captain')
  const dialog = mount(PlanEditDialog, { props: { open: true, teamId: 501 }, attachTo: document.body })
  await press('按训练分组')
  const groups = () =>
    Array.from(document.querySelectorAll('[aria-label=队员日历预览] p'), ({ textContent }) => textContent)
  // The array is searched for an equal element, so a paragraph with an amount after the group's
  // name wouldn't match.
  await expect.poll(groups).toContain('快组')
  dialog.unmount()
  await signPageOut()
})
