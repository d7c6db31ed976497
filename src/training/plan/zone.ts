/*
 * Gives the colours and the running-pace name of a training zone, which may also be missing.
 */
import { zoneCssVar, zoneName } from '@/training/workout/zone-names'
import { zoneColors } from '@/training/zones/anchors'

type MaybeZone = string | null | undefined

export const zoneStyle = (zone: MaybeZone) => zoneColors(`var(${zoneCssVar(zone)})`)

export const paceZoneName = (zone: MaybeZone): string => zoneName(zone, 'RUNNING_PACE')
