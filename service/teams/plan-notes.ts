import type { PlanNote } from '../../src/lib/api/team-schedule.ts'
import { people, sampleId } from '../people.ts'
import { TEAM_SESSIONS } from '../runs/with-team.ts'
import { worldPart, type World } from '../world.ts'

/** What members tell each other about one session of their team; everybody says one thing. */

const LONGEST = 140
const HOUR = 3_600_000

interface Kept {
  id: number
  sessionId: number
  authorId: number
  updatedAt: string
  body: string
}

const notes = worldPart('plan-notes', (world) => {
  const now = world.now().getTime()
  const written = TEAM_SESSIONS.flatMap(({ id: sessionId, notes: said }) =>
    said.map(({ from, text }, place) => ({ sessionId, authorId: sampleId[from], body: text, place })),
  )
  const all = written.map(({ place, ...note }, index): Kept => ({
    ...note,
    id: index + 1,
    updatedAt: new Date(now - (20 - place) * HOUR).toISOString(),
  }))
  return { all, nextId: all.length + 1 }
})

const seenBy =
  (world: World, viewerId: number) =>
  ({ id, authorId, updatedAt, body }: Kept): PlanNote => ({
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
  const book = notes(world)
  book.all = book.all.filter((note) => note.sessionId !== sessionId || note.authorId !== authorId)
}

/** The note, or why it wasn't taken */
export function leaveNote(
  world: World,
  sessionId: number,
  authorId: number,
  text: unknown,
): PlanNote | string {
  const body = typeof text === 'string' ? text.trim() : ''
  if (!body) return 'invalid-request'
  if (body.length > LONGEST) return 'note-too-long'
  removeNote(world, sessionId, authorId)
  const book = notes(world)
  const note = { id: book.nextId++, sessionId, authorId, body, updatedAt: world.now().toISOString() }
  book.all.push(note)
  return seenBy(world, authorId)(note)
}
