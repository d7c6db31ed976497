/*
 * Puts a celebration into words, for a new level or for a completed week.
 */
import { formatOneDecimal } from '@/training/format'
import { growthTierOf, MAX_LEVEL } from '../figures/tiers'
import type { GrowthCelebration } from './celebration'

/** The texts of a celebration */
export function celebrationWords(celebration: GrowthCelebration) {
  const { kind, level, gainedPoints, unlockedAccessory } = celebration
  const isLevel = kind === 'level_up'
  const accessory = unlockedAccessory && `解锁「${unlockedAccessory.label}」`
  const tier = growthTierOf(level).label
  // An unlocked accessory takes the place of the points in `badge` and of the heading in `poster`.
  // `tier` and `unlock` are false for a week, and fall back to the tier of the level if the
  // celebration brings no text.
  return {
    badge: accessory ?? (gainedPoints > 0 ? `+${gainedPoints} 经验` : '里程碑达成'),
    poster: accessory ?? (isLevel ? '成长升级' : '周节奏达成'),
    title: isLevel ? `升至 Lv.${level}` : '本周节奏达成',
    subtitle: isLevel ? toNextLevel(celebration) : weekText(celebration),
    tier: isLevel && `新形态 · ${celebration.tierLabel ?? tier}`,
    unlock: isLevel && (celebration.unlockedText ?? `解锁：${tier}形态`),
  }
}

/**
 * `nextLevelExp` is a total, not a remainder: with 3100 of 3123 points, 23 are left.
 */
const toNextLevel = ({ level, nextLevelExp, spiritPower }: GrowthCelebration) =>
  level < MAX_LEVEL ? `距 Lv.${level + 1} 还差 ${Math.max(0, nextLevelExp - spiritPower)} 经验` : '已满级'

const weekText = ({ weekActiveDays, weekRhythmTargetDays, weekRunningKm }: GrowthCelebration) =>
  `本周训练 ${weekActiveDays}/${weekRhythmTargetDays} 天 · ${formatOneDecimal(weekRunningKm)} km`
