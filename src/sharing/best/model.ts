/*
 * Turns the finished labels of a personal best into the texts of its poster, file name and share
 * title. `buildPbPosterModel` does no arithmetic on times; it only chooses wording, depending on
 * whether this is the first record of the distance or an improvement. The styles are a constant
 * list from which their type is derived.
 */
import { todayKey } from '@/lib/time'
import type { PetAccessory } from '@/ui/coach'

/** The finished texts for a personal best's poster, and for sharing it */
export interface BestPosterModel {
  filename: string
  shareTitle: string
  /** 半程马拉松 */
  distance: string
  time: string
  pace: string
  tiles: { label: string; value: string }[]
  journey: string
  bullets: string[]
  chips: string[]
  /** 2026/12/13 */
  date: string
}

export interface BestPosterProps {
  model: BestPosterModel
  accessory: PetAccessory
  /** The mascot's name and accessory: Orv 教练 · 秒表 */
  figure: string
}

export const BEST_POSTER_STYLES = [
  { value: 'sage', label: '青竹雅笺' },
  { value: 'sun', label: '松墨红日' },
] as const
export type BestPosterStyle = (typeof BEST_POSTER_STYLES)[number]['value']

const FIRST = '首次纪录'
/** How much faster it was, which the line above says already */
const GAIN = /（提速[^）]*）$/

/**
 * Each run of characters other than letters, digits, `_` and `-` becomes one hyphen, and hyphens
 * at the ends are dropped: 2026/12/13 gives 2026-12-13. Chinese letters stay. If nothing is left,
 * the part is `card`.
 */
const fileNamePart = (text: string) =>
  text.replaceAll(/[^\p{L}\p{N}_-]+/gu, '-').replaceAll(/^-+|-+$/g, '') || 'card'

export function buildPbPosterModel({
  distanceLabel,
  timeText,
  paceText,
  leapLabel,
  achievedDate,
  journeyText,
}: {
  distanceLabel: string
  timeText: string
  paceText: string
  /** 1:43; `首次纪录` for the first of its distance */
  leapLabel: string
  achievedDate: string
  journeyText: string
}): BestPosterModel {
  // Without a date, today is used, written with slashes like the dates passed in.
  const date = achievedDate || todayKey().replaceAll('-', '/')
  const isFirst = leapLabel === FIRST
  // Drops a leading hyphen or minus sign, as the words around it already say faster: -1:43 becomes
  // 1:43. For a first record this stays 首次纪录, shown in the 里程碑 tile.
  const gain = leapLabel.replace(/^[-−]/, '') || '个人最佳'
  return {
    filename: `Strivon-PB-${fileNamePart(distanceLabel)}-${fileNamePart(date)}.png`,
    shareTitle: `${distanceLabel} 个人最佳 ${timeText}`,
    distance: distanceLabel,
    time: timeText,
    pace: paceText,
    tiles: [
      { label: '项目距离', value: distanceLabel },
      { label: '平均配速', value: paceText },
      { label: isFirst ? '里程碑' : '较上次提速', value: gain },
    ],
    journey: journeyText,
    bullets: [
      `${distanceLabel} 用时 ${timeText}（配速 ${paceText}）`,
      isFirst ? '该距离首条个人最佳' : `较上次提速 ${gain}`,
      journeyText.replace(GAIN, ''),
    ],
    chips: [`${distanceLabel} PB`, isFirst ? '首条基准' : `提速 ${gain}`, '有效成绩'],
    date,
  }
}
