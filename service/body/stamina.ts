/*
 * Builds one score per day, with an uncertainty band and a short text that splits the change into
 * training and rest. `staminaScores` loads the diary and profile once, then replays the stamina
 * model up to each date in the range. Labels come from the hardest activity of a day, and last
 * night's sleep comes from `recoveryOf`. Days for which the model has too little data are left
 * out, so callers must not expect an entry for every date.
 */
import type { DailyStaminaScore } from '../../src/lib/api/schedule.ts'
import {
  computeStaminaDays,
  evaluateStamina,
  replayStamina,
} from '../../src/training/stamina/stamina-days.ts'
import { dayLoadCost } from '../../src/training/stamina/stamina-model.ts'
import { formatHoursMinutes } from '../../src/lib/durations.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import type { World } from '../world.ts'
import type { Activity } from '../runs/activity.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { diaryOf } from '../training/diary.ts'
import { activityDatesOf, dailyLoadsUntil, hardestActivity, type DateRange } from '../training/loads.ts'
import { recoveryOf } from './recovery.ts'

/** The stamina score of each day, calculated as in the client, and what has changed it */

const SETTLED_DAYS = 60
const CALIBRATION_DAYS = 28

const PURPOSE_NAMES: Record<string, string> = {
  RECOVERY: '恢复跑',
  AEROBIC_BASE: '有氧跑',
  THRESHOLD_OR_STEADY: '节奏跑',
  SEVERE_DOMAIN_INTERVAL: '间歇',
  SPEED_EXPOSURE: '重复跑',
}

/**
 * The name has to end this way; a title that merely contains one of these words gets the usual
 * label by purpose.
 */
const RACE_NAME = /马拉松$|赛$/

/**
 * A threshold run of 8 km becomes `节奏跑 8.0 公里`. An unknown purpose falls back to `训练`, and a
 * missing or zero distance is dropped.
 */
function trainingLabel(activities: readonly Activity[]): string {
  const { trainResult, summary } = hardestActivity(activities)?.item ?? {}
  if (trainResult?.name && RACE_NAME.test(trainResult.name)) return trainResult.name
  const { dominantPurpose, distance } = summary ?? {}
  return `${PURPOSE_NAMES[dominantPurpose ?? ''] ?? '训练'}${distance ? ` ${distance.toFixed(1)} 公里` : ''}`
}

/** What changed the score, in points. Changes that round to 0 are left out. */
const ledgerText = (items: [label: string, change: number][]) =>
  items
    .map(([label, change]) => [label, Math.round(change)] as const)
    .filter(([, change]) => change)
    .map(([label, change]) => `${label} ${change > 0 ? '+' : ''}${change}`)
    .join('，')

const confidenceAfter = (days: number) =>
  days >= SETTLED_DAYS ? 'HIGH' : days >= CALIBRATION_DAYS ? 'MEDIUM' : 'LOW'

export function staminaScores(
  world: World,
  userId: number,
  { from, to, today }: DateRange,
): DailyStaminaScore[] {
  const { activities, zone: timezone } = diaryOf(world, userId)
  const profile = profileOf(world, userId)
  const { firstActivityDate } = activityDatesOf(activities)
  const input = { trainResults: activities.map(({ item }) => item), timezone }
  // Starts a day early because the ledger of the first date also names the training of the day
  // before.
  const days = dailyLoadsUntil(activities, today, shiftDateKey(from, -1))
  const trained = new Map(days.map((day) => [day.date, day.activities]))
  const labelOf = (date: DateKey) => trainingLabel(trained.get(date) ?? [])
  const lastNight = recoveryOf(world, userId).recovery.find(({ key }) => key === 'sleep')
  // Sleep is only known for the latest night, so other dates get the general wording. The value is
  // in hours and the formatter takes seconds.
  const restOf = (date: DateKey) =>
    lastNight?.latest && lastNight.latestDate === date
      ? `昨夜睡眠 ${formatHoursMinutes(lastNight.latest * 3600)}`
      : '夜间恢复'
  const scores: DailyStaminaScore[] = []
  for (let date = from; date <= to && date <= today; date = shiftDateKey(date, 1)) {
    const series = computeStaminaDays(input, date, firstActivityDate, profile, world.now())
    const { score, insufficient } = evaluateStamina(series)
    if (insufficient) continue

    const [yesterdayCost = 0, cost = 0] = series.days.slice(-2).map((day) => dayLoadCost(day) ?? 0)
    // `change` already includes today's cost. Adding the cost back isolates the part due to rest:
    // a change of -2 with a cost of 5 shows as +3 for the night and -5 for today.
    const { change } = replayStamina(series.days).at(-1)!
    const ledger = ledgerText([
      [`昨日${labelOf(shiftDateKey(date, -1))}`, -yesterdayCost],
      [restOf(date), change + cost],
      [`今日${labelOf(date)}`, -cost],
    ])
    const historyDays = series.historyDays!
    // With 40 days of history the band is ±8 and the confidence MEDIUM; from 60 days on they are
    // ±4 and HIGH.
    const bandHalfWidth = historyDays < SETTLED_DAYS ? 8 : 4
    scores.push({
      date,
      score,
      bandHalfWidth,
      confidenceLevel: confidenceAfter(historyDays),
      ledgerSummary: `${score}±${bandHalfWidth}：${ledger}`,
      calibrating: historyDays < CALIBRATION_DAYS,
    })
  }
  return scores
}
