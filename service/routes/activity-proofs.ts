import type { TrainProof } from '../../src/lib/api/schedule.ts'
import { fail, ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { deleteFile, storeFile, uploadedPicture } from '../files.ts'
import { requireUser, userOf } from '../sessions.ts'
import { activityWithId, diaryOf } from '../training/diary.ts'
import { worldPart } from '../world.ts'

interface StoredProof extends Omit<TrainProof, 'ordinal'> {
  ownerId: number
  activityId: number
}

const proofsOf = worldPart('activity-proofs', () => ({ nextId: 1, all: [] as StoredProof[] }))

const LONGEST_DESCRIPTION = 500

/** The photos that show the caller's own activities: a watch, a treadmill, a race bib. */
const routes: Routes = (api) => {
  const ownActivity = (c: ServiceContext) =>
    activityWithId(diaryOf(c.get('world'), userOf(c)), Number(c.req.param('id')))
  const answered = (c: ServiceContext, of: number): TrainProof[] =>
    proofsOf(c.get('world'))
      .all.filter(({ activityId }) => activityId === of)
      .map(({ id, proofObject, description }, ordinal) => ({ id, proofObject, description, ordinal }))

  const ofActivity = '/statistic/train/:id{[0-9]+}/proofs'
  api.get(ofActivity, requireUser, (c) => {
    const activity = ownActivity(c)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    return ok(c, { content: answered(c, activity.item.trainResult.id) })
  })
  api.post(ofActivity, requireUser, async (c) => {
    const picture = await uploadedPicture(c)
    const { description = '' } = await c.req.parseBody()
    const activity = ownActivity(c)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    if (typeof picture === 'string') return refuse(c, picture)
    if (typeof description !== 'string' || description.length > LONGEST_DESCRIPTION) {
      return refuse(c, 'invalid-request')
    }
    const proofObject = await storeFile(c.get('world'), 'train-proof', picture)
    const proofs = proofsOf(c.get('world'))
    const activityId = activity.item.trainResult.id
    proofs.all.push({ id: proofs.nextId++, ownerId: userOf(c), activityId, proofObject, description })
    return ok(c, answered(c, activityId).at(-1)!)
  })

  api.delete('/statistic/train/proofs/:proofId{[0-9]+}', requireUser, (c) => {
    const { all } = proofsOf(c.get('world'))
    const place = all.findIndex(
      ({ id, ownerId }) => id === Number(c.req.param('proofId')) && ownerId === userOf(c),
    )
    if (place < 0) return fail(c, 404, 'proof-not-found')
    const [proof] = all.splice(place, 1)
    deleteFile(c.get('world'), proof!.proofObject)
    return ok(c)
  })
}

export default routes
