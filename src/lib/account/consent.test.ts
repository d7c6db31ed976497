/*
 * Runs the consent module against a test service, from the first question to the recorded answer.
 * `begin` signs the page in and tells the module whose consent it holds; the tests then start
 * actions with `ensureAiConsent` and answer through `settleAiConsentDialog`, as the dialog would.
 * The module keeps one state for the whole page, so `consent` is shared by the tests, and each of
 * them begins with a runner of its own choice where it needs one.
 */
import { expect, test } from 'vitest'
import { signPageInAs } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import {
  recordLegalConsents,
  markLegalConsentPending,
  takeLegalConsentPending,
  useAiConsent,
} from './consent'
import { get } from '../requests/requests'
import { markSignedOut } from '../session'

const consent = useAiConsent()

async function begin(name: 'newcomer' | 'runner') {
  const service = await startService()
  const id = await signPageInAs(name)
  consent.setAiConsentUser(id)
  return { id, calls: clientFor(service, name) }
}

/**
 * Polls, because the dialog opens only after the service has reported the status.
 */
const asked = () => expect.poll(() => consent.aiConsentDialogOpen.value).toBe(true)

test('several actions that need AI consent wait for the same answer, and continue once the runner agrees', async () => {
  const { id, calls } = await begin('newcomer')
  const actions = Promise.all([consent.ensureAiConsent(), consent.ensureAiConsent()])
  await asked()
  // Refuses a single time: the first yes throws and leaves both actions waiting, and the second
  // one is recorded and releases them.
  await calls('POST', '/sample/refuse', { path: '/user/consents', msg: 'consent-version-outdated', times: 1 })
  await expect(consent.settleAiConsentDialog(true)).rejects.toThrow('consent-version-outdated')
  expect(consent.aiConsentDialogOpen.value).toBe(true)

  await consent.settleAiConsentDialog(true)
  expect(await actions).toEqual([true, true])
  expect(consent.aiConsentDialogOpen.value).toBe(false)
  expect(await calls('GET', '/user/consents')).toMatchObject({
    data: { aiDataProcessing: { granted: true } },
  })

  // The device remembers the consent.
  consent.setAiConsentUser(null)
  // The id has to change to null first, as setting the same id again does nothing. The stored
  // consent is then read without asking the service.
  consent.setAiConsentUser(id)
  expect(consent.aiConsentGranted.value).toBe(true)
})

test('if the service has no consent on record, the runner is asked again, and declining stops the action', async () => {
  const { calls } = await begin('runner')
  expect(await consent.ensureAiConsent()).toBe(true)
  await calls('POST', '/sample/refuse', { path: '/ai/*', msg: 'ai-consent-required' })
  // A refusal of any request for this reason reaches the handler that the module registered, which
  // turns the known consent to false.
  await get('/ai/skills')
  expect(consent.aiConsentGranted.value).toBe(false)

  const action = consent.ensureAiConsent()
  // No polling here: a consent known to be false needs no read, so the dialog opens before
  // `ensureAiConsent` first waits.
  expect(consent.aiConsentDialogOpen.value).toBe(true)
  await consent.settleAiConsentDialog(false)
  expect(await action).toBe(false)
})

test('signing out stops actions that wait for consent, whether the runner was asked already or not', async () => {
  await begin('newcomer')
  // Still reading the status when the runner signs out. The action then finds another user id than
  // it started with and ends with false, without opening the dialog.
  const beforeStatus = consent.ensureAiConsent()
  markSignedOut()
  expect(await beforeStatus).toBe(false)
  expect(consent.aiConsentDialogOpen.value).toBe(false)

  await begin('newcomer')
  const action = consent.ensureAiConsent()
  await asked()
  // This time the question is already open, and signing out answers it with no.
  markSignedOut()
  expect(await action).toBe(false)
  expect(consent.aiConsentDialogOpen.value).toBe(false)
})

test('agreeing to the terms before signing in counts once, and only for the versions that were shown', async () => {
  markLegalConsentPending()
  // Taking the mark also removes it, so the second call finds nothing.
  expect([takeLegalConsentPending(), takeLegalConsentPending()]).toEqual([true, false])
  // A mark for other versions doesn't count, but it is removed all the same.
  sessionStorage.setItem('klvr.legalConsentGiven', '2025-01-01|2025-01-01')
  expect(takeLegalConsentPending()).toBe(false)
  expect(sessionStorage.length).toBe(0)

  const { calls } = await begin('newcomer')
  await recordLegalConsents()
  expect(await calls('GET', '/user/consents')).toMatchObject({
    data: {
      userAgreement: { granted: true },
      privacyPolicy: { granted: true },
      aiDataProcessing: { granted: false },
    },
  })
})
