import type { ShoeInput } from '../../src/lib/api/shoes.ts'
import { isDateKey } from '../../src/lib/time.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { deleteFile, storeFile, uploadedPicture } from '../files.ts'
import { requireUser, userOf } from '../sessions.ts'
import { activityWithId, diaryOf } from '../training/diary.ts'
import { isRun } from '../training/activity.ts'
import { activityShoeOf, newShoeId, shelfOf, shoesOf, type Shoe } from '../training/shoes.ts'

const LONGEST_NAME = 80
const RETIRE_KM = { least: 50, most: 5000 }

function faultOf({ name, startedOn, retireKm }: ShoeInput): string | null {
  if (typeof name !== 'string' || !name.trim() || name.length > LONGEST_NAME) return 'shoe-name-invalid'
  if (startedOn !== null && !isDateKey(startedOn)) return 'invalid-request'
  const isSound = retireKm === null || (retireKm >= RETIRE_KM.least && retireKm <= RETIRE_KM.most)
  return isSound ? null : 'shoe-retire-km-invalid'
}

/** The caller's running shoes, and in which of them each run was done. */
const routes: Routes = (api) => {
  api.use('/shoes/*', requireUser)
  const ownShelf = (c: ServiceContext) => shelfOf(c.get('world'), userOf(c))
  const ownShoes = (c: ServiceContext) => shoesOf(c.get('world'), userOf(c))
  const onShoe =
    (change: (c: ServiceContext, shoe: Shoe) => Response | Promise<Response>) => (c: ServiceContext) => {
      const shoe = ownShelf(c).shoes.find(({ id }) => id === Number(c.req.param('id')))
      return shoe ? change(c, shoe) : refuse(c, 'shoe-not-found')
    }
  const answered = (c: ServiceContext, { id }: Shoe) =>
    ok(
      c,
      ownShoes(c).find((shoe) => shoe.id === id)!,
    )

  /** There is one at most. */
  function makeDefault(c: ServiceContext, chosen: Shoe | null) {
    for (const shoe of ownShelf(c).shoes) shoe.defaultShoe = shoe === chosen
  }

  api.get('/shoes', (c) => ok(c, ownShoes(c)))
  api.post('/shoes', async (c) => {
    const input: ShoeInput = await c.req.json()
    const fault = faultOf(input)
    if (fault) return refuse(c, fault)
    const { makeDefault: isDefault, name, startedOn, retireKm } = input
    const shoe: Shoe = {
      id: newShoeId(c.get('world')),
      name: name.trim(),
      startedOn,
      retireKm,
      defaultShoe: false,
      retired: false,
      photoObject: null,
    }
    ownShelf(c).shoes.unshift(shoe)
    if (isDefault) makeDefault(c, shoe)
    return answered(c, shoe)
  })

  const single = '/shoes/:id{[0-9]+}'
  api.put(
    single,
    onShoe(async (c, shoe) => {
      const input: ShoeInput = await c.req.json()
      const fault = faultOf(input)
      if (fault) return refuse(c, fault)
      const { name, startedOn, retireKm } = input
      Object.assign(shoe, { name: name.trim(), startedOn, retireKm })
      return answered(c, shoe)
    }),
  )
  api.delete(
    single,
    onShoe((c, shoe) => {
      const { shoes, wornIn } = ownShelf(c)
      shoes.splice(shoes.indexOf(shoe), 1)
      for (const [run, id] of wornIn) if (id === shoe.id) wornIn.set(run, null)
      deleteFile(c.get('world'), shoe.photoObject)
      return ok(c)
    }),
  )

  api.put(
    `${single}/default`,
    onShoe((c, shoe) => {
      if (shoe.retired) return refuse(c, 'shoe-retired')
      const isOn = c.req.query('on') === 'true'
      if (isOn || shoe.defaultShoe) makeDefault(c, isOn ? shoe : null)
      return ok(c, ownShoes(c))
    }),
  )
  api.put(
    `${single}/retired`,
    onShoe((c, shoe) => {
      shoe.retired = c.req.query('retired') === 'true'
      if (shoe.retired) shoe.defaultShoe = false
      return ok(c, ownShoes(c))
    }),
  )

  const photo = `${single}/photo`
  api.post(
    photo,
    onShoe(async (c, shoe) => {
      const picture = await uploadedPicture(c)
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
  const ownActivity = (c: ServiceContext) =>
    activityWithId(diaryOf(c.get('world'), userOf(c)), Number(c.req.param('activityId')))
  api.get(ofActivity, (c) => {
    const activity = ownActivity(c)
    if (!activity) return refuse(c, 'shoe-activity-not-found')
    return ok(c, activityShoeOf(c.get('world'), userOf(c), activity))
  })
  api.put(ofActivity, async (c) => {
    const { shoeId } = await c.req.json()
    const activity = ownActivity(c)
    if (!activity) return refuse(c, 'shoe-activity-not-found')
    if (!isRun(activity)) return refuse(c, 'shoe-activity-not-running')
    const { shoes, wornIn } = ownShelf(c)
    if (shoeId !== null && !shoes.some(({ id }) => id === shoeId)) return refuse(c, 'shoe-not-found')
    wornIn.set(activity.item.trainResult.id, shoeId)
    return ok(c, activityShoeOf(c.get('world'), userOf(c), activity))
  })
}

export default routes
