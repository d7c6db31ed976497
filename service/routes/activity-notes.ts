/*
 * Lists, adds, changes and removes notes. Listing and adding start from an activity, which must be
 * the caller's own; changing and removing start from the note's id and pass on the caller's id
 * with it.
 */
import { fail, ok, refuse, type Routes } from '../responses.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { ownActivity } from '../training/own-diary.ts'
import { addNote, changeNote, notesOn, parseNoteInput, removeNote } from '../training/notes.ts'

/** The caller's notes on moments of their own activities. */
const routes: Routes = (api) => {
  const ofActivity = '/statistic/train/:id{[0-9]+}/notes'
  api.get(ofActivity, (c) => {
    const activity = ownActivity(c)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    return ok(c, { content: notesOn(c.get('world'), activity.item.trainResult.id) })
  })
  api.post(ofActivity, async (c) => {
    // Parsed first but judged later, so a missing activity is reported before a faulty note.
    const note = parseNoteInput(await c.req.json())
    const activity = ownActivity(c)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    if (!note) return refuse(c, 'invalid-request')
    const activityId = activity.item.trainResult.id
    // The owner and the activity come after the note's fields, so the input can't set them.
    return ok(c, addNote(c.get('world'), { ...note, ownerId: userIdOf(c), activityId }))
  })

  // `notes` isn't a number, so this path can't be taken for an activity's.
  const single = '/statistic/train/notes/:noteId{[0-9]+}'
  api.put(single, async (c) => {
    const note = parseNoteInput(await c.req.json())
    if (!note) return refuse(c, 'invalid-request')
    const changed = changeNote(c.get('world'), userIdOf(c), Number(c.req.param('noteId')), note)
    return changed ? ok(c, changed) : fail(c, 404, 'note-not-found')
  })
  api.delete(single, (c) => {
    const isGone = removeNote(c.get('world'), userIdOf(c), Number(c.req.param('noteId')))
    return isGone ? ok(c) : fail(c, 404, 'note-not-found')
  })
}

export default routes
