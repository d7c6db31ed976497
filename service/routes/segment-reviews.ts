/*
 * Lets runners report, appeal or confirm efforts on a segment, and lets team managers list and
 * decide them. Two middlewares prepare the way: requireSegment for the segment, then a check that
 * the attempt in the path exists, on which the later non-null assertions rest. Every change goes
 * through one helper into saveEffortReview, and the handlers read the stored status back to see
 * which steps are still open.
 */
import type { SegmentReviewItem } from '../../src/lib/api/segments.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { notify } from '../notices.ts'
import { effortsToReview, speedOf } from '../segments/boards.ts'
import {
  SEGMENT_PATH,
  requestedTeam,
  requestedSegment,
  requireSegment,
  requestedAttempt,
} from '../segments/segment-access.ts'
import { nameFor, viewerOf } from '../segments/members.ts'
import { nameIn } from '../segments/names.ts'
import { isDecided, reviewOf, saveEffortReview } from '../segments/reviews.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { managesTeam } from '../teams/teams.ts'

/** Efforts that were reported or held back, on which managers decide */
const routes: Routes = (api) => {
  api.use(`${SEGMENT_PATH}/*`, requireSegment)

  api.get(`${SEGMENT_PATH}/reviews`, (c) => {
    const [world, team, segment] = [c.get('world'), requestedTeam(c), requestedSegment(c)!]
    // Without a team there is nobody to manage it, so a missing team gets the same refusal as a
    // caller who isn't a manager.
    if (!team || !managesTeam(team, userIdOf(c))) return refuse(c, 'team-admin-required')
    const viewer = viewerOf(world, userIdOf(c), team)
    return ok(
      c,
      effortsToReview(world, segment, team).map(({ course, effort, status }): SegmentReviewItem => ({
        trainResultId: effort.run!.activity.item.trainResult.id,
        displayName: nameFor(world, viewer, effort.userId),
        elapsedMillis: effort.millis,
        distanceMeters: course.distance,
        status,
        reason: reviewOf(world, segment, effort)?.reason ?? null,
        speedKmh: speedOf(course, effort),
      })),
    )
  })

  const reviewed = `${SEGMENT_PATH}/reviews/:trainResultId{[0-9]+}`
  // Covers report, appeal, confirm and decide, but not the list above, which has no attempt in its
  // path.
  api.use(`${reviewed}/*`, async (c, next) =>
    requestedAttempt(c) ? next() : refuse(c, 'segment-attempt-not-found'),
  )
  const isOwn = (c: ServiceContext) => requestedAttempt(c)!.userId === userIdOf(c)
  // Each route passes only the review fields that it changes.
  const change = (c: ServiceContext, what: Parameters<typeof saveEffortReview>[3]) =>
    saveEffortReview(c.get('world'), requestedSegment(c)!, requestedAttempt(c)!, what)

  api.post(`${reviewed}/report`, async (c) => {
    const { teamId, reason } = await c.req.json()
    const [world, team] = [c.get('world'), requestedTeam(c, teamId)]
    // Tests the membership of the runner who made the effort, not of the caller. With no team the
    // optional chain gives undefined, which is refused too.
    if (!team?.members.has(requestedAttempt(c)!.userId)) return refuse(c, 'member-not-in-team')
    const known = reviewOf(world, requestedSegment(c)!, requestedAttempt(c)!)?.status
    // A rejected effort can't be reported again, even if its runner has appealed.
    if (isOwn(c) || known === 'REVOKED' || known === 'APPEALED') return refuse(c, 'segment-attempt-not-found')
    // The reason is optional: anything but a string is stored as null, and a longer text is cut to
    // its first 200 characters.
    const text = typeof reason === 'string' ? reason.slice(0, 200) : null
    change(c, { isReported: true, teamId: team.id, reason: text })
    // Notifies everyone in the team whose role is more than MEMBER, including the reporter if they
    // have such a role.
    for (const [userId, role] of team.members) {
      if (role === 'MEMBER') continue
      const name = nameIn(world, requestedSegment(c)!, team) ?? requestedSegment(c)!.name
      notify(world, userId, {
        type: 'TEAM_SEGMENT',
        title: '赛段成绩待核查',
        senderId: userIdOf(c),
        content: { teamId: team.id, actorId: userIdOf(c), text: `「${name}」上有一条成绩被反馈异常` },
      })
    }
    return ok(c)
  })
  api.post(`${reviewed}/appeal`, (c) => {
    if (!isOwn(c)) return refuse(c, 'not-authorized')
    // An accepted effort keeps its status, and the runner still gets a normal answer.
    const known = reviewOf(c.get('world'), requestedSegment(c)!, requestedAttempt(c)!)?.status
    // The page may not show yet that a manager has accepted it.
    if (known !== 'APPROVED') change(c, { status: 'APPEALED' })
    return ok(c)
  })
  api.post(`${reviewed}/confirm`, (c) => {
    if (!isOwn(c)) return refuse(c, 'not-authorized')
    change(c, { confirmedAt: c.get('world').now().getTime() })
    return ok(c)
  })
  api.post(`${reviewed}/decide`, async (c) => {
    const { teamId, approve } = await c.req.json()
    const team = requestedTeam(c, teamId)
    if (!team || !managesTeam(team, userIdOf(c)) || !team.members.has(requestedAttempt(c)!.userId))
      return refuse(c, 'team-admin-required')
    // A decision is final here: once isDecided holds, a second manager is refused and can't
    // overturn the first.
    if (isDecided(c.get('world'), requestedSegment(c)!, requestedAttempt(c)!))
      return refuse(c, 'segment-attempt-decided')
    // Only a literal true approves. A missing value or the string "true" revokes the effort.
    // Either way the report is settled in the same change.
    change(c, { status: approve === true ? 'APPROVED' : 'REVOKED', isReported: false })
    return ok(c)
  })
}

export default routes
