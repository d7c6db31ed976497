import { setTimeout as pause } from 'node:timers/promises'
import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { gpxName, readGpx } from '../places/gpx.ts'
import { addCourse, coursesOf, deleteCourse, previewCourse } from '../places/race-courses.ts'
import { pickPlace, placeOfSession } from '../places/session-place.ts'
import { readSpots, spotsOverview } from '../places/spots.ts'
import { footprintsOf, teamWays } from '../places/team-ways.ts'
import { commonWays, describeWay, readWay, wayDetail } from '../places/ways.ts'
import { userOf } from '../sessions.ts'
import { members, ownTeam } from '../teams/caller.ts'
import { ownDiary } from '../training/caller.ts'

/** The coach looks at the ways for a moment. */
const THINKING_MS = 600
const LARGEST_FILE = 20_000_000

/** Where somebody runs, and where to run next */
const routes: Routes = (api) => {
  // ---- Ways run again and again ----

  const wayNamed = (c: ServiceContext) =>
    commonWays(c.get('world'), userOf(c)).find(({ key }) => key === c.req.param('key'))

  api.get('/routes/mine', (c) => ok(c, commonWays(c.get('world'), userOf(c)).map(describeWay)))
  api.get('/routes/mine/:key', (c) => {
    const way = wayNamed(c)
    return way ? ok(c, wayDetail(c.get('world'), userOf(c), way)) : refuse(c, 'route-not-found')
  })
  api.post('/routes/mine/:key/analyze', async (c) => {
    const [world, userId, way] = [c.get('world'), userOf(c), wayNamed(c)]
    if (!way) return refuse(c, 'route-not-found')
    await pause(THINKING_MS)
    return readWay(world, userId, way)
      ? ok(c, wayDetail(world, userId, way))
      : refuse(c, 'route-not-enough-data')
  })

  // ---- Places to train at ----

  api.get('/routes/spots', (c) => ok(c, spotsOverview(c.get('world'), userOf(c))))
  api.post('/routes/spots/analyze', async (c) => {
    await pause(THINKING_MS)
    return readSpots(c.get('world'), userOf(c))
      ? ok(c, spotsOverview(c.get('world'), userOf(c)))
      : refuse(c, 'spots-not-enough-data')
  })

  const session = '/routes/sessions/:trainSetId{[0-9]+}'
  const sessionNamed = (c: ServiceContext) =>
    ownDiary(c).trainSets.find(({ id }) => id === Number(c.req.param('trainSetId')))
  api.get(session, (c) => {
    const planned = sessionNamed(c)
    return planned ? ok(c, placeOfSession(c.get('world'), planned)) : refuse(c, 'train-set-not-found')
  })
  api.post(`${session}/suggest`, async (c) => {
    const planned = sessionNamed(c)
    if (!planned) return refuse(c, 'train-set-not-found')
    await pause(THINKING_MS)
    return pickPlace(c.get('world'), userOf(c), planned)
      ? ok(c, placeOfSession(c.get('world'), planned))
      : refuse(c, 'session-place-no-candidates')
  })

  // ---- Races to come ----

  api.get('/routes/race-courses', (c) => ok(c, coursesOf(c.get('world'), userOf(c))))
  api.post('/routes/race-courses', async (c) => {
    const form = await c.req.formData()
    const file = form.get('file')
    if (!(file instanceof File) || file.size > LARGEST_FILE) return refuse(c, 'race-course-invalid')
    const text = await file.text()
    const given = form.get('raceName')
    const raceName =
      (typeof given === 'string' && given.trim()) || gpxName(text) || file.name.replace(/\.gpx$/i, '')
    const added = addCourse(c.get('world'), userOf(c), raceName, readGpx(text))
    return typeof added === 'string' ? refuse(c, added) : ok(c, added)
  })
  const course = '/routes/race-courses/:courseId{[0-9]+}'
  api.delete(course, (c) =>
    deleteCourse(c.get('world'), userOf(c), Number(c.req.param('courseId')))
      ? ok(c)
      : refuse(c, 'race-course-not-found'),
  )
  api.post(`${course}/analyze`, async (c) => {
    await pause(THINKING_MS)
    const read = previewCourse(c.get('world'), userOf(c), Number(c.req.param('courseId')))
    return read ? ok(c, read) : refuse(c, 'race-course-not-found')
  })

  // ---- A team's ----

  api.get('/team/:teamId{[0-9]+}/routes', members, (c) =>
    ok(c, teamWays(c.get('world'), ownTeam(c)!, userOf(c))),
  )
  api.get('/team/:teamId{[0-9]+}/footprints', members, (c) =>
    ok(c, footprintsOf(c.get('world'), ownTeam(c)!, userOf(c))),
  )
}

export default routes
