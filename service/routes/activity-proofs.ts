/*
 * Lists, adds and removes the photos of an activity. Listing and adding need an activity of the
 * caller's own, while removing goes by the photo's id together with the caller's.
 */
import { fail, ok, refuse, type Routes } from '../responses.ts'
import { uploadedPicture } from '../files.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { ownActivity } from '../training/own-diary.ts'
import { addProof, isDescription, proofsOf, removeProof } from '../training/proofs.ts'

/** The photos that prove the caller's own activities */
const routes: Routes = (api) => {
  const ofActivity = '/statistic/train/:id{[0-9]+}/proofs'
  api.get(ofActivity, (c) => {
    const activity = ownActivity(c)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    return ok(c, { content: proofsOf(c.get('world'), activity.item.trainResult.id) })
  })
  api.post(ofActivity, async (c) => {
    // Either the picture or, as a text, the code of a refusal. It is judged after the activity, so
    // a missing activity is reported first.
    const picture = await uploadedPicture(c)
    // A missing description counts as empty; a form field can also hold a file, so it is checked
    // below.
    const { description = '' } = await c.req.parseBody()
    const activity = ownActivity(c)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    if (typeof picture === 'string') return refuse(c, picture)
    if (!isDescription(description)) return refuse(c, 'invalid-request')
    const of = { ownerId: userIdOf(c), activityId: activity.item.trainResult.id, description }
    return ok(c, await addProof(c.get('world'), picture, of))
  })

  api.delete('/statistic/train/proofs/:proofId{[0-9]+}', (c) => {
    const isGone = removeProof(c.get('world'), userIdOf(c), Number(c.req.param('proofId')))
    return isGone ? ok(c) : fail(c, 404, 'proof-not-found')
  })
}

export default routes
