/*
 * Puts together all texts of the growth poster from values that the caller has already read.
 * Experience, distance and date are formatted once, and then reused in the tiles, the bullets, the
 * standing and the filename, so that these agree with each other. Empty texts and missing values
 * get a replacement here.
 */
import { todayKey } from '@/lib/time'
import { formatOneDecimal } from '@/training/format'

/** What the poster about growth shows, and what it is called when it is saved or shared */
export interface GrowthPosterModel {
  level: number
  filename: string
  shareTitle: string
  badge: string
  subtitle: string
  /** 经验 659 · 本周 4 天 */
  standing: string
  tiles: { label: string; value: string }[]
  bullets: string[]
  chips: string[]
  date: string
}

const MAX_CHIPS = 3
/**
 * A tier title with this text names no tier that was reached, so the milestone's own title is
 * shown instead.
 */
const LOCKED = '待解锁'

export function buildGrowthPosterModel({
  badgeText,
  subtitle,
  level,
  spiritPower,
  weekRhythmText,
  weekRunningKm,
  milestones,
  dateLabel,
}: {
  badgeText: string
  subtitle: string
  level: number
  spiritPower: number
  /** 4 天, 4/5 天 */
  weekRhythmText: string
  weekRunningKm: number | null
  milestones: readonly { title: string; tierTitle?: string | null }[]
  dateLabel?: string
}): GrowthPosterModel {
  // With `||`, an empty label also falls back to today's date.
  const date = dateLabel || todayKey()
  const experience = spiritPower.toLocaleString('zh-CN')
  // Only null gives the placeholder; a distance of 0 is still written in km.
  const distance = weekRunningKm === null ? '累计中' : `${formatOneDecimal(weekRunningKm)} km`
  const names = milestones
    .slice(0, MAX_CHIPS)
    .map(({ title, tierTitle }) => (tierTitle && tierTitle !== LOCKED ? tierTitle : title))
  // These fill the chips that milestones leave free, from the same position on. With one
  // milestone, the level is dropped and the week and the experience follow; with three, none of
  // them is shown. There are three entries, as many as `MAX_CHIPS`, so the poster has three chips
  // in each case.
  const others = [`成长 Lv.${level}`, `本周 ${weekRhythmText}`, `经验 ${experience}`]
  return {
    level,
    filename: `Strivon-成长-Lv${level}-${date}.png`,
    shareTitle: `Strivon 成长档案 Lv.${level}`,
    badge: badgeText || '成长档案',
    subtitle: subtitle || `本周训练 ${weekRhythmText}，劳逸结合`,
    standing: `经验 ${experience} · 本周 ${weekRhythmText}`,
    tiles: [
      { label: '成长经验', value: experience },
      { label: '本周训练', value: weekRhythmText },
      { label: '本周跑量', value: distance },
    ],
    bullets: [
      `Lv.${level} · 经验 ${experience}`,
      `本周训练 ${weekRhythmText}${weekRunningKm === null ? '' : ` · 跑量 ${distance}`}`,
      names.length ? `里程碑：${names.join('、')}` : '持续记录与训练',
    ],
    chips: [...names, ...others.slice(names.length)],
    date,
  }
}
