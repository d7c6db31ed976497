/*
 * Lists segments, reports the news about them and lets a member recommend one to a team. The list
 * and news routes read the world through a viewer made from the caller and, where it matters, a
 * team. Recommending is the one route that changes something: it notes the time, posts a card in
 * the team's discussion and notifies the members. The noted time then blocks the same segment for
 * that team for a week.
 */
import { fail, ok, refuse, type Routes } from '../responses.ts'
import { addMessage } from '../discussion/messages.ts'
import { startSampleDiscussions } from '../discussion/sample-talks.ts'
import { notify } from '../notices.ts'
import { toPoint } from '../runs/city.ts'
import { segmentRecordFor } from '../segments/boards.ts'
import { afterPreparing, requestedSegment, requestedTeam } from '../segments/segment-access.ts'
import { fitnessOf } from '../segments/fitness.ts'
import { nameFor, viewerOf } from '../segments/members.ts'
import { nameIn } from '../segments/names.ts'
import { distanceBetween } from '../segments/paths.ts'
import { feedFor, highlightsOf, momentsOf, noticesFor } from '../segments/results.ts'
import { segments } from '../segments/segments.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { segmentRankCard } from '../talk/cards.ts'
import { ownActivity } from '../training/own-diary.ts'
import { worldPart } from '../world.ts'

/**
 * The defaults for days and limit also apply when the query value is zero or not a number: "0"
 * gives 14 days, "3" gives 3.
 */
const FEED_DAYS = 14
const REPORT_DAYS = 7
const MAX_HIGHLIGHTS = 30
const WEEK = 7 * 86_400_000

/** When each segment was last recommended to a team, by the ids of both */
const recommended = worldPart('recommended-segments', () => new Map<string, number>())

/** All segments, and what happened on them */
const routes: Routes = (api) => {
  api.use('/segments/*', afterPreparing)
  api.get('/segments', (c) => {
    const [world, team] = [c.get('world'), requestedTeam(c)]
    const viewer = viewerOf(world, userIdOf(c), team)
    const { latitude, longitude, radiusKm } = c.req.query()
    // Points take the longitude first. Both values are still strings when tested, so a coordinate
    // of "0" counts as given. Without both, no segment is left out for its distance.
    const centre = latitude && longitude ? toPoint([Number(longitude), Number(latitude)]) : null
    // Kilometres to metres: without a radius 5 becomes 5000, and "2" becomes 2000.
    const reach = Number(radiusKm ?? 5) * 1000
    // One point of the way within reach is enough. This filter comes before the records are made,
    // so they are calculated for nearby segments only; the team filter has to come after, because
    // it reads fields of the record.
    const found = segments(world)
      .filter(({ way }) => !centre || way.points.some((point) => distanceBetween(point, centre) <= reach))
      .map((segment) => segmentRecordFor(world, segment, viewer))
      // A team's segments are those that were created for it, and those on which a member has a rank.
      .filter(({ sourceTeamId, validResultCount }) => !team || sourceTeamId === team.id || validResultCount)
    return ok(c, found)
  })

  // ---- News ----

  api.get('/segments/feed', (c) => {
    const days = Number(c.req.query('days')) || FEED_DAYS
    return ok(c, feedFor(c.get('world'), viewerOf(c.get('world'), userIdOf(c), requestedTeam(c)), days))
  })
  // This and the weekly report give the same notices and differ only in how far back they go, 14
  // days or 7.
  api.get('/segments/feed/mine', (c) => ok(c, noticesFor(c.get('world'), userIdOf(c), FEED_DAYS)))
  api.get('/segments/weekly-report', (c) => ok(c, noticesFor(c.get('world'), userIdOf(c), REPORT_DAYS)))
  api.get('/segments/fitness', (c) => ok(c, fitnessOf(c.get('world'), userIdOf(c))))
  api.get('/segments/moments', (c) => {
    const activity = ownActivity(c, c.req.query('trainResultId'))
    if (!activity) return fail(c, 404, 'train-result-not-found')
    return ok(c, momentsOf(c.get('world'), userIdOf(c), activity))
  })
  api.get('/segments/highlights', (c) => {
    const most = Number(c.req.query('limit')) || MAX_HIGHLIGHTS
    return ok(c, highlightsOf(c.get('world'), viewerOf(c.get('world'), userIdOf(c), requestedTeam(c)), most))
  })

  // ---- Recommendations ----

  api.post('/team/:teamId{[0-9]+}/segments/:segmentId{[0-9]+}/recommend', (c) => {
    const [world, segment, team] = [
      c.get('world'),
      requestedSegment(c),
      requestedTeam(c, c.req.param('teamId')),
    ]
    if (!team) return refuse(c, 'member-not-in-team')
    if (!segment) return refuse(c, 'segment-not-found')
    const [key, now] = [`${team.id}:${segment.id}`, world.now().getTime()]
    // The wait is shared by the whole team, whoever recommended the segment. A pair without an
    // entry counts as -Infinity, so the difference is infinite and passes. After six days the
    // request is refused; after exactly seven it is allowed.
    if (now - (recommended(world).get(key) ?? -Infinity) < WEEK)
      return refuse(c, 'segment-recently-recommended')
    recommended(world).set(key, now)
    // Infinity lifts the usual limit, so that this segment can't be cut off the end of the list.
    // If it has no highlight, the team figures on the card stay undefined.
    const highlight = highlightsOf(world, viewerOf(world, userIdOf(c), team), Infinity).find(
      (one) => one.segment.id === segment.id,
    )
    startSampleDiscussions(world)
    addMessage(world, {
      teamId: team.id,
      authorId: userIdOf(c),
      createdAt: world.now().toISOString(),
      kind: 'SEGMENT_PB',
      segmentPb: {
        ...segmentRankCard(world, segment.id, userIdOf(c), { team })!,
        recommended: true,
        teamRunners: highlight?.teamRunners,
        teamRecentRuns: highlight?.recentRuns,
      },
    })
    const who = nameFor(world, viewerOf(world, userIdOf(c), team), userIdOf(c))
    const text = `${who} 推荐了赛段「${nameIn(world, segment, team) ?? segment.name}」`
    // Goes to every member, the one who recommends included.
    for (const userId of team.members.keys())
      notify(world, userId, {
        type: 'TEAM_SEGMENT',
        title: '推荐赛段',
        senderId: userIdOf(c),
        content: { teamId: team.id, actorId: userIdOf(c), text },
      })
    return ok(c)
  })
}

export default routes
