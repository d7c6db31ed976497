/*
 * Checks `useHurtMembers` against a started service rather than with made-up responses. Team
 * members report injuries over the API, then a captain signs in and a mounted component reads the
 * team's boards. The sharing calls and the first reports come before the mount, while a later
 * report needs an explicit invalidation to be noticed.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { sampleId } from '../../../service/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { InjuryRecord } from '@/lib/api/injuries'
import { teamKey } from '@/lib/api/team'
import { invalidate } from '@/lib/requests/read'
import { useHurtMembers } from './who-comes'

test('the worse of two injuries decides whether somebody must not run, whichever was reported last', async () => {
  const service = await startService()
  const { data: known } = await clientFor(service, 'runner')<InjuryRecord[]>('GET', '/injuries')
  const mates = ['suxiaobei', 'gaoming'] as const
  for (const [index, name] of mates.entries()) {
    const mate = clientFor(service, name)
    const reported = [
      { ...known[0], bodySite: '左跟腱', status: 'STOPPED' },
      { ...known[0], bodySite: '右膝', status: 'REDUCED' },
    ]
    await mate('PUT', '/team/501/health-sharing?shared=true&scope=TEAM')
    // The first mate reports STOPPED and then REDUCED, the second the other way round, so taking
    // simply the first or the last report would fail for one of them.
    for (const injury of index ? [...reported].reverse() : reported)
      expect(await mate('POST', '/injuries', injury)).toMatchObject({ code: 200 })
  }
  await signPageInAs('captain')
  let team!: ReturnType<typeof useHurtMembers>
  const page = mount({ setup: () => ((team = useHurtMembers(() => 501)), () => null) })
  for (const name of mates) {
    // Polled because the boards load asynchronously after the mount. `siteOf` is derived from the
    // same reports, so it can be checked right afterwards without polling.
    await expect.poll(() => team.mustRest(sampleId[name])).toBe(true)
    expect(team.siteOf(sampleId[name])).toBe('左跟腱')
  }
  // With much pain nobody runs, whatever else they may train.
  const aching = { ...known[0], bodySite: '左脚', status: 'REDUCED', painScore: 6 }
  await clientFor(service, 'hemiao')('POST', '/injuries', aching)
  await invalidate(...teamKey(501))
  await expect.poll(() => team.mustRest(sampleId.hemiao)).toBe(true)
  expect(team.mustRest(sampleId.runner)).toBe(false)
  page.unmount()
  await signPageOut()
})
