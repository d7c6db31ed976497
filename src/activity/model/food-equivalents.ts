import { formatDecimal1 } from '@/lib/durations'
import { positiveNumberOrNull } from '@/lib/checks'

/** Compares the energy of a training with everyday food. */

export interface FoodItem {
  name: string
  /** The word between the count and the name */
  measure: string
  /** The portion to which `kcal` refers */
  serving: string
  kcal: number
}

export const FOOD_EQUIVALENTS: readonly FoodItem[] = [
  { name: '樱桃', measure: '颗', serving: '1 颗', kcal: 4 },
  { name: '鸡蛋', measure: '个', serving: '1 个', kcal: 70 },
  { name: '全麦面包', measure: '片', serving: '1 片', kcal: 85 },
  { name: '苹果', measure: '个', serving: '1 个', kcal: 95 },
  { name: '香蕉', measure: '根', serving: '1 根', kcal: 110 },
  { name: '可乐', measure: '罐', serving: '1 罐 330 毫升', kcal: 140 },
  { name: '牛奶', measure: '盒', serving: '1 盒 250 毫升', kcal: 135 },
  { name: '米饭', measure: '碗', serving: '1 碗', kcal: 175 },
  { name: '饭团', measure: '个', serving: '1 个', kcal: 180 },
  { name: '冰淇淋', measure: '支', serving: '1 支', kcal: 150 },
  { name: '馒头', measure: '个', serving: '1 个', kcal: 220 },
  { name: '珍珠奶茶', measure: '杯', serving: '1 杯 500 毫升', kcal: 380 },
  { name: '牛肉汉堡', measure: '个', serving: '1 个', kcal: 500 },
]

interface Portion {
  food: FoodItem
  /** Whole, or with a half: 2.5 */
  count: number
}

export interface FoodEquivalent extends Portion {
  text: string
}

const SMALLEST = FOOD_EQUIVALENTS[0]!
const LARGEST = FOOD_EQUIVALENTS.at(-1)!
const SMALL_KCAL = 40
const MAX_PIECES = 5
const LIKE_ERROR = 0.02

const toHalf = (value: number) => Math.max(1, Math.round(value * 2) / 2)

/** The share by which the count is off; halves count as slightly worse, because they are harder to picture. */
function errorOf({ food, count }: Portion, kcal: number): number {
  const exact = kcal / food.kcal
  return Math.abs(exact - count) / exact + (Number.isInteger(count) ? 0 : 0.04)
}

/**
 * The food whose count is closest to a whole or half number; of two that are about equally close, the one with more
 * energy. Null if none fits.
 */
function bestPortion(kcal: number): Portion | null {
  const portions = FOOD_EQUIVALENTS.filter(
    (food) => kcal / food.kcal >= 0.75 && kcal / food.kcal <= MAX_PIECES,
  ).map((food): Portion => ({ food, count: toHalf(kcal / food.kcal) }))
  return portions.reduce<Portion | null>((best, portion) => {
    if (!best) return portion
    const gain = errorOf(best, kcal) - errorOf(portion, kcal)
    const isBetter = gain > LIKE_ERROR || (gain >= -LIKE_ERROR && portion.food.kcal > best.food.kcal)
    return isBetter ? portion : best
  }, null)
}

export function describeFoodEquivalent(kcal: number | null | undefined): FoodEquivalent | null {
  const energy = positiveNumberOrNull(kcal)
  if (!energy) return null
  const inSmallest = { food: SMALLEST, count: Math.max(1, Math.round(energy / SMALLEST.kcal)) }
  const inLargest = { food: LARGEST, count: toHalf(energy / LARGEST.kcal) }
  const { food, count } =
    (energy >= SMALL_KCAL && bestPortion(energy)) || (energy > LARGEST.kcal ? inLargest : inSmallest)
  return { food, count, text: `≈ ${formatDecimal1(count)} ${food.measure}${food.name}` }
}
