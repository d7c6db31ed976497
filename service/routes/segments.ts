import type { BoardPeriod, SegmentAttempt, SegmentReviewItem } from '../../src/lib/api/segments.ts'
import { oneOf } from '../../src/lib/checks.ts'
import { fail, ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { addMessage } from '../discussion/messages.ts'
import { beginDiscussions } from '../discussion/written.ts'
import { notify } from '../notices.ts'
import { people } from '../people.ts'
import { toPoint } from '../runs/city.ts'
import { runnerOfActivity } from '../runs/lives.ts'
import { livesRead } from '../segments/beforehand.ts'
import { boardOf, describe, speedOf, standingOn } from '../segments/boards.ts'
import { drivesOf, effortsOf, usualCourse, type Effort } from '../segments/efforts.ts'
import { fitnessOf } from '../segments/fitness.ts'
import { createSegment, findTogether } from '../segments/making.ts'
import { hasJoined, join, knows, leave, nameFor, viewerOf } from '../segments/members.ts'
import {
  comment,
  commentsIn,
  deleteComment,
  isTag,
  nameIn,
  namesIn,
  propose,
  setTag,
  tagsOf,
  vote,
} from '../segments/names.ts'
import { apart } from '../segments/paths.ts'
import { feedFor, highlightsOf, momentsOf, noticesFor } from '../segments/results.ts'
import { heldBy, isReported, review, reviewOf } from '../segments/reviews.ts'
import { segments, segmentWithId, type Segment } from '../segments/segments.ts'
import { attemptTrack } from '../segments/tracks.ts'
import { addZone, deleteZone, suggestZones, zonesOf } from '../segments/zones.ts'
import { userOf } from '../sessions.ts'
import { standingCard } from '../talk/cards.ts'
import { looksAfter, teamsOf } from '../teams/teams.ts'
import { ownActivity } from '../training/caller.ts'
import { worldPart } from '../world.ts'

const FEED_DAYS = 14
const REPORT_DAYS = 7
const MOST_HIGHLIGHTS = 30
const WEEK = 7 * 86_400_000

/** A team of the caller's own; undefined where the call names none, null where it names another */
function teamNamed(c: ServiceContext, id: unknown = c.req.query('teamId')) {
  if (id === undefined || id === null || id === '') return undefined
  return teamsOf(c.get('world'), userOf(c)).find((team) => team.id === Number(id)) ?? null
}

const segmentNamed = (c: ServiceContext): Segment | undefined =>
  segmentWithId(c.get('world'), Number(c.req.param('segmentId')))

/** By team and segment: when it was last recommended */
const recommended = worldPart('recommended-segments', () => new Map<string, number>())

const routes: Routes = (api) => {
  // ---- Where nothing is found ----

  api.get('/segments/privacy-zones', (c) => ok(c, zonesOf(c.get('world'), userOf(c))))
  api.get('/segments/privacy-zones/suggestions', (c) => ok(c, suggestZones(c.get('world'), userOf(c))))
  api.post('/segments/privacy-zones', async (c) => {
    const fault = addZone(c.get('world'), userOf(c), await c.req.json())
    return fault ? refuse(c, fault) : ok(c, zonesOf(c.get('world'), userOf(c)))
  })
  api.delete('/segments/privacy-zones/:zoneId{[0-9]+}', (c) => {
    deleteZone(c.get('world'), userOf(c), Number(c.req.param('zoneId')))
    return ok(c, zonesOf(c.get('world'), userOf(c)))
  })

  // ---- Who was faster ----

  api.use('/segments/*', async (c, next) => {
    await livesRead(c.get('world'))
    await next()
  })
  api.get('/segments', (c) => {
    const [world, team] = [c.get('world'), teamNamed(c)]
    const viewer = viewerOf(world, userOf(c), team)
    const { latitude, longitude, radiusKm } = c.req.query()
    const centre = latitude && longitude ? toPoint([Number(longitude), Number(latitude)]) : null
    const reach = Number(radiusKm ?? 5) * 1000
    const found = segments(world)
      .filter(({ way }) => !centre || way.points.some((point) => apart(point, centre) <= reach))
      .map((segment) => describe(world, segment, viewer))
      // A team's are those that it found, and those that somebody of it ran.
      .filter(({ sourceTeamId, validResultCount }) => !team || sourceTeamId === team.id || validResultCount)
    return ok(c, found)
  })
  api.post('/segments', async (c) => {
    const [world, userId] = [c.get('world'), userOf(c)]
    const made = createSegment(world, userId, await c.req.json())
    return typeof made === 'string' ? refuse(c, made) : ok(c, describe(world, made, viewerOf(world, userId)))
  })
  // Who ran where is found whenever it is asked for.
  api.post('/segments/refresh', (c) => ok(c))
  api.post('/segments/discover-group-run', async (c) => {
    const { teamId, activityIds } = await c.req.json()
    const team = teamNamed(c, teamId)
    if (!team) return refuse(c, 'member-not-in-team')
    const ids = Array.isArray(activityIds) ? activityIds.filter(Number.isSafeInteger) : []
    return ok(c, findTogether(c.get('world'), team, ids))
  })

  // ---- What changed ----

  api.get('/segments/feed', (c) => {
    const days = Number(c.req.query('days')) || FEED_DAYS
    return ok(c, feedFor(c.get('world'), viewerOf(c.get('world'), userOf(c), teamNamed(c)), days))
  })
  api.get('/segments/feed/mine', (c) => ok(c, noticesFor(c.get('world'), userOf(c), FEED_DAYS)))
  api.get('/segments/weekly-report', (c) => ok(c, noticesFor(c.get('world'), userOf(c), REPORT_DAYS)))
  api.get('/segments/fitness', (c) => ok(c, fitnessOf(c.get('world'), userOf(c))))
  api.get('/segments/moments', (c) => {
    const activity = ownActivity(c, c.req.query('trainResultId'))
    if (!activity) return fail(c, 404, 'train-result-not-found')
    return ok(c, momentsOf(c.get('world'), userOf(c), activity))
  })
  api.get('/segments/highlights', (c) => {
    const most = Number(c.req.query('limit')) || MOST_HIGHLIGHTS
    return ok(c, highlightsOf(c.get('world'), viewerOf(c.get('world'), userOf(c), teamNamed(c)), most))
  })

  // ---- One segment ----

  const path = '/segments/:segmentId{[0-9]+}'
  api.use(`${path}/*`, async (c, next) => (segmentNamed(c) ? next() : refuse(c, 'segment-not-found')))

  api.post(`${path}/join`, async (c) => {
    const { representedTeamId } = await c.req.json()
    const team = teamNamed(c, representedTeamId)
    if (team === null) return refuse(c, 'member-not-in-team')
    join(c.get('world'), segmentNamed(c)!, userOf(c), team?.id ?? null)
    return ok(c)
  })
  api.delete(`${path}/join`, (c) => {
    leave(c.get('world'), segmentNamed(c)!, userOf(c))
    return ok(c)
  })
  api.get(`${path}/leaderboard`, (c) => {
    const team = teamNamed(c)
    if (team === null) return refuse(c, 'member-not-in-team')
    const viewer = viewerOf(c.get('world'), userOf(c), team)
    const { period, distance, direction } = c.req.query()
    return ok(
      c,
      boardOf(c.get('world'), segmentNamed(c)!, viewer, {
        period: oneOf<BoardPeriod>(['WEEK', 'MONTH', 'YEAR'], period) ?? 'ALL',
        distance: Number(distance) || null,
        direction: direction === 'BACKWARD' ? 'BACKWARD' : 'FORWARD',
      }),
    )
  })
  api.get(`${path}/my-attempts`, (c) => {
    const segment = segmentNamed(c)!
    const attempts = effortsOf(c.get('world'), userOf(c), usualCourse(segment))
    return ok(
      c,
      attempts
        .filter((effort) => !heldBy(c.get('world'), usualCourse(segment), effort, () => 0))
        .map(({ run, startedAt, millis, reps }): SegmentAttempt => ({
          trainResultId: run?.activity.item.trainResult.id ?? null,
          startedAt: new Date(startedAt).toISOString(),
          elapsedMillis: millis,
          repMillis: segment.kind === 'HILL' ? [...reps] : null,
        })),
    )
  })

  /** What a run came to there, on foot first, if the caller may see it */
  const attemptsNamed = (c: ServiceContext): Effort[] => {
    const trainResultId = Number(c.req.param('trainResultId'))
    const [world, userId, owner] = [c.get('world'), userOf(c), runnerOfActivity(trainResultId)]
    const segment = segmentNamed(c)!
    if (!people(world).has(owner) || !knows(viewerOf(world, userId), owner)) return []
    if (owner !== userId && !hasJoined(world, segment, owner)) return []
    const course = usualCourse(segment)
    const ways = segment.back ? [course, { ...course, direction: 'BACKWARD' as const }] : [course]
    return [effortsOf, drivesOf]
      .flatMap((read) => ways.flatMap((way) => read(world, owner, way)))
      .filter(({ run }) => run?.activity.item.trainResult.id === trainResultId)
  }
  const attemptNamed = (c: ServiceContext) => attemptsNamed(c).at(0)

  api.get(`${path}/attempts/:trainResultId{[0-9]+}/track`, (c) => {
    const attempt = attemptNamed(c)
    return attempt ? ok(c, attemptTrack(segmentNamed(c)!, attempt)) : refuse(c, 'segment-attempt-not-found')
  })

  // ---- What is looked into ----

  api.get(`${path}/reviews`, (c) => {
    const [world, team, segment] = [c.get('world'), teamNamed(c), segmentNamed(c)!]
    if (!team || !looksAfter(team, userOf(c))) return refuse(c, 'team-admin-required')
    const [viewer, course] = [viewerOf(world, userOf(c), team), usualCourse(segment)]
    const { ranked, held } = standingOn(world, course, viewer)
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

  const reviewed = `${path}/reviews/:trainResultId{[0-9]+}`
  api.use(`${reviewed}/*`, async (c, next) =>
    attemptNamed(c) ? next() : refuse(c, 'segment-attempt-not-found'),
  )
  const isOwn = (c: ServiceContext) => attemptNamed(c)!.userId === userOf(c)
  const change = (c: ServiceContext, what: Parameters<typeof review>[3], attempt = attemptNamed(c)!) =>
    review(c.get('world'), segmentNamed(c)!, attempt, what)

  api.post(`${reviewed}/report`, async (c) => {
    const { teamId, reason } = await c.req.json()
    const [world, team] = [c.get('world'), teamNamed(c, teamId)]
    if (!team?.members.has(attemptNamed(c)!.userId)) return refuse(c, 'member-not-in-team')
    const known = reviewOf(world, segmentNamed(c)!, attemptNamed(c)!)?.status
    // What a manager took down stays down.
    if (isOwn(c) || known === 'REVOKED' || known === 'APPEALED') return refuse(c, 'segment-attempt-not-found')
    const text = typeof reason === 'string' ? reason.slice(0, 200) : null
    change(c, { status: 'REPORTED', teamId: team.id, reason: text })
    for (const [userId, role] of team.members) {
      if (role === 'MEMBER') continue
      const { name } = segmentNamed(c)!
      notify(world, userId, {
        type: 'TEAM_SEGMENT',
        title: '赛段成绩待核查',
        senderId: userOf(c),
        content: { teamId: team.id, actorId: userOf(c), text: `「${name}」上有一条成绩被反馈异常` },
      })
    }
    return ok(c)
  })
  api.post(`${reviewed}/appeal`, (c) => {
    if (!isOwn(c)) return refuse(c, 'not-authorized')
    change(c, { status: 'APPEALED' }, attemptsNamed(c).at(-1))
    return ok(c)
  })
  api.post(`${reviewed}/confirm`, (c) => {
    if (!isOwn(c)) return refuse(c, 'not-authorized')
    change(c, { confirmedAt: c.get('world').now().getTime() })
    return ok(c)
  })
  api.post(`${reviewed}/decide`, async (c) => {
    const { teamId, approve } = await c.req.json()
    const team = teamNamed(c, teamId)
    if (!team || !looksAfter(team, userOf(c)) || !team.members.has(attemptNamed(c)!.userId))
      return refuse(c, 'team-admin-required')
    const [world, segment] = [c.get('world'), segmentNamed(c)!]
    const attempts = attemptsNamed(c)
    const doubted =
      attempts.find((one) => isReported(world, segment, one)) ??
      attempts.find((one) => heldBy(world, usualCourse(segment), one, () => 0))
    change(c, { status: approve === true ? 'APPROVED' : 'REVOKED' }, doubted)
    return ok(c)
  })

  // ---- What is said of it ----

  api.get(`${path}/tags`, (c) => ok(c, tagsOf(c.get('world'), segmentNamed(c)!, userOf(c))))
  api.put(`${path}/tags`, async (c) => {
    const { tag, on } = await c.req.json()
    const [world, segment, userId] = [c.get('world'), segmentNamed(c)!, userOf(c)]
    if (!isTag(tag)) return refuse(c, 'segment-tag-invalid')
    if (!effortsOf(world, userId, usualCourse(segment)).length) return refuse(c, 'segment-not-run')
    setTag(world, segment, userId, tag, on === true)
    return ok(c, tagsOf(world, segment, userId))
  })

  api.get(`${path}/names`, (c) => {
    const team = teamNamed(c)
    return team
      ? ok(c, namesIn(c.get('world'), segmentNamed(c)!, team, userOf(c)))
      : refuse(c, 'member-not-in-team')
  })
  api.post(`${path}/names`, async (c) => {
    const { teamId, name } = await c.req.json()
    const [world, segment, team] = [c.get('world'), segmentNamed(c)!, teamNamed(c, teamId)]
    if (!team) return refuse(c, 'member-not-in-team')
    const fault = propose(world, segment, team, userOf(c), name)
    return fault ? refuse(c, fault) : ok(c, namesIn(world, segment, team, userOf(c)))
  })
  api.post(`${path}/names/:nameId{[0-9]+}/vote`, async (c) => {
    const { teamId, on } = await c.req.json()
    const [world, segment, team] = [c.get('world'), segmentNamed(c)!, teamNamed(c, teamId)]
    if (!team) return refuse(c, 'member-not-in-team')
    return vote(world, segment, team, userOf(c), Number(c.req.param('nameId')), on === true)
      ? ok(c, namesIn(world, segment, team, userOf(c)))
      : refuse(c, 'segment-name-not-found')
  })

  api.get(`${path}/comments`, (c) => {
    const team = teamNamed(c)
    return team
      ? ok(c, commentsIn(c.get('world'), segmentNamed(c)!, team, userOf(c)))
      : refuse(c, 'member-not-in-team')
  })
  api.post(`${path}/comments`, async (c) => {
    const { teamId, body } = await c.req.json()
    const [world, segment, team] = [c.get('world'), segmentNamed(c)!, teamNamed(c, teamId)]
    if (!team) return refuse(c, 'member-not-in-team')
    return comment(world, segment, team, userOf(c), body)
      ? ok(c, commentsIn(world, segment, team, userOf(c)))
      : refuse(c, 'segment-comment-invalid')
  })
  api.delete(`${path}/comments/:commentId{[0-9]+}`, (c) => {
    const [world, segment, team] = [c.get('world'), segmentNamed(c)!, teamNamed(c)]
    if (!team) return refuse(c, 'member-not-in-team')
    return deleteComment(world, segment, team, userOf(c), Number(c.req.param('commentId')))
      ? ok(c, commentsIn(world, segment, team, userOf(c)))
      : refuse(c, 'segment-comment-not-found')
  })

  api.post('/team/:teamId{[0-9]+}/segments/:segmentId{[0-9]+}/recommend', (c) => {
    const [world, segment, team] = [c.get('world'), segmentNamed(c), teamNamed(c, c.req.param('teamId'))]
    if (!team) return refuse(c, 'member-not-in-team')
    if (!segment) return refuse(c, 'segment-not-found')
    const [key, now] = [`${team.id}:${segment.id}`, world.now().getTime()]
    if (now - (recommended(world).get(key) ?? -Infinity) < WEEK)
      return refuse(c, 'segment-recently-recommended')
    recommended(world).set(key, now)
    const highlight = highlightsOf(world, viewerOf(world, userOf(c), team), Infinity).find(
      (one) => one.segment.id === segment.id,
    )
    beginDiscussions(world)
    addMessage(world, {
      teamId: team.id,
      authorId: userOf(c),
      createdAt: world.now().toISOString(),
      kind: 'SEGMENT_PB',
      segmentPb: {
        ...standingCard(world, segment.id, userOf(c), team)!,
        recommended: true,
        teamRunners: highlight?.teamRunners,
        teamRecentRuns: highlight?.recentRuns,
      },
    })
    const who = nameFor(world, viewerOf(world, userOf(c), team), userOf(c))
    const text = `${who} 推荐了赛段「${nameIn(world, segment, team) ?? segment.name}」`
    for (const userId of team.members.keys())
      notify(world, userId, {
        type: 'TEAM_SEGMENT',
        title: '推荐赛段',
        senderId: userOf(c),
        content: { teamId: team.id, actorId: userOf(c), text },
      })
    return ok(c)
  })
}

export default routes
