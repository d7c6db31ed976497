import { spaceLatinWords } from '@/lib/account/vendors'
import { isRecord, isWholeNumber, parseJson, positiveNumberOrNull } from '@/lib/checks'
import { daysBetween, isDateKey, monthDayWithYear, todayKey, type DateKey } from '@/lib/time'
import { type CompletedToolCall } from './tool-result'

/** An activity that the coach looked at */
export interface ConsultedActivity {
  trainResultId: number
  /** Only for a team member's activity */
  teamId: number | null
  date: DateKey | null
  /** 6 × 1000 米, 有氧跑 */
  title: string
  /** 12.2 公里; empty if the title contains a figure, or if the distance isn't known */
  amount: string
  kind: SessionKind | null
}

/** The class that gives each kind of session its intensity colour */
export const SESSION_ZONES = {
  interval: 'zone-interval',
  threshold: 'zone-threshold',
  progression: 'zone-critical',
  long: 'zone-aerobic',
  easy: 'zone-recovery',
}
type SessionKind = keyof typeof SESSION_ZONES

const KIND_NAMES: Record<SessionKind, string> = {
  interval: '间歇',
  threshold: '阈值',
  progression: '渐速',
  long: '长距离',
  easy: '轻松跑',
}

const KIND_OF_TYPE: Record<string, SessionKind> = {
  INTERVAL: 'interval',
  THRESHOLD_OR_TEMPO: 'threshold',
  PROGRESSION: 'progression',
  LONG_RUN: 'long',
  EASY: 'easy',
  WARMUP_OR_COOLDOWN: 'easy',
}
const KIND_OF_NAME: [SessionKind, RegExp][] = [
  ['interval', /间歇|重复跑|[×x]\s*\d/i],
  ['threshold', /阈值|节奏|乳酸/],
  ['progression', /渐速|加速跑/],
  ['long', /长距离|长跑|LSD/i],
  ['easy', /轻松|恢复|慢跑|有氧/],
]

/** What watches call an activity that nobody named */
const WATCH_NAME =
  /^(morning|afternoon|evening|night|lunch)?\s*(run|running|ride|cycling|swim|workout|walk)$/i

/** Empty if nobody has named it */
export function customActivityName(name: unknown): string {
  const given = typeof name === 'string' ? name.trim() : ''
  return WATCH_NAME.test(given) ? '' : given
}

const ACTIVITY_TOOLS = new Set([
  'resolveTrainingActivity',
  'resolveLatestTrainingActivity',
  'getTrainingActivityDetail',
  'getTeamActivityDetail',
])

const recordIn = (value: unknown, key: string) =>
  isRecord(value) && isRecord(value[key]) ? value[key] : undefined

/** Ids also come as text. */
const idOf = (value: unknown): number | null => {
  const id = typeof value === 'string' && value.trim() ? Number(value) : value
  return isWholeNumber(id) ? id : null
}

function kindOf(summary: Record<string, unknown>, name: string): SessionKind | null {
  const type = recordIn(summary, 'sessionType')?.type
  return KIND_OF_TYPE[String(type)] ?? KIND_OF_NAME.find(([, pattern]) => pattern.test(name))?.[0] ?? null
}

/** Null if the call read no activity */
export function readActivity({
  tool,
  arguments: callArguments,
  result: { record, hasFailed },
}: Omit<CompletedToolCall, 'callId'>): ConsultedActivity | null {
  if (hasFailed || !ACTIVITY_TOOLS.has(tool)) return null
  const summary =
    recordIn(record, 'summary') ??
    recordIn(record.detail, 'summary') ??
    recordIn(record.activity, 'summary') ??
    {}
  const trainResultId = idOf(record.activityId) ?? idOf(summary.id)
  if (!trainResultId) return null

  const name = customActivityName(summary.name)
  const kind = kindOf(summary, name)
  const km = positiveNumberOrNull(summary.distanceKm)
  const date = String(summary.date ?? summary.startTime ?? '').slice(0, 10)
  return {
    trainResultId,
    teamId:
      tool === 'getTeamActivityDetail'
        ? idOf(recordIn({ of: parseJson(callArguments) }, 'of')?.teamId)
        : null,
    date: isDateKey(date) ? date : null,
    title: name || (kind ? KIND_NAMES[kind] : '跑步'),
    amount: km && !/\d/.test(name) ? `${km.toFixed(1)} 公里` : '',
    kind,
  }
}

/** 今天, 昨天, 12月3日 */
export const dayWord = (date: DateKey): string =>
  ['今天', '昨天'][daysBetween(date, todayKey())] ?? monthDayWithYear(date)

/** 昨天的 6 × 1000 米, 12月3日的有氧跑 12.2 公里 */
export function activityInWords({ date, title, amount }: ConsultedActivity): string {
  const run = [title, amount].filter(Boolean).join(' ')
  if (!date) return run
  return `${dayWord(date)}的${/^[\da-z]/i.test(run) ? ' ' : ''}${spaceLatinWords(run)}`
}

/** Each activity once, in the order in which the coach looked at them */
export function activitiesIn(answers: readonly CompletedToolCall[]): ConsultedActivity[] {
  const activities = new Map<number, ConsultedActivity>()
  for (const answer of answers) {
    const activity = readActivity(answer)
    if (activity) activities.set(activity.trainResultId, activity)
  }
  return [...activities.values()]
}
