/*
 * Serves the caller's usual routes, training spots, places for planned sessions and race courses,
 * and the routes and footprints of a team. The requests that stand for the coach's work wait for
 * `THINKING_MS` before they answer. For routes, spots and sessions, the analysis only reports
 * whether it succeeded, and the same function that serves the matching GET then makes the answer,
 * so both have one form.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { gpxName, parseGpx } from '../places/gpx.ts'
import { addCourse, coursesOf, deleteCourse, previewCourse } from '../places/race-courses.ts'
import { pickPlace, placeOfSession } from '../places/session-place.ts'
import { analyzeSpots, spotsOverview } from '../places/spots.ts'
import { footprintsOf, teamRoutes } from '../places/team-routes.ts'
import { analyzeRoute, commonRoutes, describeRoute, routeDetail } from '../places/run-routes.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { membersOnly, ownTeam } from '../teams/team-access.ts'
import { ownDiary } from '../training/own-diary.ts'

/** How long the coach takes for an answer */
const THINKING_MS = 600
/**
 * In bytes. A file of exactly this size is still accepted.
 */
const LARGEST_FILE = 20_000_000

/** The caller's usual routes, places to train at, and race courses; also the routes of a team */
const routes: Routes = (api) => {
  // ---- Routes that are run again and again ----

  const requestedRoute = (c: ServiceContext) =>
    commonRoutes(c.get('world'), userIdOf(c)).find(({ key }) => key === c.req.param('key'))

  api.get('/routes/mine', (c) => ok(c, commonRoutes(c.get('world'), userIdOf(c)).map(describeRoute)))
  api.get('/routes/mine/:key', (c) => {
    const route = requestedRoute(c)
    return route ? ok(c, routeDetail(c.get('world'), userIdOf(c), route)) : refuse(c, 'route-not-found')
  })
  api.post('/routes/mine/:key/analyze', async (c) => {
    // The route is looked up before the pause, so an unknown key is refused without the wait.
    const [world, userId, route] = [c.get('world'), userIdOf(c), requestedRoute(c)]
    if (!route) return refuse(c, 'route-not-found')
    await pause(THINKING_MS)
    return analyzeRoute(world, userId, route)
      ? ok(c, routeDetail(world, userId, route))
      : refuse(c, 'route-not-enough-data')
  })

  // ---- Places to train at ----

  api.get('/routes/spots', (c) => ok(c, spotsOverview(c.get('world'), userIdOf(c))))
  // The overview is read after `analyzeSpots`, so that it can show what the analysis has just
  // found.
  api.post('/routes/spots/analyze', async (c) => {
    await pause(THINKING_MS)
    return analyzeSpots(c.get('world'), userIdOf(c))
      ? ok(c, spotsOverview(c.get('world'), userIdOf(c)))
      : refuse(c, 'spots-not-enough-data')
  })

  const session = '/routes/sessions/:trainSetId{[0-9]+}'
  // Searches the caller's own diary only, so the id of somebody else's session is answered like an
  // unknown one.
  const requestedSession = (c: ServiceContext) =>
    ownDiary(c).trainSets.find(({ id }) => id === Number(c.req.param('trainSetId')))
  api.get(session, (c) => {
    const planned = requestedSession(c)
    return planned ? ok(c, placeOfSession(c.get('world'), planned)) : refuse(c, 'train-set-not-found')
  })
  api.post(`${session}/suggest`, async (c) => {
    const planned = requestedSession(c)
    if (!planned) return refuse(c, 'train-set-not-found')
    await pause(THINKING_MS)
    // `pickPlace` has to come first: `placeOfSession` reads the place for the same session
    // afterwards. A falsy result means that there was nothing to choose from.
    return pickPlace(c.get('world'), userIdOf(c), planned)
      ? ok(c, placeOfSession(c.get('world'), planned))
      : refuse(c, 'session-place-no-candidates')
  })

  // ---- Race courses ----

  api.get('/routes/race-courses', (c) => ok(c, coursesOf(c.get('world'), userIdOf(c))))
  api.post('/routes/race-courses', async (c) => {
    const form = await c.req.formData()
    const file = form.get('file')
    // `form.get` gives null for a missing field and a string for plain text; `instanceof` turns
    // both away before the size is read.
    if (!(file instanceof File) || file.size > LARGEST_FILE) return refuse(c, 'race-course-invalid')
    const text = await file.text()
    const given = form.get('raceName')
    // The first name that isn't empty wins: the one typed in, the one inside the file, then the
    // file's own name. With a blank `raceName` and no name inside, 'Lake10.GPX' becomes 'Lake10'.
    const raceName =
      (typeof given === 'string' && given.trim()) || gpxName(text) || file.name.replace(/\.gpx$/i, '')
    const added = addCourse(c.get('world'), userIdOf(c), raceName, parseGpx(text))
    // `addCourse` returns either the course or, as text, the reason for refusing it.
    return typeof added === 'string' ? refuse(c, added) : ok(c, added)
  })
  const course = '/routes/race-courses/:courseId{[0-9]+}'
  api.delete(course, (c) =>
    deleteCourse(c.get('world'), userIdOf(c), Number(c.req.param('courseId')))
      ? ok(c)
      : refuse(c, 'race-course-not-found'),
  )
  api.post(`${course}/analyze`, async (c) => {
    // Here the pause comes before the lookup, so an unknown course takes just as long to be
    // refused.
    await pause(THINKING_MS)
    const read = previewCourse(c.get('world'), userIdOf(c), Number(c.req.param('courseId')))
    return read ? ok(c, read) : refuse(c, 'race-course-not-found')
  })

  // ---- A team's routes ----

  api.get('/team/:teamId{[0-9]+}/routes', membersOnly, (c) =>
    ok(c, teamRoutes(c.get('world'), ownTeam(c)!, userIdOf(c))),
  )
  // `membersOnly` runs before the handler here and on the route above, which is why the result of
  // `ownTeam` is used without a check.
  api.get('/team/:teamId{[0-9]+}/footprints', membersOnly, (c) =>
    ok(c, footprintsOf(c.get('world'), ownTeam(c)!, userIdOf(c))),
  )
}

export default routes
