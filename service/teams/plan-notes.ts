/*
 * Stores the notes on team sessions in one list for the world, beginning with the sample notes.
 * Readers get them through seenBy, which adds the author's current nickname and whether the note
 * is the viewer's own, so the same note looks different to different people.
 */
import type { PlanNote } from '../../src/lib/api/team-schedule.ts'
import { mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { people, sampleId, todayOf } from '../people.ts'
import { TEAM_SESSIONS } from '../runs/with-team.ts'
import { worldPart, type World } from '../world.ts'

/** The notes of members on a session of their team; each member has at most one. */

const LONGEST = 140
const HOUR = 3_600_000

interface StoredNote {
  id: number
  sessionId: number
  authorId: number
  updatedAt: string
  body: string
}

const notes = worldPart('plan-notes', (world) => {
  const now = world.now().getTime()
  const monday = mondayOf(todayOf(world, sampleId.runner))
  /** On the morning of the session, or almost a day ago if that is earlier */
  const saidAt = ({ week, weekday }: (typeof TEAM_SESSIONS)[number], place: number) => {
    // Weeks count from the current one: week -1 and weekday 2 give -7 + 2 = -5, the Wednesday of
    // last week. The offset is fixed, so the server's time zone has no influence.
    const morning = Date.parse(`${shiftDateKey(monday, week * 7 + weekday)}T08:00:00+08:00`)
    // Notes on the same session are an hour apart in their written order. For a session still to
    // come, the first is dated 20 hours ago and the second 19.
    return new Date(Math.min(morning, now - 20 * HOUR) + place * HOUR).toISOString()
  }
  const all = TEAM_SESSIONS.flatMap((session) =>
    session.notes.map(({ from, text }, place) => ({
      sessionId: session.id,
      authorId: sampleId[from],
      body: text,
      updatedAt: saidAt(session, place),
    })),
  ).map((note, index): StoredNote => ({ ...note, id: index + 1 }))
  return { all, nextId: all.length + 1 }
})

const seenBy =
  (world: World, viewerId: number) =>
  ({ id, authorId, updatedAt, body }: StoredNote): PlanNote => ({
    id,
    authorName: people(world).get(authorId)?.nickname ?? '',
    updatedAt,
    body,
    mine: authorId === viewerId,
  })

export const notesOnSession = (world: World, sessionId: number, viewerId: number): PlanNote[] =>
  notes(world)
    .all.filter((note) => note.sessionId === sessionId)
    .map(seenBy(world, viewerId))

export function removeNote(world: World, sessionId: number, authorId: number) {
  const store = notes(world)
  store.all = store.all.filter((note) => note.sessionId !== sessionId || note.authorId !== authorId)
}

/** The note, or an error code */
export function saveNote(
  world: World,
  sessionId: number,
  authorId: number,
  text: unknown,
): PlanNote | string {
  const body = typeof text === 'string' ? text.trim() : ''
  if (!body) return 'invalid-request'
  if (body.length > LONGEST) return 'note-too-long'
  // Comes after the checks, so a refused text leaves the old note in place. The new one gets a new
  // id and moves to the end of the list.
  removeNote(world, sessionId, authorId)
  const store = notes(world)
  const note = { id: store.nextId++, sessionId, authorId, body, updatedAt: world.now().toISOString() }
  store.all.push(note)
  return seenBy(world, authorId)(note)
}
