/*
 * Puts the state of a plan job into the Chinese texts a runner reads while waiting.
 * queuePositionOf comes first: its result is the `line` that headlineOf and coachLine take, next
 * to the stages and messages from `./progress`. Both go through their cases in a fixed order and
 * the first match wins: a failure, then the queue, then the work itself. Nothing is stored here,
 * so each text follows from the arguments and, for clock times, from today's date.
 */
import type { PlanRequest } from '@/lib/api/generated-plans'
import type { JobQueue } from '@/lib/api/jobs'
import { isDateKey, monthDayInSentence, shiftDateKey, toDateKey, todayKey, zonedTimeOfDay } from '@/lib/time'
import { pace, quantityText } from '@/training/quantities'
import { planGoalText } from '@/training/plan/goals'
import type { PlanEventName } from './plan-events'
import type { PlanMessage, PlanProgress, PlanStage } from './progress'

/** Texts that are shown while a plan is being made */

// ---- In the queue ----

/** 10:12, 明天 00:05; empty if it isn't a time */
function clockTime(moment: string | null | undefined): string {
  const clock = zonedTimeOfDay(moment ?? '').slice(0, 5)
  if (!clock) return ''
  // Only tomorrow gets a prefix; any other day shows the bare time.
  return toDateKey(moment!) === shiftDateKey(todayKey(), 1) ? `明天 ${clock}` : clock
}

export interface QueuePosition {
  ahead: number
  running: number
  start: string
  finish: string
}

/** Null if the plan isn't queued, or the queue isn't known */
export const queuePositionOf = (status: string | null, queue: JobQueue | null): QueuePosition | null =>
  status === 'QUEUED' && queue
    ? {
        ahead: Math.max(0, queue.aheadCount ?? 0),
        running: Math.max(0, queue.runningCount ?? 0),
        start: clockTime(queue.estimatedStartAt),
        finish: clockTime(queue.estimatedFinishAt),
      }
    : null

/** 前面还有 2 位，预计 10:05 开始，10:12 左右排好 */
export function queueText({ ahead, start, finish }: QueuePosition): string {
  // With nobody ahead the start time is left out, as the sentence already says 马上开始. `ahead` is
  // then 0, which the filter removes like an empty text.
  const times = [ahead && start && `${start} 开始`, finish && `${finish} 左右排好`].filter(Boolean)
  return [ahead ? `前面还有 ${ahead} 位` : '马上开始', times.length && `预计 ${times.join('，')}`]
    .filter(Boolean)
    .join('，')
}

/** How soon a running job will be finished; empty if that isn't known, or the job isn't running */
export function readyText(status: string | null, queue: JobQueue | null): string {
  // Being overdue is checked before this time is used, so a late job never shows its old estimate.
  const finish = clockTime(queue?.estimatedFinishAt)
  if (status !== 'RUNNING') return ''
  if (queue?.overdue) return '比平时慢一点，快好了'
  return finish && `正在排，预计 ${finish} 左右好`
}

// ---- How far it is ----

/** If there is a figure, it is shown in large type: 已排好 4 周 / 共 6 周. */
export interface Headline {
  text: string
  /**
   * Can be 0, as in 已排好 0 周, so tell a missing figure by undefined.
   */
  figure?: number
  after?: string
}

/**
 * Used when the active stage has no week counts to show.
 */
const DOING: Record<PlanStage['key'], string> = {
  profile: '正在读你的训练档案',
  period: '正在设计周期',
  drafting: '正在逐周排课',
  validate: '正在校验日期',
}

export function headlineOf(
  { stages }: PlanProgress,
  { line, status, liveCount }: { line: QueuePosition | null; status: string | null; liveCount: number },
): Headline {
  const failed = stages.find(({ state, detail }) => state === 'failed' && detail)
  if (failed) return { text: failed.detail }
  if (line)
    return line.ahead ? { text: '排队中，前面还有', figure: line.ahead, after: '份' } : { text: '马上轮到你' }
  const active = stages.find(({ state }) => state === 'active')
  if (!active) return { text: status === 'QUEUED' ? '排队中' : '正在生成课表' }
  const { totalWeeks, draftedWeeks, structuredWeeks } = active
  // `draftedWeeks` only tells that daily drafting has begun; the figure is `liveCount`, cut to the
  // total: 7 of 6 shows 6. This case must stay ahead of the next one, because `structuredWeeks` is
  // still known by now.
  if (active.key === 'drafting' && totalWeeks && draftedWeeks !== null)
    return {
      text: '正在排每天的课：已排好',
      figure: Math.min(totalWeeks, liveCount),
      after: `周 / 共 ${totalWeeks} 周`,
    }
  if (active.key === 'drafting' && totalWeeks && structuredWeeks !== null)
    return { text: '关键课排期：', figure: structuredWeeks, after: `/ ${totalWeeks} 周` }
  return { text: DOING[active.key] }
}

/** Empty if no stage is active */
export function stageNote({ stages }: PlanProgress): string {
  const active = stages.find(({ state }) => state === 'active')
  if (!active) return ''
  return {
    profile: '读取档案与目标',
    period: '生成周期结构',
    drafting:
      active.draftedWeeks === null ? '先定关键课，再排每日' : '一周一周按顺序排，排好一周就先给你看一周',
    validate: '核对日期与天数',
  }[active.key]
}

