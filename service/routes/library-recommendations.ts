/*
 * Shows what was recommended to the caller, decides whether to ask for a recommendation, and sums
 * up what a team reads. Everything is looked up from the caller's point of view through `readerOf`
 * or their user id. The POST route only screens requests and passes the rest on with `next`, so
 * these routes must be registered before the ones that store thoughts.
 */
import type { TeamReadingDesk } from '../../src/lib/api/chapter-recommendations.ts'
import { trimmedText } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { books, bookWithKey } from '../library/books.ts'
import { readableUploads, recordOf } from '../library/own/uploads.ts'
import {
  hasRecommended,
  recommendationItems,
  recommendationsFor,
} from '../library/recommendations/recommended.ts'
import { countBookReaders, shelfOf } from '../library/shelf.ts'
import { thoughtFor } from '../library/thoughts/records.ts'
import { thoughtsFor } from '../library/thoughts/thoughts.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { membersOnly, ownTeam } from '../teams/team-access.ts'
import { readerOf } from '../teams/reader.ts'
import { teamsOf } from '../teams/teams.ts'

/**
 * The feed's length when the request names none; `DESK` is how many recent thoughts a team's page
 * shows.
 */
const FEED = 10
const DESK = 2

/** Books and chapters that are recommended to teams. A recommendation is a thought with `isRecommendation`. */
const routes: Routes = (api) => {
  const reader = (c: ServiceContext) => readerOf(c.get('world'), userIdOf(c))

  api.get('/library/team-recommends', async (c) => {
    const book = await bookWithKey(c.req.query('book') ?? '')
    const chapter = c.req.query('chapter')
    // Without a `chapter`, recommendations of the book and of its chapters are all kept.
    const heard = recommendationsFor(c.get('world'), reader(c)).filter(
      (one) => one.book === book && (chapter === undefined || one.chapter === Number(chapter)),
    )
    return ok(c, recommendationItems(c.get('world'), heard))
  })
  api.get('/library/team-recommends/feed', (c) => {
    // Zero and text that isn't a number also fall back to the default.
    const limit = Number(c.req.query('limit')) || FEED
    return ok(
      c,
      recommendationItems(c.get('world'), recommendationsFor(c.get('world'), reader(c))).slice(0, limit),
    )
  })

  /**
   * Whether to ask a reader for a recommendation: only if they have read in the book, haven't recommended it yet, and
   * are in a team.
   */
  api.get('/library/thoughts/recommend-ask', (c) => {
    const [world, userId] = [c.get('world'), userIdOf(c)]
    const title = c.req.query('title') ?? ''
    const teams = teamsOf(world, userId).map(({ id, name }) => ({ id, name }))
    // A book without stored progress counts as 0 percent, so the runner isn't asked about it.
    const hasRead = (shelfOf(world, userId).progress.get(title)?.percent ?? 0) > 0
    return ok(c, {
      ask: hasRead && teams.length > 0 && !hasRecommended(world, userId, title),
      teams,
    })
  })
  /** Refuses a second recommendation of the same book; `thoughts.ts` answers all other requests. */
  api.post('/library/thoughts', async (c, next) => {
    // Hono keeps the body it has read, so the next handler can parse it again.
    const { recommend, title } = await c.req.json<Record<string, unknown>>()
    const isAgain = recommend === true && hasRecommended(c.get('world'), userIdOf(c), trimmedText(title))
    return isAgain ? refuse(c, 'already-recommended') : next()
  })

  // ---- What a team reads ----

  api.get('/library/thoughts/team/:teamId{[0-9]+}', membersOnly, async (c) => {
    const world = c.get('world')
    // The assertion rests on `membersOnly`, which runs before this handler.
    const team = ownTeam(c)!
    // A record without `teams` belongs to no team.
    const isHere = <T extends { teams?: readonly { id: number }[] }>({ teams = [] }: T) =>
      teams.some(({ id }) => id === team.id)
    // Asking about one member at a time turns the count into a yes or no, so a member with five
    // books still counts once. Uploaded books don't count here.
    const readers = [...team.members.keys()].filter((userId) =>
      books.some(({ title }) => countBookReaders(world, [userId], title) > 0),
    )
    // Starts from the thoughts this caller gets, then narrows them to the team.
    const said = thoughtsFor(world, userIdOf(c)).filter(({ teamIds }) => teamIds.includes(team.id))
    // Uploads the caller can read may belong to other teams or still be in the works, hence the
    // filter by team and READY. Thoughts are cut to `DESK` before `thoughtFor` runs, so no more
    // than two are built, and `Promise.all` keeps their order.
    return ok<TeamReadingDesk>(c, {
      activeReaders: readers.length,
      sharedUploads: readableUploads(world, reader(c))
        .map((upload) => recordOf(world, upload, reader(c)))
        .filter((upload) => upload.status === 'READY' && isHere(upload))
        .map(({ id, title, author, chapterCount }) => ({ id, title, author, chapterCount })),
      recentThoughts: await Promise.all(
        said.slice(0, DESK).map((thought) => thoughtFor(world, userIdOf(c), thought)),
      ),
    })
  })
}

export default routes
