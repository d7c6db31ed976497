/*
 * Holds the choices, labels and limits of a check-in, and the rules for turning a runner's answers
 * into the note and injury list that are sent. It also decides how long a check-in counts and
 * which colour a pain score gets. Apart from one browser capability read at load time, the
 * functions depend on their arguments alone, with the current time passed in where age matters.
 */
import type { ErrorTexts } from '@/lib/requests/errors'
import type { BodyCheckin, CheckinOverall, MemberStatus, OpenInjury, PainTrend } from '@/lib/api/status'
import { daysBetween, formatRelativeTime, momentMillis, toDateKey, type Moment } from '@/lib/time'
import { PAIN_TREND_LABELS } from '@/training/body/feedback'
import { optionLabel } from '@/training/body/options'

/** A runner's check-in: how the body feels today. */

type Tone = 'success' | 'plain' | 'warning' | 'danger'

/** `zone` colours a choice that calls for care. */
export const CHECKIN_OVERALL_OPTIONS: readonly {
  value: CheckinOverall
  label: string
  tone: Tone
  zone?: string
}[] = [
  { value: 'GREAT', label: '很好', tone: 'success' },
  { value: 'GOOD', label: '不错', tone: 'success' },
  { value: 'OK', label: '一般', tone: 'plain' },
  { value: 'TIRED', label: '累', tone: 'warning', zone: '--warning-foreground' },
  { value: 'HURT', label: '有伤在身', tone: 'danger', zone: '--destructive' },
]

export const checkinOverallLabel = (overall: string | null | undefined): string =>
  optionLabel(CHECKIN_OVERALL_OPTIONS, overall)

/**
 * A missing or unknown value gets the neutral tone instead of failing.
 */
export const checkinOverallTone = (overall: string | null | undefined): Tone =>
  CHECKIN_OVERALL_OPTIONS.find(({ value }) => value === overall)?.tone ?? 'plain'

/** 3 天前打卡, 2026/11/2 打卡 */
export const checkinTimeText = (at: Moment, now?: Moment): string =>
  `${formatRelativeTime(at, now).replace(/\d$/, '$& ')}打卡`

/**
 * Applied in two ways. `isCheckinStale` measures exact time, and its negated `<=` makes an
 * unreadable time (NaN) stale too. `saysHurt` compares calendar dates: a check-in from Monday
 * 08:00 is stale on Thursday at 20:00, after 3.5 days, yet still says that the runner is hurt.
 */
export const CHECKIN_VALID_DAYS = 3
/** Also true without a check-in */
export const isCheckinStale = (checkin: MemberStatus['checkin'], now: Date): boolean =>
  !(now.getTime() - momentMillis(checkin?.at) <= CHECKIN_VALID_DAYS * 86_400_000)

/**
 * Whether the runner's check-in says that they are hurt. Here a check-in counts for three more days, as in the runner's
 * plan; for their team it counts for longer (`attention.ts`).
 */
export const saysHurt = (checkin: MemberStatus['checkin'], now: Date): boolean =>
  checkin?.overall === 'HURT' && daysBetween(toDateKey(checkin.at), toDateKey(now)) <= CHECKIN_VALID_DAYS

export const PAIN_TREND_OPTIONS: readonly { value: PainTrend; label: string; zone?: string }[] = [
  { value: 'BETTER', label: PAIN_TREND_LABELS.BETTER },
  { value: 'SAME', label: PAIN_TREND_LABELS.SAME },
  { value: 'WORSE', label: PAIN_TREND_LABELS.WORSE, zone: '--warning-foreground' },
]

export const painTrendLabel = (trend: string | null | undefined): string =>
  optionLabel(PAIN_TREND_OPTIONS, trend)

export const CHECKIN_SCENES: readonly { label: string; tires?: boolean }[] = [
  { label: '双腿轻快' },
  { label: '睡眠充足' },
  { label: '昨晚没睡好', tires: true },
  { label: '腿沉发酸', tires: true },
  { label: '肌肉紧绷', tires: true },
  { label: '刚跑完硬课' },
  { label: '工作/学业累', tires: true },
  { label: '轻微感冒/嗓子紧', tires: true },
  { label: '补水/饮食不足' },
  { label: '生理期不适', tires: true },
  { label: '出差/倒时差' },
  { label: '天气闷热' },
]

