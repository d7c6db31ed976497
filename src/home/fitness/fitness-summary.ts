import type { AthleteProfile } from '@/lib/api/profile'
import type { LoadTrendDay } from '@/lib/api/schedule'
import { finiteNumberOrNull } from '@/lib/checks'
import { shiftDateKey, type DateKey, type Moment } from '@/lib/time'
import { isLoadKnown, usualLoadOf } from '@/training/load/training-days'
import { parseLedgerSummary } from '../form/status-texts'
import {
  computeStaminaDays,
  evaluateStamina,
  type StaminaInput,
  type StaminaResult,
} from '@/training/stamina/stamina-days'

/** The recent load compared with the usual one, and the stamina */

/** The stamina of each day: the service's score, or what the model calculates in its place */
export const mergeStaminaSeries = (
  input: StaminaInput,
  dates: readonly DateKey[],
  firstActivityDate: DateKey | null | undefined,
  profile: AthleteProfile | null | undefined,
  now: Moment,
): StaminaResult[] =>
  dates.map((date) => evaluateStamina(computeStaminaDays(input, date, firstActivityDate, profile, now)))

export interface FitnessDay {
  date: DateKey
  /** The day in the service's load trend */
  trendDay: LoadTrendDay
  /** The average daily load of the last week, and the usual one */
  load: number | null
  longLoad: number | null
  /** `load` divided by `longLoad`, as the service calculated it */
  ratio: number | null
  isWarmingUp: boolean
  stamina: number | null
  /** In points, above and below the stamina */
  halfWidth: number | null
  /** The service's sentence about what changed the stamina */
  ledger: string | null
  activityCount: number
  km: number
}

export const fitnessDays = (days: readonly LoadTrendDay[], stamina: readonly StaminaResult[]): FitnessDay[] =>
  days.map((day, index) => {
    const known = stamina[index]
    const isScored = known !== undefined && !known.insufficient
    return {
      date: day.date.slice(0, 10),
      trendDay: day,
      load: isLoadKnown(day) ? finiteNumberOrNull(day.acuteDailyLoad7d) : null,
      longLoad: isLoadKnown(day) ? usualLoadOf(day) : null,
      ratio: isLoadKnown(day) ? finiteNumberOrNull(day.loadRatio) : null,
      isWarmingUp: day.ratioUnavailableReason === 'warming_up',
      stamina: isScored ? known.score : null,
      halfWidth: isScored ? known.bandHalfWidth : null,
      ledger: isScored ? known.ledgerSummary : null,
      activityCount: day.activityCount ?? 0,
      km: day.volumeKm ?? 0,
    }
  })

// ---- In words ----

const MAX_MOVERS = 3

/** What changed the stamina most, the greatest change first. The day may be past, so 今日 becomes 当日: 当日有氧跑 9.5 公里 −13 */
export const mainStaminaChanges = ({ ledger }: Pick<FitnessDay, 'ledger'>): string[] =>
  parseLedgerSummary(ledger)
    .filter(({ delta }) => delta)
    .sort((a, b) => Math.abs(b.delta!) - Math.abs(a.delta!))
    .slice(0, MAX_MOVERS)
    .map(({ label, deltaText }) => `${label.replace('今日', '当日').replace('昨日', '前一天')} ${deltaText}`)

export const SUMMARY_DAYS = 42
const FORTNIGHT = 14
const CLEAR_PERCENT = 10
const CLEAR_POINTS = 5

const LOAD_TEXTS = { up: '最近负荷在加大', down: '最近负荷在降低', flat: '最近负荷平稳' }
const STAMINA_TEXTS = { up: '体力在回升', down: '体力在往下走', flat: '体力稳定' }

function loadText({ ratio, isWarmingUp }: FitnessDay): string {
  if (ratio === null) return isWarmingUp ? '记录不满 4 周，长期负荷没算出来' : ''
  const percent = Math.round((ratio - 1) * 100)
  if (Math.abs(percent) <= CLEAR_PERCENT) return LOAD_TEXTS.flat
  return percent > 0 ? LOAD_TEXTS.up : LOAD_TEXTS.down
}

/** Compares the latest stamina with that of two weeks before, or else with the last one before that. */
function staminaText(scored: readonly FitnessDay[]): string {
  const latest = scored.at(-1)
  const before = scored.filter(({ date }) => date <= shiftDateKey(latest!.date, -FORTNIGHT)).at(-1)
  if (!before) return ''
  const change = latest!.stamina! - before.stamina!
  if (Math.abs(change) < CLEAR_POINTS) return STAMINA_TEXTS.flat
  return change > 0 ? STAMINA_TEXTS.up : STAMINA_TEXTS.down
}

export interface FitnessSummary {
  /** The last day with a known load, and the last one with a known stamina */
  load: FitnessDay | null
  stamina: FitnessDay | null
  /** The lowest stamina of the last two weeks */
  staminaMin: number | null
  /** 最近负荷在加大，体力稳定。 */
  headline: string
  /** The load of a day is unknown, although that of the day before is known. */
  hasGap: boolean
}

export function buildFitnessSummary(allDays: readonly FitnessDay[]): FitnessSummary {
  const days = allDays.slice(-SUMMARY_DAYS)
  const load = days.filter((day) => day.load !== null).at(-1) ?? null
  const scored = days.filter(({ stamina }) => stamina !== null)
  const fortnight = days.slice(-FORTNIGHT).flatMap(({ stamina }) => stamina ?? [])
  const parts = [load && loadText(load), staminaText(scored)].filter(Boolean)
  return {
    load,
    stamina: scored.at(-1) ?? null,
    staminaMin: fortnight.length ? Math.min(...fortnight) : null,
    headline: parts.length ? `${parts.join('，')}。` : '',
    hasGap: days.some((day, index) => day.load === null && days[index - 1]?.load != null),
  }
}
