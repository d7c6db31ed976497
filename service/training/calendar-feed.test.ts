/*
 * Runs a service of its own for each test and reads the calendar feed by its token, as a
 * subscribed phone would. Changes go through the API, and the feed is fetched again afterwards, so
 * the tests cover the whole way from a request to the calendar text.
 */
import { expect, test } from 'vitest'
import { injuryForm, injuryPayload } from '../../src/body/injuries/injury-form.ts'
import type { TrainSet } from '../../src/lib/api/records.ts'
import { shiftDateKey, todayKey } from '../../src/lib/time.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { sampleId } from '../people.ts'

test('a subscribed calendar shows the team sessions to which the runner comes, with their current time and place', async () => {
  const service = await startOwnService()
  const [hemiao, captain] = [clientFor(service, 'hemiao'), clientFor(service, 'captain')]
  const { token } = (await hemiao<{ token: string }>('POST', '/schedule/calendar-feed')).data
  // Fetches the feed anew on each call and returns the part that belongs to this session, or
  // undefined if the feed lacks it.
  const eventNow = async () => {
    const feed = await (await fetch(`${service.url}/api/calendar/${token}.ics`)).text()
    return feed.split('BEGIN:VEVENT').find((event) => event.includes('河边跑'))
  }
  const date = shiftDateKey(todayKey(), 2)
  const session = {
    teamId: 501,
    date,
    engagedUsers: [sampleId.hemiao],
    details: { activityType: 'RUN', name: '河边跑', scheduledTime: '19:00', location: '西门' },
  }
  const { id } = (await captain<TrainSet>('POST', '/team/schedule/trainset', session)).data
  const path = `/team/schedule/trainset/${id}`
  const day = date.replaceAll('-', '')
  // 19:00 in the runner's zone, eight hours ahead of UTC, is 11:00Z. The pattern also demands that
  // LOCATION directly follows DTSTART.
  expect(await eventNow()).toMatch(new RegExp(`DTSTART:${day}T110000Z\\r\\nLOCATION:西门`))

  // Without a time, the session must turn into an all-day event.
  const moved = { ...session.details, scheduledTime: null, location: '东门' }
  await captain('PUT', path, { ...session, details: moved })
  // An all-day event has a DTEND line before LOCATION, so `[^]*` has to match across line breaks.
  expect(await eventNow()).toMatch(new RegExp(`DTSTART;VALUE=DATE:${day}[^]*LOCATION:东门`))
  await hemiao('PUT', `/team/trainset/${id}/leave`)
  expect(await eventNow()).toBeUndefined()
  await hemiao('PUT', `/team/trainset/${id}/join`)
  expect(await eventNow()).toBeDefined()
  await hemiao('DELETE', '/team/501/member', { userIds: [sampleId.hemiao] })
  expect(await eventNow()).toBeUndefined()
})

test('a subscribed calendar says 今天不练 beside today’s run if the runner’s pain is too strong for it', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'newcomer')
  const { token } = (await call<{ token: string }>('POST', '/schedule/calendar-feed')).data
  // Tomorrow's identical run is the counterpart: it must keep its plain title.
  for (const date of [todayKey(), shiftDateKey(todayKey(), 1)])
    await call('POST', '/schedule/trainset', { date, details: { activityType: 'RUN', name: '河边跑' } })
  const knee = injuryForm({ bodySite: '右膝', status: 'REDUCED', painScore: 6 }, todayKey())
  // Makes sure that the injury was accepted, so a refused form doesn't look like an error in the
  // feed.
  expect(await call('POST', '/injuries', injuryPayload(knee))).toMatchObject({ code: 200 })
  const feed = await (await fetch(`${service.url}/api/calendar/${token}.ics`)).text()
  expect(feed.match(/SUMMARY:.*/g)).toEqual(['SUMMARY:今天不练 · 河边跑', 'SUMMARY:河边跑'])
})
