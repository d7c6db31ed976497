/*
 * Mounts the celebration of a personal best against a started service, once with the history of
 * bests available and once with it refused. Both times the text is read from the whole document.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import PersonalBestMoment from './PersonalBestMoment.vue'

afterEach(signPageOut)

test('a best that beats a time from the profile isn’t called the first one, and one without known history has no poster', async () => {
  const newcomer = clientFor(await startService(), 'newcomer')
  await signPageInAs('newcomer')
  // 1500 seconds before and 1200 now are 25:00 and 20:00, an improvement of 5:00. No training
  // result belongs to it.
  const prompt = {
    trainResultId: null,
    distanceM: 5000,
    elapsedSeconds: 1200,
    date: '2026-12-20',
    secondsBefore: 1500,
  }
  const celebrate = () => mount(PersonalBestMoment, { props: { prompt } })
  const shown = () => document.body.textContent!

  const moment = celebrate()
  await expect.poll(shown).toContain('5 公里 25:00 → 20:00（提速 5:00）')
  expect(shown()).toContain('分享海报')
  // Otherwise the first celebration could still satisfy the checks on the second.
  moment.unmount()

  await signPageOut()
  await newcomer('POST', '/sample/refuse', { path: '/statistic/best-efforts/*/history', msg: 'busy' })
  await signPageInAs('newcomer')
  celebrate()
  // Waiting for this text first matters: the check below would also pass on a page that shows
  // nothing yet.
  await expect.poll(shown).toContain('提速 5:00')
  expect(shown()).not.toMatch(/分享海报|首次/)
})
