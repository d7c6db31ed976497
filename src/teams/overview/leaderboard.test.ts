/*
 * Shows that an open ranking moves on to the new week by itself. The test loads this week's
 * ranking a minute before Monday, shifts the clock past midnight and waits for the empty state.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { h } from 'vue'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { readOwnTeams } from '@/training/teams/own-teams'
import { provideTeam } from '../useTeam'
import TeamLeaderboard from './TeamLeaderboard.vue'

afterEach(async () => {
  await signPageOut()
  vi.useRealTimers()
})

test('a ranking of this week that is open on Sunday night starts from zero after midnight', async () => {
  // Without fake timers this replaces just the date, so timeouts stay real and `expect.poll` can
  // wait.
  vi.setSystemTime('2026-12-27T23:59:00+08:00')
  await startService()
  await signPageInAs('runner')
  const team = (await readOwnTeams()).find(({ id }) => id === 501)!
  const page = mount({
    setup() {
      provideTeam(() => team)
      return () => h(TeamLeaderboard)
    },
  })
  await page
    .findAll('button')
    .find((button) => button.text() === '本周')!
    .trigger('click')
  await expect.poll(() => page.text()).toContain('林越')
  vi.setSystemTime('2026-12-28T00:00:30+08:00')
  // Moving the date fires no timer; the focus event gives the page an occasion to look at the
  // clock again.
  window.dispatchEvent(new Event('focus'))
  await expect.poll(() => page.text()).toContain('人这段时间都没有跑步记录')
  page.unmount()
})
