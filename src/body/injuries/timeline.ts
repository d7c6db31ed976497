/*
 * Turns what happened to an injury into timeline items, and its fields into chips. Events and
 * reports after runs are described separately, brought into one shape and then sorted together by
 * time. The describing functions depend only on their arguments, so they can also be used for a
 * single event or report.
 */
import type { InjuryChoices, InjuryEvent, InjuryPainReport, InjuryRecord } from '@/lib/api/injuries'
import {
  PAIN_IMPACT_OPTIONS,
  PAIN_KIND_OPTIONS,
  PAIN_SEVERITY_OPTIONS,
  PAIN_TREND_LABELS,
} from '@/training/body/feedback'
import {
  dropRepeatedQuote,
  INJURY_FIELD_KEYS,
  INJURY_FIELDS,
  injuryChoiceLabels,
  injuryStatusLabel,
} from '@/training/body/injury'
import { optionLabel } from '@/training/body/options'
import { parseTimestampMs } from '@/training/format'

/** An injury's history and details, as short texts. */

export type TimelineTone = 'stop' | 'reduce' | 'ok' | 'coach' | 'muted'

interface Description {
  tone: TimelineTone
  text: string
  /** Somebody's own words */
  quote: string | null
}

export interface InjuryTimelineItem extends Description {
  key: string
  at: string | null
  kind: 'event' | 'pain'
  author: string | null
}

/**
 * Drops every falsy part, which lets callers write `condition && text`. A bare 0 would vanish too,
 * so numbers are put into a text first.
 */
const joined = (parts: readonly unknown[], between = '，') => parts.filter(Boolean).join(between)

/**
 * Whatever isn't STOPPED, even a missing status, counts as reduced. A caller that can meet
 * RECOVERED has to test for it first.
 */
const toneOf = (status: string | null | undefined): TimelineTone => (status === 'STOPPED' ? 'stop' : 'reduce')

export function describeInjuryEvent(event: InjuryEvent, bodySite: string): Description {
  const { fromStatus, toStatus, text, painScore, trend } = event
  const quote = text || null
  switch (event.kind) {
    case 'OPENED':
      return {
        tone: toneOf(toStatus),
        text: `记下：${joined([bodySite, injuryStatusLabel(toStatus)])}`,
        quote,
      }
    // Only the step from STOPPED to REDUCED is marked as a return to running; the opposite step
    // gets no addition.
    case 'STATUS':
      return {
        tone: toStatus === 'RECOVERED' ? 'ok' : toneOf(toStatus),
        text: `${injuryStatusLabel(fromStatus)} → ${injuryStatusLabel(toStatus)}${
          fromStatus === 'STOPPED' && toStatus === 'REDUCED' ? '（复训）' : ''
        }`,
        quote: null,
      }
    case 'ACK':
      return { tone: 'ok', text: '看到了', quote: null }
    case 'NOTE':
      return { tone: 'coach', text: '说：', quote: text ?? '' }
    // A score of 0 is still written out. With neither a score nor a trend, the text falls back to
    // 记了一下.
    case 'CHECKIN': {
      const parts = [
        typeof painScore === 'number' && `疼痛 ${painScore} 分`,
        trend && PAIN_TREND_LABELS[trend],
      ]
      return { tone: 'muted', text: `打卡：${joined(parts) || '记了一下'}`, quote }
    }
    // A kind without a case of its own gives an empty text instead of an error.
    default:
      return { tone: 'muted', text: '', quote: null }
  }
}

export function postRunPainSummary(report: InjuryPainReport): string {
  if (!report.painPresent) return '跑完不疼'
  const { painLocations, painSeverity, painKind, painImpact } = report
  // An impact of NONE is left out, and if no detail remains the summary only says that there was
  // pain.
  const details = joined([
    painLocations?.join('、'),
    optionLabel(PAIN_SEVERITY_OPTIONS, painSeverity),
    optionLabel(PAIN_KIND_OPTIONS, painKind),
    painImpact !== 'NONE' && optionLabel(PAIN_IMPACT_OPTIONS, painImpact),
  ])
  return `跑后反馈：${details || '有疼痛'}`
}

/** The newest first; what has no time comes last. */
export function buildInjuryTimeline(
  { bodySite, note, events, painReports }: InjuryRecord,
  nameOf = (_userId: number, known: string) => known,
): InjuryTimelineItem[] {
  const fromEvents = (events ?? [])
    .filter(({ kind }) => kind !== 'DISMISS')
    .map((event): InjuryTimelineItem => {
      // The prefixes `e` and `p` keep keys apart when an event and a report have the same number.
      // An empty author name becomes null.
      const item: InjuryTimelineItem = {
        key: `e${event.id}`,
        at: event.createdAt ?? null,
        kind: 'event',
        author: nameOf(event.authorId ?? 0, event.authorName ?? '') || null,
        ...describeInjuryEvent(event, bodySite),
      }
      return dropRepeatedQuote(item, note)
    })
  const fromReports = (painReports ?? []).map((report): InjuryTimelineItem => ({
    key: `p${report.trainResultId}`,
    at: report.activityDate ?? null,
    kind: 'pain',
    author: null,
    tone: report.painPresent ? 'muted' : 'ok',
    text: postRunPainSummary(report),
    quote: null,
  }))
  // Sorting is stable, so of two items with the same time the event stays ahead of the report.
  return [...fromEvents, ...fromReports].sort((a, b) => parseTimestampMs(b.at) - parseTimestampMs(a.at))
}

/** The details of an injury as short texts. Its type comes first. */
export function injuryDetailChips(record: InjuryRecord): string[] {
  const { painScore, medical, diagnosis } = record
  // A diagnosis replaces the general label only while `medical` is SEEN; one left over from
  // another choice isn't shown.
  const wordsOf = (key: keyof InjuryChoices) =>
    key === 'medical' && medical === 'SEEN' && diagnosis
      ? [`医生：${diagnosis}`]
      : injuryChoiceLabels(key, record)
  // The type is excluded here because it is already put in front below.
  const others = INJURY_FIELD_KEYS.filter(
    (key) => key !== 'injuryType' && !INJURY_FIELDS[key].isLeftOutOfHeading,
  )
  return [
    ...wordsOf('injuryType'),
    ...(typeof painScore === 'number' ? [`${painScore}/10`] : []),
    ...others.flatMap(wordsOf),
  ]
}
