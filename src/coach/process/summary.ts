/*
 * Writes the two closing lines about a turn from its finished timeline: a receipt with the number
 * of steps and the time taken, and an account of a turn that was stopped or failed. The account
 * sorts the cards into done, other and unfinished things and joins them in that order, so it
 * doesn't follow the order in which they happened.
 */
import { formatSecondsText } from '@/lib/durations'
import { bookSkipReasonText, READING_GUIDE_LABEL, type ReadingProgress } from './reading'
import { secondsOf } from './step-words'
import type { ProcessTimeline, StepKind } from './timeline'

/** All that the coach did, in one line */

/** 做了 3 件事 · 用时 14 秒; null if he did no more than think */
export function receiptSummaryText({ doneCount, isTimed }: ProcessTimeline, elapsedMs: number | null) {
  if (!doneCount) return null
  // An elapsed time is left out if the timeline is untimed, even when the caller passes a number.
  const time = isTimed && elapsedMs !== null ? ` · 用时 ${formatSecondsText(secondsOf(elapsedMs))}` : ''
  return `做了 ${doneCount} 件事${time}`
}

// ---- Where a turn broke off ----

const DONE_PHRASES: Partial<Record<StepKind, string>> = {
  chart: '画了图',
  knowledge: '查了资料',
  draft: '起了草稿',
  analysis: '做了深入分析',
}

/**
 * The number is the book's place among all books of the reading, read ones included, so a skipped
 * second book is 第 2 本.
 */
const skippedBooks = ({ books }: ReadingProgress): string[] =>
  books.flatMap(({ state, title, skipReason }, place) =>
    state === 'skipped'
      ? `第 ${place + 1} 本${title ? `（${title}）` : ''}${bookSkipReasonText(skipReason)}`
      : [],
  )

function readBooks({ books }: ReadingProgress, isStopped: boolean): string[] {
  const count = books.filter(({ state }) => state === 'read').length
  if (!count) return []
  return [`${isStopped ? `翻完 ${count} 本书` : `读完 ${count} 本`}的 ${READING_GUIDE_LABEL}`]
}

/** 已翻完 2 本书的 AI 导读，画了图，没记住，「正在读取训练记录」还没做完 */
export function processStopSummary(
  { cards }: ProcessTimeline,
  outcome: 'stopped' | 'failed',
  isAnswered: boolean,
): string {
  const isStopped = outcome === 'stopped'
  const done: string[] = []
  const others: string[] = []
  const unfinished: string[] = []
  for (const { kind, state, title, items, reading } of cards) {
    const isRunning = state === 'running'
    // Thoughts are left out, as they are from doneCount.
    if (kind === 'think') continue
    if (reading) {
      if (isRunning) unfinished.push('书还没翻完')
      else done.push(...readBooks(reading, isStopped))
      // Skipped books are told even while others are still being read.
      others.push(...skippedBooks(reading))
    } else if (kind === 'experts') {
      if (isRunning) unfinished.push('专家还没回来')
      else others.push(items.some((item) => item.state === 'failed') ? '有专家没赶上' : '专家都回来了')
    } else if (isRunning) unfinished.push(`「${title.replace(/[…。]{1,9}$/, '')}」还没做完`)
    else if (state === 'failed') others.push(title)
    else done.push(DONE_PHRASES[kind] ?? '看了数据')
  }
  const end = isStopped ? [] : [isAnswered ? '回答只写了一半' : '回答没有写']
  // Several lookups all give 看了数据, so the Set keeps one of them. Unfinished things stay outside it
  // and are listed one by one.
  const text = [...new Set([...done, ...others]), ...unfinished, ...end].join('，')
  // 已 belongs to the first phrase, so it needs something done to stand before; 已没记住 would make no
  // sense.
  return isStopped && done.length ? `已${text}` : text
}
