/*
 * Serves what runners say about a segment: tags, proposed names with votes, and comments. Tags are
 * handled without a team, while names and comments belong to one, so those routes refuse the
 * request unless requestedTeam gives a team. Each change answers with the list read again
 * afterwards, as the caller sees it.
 */
import { ok, refuse, type Routes } from '../responses.ts'
import { SEGMENT_PATH, requestedTeam, requestedSegment, requireSegment } from '../segments/segment-access.ts'
import { defaultCourse, plausibleEffortsOf } from '../segments/efforts.ts'
import {
  addSegmentComment,
  commentsIn,
  deleteComment,
  isTag,
  nameProposalsIn,
  proposeSegmentName,
  setNameVote,
  setSegmentTag,
  tagsOf,
} from '../segments/names.ts'
import { userIdOf } from '../sign-in-sessions.ts'

/** Tags, names and comments of segments */
const routes: Routes = (api) => {
  // The assertions on requestedSegment below rely on this running first.
  api.use(`${SEGMENT_PATH}/*`, requireSegment)

  api.get(`${SEGMENT_PATH}/tags`, (c) => ok(c, tagsOf(c.get('world'), requestedSegment(c)!, userIdOf(c))))
  api.put(`${SEGMENT_PATH}/tags`, async (c) => {
    const { tag, on } = await c.req.json()
    const [world, segment, userId] = [c.get('world'), requestedSegment(c)!, userIdOf(c)]
    if (!isTag(tag)) return refuse(c, 'segment-tag-invalid')
    // Only somebody with at least one plausible effort on the default course may change a tag.
    // This applies to removing a tag as well as to setting one.
    if (!plausibleEffortsOf(world, userId, defaultCourse(segment)).length) return refuse(c, 'segment-not-run')
    // Anything but a literal true counts as off, so a body without "on" clears the tag.
    setSegmentTag(world, segment, userId, tag, on === true)
    return ok(c, tagsOf(world, segment, userId))
  })

  api.get(`${SEGMENT_PATH}/names`, (c) => {
    const team = requestedTeam(c)
    // Unlike on the leaderboard, undefined is refused here as well as null, since proposals can't
    // be listed without a team.
    return team
      ? ok(c, nameProposalsIn(c.get('world'), requestedSegment(c)!, team, userIdOf(c)))
      : refuse(c, 'member-not-in-team')
  })
  api.post(`${SEGMENT_PATH}/names`, async (c) => {
    const { teamId, name } = await c.req.json()
    const [world, segment, team] = [c.get('world'), requestedSegment(c)!, requestedTeam(c, teamId)]
    if (!team) return refuse(c, 'member-not-in-team')
    // Gives an error code on failure, in contrast to voting and commenting below, whose results
    // are just tested for success.
    const fault = proposeSegmentName(world, segment, team, userIdOf(c), name)
    return fault ? refuse(c, fault) : ok(c, nameProposalsIn(world, segment, team, userIdOf(c)))
  })
  api.post(`${SEGMENT_PATH}/names/:nameId{[0-9]+}/vote`, async (c) => {
    const { teamId, on } = await c.req.json()
    const [world, segment, team] = [c.get('world'), requestedSegment(c)!, requestedTeam(c, teamId)]
    if (!team) return refuse(c, 'member-not-in-team')
    // The path pattern admits digits only, so the conversion can't give NaN. A falsy result means
    // that no vote was recorded, and is answered as an unknown name.
    return setNameVote(world, segment, team, userIdOf(c), Number(c.req.param('nameId')), on === true)
      ? ok(c, nameProposalsIn(world, segment, team, userIdOf(c)))
      : refuse(c, 'segment-name-not-found')
  })

  api.get(`${SEGMENT_PATH}/comments`, (c) => {
    const team = requestedTeam(c)
    return team
      ? ok(c, commentsIn(c.get('world'), requestedSegment(c)!, team, userIdOf(c)))
      : refuse(c, 'member-not-in-team')
  })
  api.post(`${SEGMENT_PATH}/comments`, async (c) => {
    const { teamId, body } = await c.req.json()
    const [world, segment, team] = [c.get('world'), requestedSegment(c)!, requestedTeam(c, teamId)]
    if (!team) return refuse(c, 'member-not-in-team')
    // The body is passed on unchecked by type; a falsy result from addSegmentComment is what marks
    // it as invalid.
    return addSegmentComment(world, segment, team, userIdOf(c), body)
      ? ok(c, commentsIn(world, segment, team, userIdOf(c)))
      : refuse(c, 'segment-comment-invalid')
  })
  api.delete(`${SEGMENT_PATH}/comments/:commentId{[0-9]+}`, (c) => {
    // A DELETE reads no body here, so requestedTeam gets no explicit id, as in the GET routes.
    const [world, segment, team] = [c.get('world'), requestedSegment(c)!, requestedTeam(c)]
    if (!team) return refuse(c, 'member-not-in-team')
    return deleteComment(world, segment, team, userIdOf(c), Number(c.req.param('commentId')))
      ? ok(c, commentsIn(world, segment, team, userIdOf(c)))
      : refuse(c, 'segment-comment-not-found')
  })
}

export default routes
