import type { PlanRequest as AskedPlan } from '../../src/lib/api/generated-plans.ts'
import type { DateKey } from '../../src/lib/time.ts'
import type { InjuryRegion } from '../../src/training/body/injury.ts'
import type { Phase } from './aims.ts'
import type { AFTER_INJURY } from './return-to-running.ts'
import type { ReferenceCase } from './key-sessions.ts'

/** What a plan is made from, and the plan as it is stored. Weekdays are 1 (Monday) to 7. */

export type PaceLimits = { fast: number; slow: number }
export type AuxiliaryWish =
  | 'wantsStrength'
  | 'wantsPlyometric'
  | 'wantsMetcon'
  | 'wantsCore'
  | 'wantsMobility'

/** A runner's request, with the fields for plans that are made in several blocks */
export interface PlanRequest extends AskedPlan {
  /** The most weeks that one block may have */
  blockWeeks?: number
  firstWeekNumber?: number
  arcDesign?: Arc
  previousBlockPlan?: PlanDay[]
}

export interface PlanRunner {
  /**
   * Usual weekly kilometres. After a break or with an injury, those before it; in later blocks, those of the previous
   * block's fullest week.
   */
  weekKm: number
  /** The longest run in those weeks; in later blocks, in the whole previous block */
  longestKm: number
  /**
   * Little is known about the runner's kilometres: `weekKm` and often `longestKm` are cautious guesses, which texts
   * shouldn't mention.
   */
  isAssumed?: boolean
  /** How long the last break was, or the race that was just run, and the weeks from its end to the plan's start */
  pause?: { weeks: number; raceKm?: number; weeksSince: number }
  thresholdPace?: number
  /** The threshold pace on which the runner's zones are based, if it is known */
  threshold?: number
  bests?: { km: number; seconds: number }[]
  /** The pace of their easy runs */
  easyPace?: number
  /** The training load of a usual week */
  weekLoad?: number
  age?: number
  injury?: { site: string; region?: InjuryRegion | null; status: keyof typeof AFTER_INJURY }
  /** The body allows nothing hard yet, for instance after an illness. */
  startsEasy?: boolean
}

/** The whole way to a race or goal; a plan may contain just one block of it. */
export interface Arc {
  startDate: DateKey
  weeks: number
  phases: { name: Phase; weeks: number; startWeek: number; endWeek: number }[]
  lightWeeks: number[]
  /** Weekly kilometres before the plan */
  usualKm: number
  /** The most kilometres that a week may have, not counting a race */
  peakKm: number
  /** The usual increase in kilometres from one loading week to the next, as a share */
  rise: number
}

export interface PlanSegment {
  kind?: 'technique'
  segmentRole?: 'warmup' | 'work' | 'cooldown'
  zone?: string
  distanceKm?: number
  repeat?: number
  pace?: string
  paceBand?: string
  workPaceRange?: PaceLimits & { text: string }
  recovery?: { zone?: string; mode: string; distanceKm?: number; durationS?: number; afterLast?: boolean }
  drills?: string[]
  name?: string
  category?: string
  sets?: number
  durationS?: number
  cue?: string
}

export interface PlanSession {
  slot: 'AM' | 'PM' | ''
  activityType: 'RUN' | 'RIDE' | 'STRENGTH' | 'OTHER'
  /** Missing for races, and in sessions that aren't from a plan or were edited in the calendar */
  sessionRole?: 'KEY' | 'ACTIVATION' | 'RECOVERY' | 'SUPPORT'
  purpose: string
  durationMin: number
  conditioningKind?: string
  zone?: string
  distanceKm?: number
  pace?: string
  paceBand?: string
  segments?: PlanSegment[]
  exercises?: {
    name: string
    moveKey: string
    sets: number
    reps?: number
    durationS?: number
    restS: number
  }[]
  coachIntent?: string
  designKeyId?: string
  task?: { focus: string; raceSegment?: string }
  workShape?: { stimulus: string }
  detail?: { dose: string; expected: string; invalidation: string }
  casebookSource?: ReferenceCase
  userEdited?: boolean
}

export interface PlanDay {
  date: DateKey
  isRestDay: boolean
  sessions: PlanSession[]
  /** The last change, not counting edits in the plan and restored sessions */
  adjustment?: { source: string; reason: string; at: string }
  originalDay?: PlanDay
}

export type PlanNote = {
  code: string
  text: string
  week: number | null
  date: DateKey | null
  editable: boolean
}

export interface PlanAdjustment {
  id: number
  source: string
  at: string
  reason: string
  days: { date: DateKey; before: { sessions: object[] }; after: { sessions: object[] } }[]
}
