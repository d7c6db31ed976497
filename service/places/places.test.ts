/*
 * Exercises the suggestions, team footprints and race courses over HTTP-style requests. Each test
 * starts its own service and asks as one sample person, so a moved clock or an added course stays
 * within that test. Expectations rest on response data, not on the modules behind it.
 */
import { expect, test } from 'vitest'
import type { RaceCourse, SessionPlace, TeamFootprints } from '../../src/lib/api/routes.ts'
import { haversineMeters } from '../../src/maps/distance.ts'
import { decodePolyline } from '../../src/maps/polyline.ts'
import { mondayOf, shiftDateKey, todayKey } from '../../src/lib/time.ts'
import type { ScheduleData } from '../../src/lib/api/records.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'

test('for repetitions a track is suggested, for an easy run a route', async () => {
  const runner = clientFor(await startOwnService(), 'runner')
  const today = todayKey()
  const range = `dateFrom=${today}&dateTo=${shiftDateKey(today, 28)}`
  const { soloTrainSets } = (await runner<ScheduleData>('GET', `/schedule/query?${range}`)).data!
  // Finds the planned session by its name, has the service choose places for it and returns the
  // first pick, which is the preferred one.
  const placeOf = async (name: RegExp) => {
    const session = soloTrainSets.find(({ details }) => name.test(details?.name ?? ''))!
    const { data } = await runner<SessionPlace>('POST', `/routes/sessions/${session.id}/suggest`)
    return data!.picks[0]!
  }
  expect(await placeOf(/^\d+ × \d+ 米/)).toMatchObject({ kind: 'TRACK', name: '市体育场' })
  expect((await placeOf(/有氧跑/)).kind).toBe('ROUTE')
})

test('no line on a team’s map starts or ends near the runner’s home', async () => {
  const service = await startOwnService()
  const runner = clientFor(service, 'runner')
  // On a Monday morning, the week's map would still be empty.
  const sunday = shiftDateKey(mondayOf(todayKey()), -1)
  await runner('POST', '/sample/clock', { to: `${sunday}T20:00+08:00` })
  const { lines } = (await runner<TeamFootprints>('GET', '/team/501/footprints')).data!
  const { trainResults } = (
    await runner<ScheduleData>('GET', `/schedule/query?dateFrom=${mondayOf(sunday)}&dateTo=${sunday}`)
  ).data!
  // The first point of a run's own line stands for home; slice keeps an empty line from adding
  // undefined.
  const homes = trainResults.flatMap(({ summary }) => decodePolyline(summary?.routePolyline).slice(0, 1))
  const ends = lines.flatMap((line) => [decodePolyline(line)[0]!, decodePolyline(line).at(-1)!])
  // Without this, an empty map would pass, since the loops below would compare nothing.
  expect(ends.length).toBeGreaterThan(0)
  for (const home of homes) for (const end of ends) expect(haversineMeters(home, end)).toBeGreaterThan(150)
})

test('a GPX file becomes a course with its climbs; anything else is refused', async () => {
  const runner = clientFor(await startOwnService(), 'veteran')
  const points = Array.from({ length: 61 }, (_, at) => {
    // Height stays at 10 m up to point 20, gains 3 m per point up to 70 m at point 40, then stays
    // level. With points about 100 m apart, that is a 3% climb from km 2 to km 4.
    const height = 10 + Math.max(0, Math.min(at, 40) - 20) * 3
    return `<trkpt lat="${30.8 + at * 0.0009}" lon="117.4"><ele>${height}</ele></trkpt>`
  })
  const send = (text: string) => {
    const form = new FormData()
    form.append('file', new File([text], '山道.gpx'))
    return runner<RaceCourse>('POST', '/routes/race-courses', form)
  }
  const { data: course } = await send(`<gpx><trk><trkseg>${points.join('')}</trkseg></trk></gpx>`)
  expect(course).toMatchObject({ raceName: '山道', distanceKm: 6, gainM: 60, lossM: 0 })
  expect(course!.sections.map(({ kind }) => kind)).toEqual(['FLAT', 'UP', 'FLAT'])
  expect((await send('not a course')).msg).toBe('race-course-invalid')
})
