/*
 * Serves a team's training plan: managers create, edit and cancel sessions, while members join,
 * decline, choose a group, keep notes and query the schedule. Routes with a session in the address
 * go through `ofSession`, which looks up the session and its team for the caller before the
 * handler runs, so handlers only add checks for managers. Changes are made first and notices
 * follow only when they succeed. Helpers that can refuse a change return a code as text, which
 * becomes the response.
 */
import { isDateKey } from '../../src/lib/time.ts'
import { fail, ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import {
  notifyOfDecline,
  notifyOfSession,
  notifyOfWithdrawal,
  sessionSnapshot,
} from '../teams/session-notices.ts'
import { resultsOfTeam } from '../visibility/team-results.ts'
import { matchedRecords, withMemberProgress } from '../visibility/plan-progress.ts'
import { membersOnly, ownTeam } from '../teams/team-access.ts'
import { saveUsualPaces, usualPace } from '../teams/paces.ts'
import { notesOnSession, removeNote, saveNote } from '../teams/plan-notes.ts'
import {
  cancelForTeam,
  createTeamSession,
  declineTeamSession,
  editTeamSession,
  hasBeenRun,
  joinTeamSession,
  ownTeamSession,
  sessionsOfTeam,
} from '../teams/sessions.ts'
import { managesTeam, teamsOf } from '../teams/teams.ts'

/**
 * What `ownTeamSession` gives on success: the session together with its team. The handlers below
 * can use both without a null check.
 */
type Found = NonNullable<ReturnType<typeof ownTeamSession>>

/** Calls `answer` with the session in the address; 404 if it doesn't exist or the caller isn't in its team */
const ofSession =
  (answer: (c: ServiceContext, found: Found, userId: number) => Response | Promise<Response>) =>
  (c: ServiceContext) => {
    const found = ownTeamSession(c.get('world'), userIdOf(c), Number(c.req.param('id')))
    return found ? answer(c, found, userIdOf(c)) : fail(c, 404, 'trainset-not-found')
  }

/**
 * An empty body and the JSON value null both become {}, so callers can destructure the result.
 * Malformed JSON still throws.
 */
const bodyOf = async (c: ServiceContext) => JSON.parse((await c.req.text()) || '{}') ?? {}

/** A team's planned sessions, who comes to them, and the members' activities */
const routes: Routes = (api) => {
  api.get('/team/schedule/query', (c) => {
    const { teamId, dateFrom, dateTo, withPlanProgress, withResults } = c.req.query()
    const [world, userId] = [c.get('world'), userIdOf(c)]
    const team = teamsOf(world, userId).find(({ id }) => id === Number(teamId))
    // The team is sought only among the caller's own, so an unknown team and somebody else's get
    // the same refusal.
    if (!team) return refuse(c, 'member-not-in-team')
    if (!isDateKey(dateFrom) || !isDateKey(dateTo) || dateTo < dateFrom) return fail(c, 400, 'range-invalid')
    const sessions = sessionsOfTeam(world, team, dateFrom, dateTo)
    const teamTrainSets = withPlanProgress ? sessions.map(withMemberProgress(world, userId, team)) : sessions
    // Activities are included unless the request says exactly 'false'; leaving the parameter out
    // asks for them.
    const trainResults = withResults === 'false' ? [] : resultsOfTeam(world, userId, team, dateFrom, dateTo)
    return ok(c, { teamTrainSets, trainResults })
  })

  const ofTeam = '/team/:teamId{[0-9]+}/schedule'
  api.get(`${ofTeam}/locations`, membersOnly, (c) => {
    // The bounds span all years, as the dates are compared as text. A Set keeps the first
    // occurrence, so after reversing, the location of the last session leads: Track, Park, Park
    // becomes Park, Track. Sessions without a location add nothing.
    const sessions = sessionsOfTeam(c.get('world'), ownTeam(c)!, '0000', '9999').reverse()
    return ok(c, [...new Set(sessions.flatMap(({ details }) => details?.location || []))])
  })

  api.get(`${ofTeam}/pace-defaults`, membersOnly, (c) =>
    ok(c, usualPace(c.get('world'), ownTeam(c)!.id, c.req.query('zone') ?? '')),
  )

  // ---- For managers ----

  api.post('/team/schedule/trainset', async (c) => {
    // The team's id is in the body here, not in the address, so the body has to be read before
    // membership and role can be checked.
    const body = await bodyOf(c)
    const team = teamsOf(c.get('world'), userIdOf(c)).find(({ id }) => id === Number(body.teamId))
    if (!team) return refuse(c, 'member-not-in-team')
    if (!managesTeam(team, userIdOf(c))) return refuse(c, 'team-admin-required')
    const session = createTeamSession(c.get('world'), team, body)
    if (typeof session === 'string') return refuse(c, session)
    // Reached only when the session was created, so a refused one leaves neither new usual paces
    // nor notices.
    saveUsualPaces(c.get('world'), team.id, body.paceDefaults)
    notifyOfSession(c.get('world'), team, session, userIdOf(c))
    return ok(c, session)
  })
  const single = '/team/schedule/trainset/:id{[0-9]+}'
  api.put(
    single,
    ofSession(async (c, { team, session }, userId) => {
      if (!managesTeam(team, userId)) return refuse(c, 'team-admin-required')
      // Has to be taken before the edit. `notifyOfSession` gets it as the earlier state beside the
      // changed session, and a snapshot taken later could already hold the new values.
      const before = sessionSnapshot(c.get('world'), session)
      const body = await bodyOf(c)
      const changed = editTeamSession(c.get('world'), team, session, body)
      if (typeof changed === 'string') return refuse(c, changed)
      saveUsualPaces(c.get('world'), team.id, body.paceDefaults)
      notifyOfSession(c.get('world'), team, changed, userId, before)
      return ok(c, changed)
    }),
  )
  api.delete(
    single,
    ofSession((c, { team, session }, userId) => {
      if (!managesTeam(team, userId)) return refuse(c, 'team-admin-required')
      // A session that has been run can't be withdrawn any more, not even by a manager. This check
      // must come before the cancellation.
      if (hasBeenRun(c.get('world'), session)) return refuse(c, 'team-plan-already-run')
      cancelForTeam(c.get('world'), [session])
      notifyOfWithdrawal(c.get('world'), team, session, userId)
      return ok(c)
    }),
  )

  // ---- For every member ----

  const own = '/team/trainset/:id{[0-9]+}'
  // Turns the outcome of joining or declining into a response: a fault is a refusal code, null
  // means success and returns the session.
  const answerTo = (c: ServiceContext, { session }: Found, fault: string | null) =>
    fault ? refuse(c, fault) : ok(c, session)
  api.put(
    `${own}/join`,
    ofSession((c, found, userId) =>
      answerTo(c, found, joinTeamSession(c.get('world'), found.session, userId)),
    ),
  )
  api.put(
    `${own}/leave`,
    ofSession((c, found, userId) => {
      const fault = declineTeamSession(c.get('world'), found.session, userId)
      // A refused decline changes nothing worth reporting, so the notice is sent only without a
      // fault.
      if (!fault) notifyOfDecline(c.get('world'), found.team, found.session, userId)
      return answerTo(c, found, fault)
    }),
  )
  api.put(
    `${own}/group`,
    ofSession(async (c, found, userId) => {
      // Without a `userId` the caller chooses for themselves. The id is compared strictly, so the
      // text "12" counts as somebody else even for user 12, and then fails the member check if a
      // manager sent it.
      const { groupId, userId: chosenFor = userId } = await bodyOf(c)
      if (chosenFor !== userId && !managesTeam(found.team, userId)) return refuse(c, 'team-admin-required')
      if (!found.team.members.has(chosenFor)) return refuse(c, 'member-not-in-team')
      // True only when a manager places another member; managers who choose their own group count
      // as choosing for themselves.
      const isPut = chosenFor !== userId
      return answerTo(c, found, joinTeamSession(c.get('world'), found.session, chosenFor, groupId, { isPut }))
    }),
  )

  // `ofSession` reads only the session's id from this address. The team whose membership counts is
  // the one the session belongs to, not the `teamId` given here.
  const seen = `${ofTeam}/trainset/:id{[0-9]+}`
  api.get(
    `${seen}/matched-records`,
    ofSession((c, { team, session }, userId) => ok(c, matchedRecords(c.get('world'), userId, team, session))),
  )
  api.get(
    `${seen}/notes`,
    ofSession((c, { session }, userId) => ok(c, notesOnSession(c.get('world'), session.id, userId))),
  )
  // Being in the session's team is the whole condition, and `ofSession` has checked it by the time
  // this answers.
  api.get(
    `${seen}/notes/can-write`,
    ofSession((c) => ok(c, true)),
  )
  api.put(
    `${seen}/notes/mine`,
    ofSession(async (c, { session }, userId) => {
      const note = saveNote(c.get('world'), session.id, userId, (await bodyOf(c)).body)
      return typeof note === 'string' ? refuse(c, note) : ok(c, note)
    }),
  )
  api.delete(
    `${seen}/notes/mine`,
    ofSession((c, { session }, userId) => ok(c, removeNote(c.get('world'), session.id, userId))),
  )
}

export default routes
