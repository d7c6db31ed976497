/*
 * Turns what is known of a runner into a threshold pace in seconds per kilometre, and that
 * threshold into zone bands and race paces. anchorOf settles the number first; bandsOf and
 * racePaceOver then take it as their input. A larger number is a slower pace throughout.
 */
import { storedPaceText } from '../../src/training/workout/coach-words.ts'
import { ZONE_KEYS, zoneName } from '../../src/training/workout/zone-names.ts'
import { readPaceAnchors, zone2PaceLimit } from '../../src/training/zones/anchors.ts'
import { loadProfile, raceEffort, raceEffortOver } from '../fitness.ts'
import type { PlanRunner } from './records.ts'
import { kmText, paceRangeRecord } from './texts.ts'

/** Each band's fast end is one second slower than the slow end of the next faster band. */
export function bandsOf(threshold: number) {
  const { lt1, lt2, critical, mas, speedEndurance } = readPaceAnchors(loadProfile(threshold))
  /** The slow end of each zone; recovery has none. */
  const slowest = [null, zone2PaceLimit(lt2), lt1, lt2, critical, mas, speedEndurance]
  return ZONE_KEYS.map((zone, place) => {
    // With limits of 350 and 320.4, this band runs from 321 to 350 and the next one has 320 as its
    // slow end, so they share no second. A missing limit leaves that end open as null.
    const [limit, fasterLimit] = [slowest[place], slowest[place + 1]]
    const slow = limit ? Math.round(limit) : null
    const fast = fasterLimit ? Math.round(fasterLimit) + 1 : null
    const openText = slow ? `快于 ${storedPaceText(slow)}` : `慢于 ${storedPaceText(fast!)}`
    const text = slow && fast ? paceRangeRecord({ fast, slow }) : openText
    return { key: zone, zone, name: zoneName(zone, 'RUNNING_PACE'), fast, slow, text }
  })
}

export const racePaceOver = (km: number, threshold: number) =>
  threshold / raceEffortOver(km * 1000, threshold)

const SHORTEST_BEST_KM = 1.5
/** The usual pace of an easy run, compared to the threshold pace */
export const EASY_SHARE = 1.22
export const UNKNOWN_THRESHOLD = 390
const RACE_NAMES: Record<string, string> = { 1.5: '1500 米', 21.097: '半马', 42.195: '全马' }
export const distanceName = (km: number) => RACE_NAMES[km] ?? kmText(km)

export function anchorOf({ threshold, thresholdPace, bests = [], easyPace }: PlanRunner) {
  // Each best is scaled to a threshold by its effort: 300 a kilometre at an effort of 0.95 gives
  // 285. The lowest one wins, and without a long enough best the result is undefined.
  const best = bests
    .filter(({ km }) => km >= SHORTEST_BEST_KM)
    .map(({ km, seconds }) => ({ km, threshold: (seconds / km) * raceEffort(seconds / 60) }))
    .sort((one, other) => one.threshold - other.threshold)[0]
  const raceSource = best ? `${distanceName(best.km)}成绩` : ''
  if (thresholdPace || best) {
    const source = [thresholdPace && '乳酸阈值配速', raceSource].filter(Boolean).join('、')
    return {
      threshold: threshold ?? thresholdPace ?? best!.threshold,
      tier: 'race_or_test',
      tierLabel: '按测试或比赛定',
      source,
    }
  }
  // An easy pace of 366 gives a threshold of 366 / 1.22 = 300.
  if (easyPace) {
    return {
      threshold: threshold ?? easyPace / EASY_SHARE,
      tier: 'daily_only',
      tierLabel: '按日常跑估',
      source: '日常轻松跑',
    }
  }
  return { threshold: UNKNOWN_THRESHOLD, tier: 'insufficient', tierLabel: '先按体感跑', source: '' }
}
