/*
 * Checks the team's weekly bars against a started test service, from the viewpoint of one
 * signed-in member. Each test first calls `open` and sets up sharing or refusals through the
 * service; only then does `prepare` sign in, mount the page and expand it. One test compares the
 * list with members' sharing choices and the runner's own load, the other goes from total failure
 * through partial failure to a complete list.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { LoadTrend } from '@/lib/api/schedule'
import { sumKnown } from '@/lib/checks'
import { mondayOf, todayKey } from '@/lib/time'
import TeamWeeklyBars from './TeamWeeklyBars.vue'

afterEach(signPageOut)

async function open() {
  const service = await startService()
  const runner = clientFor(service, 'runner')
  // Kept apart from the start of the service, because mounting may already request loads: whatever
  // a test changes on the service has to be in place before.
  const prepare = async () => {
    await signPageInAs('runner')
    const page = mount(TeamWeeklyBars)
    // Matches the start of a label and takes the first such button, so a short name can also hit a
    // longer label that begins with it.
    const press = (name: string) =>
      page
        .findAll('button')
        .find((button) => button.text().startsWith(name))!
        .trigger('click')
    await press('展开')
    // Reads the rows anew on each call, which polling needs.
    const names = () => page.findAll('li').map((row) => row.get('span').text())
    return { page, press, names }
  }
  return { service, runner, prepare }
}

test('a team’s week has the loads of each member’s own page, without members who hide them', async () => {
  const { service, runner, prepare } = await open()
  // Two different ways to hide a load: a setting in the member's profile, and a sharing level for
  // this one team.
  await clientFor(service, 'suxiaobei')('PATCH', '/ai/athlete-profile', { shareFitnessWithTeam: false })
  await clientFor(service, 'masiyuan')('PUT', '/user/team-sharing/501', { level: 'MATCHED' })
  const { page, press, names } = await prepare()
  await expect.poll(names).toContain('我')
  // The full list has to be open before the check for absent names, or a member could be missing
  // merely because the list is shortened.
  await press('展开全部')
  expect(names()).toContain('秦叔')
  expect(names().filter((name) => ['苏小北', '马思远'].includes(name))).toEqual([])

  const today = todayKey()
  const days = `dateFrom=${mondayOf(today)}&dateTo=${today}`
  const { data } = await runner<LoadTrend>('GET', `/statistic/train/load-trend?${days}`)
  // The expected figure comes from the runner's own load trend, from Monday to today: unknown days
  // are left to `sumKnown`, and the sum is rounded as on the page.
  const own = Math.round(sumKnown(data.days.map(({ dailyLoad }) => dailyLoad)) ?? 0)
  const row = page.findAll('li').find((one) => one.text().startsWith('我'))!
  // A week without load shows a dash, not 0, so the test holds on any weekday.
  expect(row.get('.figure').text()).toBe(own ? String(own) : '—')
  page.unmount()
})

test('loads that couldn’t be read can be read again, whether it was one or all of them', async () => {
  const { runner, prepare } = await open()
  const path = '/team/501/members/*'
  // No `times` is given, so the requests for all members are refused and the page reports a
  // failure of the whole.
  await runner('POST', '/sample/refuse', { path, status: 500 })
  const { page, press, names } = await prepare()
  await expect.poll(() => page.text()).toContain('团队数据加载失败')
  await runner('POST', '/sample/behave')
  // Now a single request is refused, so the retry loads everybody else and counts one member as
  // missing.
  await runner('POST', '/sample/refuse', { path, status: 500, times: 1 })
  await press('重试')
  await expect.poll(() => page.text()).toContain('1 名成员未加载')
  const before = names().length
  await press('重试')
  await expect.poll(() => page.text()).not.toContain('未加载')
  // The second retry may add the missing member but must not lose a row that was already there.
  expect(names().length).toBeGreaterThanOrEqual(before)
  page.unmount()
})
