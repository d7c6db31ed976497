import type { DanielsZone, RaceEquivalents } from '@/lib/api/schedule'
import type { DateKey } from '@/lib/time'
import { PACE_UNIT, type Quantity } from '@/training/quantities'
import { coverageDateText } from '@/training/stamina/coverage'
import { paceFromText } from '@/training/workout/coach-words'
import { bestEffortDistanceLabel, formatEffortTime, isProfileEffort, type VdotCandidate } from './efforts'

/** The texts of the card 丹尼尔斯跑力: training paces, and the times that the service calculates for other distances */

export const DANIELS_ZONES: readonly { key: DanielsZone; letter: string; name: string; color: string }[] = [
  { key: 'easy', letter: 'E', name: '轻松跑', color: 'var(--intensity-aerobic)' },
  {
    key: 'marathon',
    letter: 'M',
    name: '马拉松配速',
    color: 'color-mix(in oklab, var(--intensity-aerobic), var(--intensity-threshold))',
  },
  { key: 'threshold', letter: 'T', name: '乳酸阈', color: 'var(--intensity-threshold)' },
  { key: 'interval', letter: 'I', name: '间歇', color: 'var(--intensity-interval)' },
  { key: 'repetition', letter: 'R', name: '重复跑', color: 'var(--intensity-speed)' },
]

/** 4'16 /公里; the service sends 4:16/km. */
export const trainingPace = (text: string | undefined): Quantity =>
  paceFromText(text) ?? { value: '—', unit: PACE_UNIT }

/** Without the zone's letter and name, which are shown above it */
export const zoneGuideText = (text: string | undefined): string =>
  (text ?? '').replace(/^[A-Z]\s*[^：]*：/, '')

/** 12 月 13 日 5 公里 19:27 */
export function sourceText({ effort, recent }: VdotCandidate, today: DateKey): string {
  const day = effort.date ? coverageDateText(effort.date.slice(0, 10), today) : ''
  const when = recent ? day : isProfileEffort(effort) ? '档案' : `历史最快 ${day}`
  return `${when} ${bestEffortDistanceLabel(effort.distanceM)} ${formatEffortTime(effort.elapsedSeconds)}`
}

/** Asks the coach how to train in one zone, such as 间歇. */
export const trainingZoneQuestion = ({ vdot }: RaceEquivalents, source: string, lane: string) =>
  `我的丹尼尔斯跑力是 ${vdot}（${source}）。按这个跑力，${lane}这一档我该怎么练？每组跑多远、跑几组、组间怎么休息，配速照跑力表来，并说说这样排的考虑。`

const RACES = ['800 米', '1500 米', '3000 米', '5 公里', '10 公里', '半程马拉松', '全程马拉松']
const SHORT_NAMES: Record<string, string> = { 半程马拉松: '半马', 全程马拉松: '全马' }

interface RaceTime {
  name: string
  time: string
  /** This time was run; all others are calculated. */
  isRun: boolean
  /** 上限 or 参考 if the time is only a rough estimate, else empty */
  note: string
}

/**
 * Far from the distance that was run, times are uncertain: a limit over longer races, a rough guide over shorter ones.
 */
export function raceTimes({ input, equivalents }: RaceEquivalents): RaceTime[] {
  const run = RACES.indexOf(input.distance)
  return RACES.flatMap((distance, index) => {
    const known = equivalents.find((race) => race.distance === distance)
    const isRun = index === run
    if (!known && !isRun) return []
    const isFar = !isRun && known?.reliability?.includes('上限')
    return [
      {
        name: SHORT_NAMES[distance] ?? distance,
        time: isRun ? input.time : known!.daniels,
        isRun,
        note: isFar ? (index > run ? '上限' : '参考') : '',
      },
    ]
  })
}
