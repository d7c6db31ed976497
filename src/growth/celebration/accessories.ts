/*
 * Tells which accessories the coach can wear and which one a new level brings. Both functions take
 * the rules as a parameter with `ACCESSORY_UNLOCKS` as the default, so other rules can be passed
 * in. An accessory without a rule is open to everybody.
 */
import type { GrowthProgress, GrowthSnapshot } from '@/lib/api/growth'
import { PET_ACCESSORIES, type PetAccessory } from '@/ui/coach'

/** Something that the coach can wear. `ACCESSORY_UNLOCKS` can lock it until it is earned, but is empty at present. */
export interface Accessory {
  value: PetAccessory
  label: string
}
interface Standing {
  level: number
  kmTotal: number
  planMatches: number
}
export type AccessoryUnlocks = Partial<
  Record<
    PetAccessory,
    {
      label: string
      minLevel: number
      ruleLabel: string
      check: (standing: Standing) => { unlocked: boolean; progressHint: string }
    }
  >
>
const ACCESSORY_UNLOCKS: AccessoryUnlocks = {}

/** The accessory that the new level unlocks; of several, the one with the highest `minLevel` */
export function accessoryUnlockedByLevelUp(
  before: number | undefined,
  now: number,
  unlocks = ACCESSORY_UNLOCKS,
): Accessory | undefined {
  // Without an earlier level nobody can tell what is new.
  if (before === undefined) return undefined
  // The old level is excluded and the new one included. With rules at 5, 12 and 20, a rise from 4
  // to 12 matches 5 and 12, and the sort puts 12 first.
  const [unlocked] = Object.entries(unlocks)
    .filter(([, { minLevel }]) => minLevel > before && minLevel <= now)
    .sort(([, one], [, other]) => other.minLevel - one.minLevel)
  return unlocked && { value: unlocked[0] as PetAccessory, label: unlocked[1].label }
}

const OPEN = { unlocked: true, ruleLabel: '已开放', progressHint: '已开放，点击即可佩戴' }

export function accessoryUnlockStates(
  tasks: Pick<GrowthProgress, 'level' | 'milestones'> | null,
  growth: Pick<GrowthSnapshot, 'level'> | null,
  unlocks = ACCESSORY_UNLOCKS,
) {
  const progressOf = (key: string) =>
    tasks?.milestones.find((milestone) => milestone.key === key)?.progress ?? 0
  // `tasks` takes precedence over `growth`, and the level is at least 1 even if both are null. A
  // milestone that isn't found counts as 0.
  const standing = {
    level: Math.max(1, tasks?.level ?? growth?.level ?? 1),
    kmTotal: progressOf('km_total'),
    planMatches: progressOf('plan_adherence'),
  }
  return PET_ACCESSORIES.map(({ value, label }) => {
    const rule = unlocks[value]
    return { value, label, ...(rule ? { ruleLabel: rule.ruleLabel, ...rule.check(standing) } : OPEN) }
  })
}
