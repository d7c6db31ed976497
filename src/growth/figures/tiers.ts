import { usePreference } from '@/lib/account/preferences'
import { clamp } from '@/lib/checks'

/** The forms of the mascot, each with its levels */
export const GROWTH_TIERS = [
  { key: 'chuti', label: '初啼', fromLevel: 1, toLevel: 10, blurb: '刚破壳的小皮波，羽毛还软' },
  { key: 'guanyu', label: '冠羽初生', fromLevel: 11, toLevel: 30, blurb: '头顶长出第一根冠羽' },
  { key: 'huanyu', label: '换羽', fromLevel: 31, toLevel: 50, blurb: '全身换羽，颜色沉下来' },
  { key: 'pifeng', label: '披风', fromLevel: 51, toLevel: 70, blurb: '披上训练披风，配饰上身' },
  { key: 'shenghui', label: '生辉', fromLevel: 71, toLevel: 90, blurb: '气焰常驻，整只鸟在发光' },
  { key: 'chuanshuo', label: '传说', fromLevel: 91, toLevel: 100, blurb: '传说中的形态' },
] as const
export type GrowthTier = (typeof GROWTH_TIERS)[number]

export const MAX_LEVEL = 100
export const wholeLevel = (level: number) => clamp(Math.floor(level) || 1, 1, MAX_LEVEL)

export const growthTierOf = (level: number): GrowthTier =>
  GROWTH_TIERS.find(({ toLevel }) => wholeLevel(level) <= toLevel)!

/** Null if the last tier is reached */
export const nextGrowthTier = (level: number): GrowthTier | null =>
  GROWTH_TIERS[GROWTH_TIERS.indexOf(growthTierOf(level)) + 1] ?? null

export type GrowthFigure = 'pipo' | 'coach'
export const FIGURE_NAMES: Record<GrowthFigure, string> = { pipo: '皮波', coach: '皮波娘' }

/** The mascot that the runner has chosen, the same on all devices */
export const useGrowthAvatar = () => ({
  avatar: usePreference('growthAvatar', (stored): GrowthFigure => (stored === 'coach' ? 'coach' : 'pipo')),
})