/**
 * Keyed by error code. The limits in these texts are written out, so the 200 has to change
 * together with `MAX_NOTE_LENGTH`.
 */
export const STATUS_ERROR_TEXTS: ErrorTexts = {
  'status-overall-invalid': '请选择整体感觉',
  'status-note-too-long': '备注最多 200 字',
  'status-pain-invalid': '疼痛分限 0–10',
  'status-trend-invalid': '趋势无效，请重选',
  'status-not-shared': '对方未共享状态给本队',
  'injury-not-found': '伤病记录已恢复或删除',
  'team-not-found': '已不在该团队内',
  'subject-ai-consent-required': '对方未同意 AI 数据处理，无法分析',
  'route-ai-failed': 'Orv教练分析失败，请稍后再试',
  'ai-unavailable': 'Orv教练暂不可用，请稍后再试',
}

export const MAX_NOTE_LENGTH = 200

/** 肌肉紧绷、睡眠充足；昨晚加班 */
export function checkinNote(scenes: readonly string[], words: string): string | null {
  // Empty parts are dropped, so the `；` appears only between scenes and words that both exist.
  const parts = [scenes.join('、'), words.trim()].filter(Boolean)
  // Cutting happens at the end, so the scenes survive and the runner's own words are shortened:
  // `双腿轻快` and the separator take 5 characters, which leaves 195. An empty note becomes null.
  return parts.join('；').slice(0, MAX_NOTE_LENGTH) || null
}

/** The runner's answers about one injury in today's check-in */
export interface InjuryAnswer {
  /**
   * Null means not answered, while 0 is the answer "no pain". `injuryAnswers` therefore compares
   * with null instead of testing for truthiness, and keeps an injury if either field is set.
   */
  painScore: number | null
  trend: PainTrend | null
}

/** Only injuries with an answer */
export const injuryAnswers = (
  injuries: readonly OpenInjury[],
  answers: Readonly<Record<number, InjuryAnswer>>,
): BodyCheckin['injuries'] =>
  injuries
    .map(({ id }) => ({ injuryId: id, painScore: null, trend: null, ...answers[id] }))
    .filter(({ painScore, trend }) => painScore !== null || trend !== null)

// ---- Pain, 0 to 10 ----

const SEVERE = 7
/**
 * Both thresholds are inclusive: 4 is moderate and 7 is severe.
 */
const MODERATE = 4

export function painScoreTone(score: number | null | undefined): string {
  if (typeof score !== 'number') return 'text-muted-foreground'
  // The score is not rounded here, unlike in `painColor`, so 6.6 still counts as moderate.
  if (score >= SEVERE) return 'text-destructive-foreground'
  return score >= MODERATE ? 'text-warning-foreground' : 'text-success-foreground'
}

/**
 * Evaluated once when the module loads; false where there is no `CSS` object, as outside a
 * browser.
 */
export const colorMixSupported =
  globalThis.CSS?.supports?.('color', 'color-mix(in oklch, red 50%, blue)') ?? false

const [NO_PAIN, SOME_PAIN, WORST_PAIN] = [
  'var(--success-foreground)',
  'var(--warning-foreground)',
  'var(--destructive-foreground)',
]
/**
 * `percent` is the share of `color`; the rest comes from `into`.
 */
const mixed = (color: string, percent: number, into: string) =>
  `color-mix(in oklch, ${color} ${percent}%, ${into})`

/** From green over ochre to red; grey without a score */
export function painColor(score: number | null | undefined, canMix = colorMixSupported): string {
  // NaN is a number to `typeof` and would pass through the clamping below, so it is caught here.
  if (typeof score !== 'number' || !Number.isFinite(score)) return 'var(--muted-foreground)'
  const pain = Math.min(10, Math.max(0, Math.round(score)))
  // Two blends that meet at 5, where the colour is pure ochre. A score of 3 is 60% ochre in green;
  // 8 is 60% red in ochre.
  if (canMix)
    return pain <= 5 ? mixed(SOME_PAIN, pain * 20, NO_PAIN) : mixed(WORST_PAIN, (pain - 5) * 20, SOME_PAIN)
  // Without mixing, the rounded score falls into three steps: 0–3, 4–6 and 7–10.
  if (pain >= SEVERE) return WORST_PAIN
  return pain >= MODERATE ? SOME_PAIN : NO_PAIN
}
