/*
 * Manages the caller's shoes, their photos and the choice of shoe for each run. Routes for a
 * single shoe go through onShoe, which finds the shoe on the caller's own shelf and hands the
 * stored object to the handler. Handlers change that object in place, then answer with records
 * read anew through shoesOf. The shoe for a run is kept apart from the shoes, in wornIn, by the id
 * of the train result.
 */
import type { ShoeInput } from '../../src/lib/api/shoes.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { deleteFile, storeFile, uploadedPicture } from '../files.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { ownActivity } from '../training/own-diary.ts'
import { isRun } from '../runs/activity.ts'
import {
  activityShoeOf,
  addShoe,
  removeShoe,
  setDefaultShoe,
  shoeFault,
  shoeRecordsOf,
  shoesOf,
  type Shoe,
} from '../training/shoes.ts'

/** The caller's running shoes, and which of them they wore on each run. */
const routes: Routes = (api) => {
  const ownShelf = (c: ServiceContext) => shoeRecordsOf(c.get('world'), userIdOf(c))
  const ownShoes = (c: ServiceContext) => shoesOf(c.get('world'), userIdOf(c))
  // Wraps a handler so that it runs only with a shoe that exists. The search covers the caller's
  // shelf alone, so the id of somebody else's shoe is answered as not found.
  const onShoe =
    (change: (c: ServiceContext, shoe: Shoe) => Response | Promise<Response>) => (c: ServiceContext) => {
      const shoe = ownShelf(c).shoes.find(({ id }) => id === Number(c.req.param('id')))
      return shoe ? change(c, shoe) : refuse(c, 'shoe-not-found')
    }
  // Looks the shoe up again by id, because clients get the record from shoesOf and not the stored
  // Shoe. The shoe must therefore still be on the shelf.
  const answered = (c: ServiceContext, { id }: Shoe) =>
    ok(
      c,
      ownShoes(c).find((shoe) => shoe.id === id)!,
    )

  api.get('/shoes', (c) => ok(c, ownShoes(c)))
  api.post('/shoes', async (c) => {
    const input: ShoeInput = await c.req.json()
    const fault = shoeFault(input)
    return fault ? refuse(c, fault) : answered(c, addShoe(c.get('world'), userIdOf(c), input))
  })

  const single = '/shoes/:id{[0-9]+}'
  api.put(
    single,
    onShoe(async (c, shoe) => {
      const input: ShoeInput = await c.req.json()
      const fault = shoeFault(input)
      if (fault) return refuse(c, fault)
      const { name, startedOn, retireKm } = input
      // Copies just these three fields, so a body can't change the id, the photo or the default
      // and retired flags.
      Object.assign(shoe, { name: name.trim(), startedOn, retireKm })
      return answered(c, shoe)
    }),
  )
  api.delete(
    single,
    onShoe((c, shoe) => {
      removeShoe(c.get('world'), userIdOf(c), shoe)
      return ok(c)
    }),
  )

  api.put(
    `${single}/default`,
    onShoe((c, shoe) => {
      if (shoe.retired) return refuse(c, 'shoe-retired')
      const isOn = c.req.query('on') === 'true'
      // Switching off a shoe that isn't the default does nothing. Otherwise, with shoe A as the
      // default, on=false for shoe B would clear A.
      if (isOn || shoe.defaultShoe) setDefaultShoe(ownShelf(c), isOn ? shoe : null)
      return ok(c, ownShoes(c))
    }),
  )
  api.put(
    `${single}/retired`,
    onShoe((c, shoe) => {
      shoe.retired = c.req.query('retired') === 'true'
      // A retired shoe can't be the default. Taking it back into use doesn't make it the default
      // again.
      if (shoe.retired) shoe.defaultShoe = false
      return ok(c, ownShoes(c))
    }),
  )

  const photo = `${single}/photo`
  api.post(
    photo,
    onShoe(async (c, shoe) => {
      const picture = await uploadedPicture(c)
      // A string is an error code. This check comes before the deletion, so a refused upload
      // leaves the old photo in place.
      if (typeof picture === 'string') return refuse(c, picture)
      deleteFile(c.get('world'), shoe.photoObject)
      shoe.photoObject = await storeFile(c.get('world'), 'shoe', picture)
      return answered(c, shoe)
    }),
  )
  api.delete(
    photo,
    onShoe((c, shoe) => {
      deleteFile(c.get('world'), shoe.photoObject)
      shoe.photoObject = null
      return answered(c, shoe)
    }),
  )

  const ofActivity = '/shoes/activities/:activityId{[0-9]+}'
  api.get(ofActivity, (c) => {
    const activity = ownActivity(c, c.req.param('activityId'))
    if (!activity) return refuse(c, 'shoe-activity-not-found')
    return ok(c, activityShoeOf(c.get('world'), userIdOf(c), activity))
  })
  api.put(ofActivity, async (c) => {
    const { shoeId } = await c.req.json()
    const activity = ownActivity(c, c.req.param('activityId'))
    if (!activity) return refuse(c, 'shoe-activity-not-found')
    if (!isRun(activity)) return refuse(c, 'shoe-activity-not-running')
    const { shoes, wornIn } = ownShelf(c)
    // null is a valid choice and means no shoe for this run. A body without shoeId gives
    // undefined, which matches no shoe and is refused.
    if (shoeId !== null && !shoes.some(({ id }) => id === shoeId)) return refuse(c, 'shoe-not-found')
    // null is stored as an entry of its own, which keeps it distinct from a run with no entry.
    wornIn.set(activity.item.trainResult.id, shoeId)
    return ok(c, activityShoeOf(c.get('world'), userIdOf(c), activity))
  })
}

export default routes
