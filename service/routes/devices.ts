import type { HealthSyncStatus } from '../../src/lib/api/devices.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { fail, ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { bind, bindingsOf, healthSourcesOf, letGo, type Bindings, type Vendor } from '../devices/bindings.ts'
import { consentPage } from '../devices/consent-page.ts'
import {
  askPermission,
  givePermission,
  issueTicket,
  permissionAsked,
  takePermission,
  takeTicket,
  type Permission,
} from '../devices/permissions.ts'
import { beginReading, forgetRuns, isReading, readWatch } from '../devices/watch-runs.ts'
import { personNamed, todayOf } from '../people.ts'
import { requireUser, userOf } from '../sessions.ts'

const VENDORS = ['garmin', 'coros', 'huawei', 'suunto', 'zepp', 'polar'] as const
const PARTNERS = ['suunto', 'zepp', 'polar'] as const

const own = (c: ServiceContext) => bindingsOf(c.get('world'), userOf(c))

const authorizationUrl = (c: ServiceContext, { vendor, state }: Permission) =>
  `${new URL(c.req.url).origin}/api/vendors/${vendor}/authorize?state=${encodeURIComponent(state)}`

// ---- The vendor's side ----

const answerAddress = (
  c: ServiceContext,
  { vendor, webHost }: Permission,
  answer: Record<string, string>,
) => {
  const address = new URL(`/app/oauth/${vendor}/callback`, c.req.url)
  if (webHost) address.hostname = webHost
  const query = new URLSearchParams(answer)
  // One vendor answers behind the #.
  return vendor === 'zepp' ? `${address}#/?${query}` : `${address}?${query}`
}

const vendorSide: Routes = (api) => {
  api.get('/vendors/:vendor/authorize', (c) => {
    const permission = permissionAsked(c.get('world'), c.req.query('state'))
    return permission ? c.html(consentPage(permission)) : fail(c, 404, 'authorization-not-found')
  })
  api.get('/vendors/:vendor/answer', (c) => {
    const { state, decision } = c.req.query()
    const permission = permissionAsked(c.get('world'), state)
    if (!permission) return fail(c, 404, 'authorization-not-found')
    const answer: Record<string, string> = {}
    if (decision !== 'lose-state') answer.state = permission.state
    if (decision !== 'refuse') answer.code = givePermission(permission, c.req.queries('granted') ?? [])
    // One vendor says no by saying nothing.
    else if (permission.vendor !== 'garmin') answer.error = 'access_denied'
    return c.redirect(answerAddress(c, permission, answer))
  })
}

// ---- Binding ----

const FIRST_DAYS: Record<Vendor, number> = {
  garmin: 0,
  polar: 0,
  coros: 90,
  huawei: 30,
  suunto: 30,
  zepp: 30,
}

/** Some vendors hand the past over at once, others little by little, and some not at all. */
function takeUp(c: ServiceContext, permission: Permission): number {
  const world = c.get('world')
  const { userId, vendor } = permission
  bind(bindingsOf(world, userId), permission)
  const isPartner = PARTNERS.some((partner) => partner === vendor)
  if (isPartner) beginReading(world, userId, vendor, FIRST_DAYS[vendor])
  return isPartner || !FIRST_DAYS[vendor] ? 0 : readWatch(world, userId, vendor, FIRST_DAYS[vendor]).imported!
}

const binding: Routes = (api) => {
  for (const vendor of VENDORS) {
    api.get(`/${vendor}/oauth/url`, requireUser, (c) => {
      const { region, webHost } = c.req.query()
      if (vendor === 'huawei' && !own(c).huawei.bound) return refuse(c, 'huawei-binding-closed')
      const permission = askPermission(c.get('world'), { vendor, userId: userOf(c), region, webHost })
      const address = authorizationUrl(c, permission)
      return ok(c, { [vendor === 'garmin' ? 'url' : 'authUrl']: address, state: permission.state })
    })
    api.post(`/${vendor}/oauth/callback`, requireUser, async (c) => {
      const permission = takePermission(c.get('world'), userOf(c), vendor, await c.req.json())
      if (!permission) return refuse(c, vendor === 'coros' ? 'coros-oauth-failed' : `${vendor}-bind-failed`)
      return ok(c, { imported: takeUp(c, permission) })
    })
    if (vendor === 'coros') continue
    api.get(`/${vendor}/status`, requireUser, (c) => ok(c, statusOf(c, vendor)))
    api.delete(`/${vendor}/unbind`, requireUser, (c) => {
      letGo(own(c), vendor)
      if (c.req.query('deleteData') === 'true') forgetRuns(c.get('world'), userOf(c), vendor)
      return ok(c)
    })
  }
}

function statusOf(c: ServiceContext, vendor: Exclude<Vendor, 'coros'>) {
  const bindings = own(c)
  if (vendor === 'garmin' || vendor === 'huawei' || !bindings[vendor].bound) return bindings[vendor]
  const wasSyncing = bindings[vendor].syncing
  const syncing = isReading(c.get('world'), userOf(c), vendor)
  if (syncing !== Boolean(wasSyncing))
    bindings[vendor] = {
      ...bindings[vendor],
      syncing,
      ...(!syncing && { lastSyncedAt: c.get('world').now().toISOString() }),
    }
  return bindings[vendor]
}

