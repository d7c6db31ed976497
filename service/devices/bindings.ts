/*
 * Keeps the watch and health bindings of each runner in the world and derives from them how well
 * each source delivers health values. `bindingsOf` creates a runner's bindings at the first
 * request and then returns the same object, which `bind` and `unbind` change in place. Callers
 * therefore need no step to save them.
 */
import type { CorosConnection } from '../../src/lib/api/coros.ts'
import type {
  AppleHealthBinding,
  GarminBinding,
  HuaweiBinding,
  PartnerBinding,
} from '../../src/lib/api/devices.ts'
import { sampleId } from '../people.ts'
import { worldPart, type World } from '../world.ts'

/** What each runner has bound, as the API returns it. Together the sample runners show most states. */
export interface Bindings {
  garmin: GarminBinding
  coros: CorosConnection
  huawei: HuaweiBinding
  suunto: PartnerBinding
  zepp: PartnerBinding
  polar: PartnerBinding
  'apple-health': AppleHealthBinding
}
export type Vendor = Exclude<keyof Bindings, 'apple-health'>

const SCOPE = 'https://www.huawei.com/healthkit/'
export const PERMISSIONS: Record<Vendor, readonly string[]> = {
  garmin: ['ACTIVITY_EXPORT', 'HEALTH_EXPORT'],
  huawei: ['activityrecord.read', 'activity.read', 'location.read', 'heartrate.read', 'sleep.read'].map(
    (name) => SCOPE + name,
  ),
  coros: [],
  suunto: [],
  zepp: [],
  polar: [],
}

/**
 * A function, so that each caller gets objects and permission lists of its own and a change for
 * one runner can't reach another.
 */
const unbound = (): Bindings => ({
  garmin: { bound: false, chinaAvailable: true, requestedPermissions: [...PERMISSIONS.garmin] },
  coros: { connected: false, mcpEnabled: true },
  huawei: { available: true, bound: false, requestedScopes: [...PERMISSIONS.huawei] },
  suunto: { available: true, bound: false },
  zepp: { available: true, bound: false },
  polar: { available: true, bound: false },
  'apple-health': { bound: false },
})

/**
 * Shared by several bindings, so it is spread into a new object wherever it is used.
 */
const connected: CorosConnection = { connected: true, authMode: 'OAUTH', mcpEnabled: true }

/**
 * An entry replaces the vendor's unbound state as a whole, since `bindingsOf` merges only the top
 * level. That is why the Garmin and Huawei entries spread `unbound()` themselves: without it they
 * would lose their requested permissions.
 */
const initialBindings = (): Record<number, Partial<Bindings>> => ({
  [sampleId.runner]: { coros: { ...connected, email: 'runner@strivon.example' } },
  [sampleId.veteran]: {
    coros: { ...connected, email: 'veteran@strivon.example', needsReauth: true },
    suunto: {
      available: true,
      bound: true,
      lastSyncedAt: '2026-12-01T06:20:00Z',
      suuntoUsername: 'yuanshan',
    },
    polar: { available: true, bound: true, authState: 'DENIED' },
  },
  [sampleId.captain]: {
    garmin: {
      ...unbound().garmin,
      bound: true,
      region: 'GLOBAL',
      garminUserId: 'zhouyao-26',
      permissions: ['ACTIVITY_EXPORT'],
    },
    huawei: { ...unbound().huawei, bound: true, authState: 'DENIED' },
  },
  [sampleId.admin]: {
    huawei: {
      ...unbound().huawei,
      bound: true,
      authState: 'ACTIVE',
      missingScopes: [`${SCOPE}sleep.read`],
      authorizedUntil: '2027-06-01T00:00:00Z',
    },
    'apple-health': { bound: true, lastSyncedAt: '2026-12-20T22:10:00Z' },
  },
  [sampleId.member]: {
    huawei: { ...unbound().huawei, bound: true, authState: 'EXPIRED' },
    zepp: { available: false, bound: false },
  },
})

