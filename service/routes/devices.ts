/*
 * Connects people's accounts with watch vendors and starts the syncs. A binding is a round trip: a
 * URL route starts an authorization, the vendor's side shows a consent page and redirects with a
 * code and a `state`, and a callback redeems the code and completes the binding. The handoff
 * routes make the same trip with a ticket in place of a signed-in user. The other routes read or
 * change the person's `Bindings`, which hold the state of each source.
 */
import type { HealthSyncStatus } from '../../src/lib/api/devices.ts'
import { isOwnWebHost } from '../../src/lib/host/links.ts'
import { lastNightOf } from '../body/recovery.ts'
import { fail, ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { bindingsOf, healthSourcesOf, unbind, type Bindings, type Vendor } from '../devices/bindings.ts'
import { consentPage } from '../devices/consent-page.ts'
import {
  issueAuthCode,
  issueTicket,
  pendingAuthorization,
  redeemAuthCode,
  startAuthorization,
  useBindingTicket,
  type Authorization,
} from '../devices/authorizations.ts'
import { bindingOf, completeBinding, PARTNERS } from '../devices/complete-binding.ts'
import { removeSyncedRuns, startSync, syncWatch } from '../devices/watch-runs.ts'
import { personNamed, timeZoneOf } from '../people.ts'
import { publicRoute, userIdOf } from '../sign-in-sessions.ts'
import { unpublishActivity } from './schedule.ts'

const VENDORS = ['garmin', 'coros', 'huawei', 'suunto', 'zepp', 'polar'] as const

/**
 * Routes assign to the fields of this object, so they depend on it being the stored one and not a
 * copy.
 */
const own = (c: ServiceContext) => bindingsOf(c.get('world'), userIdOf(c))

/** A vendor's code is a secret, so it is only sent to this service's host or the product's own. */
const knownHost = (c: ServiceContext, host: string | undefined) =>
  host && (host === new URL(c.req.url).hostname || isOwnWebHost(host)) ? host : null

/**
 * The origin is that of the current request, so the consent page opens on the host that the caller
 * already uses.
 */
const authorizationUrl = (c: ServiceContext, { vendor, state }: Authorization) =>
  `${new URL(c.req.url).origin}/api/vendors/${vendor}/authorize?state=${encodeURIComponent(state)}`

// ---- The vendor's side ----

const answerAddress = (
  c: ServiceContext,
  { vendor, webHost }: Authorization,
  answer: Record<string, string>,
) => {
  const address = new URL(`/app/oauth/${vendor}/callback`, c.req.url)
  // Only the host name is replaced. The scheme and the port stay those of the request, so a
  // request on port 3000 leads to port 3000 of the other host.
  if (webHost) address.hostname = webHost
  // For Zepp the address ends in `callback#/?state=…&code=…`. Browsers don't send the part behind
  // the # to a server, so the page itself has to read it.
  const query = new URLSearchParams(answer)
  // One vendor sends its answer behind the #.
  return vendor === 'zepp' ? `${address}#/?${query}` : `${address}?${query}`
}

const vendorSide: Routes = (api) => {
  api.get('/vendors/:vendor/authorize', publicRoute, (c) => {
    // The `state` alone picks the authorization, and the vendor and the user come from there.
    const permission = pendingAuthorization(c.get('world'), c.req.query('state'))
    if (!permission) return fail(c, 404, 'authorization-not-found')
    // The page can have inline styles, but no scripts, pictures or fonts. Links and forms still
    // work, because `default-src` doesn't cover them.
    const policy = "default-src 'none'; style-src 'unsafe-inline'"
    return c.html(consentPage(permission), 200, { 'Content-Security-Policy': policy })
  })
  api.get('/vendors/:vendor/answer', publicRoute, (c) => {
    const { state, decision } = c.req.query()
    const permission = pendingAuthorization(c.get('world'), state)
    if (!permission) return fail(c, 404, 'authorization-not-found')
    const answer: Record<string, string> = {}
    // The two conditions are independent: `lose-state` gives a code without a state, `refuse`
    // gives a state without a code, and other decisions give both.
    if (decision !== 'lose-state') answer.state = permission.state
    if (decision !== 'refuse') answer.code = issueAuthCode(permission, c.req.queries('granted') ?? [])
    // One vendor reports a refusal by sending neither a code nor an error.
    else if (permission.vendor !== 'garmin') answer.error = 'access_denied'
    return c.redirect(answerAddress(c, permission, answer))
  })
}

// ---- Binding ----

const binding: Routes = (api) => {
  for (const vendor of VENDORS) {
    api.get(`/${vendor}/oauth/url`, (c) => {
      const { region, webHost } = c.req.query()
      // Huawei's address is only given to somebody who is already bound, so a first binding can't
      // start here.
      if (vendor === 'huawei' && !own(c).huawei.bound) return refuse(c, 'huawei-binding-closed')
      const permission = startAuthorization(c.get('world'), {
        vendor,
        userId: userIdOf(c),
        region,
        webHost: knownHost(c, webHost),
      })
      const address = authorizationUrl(c, permission)
      // Clients read Garmin's address from `url` and that of the other vendors from `authUrl`.
      return ok(c, { [vendor === 'garmin' ? 'url' : 'authUrl']: address, state: permission.state })
    })
    api.post(`/${vendor}/oauth/callback`, async (c) => {
      const permission = redeemAuthCode(c.get('world'), userIdOf(c), vendor, await c.req.json())
      if (!permission) return refuse(c, vendor === 'coros' ? 'coros-oauth-failed' : `${vendor}-bind-failed`)
      return ok(c, { imported: completeBinding(c.get('world'), permission) })
    })
    // COROS gets the two OAuth routes above, but no status or unbind route.
    if (vendor === 'coros') continue
    api.get(`/${vendor}/status`, (c) => ok(c, bindingOf(c.get('world'), userIdOf(c), vendor)))
    api.delete(`/${vendor}/unbind`, (c) => {
      unbind(own(c), vendor)
      // Only the exact text `true` deletes data. Otherwise the loop gets an empty list, and the
      // synced runs stay although the vendor is unbound.
      const isWhole = c.req.query('deleteData') === 'true'
      for (const run of isWhole ? removeSyncedRuns(c.get('world'), userIdOf(c), vendor) : [])
        unpublishActivity(c, run)
      return ok(c)
    })
  }
}

/**
 * The sync route looks up each state other than `ACTIVE` here, so a new state needs an entry too.
 */
const HUAWEI_REFUSALS = {
  EXPIRED: 'huawei-authorization-expired',
  DENIED: 'huawei-permission-denied',
  BETA_LIMITED: 'huawei-beta-user-limit',
}

const syncing: Routes = (api) => {
  for (const vendor of PARTNERS) {
    api.post(`/${vendor}/sync`, (c) => {
      if (!own(c)[vendor].bound) return refuse(c, `${vendor}-not-bound`)
      return ok(c, { started: startSync(c.get('world'), userIdOf(c), vendor, vendor === 'polar' ? 0 : 3) })
    })
  }
  api.post('/huawei/sync', (c) => {
    const { bound, authState, missingScopes } = own(c).huawei
    if (!bound) return refuse(c, 'huawei-not-bound')
    // A binding without an `authState` counts as active.
    if (authState && authState !== 'ACTIVE') return refuse(c, HUAWEI_REFUSALS[authState])
    // Only the end of the scope is compared, so what stands before it doesn't matter. Without a
    // list of missing scopes the result is false.
    const activityRecordsNotGranted = Boolean(
      missingScopes?.some((scope) => scope.endsWith('activityrecord.read')),
    )
    // A missing permission isn't a refusal: the sync still runs, with -1 days instead of 30, and
    // the flag in the answer tells the client why.
    const days = activityRecordsNotGranted ? -1 : 30
    return ok(c, { ...syncWatch(c.get('world'), userIdOf(c), 'huawei', days), activityRecordsNotGranted })
  })
}

// ---- Apple Health, as the iPhone sends it ----

const appleHealth: Routes = (api) => {
  api.get('/apple-health/status', (c) => ok(c, own(c)['apple-health']))
  // The entry is replaced as a whole, so binding again also drops an earlier `lastSyncedAt`. The
  // assignment's value is the answer.
  api.post('/apple-health/bind', (c) => ok(c, (own(c)['apple-health'] = { bound: true })))
  api.delete('/apple-health/unbind', (c) => ok(c, unbind(own(c), 'apple-health')))
  api.post('/apple-health/workouts/plan', async (c) => {
    const { workouts } = await c.req.json()
    // The phone is asked for all workouts that it offers. Duplicates are only reported by the
    // upload route below.
    return ok(c, { skipped: [], upload: workouts.map(({ uuid }: { uuid: string }) => uuid) })
  })
  // The request's body isn't read. `syncWatch` decides what is imported, and a count of 0 is
  // reported as a duplicate.
  api.post('/apple-health/workouts', (c) => {
    const { imported } = syncWatch(c.get('world'), userIdOf(c), 'apple-health', 14)
    return ok(c, { status: imported ? 'imported' : 'duplicate' })
  })
  api.post('/apple-health/daily', (c) => {
    // Daily data also binds Apple Health if it wasn't bound, and the time comes from the world's
    // clock, not the real one.
    own(c)['apple-health'] = { bound: true, lastSyncedAt: c.get('world').now().toISOString() }
    return ok(c, { sleepDays: 1, restingHeartRateDays: 1, hrvDays: 0 })
  })
}

// ---- A browser binds a watch for the mini-program ----

const handoff: Routes = (api) => {
  api.post('/device-binding/handoff', async (c) => {
    const { vendor } = await c.req.json()
    return ok(c, { ticket: issueTicket(c.get('world'), userIdOf(c), vendor) })
  })
  api.post('/device-binding/handoff/start', publicRoute, async (c) => {
    const { ticket, webHost } = await c.req.json()
    // The same ticket serves both steps, and the last argument says which step this is. The user
    // comes from the ticket, since this route doesn't ask for a signed-in one.
    const issued = useBindingTicket(c.get('world'), ticket, 'start')
    if (!issued) return refuse(c, 'device-binding-handoff-invalid')
    // `garmin-cn` is only known to the handoff. It becomes vendor `garmin` with region `CHINA`,
    // while a ticket for `polar` stays `polar` with region `GLOBAL`. The answer still names
    // `garmin-cn`.
    const isChina = issued.vendor === 'garmin-cn'
    const permission = startAuthorization(c.get('world'), {
      vendor: isChina ? 'garmin' : (issued.vendor as Vendor),
      userId: issued.userId,
      region: isChina ? 'CHINA' : 'GLOBAL',
      webHost: knownHost(c, webHost),
    })
    return ok(c, { vendor: issued.vendor, authUrl: authorizationUrl(c, permission), state: permission.state })
  })
  api.post('/device-binding/handoff/complete', publicRoute, async (c) => {
    // What remains without the ticket has the same form as the body of a vendor's
    // `/oauth/callback`.
    const { ticket, ...answer } = await c.req.json()
    const issued = useBindingTicket(c.get('world'), ticket, 'complete')
    if (!issued) return refuse(c, 'device-binding-handoff-invalid')
    // This has to match the mapping in the start route, because the authorization was started for
    // `garmin`.
    const vendor = issued.vendor === 'garmin-cn' ? 'garmin' : (issued.vendor as Vendor)
    const permission = redeemAuthCode(c.get('world'), issued.userId, vendor, answer)
    if (!permission) return refuse(c, `${vendor}-bind-failed`)
    return ok(c, { imported: completeBinding(c.get('world'), permission) })
  })
}

const routes: Routes = (api) => {
  vendorSide(api)
  binding(api)
  syncing(api)
  appleHealth(api)
  handoff(api)
  api.get('/status/me/health-sync', (c) => {
    const [world, userId] = [c.get('world'), userIdOf(c)]
    const sources = healthSourcesOf(own(c)).map((source): HealthSyncStatus => {
      // The night depends on the person's time zone, and its date serves as the last date of both
      // sleep and data.
      const last = lastNightOf(source.state, world.now(), timeZoneOf(world, userId))
      const pulling = source.state === 'FIRST_SYNC_PENDING'
      return { ...source, lastSleepDate: last, lastDataDate: last, pulling }
    })
    return ok(c, sources)
  })

  /** POST device {person: 'runner', vendor: 'huawei', binding: {bound: true, authState: 'EXPIRED'}}  changes a binding */
  api.post('/sample/device', async (c) => {
    const { person, vendor, binding: changes } = await c.req.json()
    const holder = personNamed(c.get('world'), person)
    if (!holder) return refuse(c, 'user-not-found', 404)
    const bindings = bindingsOf(c.get('world'), holder.id)
    const name = vendor as keyof Bindings
    // Fields that the request doesn't name keep their values, so a test can change `authState`
    // alone.
    return ok(c, Object.assign(bindings[name], changes))
  })
}

export default routes
