import type { SegmentReviewItem } from '../../src/lib/api/segments.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { notify } from '../notices.ts'
import { rankingOn, speedOf } from '../segments/boards.ts'
import {
  SEGMENT_PATH,
  requestedTeam,
  requestedSegment,
  requireSegment,
  requestedAttempts,
  requestedAttempt,
} from '../segments/segment-access.ts'
import { defaultCourse } from '../segments/efforts.ts'
import { nameFor, viewerOf } from '../segments/members.ts'
import { isReported, reviewOf, reviewStatusFor, saveEffortReview } from '../segments/reviews.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { managesTeam } from '../teams/teams.ts'

/** Efforts that were reported or held back, on which managers decide */
const routes: Routes = (api) => {
  api.use(`${SEGMENT_PATH}/*`, requireSegment)

  api.get(`${SEGMENT_PATH}/reviews`, (c) => {
    const [world, team, segment] = [c.get('world'), requestedTeam(c), requestedSegment(c)!]
    if (!team || !managesTeam(team, userIdOf(c))) return refuse(c, 'team-admin-required')
    const [viewer, course] = [viewerOf(world, userIdOf(c), team), defaultCourse(segment)]
    const { ranked, held } = rankingOn(world, course, viewer)
    const doubted = ranked.filter(
      (effort) => isReported(world, segment, effort) && reviewOf(world, segment, effort)?.teamId === team.id,
    )
    const queue = [
      ...doubted.map((effort) => ({ effort, status: 'REPORTED' as const })),
      ...held.filter(({ status }) => status !== 'REVOKED'),
    ]
    return ok(
      c,
      queue.map(({ effort, status }): SegmentReviewItem => ({
        trainResultId: effort.run!.activity.item.trainResult.id,
        displayName: nameFor(world, viewer, effort.userId),
        elapsedMillis: effort.millis,
        status,
        reason: reviewOf(world, segment, effort)?.reason ?? null,
        speedKmh: speedOf(course, effort),
      })),
    )
  })

  const reviewed = `${SEGMENT_PATH}/reviews/:trainResultId{[0-9]+}`
  api.use(`${reviewed}/*`, async (c, next) =>
    requestedAttempt(c) ? next() : refuse(c, 'segment-attempt-not-found'),
  )
  const isOwn = (c: ServiceContext) => requestedAttempt(c)!.userId === userIdOf(c)
  const change = (
    c: ServiceContext,
    what: Parameters<typeof saveEffortReview>[3],
    attempt = requestedAttempt(c)!,
  ) => saveEffortReview(c.get('world'), requestedSegment(c)!, attempt, what)

  api.post(`${reviewed}/report`, async (c) => {
    const { teamId, reason } = await c.req.json()
    const [world, team] = [c.get('world'), requestedTeam(c, teamId)]
    if (!team?.members.has(requestedAttempt(c)!.userId)) return refuse(c, 'member-not-in-team')
    const known = reviewOf(world, requestedSegment(c)!, requestedAttempt(c)!)?.status
    // A rejected effort can't be reported again, even if its runner has appealed.
    if (isOwn(c) || known === 'REVOKED' || known === 'APPEALED') return refuse(c, 'segment-attempt-not-found')
    const text = typeof reason === 'string' ? reason.slice(0, 200) : null
    change(c, { status: 'REPORTED', teamId: team.id, reason: text })
    for (const [userId, role] of team.members) {
      if (role === 'MEMBER') continue
      const { name } = requestedSegment(c)!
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
    change(c, { status: 'APPEALED' }, requestedAttempts(c).at(-1))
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
    const [world, segment] = [c.get('world'), requestedSegment(c)!]
    const attempts = requestedAttempts(c)
    const doubted =
      attempts.find((one) => isReported(world, segment, one)) ??
      attempts.find((one) => reviewStatusFor(world, defaultCourse(segment), one, () => 0))
    change(c, { status: approve === true ? 'APPROVED' : 'REVOKED' }, doubted)
    return ok(c)
  })
}

export default routes