const HUAWEI_REFUSALS = {
  EXPIRED: 'huawei-authorization-expired',
  DENIED: 'huawei-permission-denied',
  BETA_LIMITED: 'huawei-beta-user-limit',
}

const syncing: Routes = (api) => {
  for (const vendor of PARTNERS) {
    api.post(`/${vendor}/sync`, requireUser, (c) => {
      if (!own(c)[vendor].bound) return refuse(c, `${vendor}-not-bound`)
      return ok(c, { started: beginReading(c.get('world'), userOf(c), vendor, vendor === 'polar' ? 0 : 3) })
    })
  }
  api.post('/huawei/sync', requireUser, (c) => {
    const { bound, authState, missingScopes } = own(c).huawei
    if (!bound) return refuse(c, 'huawei-not-bound')
    if (authState && authState !== 'ACTIVE') return refuse(c, HUAWEI_REFUSALS[authState])
    const activityRecordsNotGranted = Boolean(
      missingScopes?.some((scope) => scope.endsWith('activityrecord.read')),
    )
    const days = activityRecordsNotGranted ? -1 : 30
    return ok(c, { ...readWatch(c.get('world'), userOf(c), 'huawei', days), activityRecordsNotGranted })
  })
}

// ---- What the iPhone hands on ----

const appleHealth: Routes = (api) => {
  api.use('/apple-health/*', requireUser)
  api.get('/apple-health/status', (c) => ok(c, own(c)['apple-health']))
  api.post('/apple-health/bind', (c) => ok(c, (own(c)['apple-health'] = { bound: true })))
  api.delete('/apple-health/unbind', (c) => ok(c, letGo(own(c), 'apple-health')))
  api.post('/apple-health/workouts/plan', async (c) => {
    const { workouts } = await c.req.json()
    return ok(c, { skipped: [], upload: workouts.map(({ uuid }: { uuid: string }) => uuid) })
  })
  api.post('/apple-health/workouts', (c) => {
    const { imported } = readWatch(c.get('world'), userOf(c), 'apple-health', 3)
    return ok(c, { status: imported ? 'imported' : 'duplicate' })
  })
  api.post('/apple-health/daily', (c) => {
    own(c)['apple-health'] = { bound: true, lastSyncedAt: c.get('world').now().toISOString() }
    return ok(c, { sleepDays: 1, restingHeartRateDays: 1, hrvDays: 0 })
  })
}

// ---- From the mini-program to a browser ----

const handoff: Routes = (api) => {
  api.post('/device-binding/handoff', requireUser, async (c) => {
    const { vendor } = await c.req.json()
    return ok(c, { ticket: issueTicket(c.get('world'), userOf(c), vendor) })
  })
  api.post('/device-binding/handoff/start', async (c) => {
    const { ticket, webHost } = await c.req.json()
    const issued = takeTicket(c.get('world'), ticket, 'start')
    if (!issued) return refuse(c, 'device-binding-handoff-invalid')
    const isChina = issued.vendor === 'garmin-cn'
    const permission = askPermission(c.get('world'), {
      vendor: isChina ? 'garmin' : (issued.vendor as Vendor),
      userId: issued.userId,
      region: isChina ? 'CHINA' : 'GLOBAL',
      webHost,
    })
    return ok(c, { vendor: issued.vendor, authUrl: authorizationUrl(c, permission), state: permission.state })
  })
  api.post('/device-binding/handoff/complete', async (c) => {
    const { ticket, ...answer } = await c.req.json()
    const issued = takeTicket(c.get('world'), ticket, 'complete')
    if (!issued) return refuse(c, 'device-binding-handoff-invalid')
    const vendor = issued.vendor === 'garmin-cn' ? 'garmin' : (issued.vendor as Vendor)
    const permission = takePermission(c.get('world'), issued.userId, vendor, answer)
    if (!permission) return refuse(c, `${vendor}-bind-failed`)
    return ok(c, { imported: takeUp(c, permission) })
  })
}

const routes: Routes = (api) => {
  vendorSide(api)
  binding(api)
  syncing(api)
  appleHealth(api)
  handoff(api)
  api.get('/status/me/health-sync', requireUser, (c) => {
    const lastSleepDate = shiftDateKey(todayOf(c.get('world'), userOf(c)), -1)
    const sources = healthSourcesOf(own(c)).map((source): HealthSyncStatus => ({
      ...source,
      lastSleepDate,
      pulling: source.state === 'FIRST_SYNC_PENDING',
    }))
    return ok(c, sources)
  })

  /** POST device {person: 'runner', vendor: 'huawei', binding: {bound: true, authState: 'EXPIRED'}}  is what they have bound */
  api.post('/sample/device', async (c) => {
    const { person, vendor, binding: changes } = await c.req.json()
    const holder = personNamed(c.get('world'), person)
    if (!holder) return refuse(c, 'user-not-found', 404)
    const bindings = bindingsOf(c.get('world'), holder.id)
    const name = vendor as keyof Bindings
    return ok(c, Object.assign(bindings[name], changes))
  })
}

export default routes