const allBindings = worldPart('device-bindings', () => new Map<number, Bindings>())

export function bindingsOf(world: World, userId: number): Bindings {
  let own = allBindings(world).get(userId)
  if (!own) allBindings(world).set(userId, (own = { ...unbound(), ...initialBindings()[userId] }))
  return own
}

/**
 * Goes back to the default state, not to the one a sample runner began with.
 */
export function unbind(bindings: Bindings, vendor: keyof Bindings) {
  Object.assign(bindings, { [vendor]: unbound()[vendor] })
}

/** `granted` is what the runner permitted on the vendor's page. */
export function bind(
  bindings: Bindings,
  { vendor, region, granted }: { vendor: Vendor; region?: string | null; granted: readonly string[] },
) {
  // Coros has a shape of its own, with `connected` instead of `bound`. Garmin and Huawei extend
  // what is there, which keeps their requested permissions, while the partners in the last branch
  // start afresh and so lose an earlier `authState`.
  if (vendor === 'coros') bindings.coros = { ...connected, email: '晨跑的人' }
  else if (vendor === 'garmin')
    bindings.garmin = {
      ...bindings.garmin,
      bound: true,
      region: region === 'CHINA' ? 'CHINA' : 'GLOBAL',
      garminUserId: 'morning-runner',
      permissions: [...granted],
    }
  else if (vendor === 'huawei')
    bindings.huawei = {
      ...bindings.huawei,
      bound: true,
      authState: 'ACTIVE',
      missingScopes: PERMISSIONS.huawei.filter((scope) => !granted.includes(scope)),
    }
  else
    bindings[vendor] = {
      available: true,
      bound: true,
      ...(vendor === 'suunto' && { suuntoUsername: 'morningrunner' }),
    }
}

/** A new authorisation only helps if the old one has expired. */
const HUAWEI_FAULTS: Partial<Record<string, string>> = {
  EXPIRED: 'REAUTH_NEEDED',
  DENIED: 'NO_DATA_FROM_SOURCE',
  BETA_LIMITED: 'PROVIDER_LIMITED',
}

/**
 * Null means that the vendor is no source, and `healthSourcesOf` leaves it out.
 */
function healthStateOf(bindings: Bindings, vendor: keyof Bindings): string | null {
  const { garmin, coros, huawei } = bindings
  // Has to come before the check of `bound`, which a Coros connection doesn't have.
  if (vendor === 'coros') return coros.connected ? (coros.needsReauth ? 'REAUTH_NEEDED' : 'OK') : null
  if (!bindings[vendor].bound) return null
  // Being bound isn't enough: a runner who only granted `ACTIVITY_EXPORT` gets `SCOPE_MISSING`.
  if (vendor === 'garmin') return garmin.permissions?.includes('HEALTH_EXPORT') ? 'OK' : 'SCOPE_MISSING'
  // A state without a fault, such as `ACTIVE`, reports that last night is pending, even if scopes
  // are missing.
  if (vendor === 'huawei') return HUAWEI_FAULTS[huawei.authState ?? ''] ?? 'LAST_NIGHT_PENDING'
  if (vendor === 'apple-health') return bindings[vendor].lastSyncedAt ? 'OK' : 'APP_NOT_OPENED'
  // Only partners get here. Whatever `authState` they have counts as a fault, so a Polar binding
  // with `DENIED` needs a new authorisation, while one without goes on to the check of `syncing`.
  if (bindings[vendor].authState) return 'REAUTH_NEEDED'
  return bindings[vendor].syncing ? 'FIRST_SYNC_PENDING' : 'OK'
}

/** Where the daily health values come from, and whether that works */
export const healthSourcesOf = (bindings: Bindings) =>
  (Object.keys(bindings) as (keyof Bindings)[]).flatMap((vendor) => {
    const state = healthStateOf(bindings, vendor)
    return state ? [{ provider: vendor.toUpperCase().replace('-', '_'), state }] : []
  })
