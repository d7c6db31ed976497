import { isAtLeastZero, isRecord } from '../../src/lib/checks.ts'
import type { TrainNote } from '../../src/lib/api/schedule.ts'
import { fail, ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { requireUser, userOf } from '../sessions.ts'
import { activityWithId, diaryOf } from '../training/diary.ts'
import { worldPart } from '../world.ts'

interface StoredNote extends TrainNote {
  ownerId: number
  activityId: number
}

const notesOf = worldPart('activity-notes', () => ({ nextId: 1, all: [] as StoredNote[] }))

const LONGEST_NOTE = 2000

function readNote(body: unknown): Omit<TrainNote, 'id'> | null {
  if (!isRecord(body) || !isAtLeastZero(body.offsetSeconds)) return null
  const { offsetSeconds, note = null, metrics = null } = body
  if (note !== null && (typeof note !== 'string' || note.length > LONGEST_NOTE)) return null
  if (metrics !== null && !Array.isArray(metrics)) return null
  const read = (metrics ?? []).filter(
    (metric) => isRecord(metric) && typeof metric.label === 'string' && Number.isFinite(metric.value),
  )
  if (read.length < (metrics?.length ?? 0) || (!note && !read.length)) return null
  return { offsetSeconds, note, metrics: read.length ? read : null }
}

const answered = ({ id, offsetSeconds, note, metrics }: StoredNote): TrainNote => ({
  id,
  offsetSeconds,
  note,
  metrics,
})

/** What the caller wrote on the moments of their own activities, in the order of these. */
const routes: Routes = (api) => {
  const ownActivity = (c: ServiceContext) =>
    activityWithId(diaryOf(c.get('world'), userOf(c)), Number(c.req.param('id')))

  const ofActivity = '/statistic/train/:id{[0-9]+}/notes'
  api.get(ofActivity, requireUser, (c) => {
    const activity = ownActivity(c)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    const found = notesOf(c.get('world')).all.filter(
      ({ activityId }) => activityId === activity.item.trainResult.id,
    )
    return ok(c, { content: found.sort((a, b) => a.offsetSeconds - b.offsetSeconds).map(answered) })
  })
  api.post(ofActivity, requireUser, async (c) => {
    const note = readNote(await c.req.json())
    const activity = ownActivity(c)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    if (!note) return refuse(c, 'invalid-request')
    const notes = notesOf(c.get('world'))
    const stored = {
      ...note,
      id: notes.nextId++,
      ownerId: userOf(c),
      activityId: activity.item.trainResult.id,
    }
    notes.all.push(stored)
    return ok(c, answered(stored))
  })

  const ownNote = (c: ServiceContext) =>
    notesOf(c.get('world')).all.find(
      ({ id, ownerId }) => id === Number(c.req.param('noteId')) && ownerId === userOf(c),
    )
  const single = '/statistic/train/notes/:noteId{[0-9]+}'
  api.put(single, requireUser, async (c) => {
    const note = readNote(await c.req.json())
    const stored = ownNote(c)
    if (!stored) return fail(c, 404, 'note-not-found')
    return note ? ok(c, answered(Object.assign(stored, note))) : refuse(c, 'invalid-request')
  })
  api.delete(single, requireUser, (c) => {
    const { all } = notesOf(c.get('world'))
    const stored = ownNote(c)
    if (!stored) return fail(c, 404, 'note-not-found')
    all.splice(all.indexOf(stored), 1)
    return ok(c)
  })
}

export default routes
