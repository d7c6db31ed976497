/*
 * Finds out whether progress deserves a celebration and holds the one on show in `celebration`.
 * `detectGrowthCelebration` compares two states and changes nothing itself. `celebrateLevelUp`
 * compares with the level in storage instead, so it also notices a rise that happened while the
 * runner was away. A change of account clears what is on show.
 */
import { shallowRef } from 'vue'
import type { GrowthProgress } from '@/lib/api/growth'
import { onAccountChange, runnerId } from '@/lib/session'
import { readStored, writeStored } from '@/lib/storage'
import { growthTierOf, wholeLevel } from '../figures/tiers'
import { accessoryUnlockedByLevelUp, type Accessory } from './accessories'

/** What is celebrated: a new level, or a week with as many days of training as the runner wanted. */
export interface GrowthCelebration {
  kind: 'level_up' | 'week_rhythm'
  level: number
  prevLevel?: number
  spiritPower: number
  nextLevelExp: number
  gainedPoints: number
  weekActiveDays: number
  weekRhythmTargetDays: number
  weekRunningKm: number
  /** What the runner did just before, such as 打开成长页 */
  actionLabel: string
  unlockedAccessory?: Accessory
  tierLabel?: string
  unlockedText?: string
}

export const celebration = shallowRef<GrowthCelebration | null>(null)
export const dismissCelebration = () => {
  celebration.value = null
}
onAccountChange(dismissCelebration)

/**
 * A field that is missing means unknown, which is not the same as 0 or false.
 */
type Before = Partial<Pick<GrowthProgress, 'level' | 'spiritPower' | 'expToday' | 'weekRhythmAwarded'>>

const RHYTHM_POINTS = 20

export function detectGrowthCelebration(
  previous: Before | null,
  next: GrowthProgress,
  actionLabel: string,
): { gained: number; celebration: GrowthCelebration | null } {
  // Undefined lets the next source take over, whereas a gain of 0 is a real answer and stops the
  // search. A fall also counts as 0.
  const gainOf = (before: number | undefined, now: number) =>
    before === undefined ? undefined : Math.max(0, now - before)
  const gained =
    gainOf(previous?.spiritPower, next.spiritPower) ?? gainOf(previous?.expToday, next.expToday) ?? 0
  const { level, spiritPower, nextLevelExp, weekActiveDays, weekRhythmTargetDays, weekRunningKm = 0 } = next
  const state = {
    level,
    spiritPower,
    nextLevelExp,
    weekActiveDays,
    weekRhythmTargetDays,
    weekRunningKm,
    actionLabel,
  }
  const prevLevel = previous?.level
  // A new level goes first: if the weekly target is reached at the same time, only the level is
  // celebrated.
  if (prevLevel !== undefined && level > prevLevel) {
    const unlockedAccessory = accessoryUnlockedByLevelUp(prevLevel, level)
    return {
      gained,
      celebration: { ...state, kind: 'level_up', prevLevel, gainedPoints: gained, unlockedAccessory },
    }
  }
  // Compared with `false` strictly, because an unknown earlier state could mean that the target
  // was reached long ago. If no gain can be seen, the celebration shows 20 points, while the
  // returned `gained` stays 0.
  if (previous?.weekRhythmAwarded === false && next.weekRhythmAwarded)
    return {
      gained,
      celebration: { ...state, kind: 'week_rhythm', gainedPoints: gained || RHYTHM_POINTS },
    }
  return { gained, celebration: null }
}

// ---- The level that the runner saw last ----

const seenKey = () => `growthLevelSeen.${runnerId.value}` as const

/**
 * Null if nothing usable is stored. Blank text must be caught by itself, since `Number` turns it
 * into 0, which would pass as level 1.
 */
export function readSeenGrowthLevel(): number | null {
  const stored = readStored(seenKey())?.trim()
  const level = Number(stored)
  return stored && Number.isFinite(level) ? wholeLevel(level) : null
}
export const writeSeenGrowthLevel = (level: number) => void writeStored(seenKey(), String(wholeLevel(level)))

/**
 * The higher look must stay first, because the first match wins: a rise from 75 to 95 passes both
 * and shows the one from 90.
 */
const LOOKS = [
  { from: 90, text: '漂浮光点' },
  { from: 80, text: '金色描边光' },
]

/**
 * Null if no level was seen before or the level hasn't risen. Both are brought to whole levels
 * from 1 to 100 first, so 12.2 to 12.9 is no rise.
 */
export function levelUpSinceSeen(level: number, seen: number | null) {
  if (seen === null) return null
  const [now, before] = [wholeLevel(level), wholeLevel(seen)]
  if (now <= before) return null
  const { label, fromLevel } = growthTierOf(now)
  const look = LOOKS.find(({ from }) => now >= from && before < from)?.text
  const unlocked = look ?? (before < fromLevel ? `${label}形态` : `Lv.${now} 新阶段`)
  return { level: now, prevLevel: before, tierLabel: label, unlockedText: `解锁：${unlocked}` }
}

/** Stores the level, and celebrates it if a lower one was stored before. */
export function celebrateLevelUp(progress: GrowthProgress) {
  // The stored level must be read before it is overwritten, or there would never be a rise. A
  // lower level is stored as well, so climbing back is celebrated again.
  const rise = levelUpSinceSeen(progress.level, readSeenGrowthLevel())
  writeSeenGrowthLevel(progress.level)
  if (!rise) return
  // Only the earlier level is known here, so the gain is 0. `rise` then adds the tier and the
  // unlocked look.
  const found = detectGrowthCelebration({ level: rise.prevLevel }, progress, '打开成长页').celebration
  if (found?.kind === 'level_up') celebration.value = { ...found, ...rise }
}
