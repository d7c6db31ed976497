import { zoneCssVar, zoneName } from '@/training/workout/zone-names'

type MaybeZone = string | null | undefined

/** The colour that what lies within is drawn in, and the deeper one for its words */
export const zoneStyle = (zone: MaybeZone) => ({
  '--zone': `var(${zoneCssVar(zone)})`,
  '--zone-deep': `var(${zoneCssVar(zone)}-deep)`,
})

export const runningZone = (zone: MaybeZone): string => zoneName(zone, 'RUNNING_PACE')
