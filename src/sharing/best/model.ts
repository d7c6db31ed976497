import { todayKey } from '@/lib/time'

/** A best as its poster tells it; all texts are final. */
export interface BestPosterModel {
  filename: string
  shareTitle: string
  /** 半程马拉松 */
  distance: string
  time: string
  pace: string
  /** Both names stand over the same figure: what was gained, or that there was nothing to gain on. */
  gain: { label: string; value: string }
  journey: string
  bullets: string[]
  chips: string[]
  /** 2026/12/13 */
  date: string
}

const FIRST = '首次纪录'
const MOST_BULLET = 32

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
  const date = achievedDate || todayKey().replaceAll('-', '/')
  const isFirst = leapLabel === FIRST
  const gain = leapLabel.replace(/^[-−]/, '') || '个人最佳'
  const isLong = journeyText.length > MOST_BULLET
  return {
    filename: `Strivon-PB-${fileNamePart(distanceLabel)}-${fileNamePart(date)}.png`,
    shareTitle: `${distanceLabel} 个人最佳 ${timeText}`,
    distance: distanceLabel,
    time: timeText,
    pace: paceText,
    gain: { label: isFirst ? '里程碑' : '较上次提速', value: gain },
    journey: journeyText,
    bullets: [
      `${distanceLabel} 用时 ${timeText}（配速 ${paceText}）`,
      isFirst ? '该距离首条个人最佳' : `较上次提速 ${gain}`,
      isLong ? `${journeyText.slice(0, MOST_BULLET)}…` : journeyText,
    ],
    chips: [`${distanceLabel} PB`, isFirst ? '首条基准' : `提速 ${gain}`, '有效成绩'],
    date,
  }
}
