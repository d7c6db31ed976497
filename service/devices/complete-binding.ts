import { bind, bindingsOf, type Vendor } from './bindings.ts'
import type { Authorization } from './authorizations.ts'
import { isSyncing, startSync, syncWatch } from './watch-runs.ts'
import type { World } from '../world.ts'

/** Completes a binding after the runner has agreed on the vendor's page. */

export const PARTNERS = ['suunto', 'zepp', 'polar'] as const

const FIRST_DAYS: Record<Vendor, number> = {
  garmin: 0,
  polar: 0,
  coros: 90,
  huawei: 30,
  suunto: 30,
  zepp: 30,
}

/**
 * Binds the vendor, and returns how many past runs were imported at once: none from partners, whose runs come one by
 * one, and none from Garmin.
 */
export function completeBinding(world: World, permission: Authorization): number {
  const { userId, vendor } = permission
  bind(bindingsOf(world, userId), permission)
  const isPartner = PARTNERS.some((partner) => partner === vendor)
  if (isPartner) startSync(world, userId, vendor, FIRST_DAYS[vendor])
  return isPartner || !FIRST_DAYS[vendor] ? 0 : syncWatch(world, userId, vendor, FIRST_DAYS[vendor]).imported!
}

/** A partner's binding is marked as `syncing` until all its runs have come. */
export function bindingOf(world: World, userId: number, vendor: Exclude<Vendor, 'coros'>) {
  const bindings = bindingsOf(world, userId)
  if (vendor === 'garmin' || vendor === 'huawei' || !bindings[vendor].bound) return bindings[vendor]
  const wasSyncing = bindings[vendor].syncing
  const syncing = isSyncing(world, userId, vendor)
  if (syncing !== Boolean(wasSyncing))
    bindings[vendor] = {
      ...bindings[vendor],
      syncing,
      ...(!syncing && { lastSyncedAt: world.now().toISOString() }),
    }
  return bindings[vendor]
}
