/*
 * Turns a runner's feedback on a run into text, once as a single short line and once as a list of
 * more detailed parts. Both gather candidate pieces that may be empty and drop the empty ones, so
 * unanswered questions leave no gaps or stray separators.
 */
import type { ActivityFeedback } from '@/lib/api/activity-feedback'
import type { RunFeedback } from '@/lib/api/status'
import {
  completionFeelingLabel,
  PAIN_IMPACT_OPTIONS,
  PAIN_KIND_OPTIONS,
  PAIN_SEVERITY_OPTIONS,
  PERCEIVED_EFFORT_SCALE,
} from '@/training/body/feedback'
import { optionLabel } from '@/training/body/options'

/** A runner's feedback on a run, as short texts. */

export const RUN_FEELING_SHORT_LABELS: Readonly<Record<string, string>> = {
  EASY: '轻松',
  OK: '正常',
  HARD: '较吃力',
  FAILED: '没完成',
}

/**
 * Drops everything falsy, so a number 0 would vanish too; callers turn numbers into text first.
 */
const join = (parts: readonly unknown[], between: string) => parts.filter(Boolean).join(between)

function painText({ painPresent, painLocations, painSeverity }: RunFeedback): string {
  // Only an explicit `false` means no pain; an unanswered question gives no text.
  if (!painPresent) return painPresent === false ? '不疼' : ''
  // `||` also covers an empty list, which joins to an empty string. A severity of 0 or none has no
  // brackets.
  return `${painLocations?.join('、') || '有地方'}疼${painSeverity ? `（${painSeverity}/3）` : ''}`
}

/** 正常 · 用力 6/10 · 不疼; empty if there is nothing to say */
export const runFeedbackSummary = (run: RunFeedback): string =>
  join(
    [
      RUN_FEELING_SHORT_LABELS[run.completionFeeling ?? ''],
      typeof run.perceivedEffort === 'number' && `用力 ${run.perceivedEffort}/10`,
      painText(run),
      run.illnessPresent && '身体不舒服',
    ],
    ' · ',
  )

function painDetails({ painLocations, painKind, painSeverity, painImpact }: ActivityFeedback): string {
  const details = [
    painLocations?.join('、'),
    optionLabel(PAIN_KIND_OPTIONS, painKind),
    optionLabel(PAIN_SEVERITY_OPTIONS, painSeverity),
    painImpact !== 'NONE' && optionLabel(PAIN_IMPACT_OPTIONS, painImpact),
  ]
  const text = join(details, ' ')
  // Pain was reported but not described.
  return text ? `疼：${text}` : '有疼痛'
}

/** The feedback in more detail, for the activity's page */
export function feedbackSummaryParts(feedback: ActivityFeedback): string[] {
  const { completionFeeling, perceivedEffort, painPresent, illnessPresent, note } = feedback
  // Without a label for the effort, its whole part is left out, number included.
  const effort = optionLabel(PERCEIVED_EFFORT_SCALE, perceivedEffort)
  return [
    completionFeelingLabel(completionFeeling),
    effort && `体感 ${perceivedEffort} ${effort}`,
    painPresent ? painDetails(feedback) : painPresent === false && '不疼',
    illnessPresent ? '有不适' : illnessPresent === false && '没有不适',
    note?.trim(),
  ].filter((part): part is string => Boolean(part))
}
