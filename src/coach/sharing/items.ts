/*
 * Turns one answer, with its cards and plans, into a flat list of items that can be picked by id,
 * and chooses which are picked at first. `buildShareItems` joins three sources in a fixed order:
 * cards shown apart from the text, the text cut at its chart references, and the plans. Ids are
 * made from positions, with a prefix for each source, so they are unique within a list but hold
 * only as long as the content stays the same.
 */
import type { GeneratedPlanRecord } from '@/lib/api/generated-plans'
import { extractFollowUpQuestions } from '@/lib/coach/next-questions'
import type { ShownMove } from '@/strength/demos/shown-move'
import { formatWeekdayShortDate } from '@/training/format'
import { coachMoveFrameLabels, coachMoveFrameUrls, coachMoveKeyFrames } from '@/training/strength/coach-moves'
import { matchCoachMove } from '@/training/strength/match-move'
import type { TrainingChartSpec } from '@/visuals/card/spec'
import { chartWithKey, cardsBelowReplies } from '../cards/chart/placed'
import { sessionsText } from '../cards/plan/draft-session'
import { spanOf } from '../cards/plan/draft-weeks'
import { readPlanDraft } from '../cards/plan/plan-draft'
import { cutAtCharts } from '../messages/actions/copied-text'
import type { Turn, TurnCard } from '../messages/turns'
import { splitReplyBlocks, type ShareTextBlock } from './blocks'

/** The parts of an answer that can be shared: its text, charts, strength exercises and plans */

export interface SharedPlan {
  title: string
  /** 12/28–1/3 */
  range: string
  summary: string
  /**
   * `before` stays empty unless the plan changes existing days, and `rest` marks a day without
   * sessions.
   */
  rows: readonly { label: string; title: string; before: string; rest: boolean }[]
  hiddenDays: number
  warnings: readonly string[]
}

/**
 * `frames` is empty if no pictures are found for the exercise.
 */
export interface SharedMove extends Pick<ShownMove, 'name' | 'about' | 'cues'> {
  frames: readonly { src: string; label: string }[]
}

export type ShareItem = { id: string } & (
  | { kind: 'text'; block: ShareTextBlock }
  | { kind: 'chart'; title: string; spec: TrainingChartSpec }
  | { kind: 'move'; title: string; move: SharedMove }
  | { kind: 'plan'; title: string; plan: SharedPlan }
)

/** Where the parts of an answer come from, besides its text */
export interface ReplyShareContext {
  turn: Turn
  /** From this turn and all earlier ones, the newest first */
  cards: readonly TurnCard[]
  plans: readonly GeneratedPlanRecord[]
}

const isChart = (data: object): data is TrainingChartSpec => 'charts' in data
const isMove = (data: object): data is ShownMove => 'cues' in data && 'about' in data

/**
 * The first title that isn't blank wins: the card's own, that of its first chart, then the image's
 * alt text.
 */
const titleOf = ({ title, charts, codeImage }: TrainingChartSpec) =>
  [title, charts[0]?.title, codeImage?.alt].map((text) => text?.trim()).find(Boolean) ?? '训练图表'

const MAX_CUES = 3
function toMove({ name, about, cues }: ShownMove): SharedMove {
  const urls = coachMoveFrameUrls(matchCoachMove(name)) ?? []
  // Labels are made for all frames, not just the key frames, because a key frame's index points
  // into both arrays.
  const labels = coachMoveFrameLabels(urls.length)
  const keyFrames = urls.length ? coachMoveKeyFrames(urls.length) : []
  return {
    name,
    about,
    cues: cues.slice(0, MAX_CUES),
    frames: keyFrames.map((index) => ({ src: urls[index]!, label: labels[index]! })),
  }
}

const MAX_DAYS = 7
const MAX_WARNINGS = 2
function toPlan(record: GeneratedPlanRecord): SharedPlan {
  const { title, appliedTitle, changes, weeks, dates, summary, warnings } = readPlanDraft(record)
  // A draft that changes a plan lists its changed days; any other draft lists the days of all its
  // weeks in one run.
  const rows = changes
    ? changes.days.map(({ date, before, after }) => ({
        label: formatWeekdayShortDate(date),
        title: sessionsText(after),
        before: sessionsText(before),
        rest: !after.length,
      }))
    : weeks
        .flatMap(({ days }) => days)
        .map(({ label, sessions }) => ({
          label,
          title: sessionsText(sessions),
          before: '',
          rest: !sessions.length,
        }))
  // The status is compared without regard to case, and a missing status counts as not applied.
  return {
    title: record.status?.toUpperCase() === 'APPLIED' ? appliedTitle : title,
    range: spanOf(dates),
    summary: changes ? changes.reason : summary,
    rows: rows.slice(0, MAX_DAYS),
    hiddenDays: Math.max(0, rows.length - MAX_DAYS),
    warnings: warnings.slice(0, MAX_WARNINGS),
  }
}

/** Exercises, and charts that the text doesn't refer to, come first; then the text with its charts, then plans. */
export function buildShareItems(content: string, { turn, cards, plans }: ReplyShareContext): ShareItem[] {
  // `at` also counts cards that are skipped, so the numbers in the ids can have gaps.
  const shown = cardsBelowReplies(turn.cards, turn.replies).flatMap(({ data }, at): ShareItem[] => {
    if (isChart(data)) return [{ id: `lead${at}`, kind: 'chart', title: titleOf(data), spec: data }]
    if (!isMove(data) || data.isRepeated) return []
    return [{ id: `move${at}`, kind: 'move', title: data.name, move: toMove(data) }]
  })
  // The follow-up questions at the end of the answer are cut off first, so they never become
  // items.
  const said = cutAtCharts(extractFollowUpQuestions(content).body).flatMap((piece, run): ShareItem[] => {
    if ('text' in piece)
      return splitReplyBlocks(piece.text).map((block) => {
        // Block ids restart at b0 in every piece of text. The number of the piece keeps them
        // apart, as in s0b0 and s2b0 on either side of a chart.
        const id = `s${run}${block.id}`
        return { id, kind: 'text', block: { ...block, id } }
      })
    const spec = chartWithKey(cards, piece.chartKey)
    // A reference to a chart that no card contains yields nothing, but still takes up its number
    // in `run`.
    return spec ? [{ id: `chart${run}`, kind: 'chart', title: titleOf(spec), spec }] : []
  })
  const planned = plans.map((record, at): ShareItem => {
    const plan = toPlan(record)
    return { id: `plan${at}`, kind: 'plan', title: plan.title, plan }
  })
  return [...shown, ...said, ...planned]
}

const FIRST_TEXTS = 6
/** Everything except the later texts of a long answer */
export function defaultShareSelection(items: readonly ShareItem[]): Set<string> {
  // These are the texts left out: of eight, the seventh and eighth. Charts, exercises and plans
  // don't count towards the limit and stay selected.
  const texts = items.filter(({ kind }) => kind === 'text').slice(FIRST_TEXTS)
  return new Set(items.filter((item) => !texts.includes(item)).map(({ id }) => id))
}
