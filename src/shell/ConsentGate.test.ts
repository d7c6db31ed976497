/*
 * Runs the consent gate against a sample service and reads the result from the rendered page and
 * from two shared flags. Each test starts a service and prepares its answers to `/user/consents`,
 * signs the page in as a sample runner and mounts the gate. Requests through `clientFor` set up
 * the service, whereas presses act on the page as a runner would. Since answers arrive
 * asynchronously, most expectations poll.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { signPageInAs } from '../../tests/support/client.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startService } from '../../tests/support/service.ts'
import { useAiConsent } from '@/lib/account/consent'
import { PRIVACY_POLICY_VERSION } from '@/lib/host/legal'
import { publishNews } from '@/lib/news'
import { markSignedOut } from '@/lib/session'
import { consentSettled, isConsentPromptDone } from './consent-state'
import ConsentGate from './ConsentGate.vue'

const press = (label: string) =>
  [...document.querySelectorAll('button')].find((button) => button.textContent?.trim() === label)!.click()
const terms = () => document.querySelector('[data-legal-update-consent]')?.textContent

test('somebody who agrees at the first start of the native app isn’t asked to agree again for their account', async () => {
  const service = await startService()
  await signPageInAs('newcomer')
  // The bridge exists only while the gate mounts, so the gate starts as if in the native app, with
  // nobody signed in.
  vi.stubGlobal('androidBridge', {})
  const gate = mount(ConsentGate, { props: { loggedIn: false } })
  vi.unstubAllGlobals()
  await gate.setProps({ loggedIn: true })
  // The service has answered that it knows of no consent.
  await expect.poll(() => useAiConsent().aiConsentGranted.value).toBe(false)

  // The slow answer leaves a gap after the press in which the terms must already be absent, before
  // the consent is settled.
  await clientFor(service, 'newcomer')('POST', '/sample/delay', { path: '/user/consents', ms: 100 })
  press('同意')
  await flushPromises()
  expect(terms()).toBeUndefined()
  await expect.poll(() => consentSettled.value).toBe(true)
})

test('an error shown to one runner is gone when the next runner signs in', async () => {
  const runner = clientFor(await startService(), 'runner')
  await runner('POST', '/user/consents', {
    type: 'PRIVACY_POLICY',
    version: PRIVACY_POLICY_VERSION,
    granted: false,
  })
  await signPageInAs('newcomer')
  mount(ConsentGate, { props: { loggedIn: true } })
  await expect.poll(() => terms()).toBeDefined()
  // The refusal is used up by the next request to this path, which is the newcomer's press below,
  // although another client ordered it.
  await runner('POST', '/sample/refuse', {
    path: '/user/consents',
    msg: 'consent-version-outdated',
    times: 1,
  })
  press('同意')
  await expect.poll(() => terms()).toContain('你看到的还是旧的')

  markSignedOut()
  // Waiting for the old terms to go ensures that the later check finds those of the second runner.
  await expect.poll(() => terms()).toBeUndefined()
  await signPageInAs('runner')
  await expect.poll(() => terms()).toBeDefined()
  expect(terms()).not.toContain('你看到的还是旧的')
})

test('if the service can’t say whether a runner has agreed, invitations don’t wait for an answer, and the service is asked again later', async () => {
  const runner = clientFor(await startService(), 'runner')
  await runner('POST', '/sample/refuse', { path: '/user/consents', msg: 'busy', times: 1 })
  await signPageInAs('runner')
  mount(ConsentGate, { props: { loggedIn: true } })
  await expect.poll(() => isConsentPromptDone.value).toBe(true)
  // The two flags part here: prompting is over for now, but consent is still open, and no terms
  // are shown.
  expect([consentSettled.value, terms()]).toEqual([false, undefined])

  // The single refusal is spent, so the reading that this news sets off gets a real answer.
  publishNews('profile', 'any')
  await expect.poll(() => consentSettled.value).toBe(true)
})
