/*
 * Runs the preferences module against a sample service and checks when changes are shown, sent,
 * retried, given up or kept apart between runners. The tests share one instance of the module, and
 * `begin` signs the page in as the newcomer and loads their preferences before a test changes any.
 * What the service holds is read through a separate client, so that it can be compared with what
 * the page shows.
 */
import { expect, test, vi } from 'vitest'
import { signPageInAs } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { watchRequests } from '../../../tests/support/requests.ts'
import { startService } from '../../../tests/support/service.ts'
import { loadDisplayPreferences, setDisplayPreference, useDisplayPreferences } from './preferences'

/**
 * These refs belong to the module instance imported above; the last test imports another one to
 * see how it starts.
 */
const { preferences, syncedUserId } = useDisplayPreferences()

async function begin() {
  const service = await startService()
  const runner = clientFor(service, 'newcomer')
  const stored = async () => {
    const { data } = await runner<{ preferences: object }>('GET', '/user/display-preferences')
    return data.preferences
  }
  await loadDisplayPreferences(await signPageInAs('newcomer'))
  return { runner, stored }
}

test('changed preferences are shown at once and sent a moment later, and the newest value wins', async () => {
  const { runner, stored } = await begin()
  await runner('POST', '/sample/delay', {
    path: '/user/display-preferences',
    method: 'PATCH',
    ms: 700,
    times: 1,
  })
  const sent: string[] = []
  watchRequests((line) => void sent.push(line))
  setDisplayPreference('mapSatellite', true)
  setDisplayPreference('petAccessory', 'cap')
  expect(preferences.value).toMatchObject({ mapSatellite: true, petAccessory: 'cap' })
  // `sendSoon` waits 400 ms, so nothing can have left yet, and both changes go out in one request.
  expect(sent).toEqual([])
  await expect.poll(stored).toEqual({ mapSatellite: true, petAccessory: 'cap' })

  // The first write is still unanswered
  setDisplayPreference('mapSatellite', null)
  // The answer to the first write confirms true for `mapSatellite`, but the queue holds null by
  // then. `send` drops an entry only if its value is still the one it sent, so the removal isn't
  // lost.
  await expect.poll(stored).toEqual({ petAccessory: 'cap' })
  expect(preferences.value).toEqual({ petAccessory: 'cap' })
})

test('a changed preference that the service couldn’t store stays, and is sent again after the next load', async () => {
  const { runner, stored } = await begin()
  await runner('PATCH', '/user/display-preferences', { homeTodayLayout: ['week'], petAccessory: 'cap' })
  await runner('POST', '/sample/refuse', {
    path: '/user/display-preferences',
    method: 'PATCH',
    status: 500,
    times: 1,
  })
  const sent: string[] = []
  watchRequests((line) => void sent.push(line))
  setDisplayPreference('petAccessory', 'baton')
  await expect.poll(() => sent).toContain('PATCH /user/display-preferences')
  expect(await stored()).toMatchObject({ petAccessory: 'cap' })

  // The service still answers with the cap. The unconfirmed change is laid over that answer, which
  // gives the baton, and is queued again.
  await loadDisplayPreferences(syncedUserId.value)
  expect(preferences.value).toEqual({ homeTodayLayout: ['week'], petAccessory: 'baton' })
  await expect.poll(stored).toMatchObject({ petAccessory: 'baton' })
})

test('a change that couldn’t be sent is sent at the runner’s next start, and isn’t held up by one that is refused', async () => {
  const { stored } = await begin()
  const runner = syncedUserId.value
  let isAway = true
  const attempts: string[] = []
  watchRequests((line, { body }) => {
    // Returning nothing lets the request go on to the service.
    if (!line.startsWith('PATCH')) return
    attempts.push(String(body))
    if (isAway) return Response.error()
    if (String(body).includes('growthHidden'))
      return Response.json({ msg: 'invalid-request' }, { status: 400 })
  })
  setDisplayPreference('homeTodayLayout', ['week'])
  setDisplayPreference('growthHidden', true)
  await expect.poll(() => attempts).toHaveLength(1)

  // Somebody else uses the page in between.
  await loadDisplayPreferences(await signPageInAs('captain'))
  isAway = false
  await signPageInAs('newcomer')
  await loadDisplayPreferences(runner)
  expect(preferences.value).toMatchObject({ homeTodayLayout: ['week'] })
  await expect.poll(stored).toEqual({ homeTodayLayout: ['week'] })
  // One attempt fails on the network, one with both changes is refused, and then each change is
  // sent alone: 1 + 1 + 2 = 4.
  await expect.poll(() => attempts).toHaveLength(4)
  // The refused change has left the queue, so this load no longer lays `growthHidden` over the
  // service's answer.
  await loadDisplayPreferences(runner)
  expect(preferences.value).toEqual({ homeTodayLayout: ['week'] })
})

test('a runner who signs in sees no preferences of the previous runner', async () => {
  const { stored } = await begin()
  setDisplayPreference('sectNames', true)
  const captain = await signPageInAs('captain')
  const loading = loadDisplayPreferences(captain)
  expect(preferences.value).toEqual({})
  await loading
  // Longer than the send delay of 400 ms, so a timer started for the newcomer has fired by now.
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect(preferences.value).not.toHaveProperty('sectNames')
  expect([await stored(), syncedUserId.value]).toEqual([{}, captain])
})

test.each([
  ['{"userId": 7, "preferences": {"sectNames": true}}', { sectNames: true }],
  ['{"userId": "7", "preferences": {"sectNames": true}}', {}],
  ['{"userId": 7', {}],
])('with the stored copy %s, the first screen has the preferences %j', async (copy, expected) => {
  localStorage.setItem('klvr.display-preferences', copy)
  // The copy is read when the module is evaluated, so only a fresh import sees the one just
  // written.
  vi.resetModules()
  const fresh = await import('./preferences')
  expect(fresh.useDisplayPreferences().preferences.value).toEqual(expected)
})