// ---- The coach's own line ----

interface MessageFacts {
  /** The coach's last message */
  text: string
  total: number | null
  /**
   * Week numbers, not a count: draftingLine checks whether the only one is week 1.
   */
  liveWeeks: readonly number[]
}

const KEYS = '正在定每周关键课次数与内容。'
/**
 * The first group of the match as text, or undefined. As text even "0" is truthy and gets into the
 * sentence.
 */
const countIn = (text: string, pattern: RegExp) => pattern.exec(text)?.[1]

/**
 * coachLine looks up the last message here without a fallback, so an event name that can arrive
 * with a text needs an entry. Functions pick their numbers out of that text and have a sentence
 * without numbers if the pattern doesn't match.
 */
const LINES: Partial<Record<PlanEventName, string | ((told: MessageFacts) => string)>> = {
  profile_ready: '已看完你的训练档案。',
  period_computed: ({ text }) => {
    const weeks = countIn(text, /共\s*(\d+)\s*周/)
    const whole = text.includes('比赛') ? '距比赛共' : '一共'
    return weeks ? `${whole} ${weeks} 周，先整体盘一遍。` : '先整体盘一遍赛前时间。'
  },
  knowledge_ready: ({ text }) => {
    const items = countIn(text, /(\d+)\s*条/)
    return items ? `翻了训练资料，挑了 ${items} 条相关的。` : '翻了训练资料，挑出相关的。'
  },
  periodization_started: '正在划分训练阶段。',
  stage_window: '周期较长，先排前面这段，后面再续。',
  periodization_ready: '阶段定好，接着定每周重心。',
  drafting_started: KEYS,
  intensity_started: KEYS,
  structure_table_ready: KEYS,
  // The weeks done come from the text, the total from the drafting stage; both are needed.
  structure_week_ready: ({ text, total }) => {
    const weeks = countIn(text, /已定下\s*(\d+)\s*周/)
    return weeks && total ? `已经定下 ${weeks} 周的关键课，一共 ${total} 周。` : '正在逐周定关键课。'
  },
  intensity_ready: '关键课已定，开始排每日课表，先好先出。',
  drafting: draftingLine,
  week_ready: draftingLine,
  validated: '检查完了，马上给你。',
}

function draftingLine({ total, liveWeeks }: MessageFacts): string {
  const count = liveWeeks.length
  if (!count) return '正在排每日课表，先好先出。'
  if (total && count >= total) return '每一周都排好了，最后检查一遍。'
  // At least 1, since a full count has returned above: 2 of 6 weeks leave 4.
  const rest = total ? `还有 ${total - count} 周在排。` : '其余在排。'
  return count === 1 && liveWeeks[0] === 1
    ? `第 1 周排好了，你可以先往下看。${rest}`
    : `已经排好 ${count} 周，可先往下看。${rest}`
}

export function coachLine(
  { stages }: PlanProgress,
  messages: readonly PlanMessage[],
  {
    line,
    status,
    liveWeeks,
  }: { line: QueuePosition | null; status: string | null; liveWeeks: readonly number[] },
): string {
  // Silent on failure; headlineOf shows the detail of the failed stage instead.
  if (stages.some(({ state }) => state === 'failed')) return ''
  if (line?.ahead) return `前面还有 ${line.ahead} 份在排，先去忙，排好消息叫你。`
  if (status === 'QUEUED') return '马上轮到你，这就开始。'
  const last = messages.at(-1)
  if (!last) return '这就开始，先看训练档案。'
  // The stage is there even before drafting starts, because planProgress builds all stages each
  // time; only its total can be null.
  const total = stages.find(({ key }) => key === 'drafting')!.totalWeeks
  const says = LINES[last.key]!
  return typeof says === 'string' ? says : says({ text: last.text, total, liveWeeks })
}

/** 已用 1 分 48 秒; empty if the start isn't known */
export function elapsedText(since: number, now: number): string {
  if (Number.isNaN(since)) return ''
  // Rounded before it is split, so 119.6 seconds become 2 分 0 秒 and never 60 秒. A start later than
  // `now` counts as 0.
  const seconds = Math.max(0, Math.round((now - since) / 1000))
  const minutes = Math.floor(seconds / 60)
  return `已用 ${minutes ? `${minutes} 分 ` : ''}${seconds % 60} 秒`
}

// ---- The request ----

/** 全程马拉松 · 3 月 21 日比赛 · 每周 6 天 · 目标配速 4'23/公里 */
export function requestText(request: PlanRequest): string {
  const { goal, goalWeeks, raceDate = '', raceProject, targetPaceSecPerKm, weeklyTrainableDays } = request
  const days = `每周 ${weeklyTrainableDays} 天`
  // A request with a goal returns here, so race, date and target pace are only named without one.
  if (goal) return `${planGoalText(goal, goalWeeks) || '没有比赛'} · ${days}`
  const target = pace(targetPaceSecPerKm)
  return [
    raceProject,
    `${isDateKey(raceDate) ? monthDayInSentence(raceDate) : raceDate}比赛`,
    days,
    target && `目标配速 ${quantityText(target)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
