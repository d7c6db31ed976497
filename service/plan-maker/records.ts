import type { PlanRequest as AskedPlan } from '../../src/lib/api/generated-plans.ts'
import type { DateKey } from '../../src/lib/time.ts'
import type { InjuryRegion } from '../../src/training/body/injury.ts'
import type { Phase } from './aims.ts'
import type { AFTER_INJURY } from './return-to-running.ts'
import type { ReferenceCase } from './words.ts'

/** What a plan is made from, and the plan itself as it is stored. Weekdays are 1 (Monday) to 7. */

export type Range = { fast: number; slow: number }
export type Wish = 'wantsStrength' | 'wantsPlyometric' | 'wantsMetcon' | 'wantsCore' | 'wantsMobility'

/** With what a next block adds */
export interface PlanRequest extends AskedPlan {
  /** The longest block to write at once; the rest of the way follows later. */
  blockWeeks?: number
  firstWeekNumber?: number
  arcDesign?: Arc
  previousBlockPlan?: PlanDay[]
}

export interface PlanRunner {
  /** A usual week of late; after a break or for the injured, of the weeks before */
  weekKm: number
  /** The longest run of those weeks */
  longestKm: number
  /** Nobody knows how much they run: both are careful guesses, and nothing quotes them. */
  isAssumed?: boolean
  /** Without a run until today, or until they began again some weeks ago */
  pause?: { weeks: number; weeksSince: number }
  thresholdPace?: number
  /** What all their zones stand on, where that was reckoned already */
  threshold?: number
  bests?: { km: number; seconds: number }[]
  /** What they run on an easy day */
  easyPace?: number
  /** A usual week's training load */
  weekLoad?: number
  age?: number
  injury?: { site: string; region?: InjuryRegion | null; status: keyof typeof AFTER_INJURY }
}

/** The whole way to a race or goal, of which a plan may hold one block */
export interface Arc {
  startDate: DateKey
  weeks: number
  phases: { name: Phase; weeks: number; startWeek: number; endWeek: number }[]
  lightWeeks: number[]
  /** Of the weeks before it */
  usualKm: number
  /** Kilometres of its fullest weeks */
  peakKm: number
  /** Of the kilometres, from one loading week to the next */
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
  workPaceRange?: Range & { text: string }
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
  /** Missing on race day alone */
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
  /** Since it was made */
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
