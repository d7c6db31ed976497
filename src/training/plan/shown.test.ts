/*
 * Runs the plans' composable against a started service whose list of versions has one extra entry
 * without an id.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { clientFor } from '../../../tests/support/people'
import { signPageInAs, signPageOut } from '../../../tests/support/client'
import { startService } from '../../../tests/support/service'
import { planSkeletonApi } from '@/lib/api/generated-plans'
import { usePlans } from './shown'

test('a plan without an id is left out, and the others are shown', async () => {
  const runner = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  // Read before the answer is replaced, so these are the unaltered versions to compare with.
  const { data: versions } = await planSkeletonApi.listVersions()
  const body = { code: 200, data: [{}, ...versions] }
  await runner('POST', '/sample/refuse', { path: '/ai/plan-skeletons', method: 'GET', status: 200, body })

  let plans!: ReturnType<typeof usePlans>
  const page = mount({ setup: () => ((plans = usePlans()), () => null) })
  // The plan's id comes from the list, so once the plan is there, the versions are too.
  await expect.poll(() => plans.plan.value).toBeTruthy()
  expect(plans.versions.value).toEqual(versions)
  page.unmount()
  await signPageOut()
})
