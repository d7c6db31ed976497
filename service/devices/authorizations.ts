import { randomUUID } from 'node:crypto'
import { worldPart, type World } from '../world.ts'
import type { Vendor } from './bindings.ts'

/**
 * A vendor's permission: requested by the app, granted on the vendor's page, and redeemed with a code that works once
 */
export interface Authorization {
  vendor: Vendor
  userId: number
  region: string | null
  /** Which of Strivon's own hosts gets the vendor's answer; null for the host of this service */
  webHost: string | null
  state: string
  code: string | null
  granted: string[]
  endsAt: number
}

const LIFETIME = 600_000

const permissions = worldPart('device-permissions', () => new Map<string, Authorization>())

export function startAuthorization(
  world: World,
  wanted: Pick<Authorization, 'vendor' | 'userId'> & Partial<Pick<Authorization, 'region' | 'webHost'>>,
): Authorization {
  const { webHost = null, region = null } = wanted
  const permission: Authorization = {
    ...wanted,
    region,
    webHost,
    state: randomUUID() + (webHost ? `:${webHost}` : ''),
    code: null,
    granted: [],
    endsAt: world.now().getTime() + LIFETIME,
  }
  permissions(world).set(permission.state, permission)
  return permission
}

export const pendingAuthorization = (world: World, state: string | undefined) =>
  permissions(world).get(state ?? '')

export function issueAuthCode(permission: Authorization, granted: string[]): string {
  permission.granted = granted
  permission.code = randomUUID()
  return permission.code
}

/**
 * Null for a code that is unknown, used, expired, somebody else's or another vendor's. The `state` is only checked if
 * it is given.
 */
export function redeemAuthCode(
  world: World,
  userId: number,
  vendor: Vendor,
  { code, state }: { code?: string; state?: string },
): Authorization | null {
  const found = [...permissions(world).values()].find((permission) => permission.code === code)
  if (!code || !found || found.vendor !== vendor || found.userId !== userId) return null
  if (state !== undefined && state !== found.state) return null
  permissions(world).delete(found.state)
  return found.endsAt > world.now().getTime() ? found : null
}

// ---- Tickets, with which a browser binds a watch for the mini-program ----

export interface BindingTicket {
  userId: number
  /** `garmin-cn` for Garmin's China region */
  vendor: string
  endsAt: number
  isStarted: boolean
}

const tickets = worldPart('device-tickets', () => new Map<string, BindingTicket>())

export function issueTicket(world: World, userId: number, vendor: string): string {
  const ticket = randomUUID()
  tickets(world).set(ticket, { userId, vendor, endsAt: world.now().getTime() + LIFETIME, isStarted: false })
  return ticket
}

/** Each ticket can be started once and completed once. */
export function useBindingTicket(
  world: World,
  name: string,
  step: 'start' | 'complete',
): BindingTicket | null {
  const ticket = tickets(world).get(name)
  if (!ticket || ticket.endsAt <= world.now().getTime() || ticket.isStarted !== (step === 'complete'))
    return null
  ticket.isStarted = true
  if (step === 'complete') tickets(world).delete(name)
  return ticket
}
