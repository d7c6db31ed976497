/*
 * Two lookup tables give the classes and texts for training results. Both are typed as a Record
 * over their union, so a new tone or status won't compile until it has an entry here.
 */
import type { CompletionTone, MemberPlanStatus } from '@/training/teams/plan-progress'

/** The colours for how much of a session was done */
export const COMPLETION_TONE_CLASSES: Record<CompletionTone, string> = {
  green: 'bg-success text-success-foreground',
  lime: 'bg-success/60 text-success-foreground',
  yellow: 'bg-warning/60 text-warning-foreground',
  orange: 'bg-warning text-warning-foreground',
  unknown: 'bg-muted text-muted-foreground',
}

/**
 * `pending` and `matched` share the muted look, so only their labels tell them apart.
 */
export const STATUS_TEXTS: Record<MemberPlanStatus, { label: string; look: string }> = {
  complete: { label: '完成', look: 'font-semibold text-success-foreground' },
  incomplete: { label: '没完成', look: 'text-warning-foreground' },
  pending: { label: '没练', look: 'text-muted-foreground' },
  matched: { label: '未知', look: 'text-muted-foreground' },
}
