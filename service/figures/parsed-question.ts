import type { Period } from './periods.ts'

/**
 * What a question says. It is read once, in `coach/parsing`; whoever answers goes by this record and never reads the
 * words again. Null, or an empty list, is what it leaves out: a question that goes on from the one before takes that
 * over from it.
 */
export interface ParsedQuestion {
  /** In one spelling; only for what is written down in the runner's own words, and to choose a text */
  text: string
  /** The same with one sign for any day, distance or person, by which a text is chosen: see `parsing/shape.ts` */
  shape: string

  // ---- When, whose, what ----
  /** The times that it names, where it is about what was done, and where about what is planned: 周三 may be either. */
  past: readonly Period[]
  ahead: readonly Period[]
  /** Teammates and friends, the last named first */
  mates: readonly number[]
  /** It speaks of the runner's team, or of one of its sessions. */
  isOfTeam: boolean | null
  /** 「江湾公园晨跑」: a run or a session by its name */
  name: string | null
  sport: Sport | null
  kind: RunKind | null
  /** A distance, 半马 and 破三 among them */
  km: number | null
  /** 3:20, 一个小时, 破三 */
  seconds: number | null
  /** 5 分半配速, in seconds a kilometre */
  pace: number | null

  // ---- A figure ----
  turn: Turn | null
  measure: Measure | null
  /** 每周, 哪个月 */
  unit: Unit | null
  /** 最少, 最短, 最慢 */
  isLeast: boolean | null
  /** 历年, 都: each of them, not only the last */
  isAll: boolean | null
  /** 10 公里以上 */
  isAtLeast: boolean | null
  /** 最近 10 场 */
  last: number | null

  /** What the watch got wrong: the heart rate, or the rounds */
  wrong: 'heart' | 'laps' | null

  // ---- A change ----
  wish: Wish | null

  // ---- The body ----
  /** 左膝 */
  site: string | null
  course: PainCourse | null
  isIll: boolean | null
  /** Of ten */
  painScore: number | null
}

export type Sport = 'RUN' | 'RIDE' | 'SWIM' | 'WALK' | 'STRENGTH'
export type RunKind = 'race' | 'trail' | 'reps' | 'long' | 'easy' | 'tempo' | 'hills' | 'hard'
export type Measure = 'km' | 'time' | 'pace' | 'heart' | 'climb' | 'energy'
export type Unit = 'day' | 'week' | 'month' | 'year'

/** What of the records is told; of a sum nothing else has to be said. */
export type Turn =
  | 'sum'
  | 'count'
  /** 跑了没有 */
  | 'did'
  /** Days without training, and days in a row with it */
  | 'rest'
  | 'streak'
  /** 平均每周, 每个月 */
  | 'each'
  /** 哪个月最多 */
  | 'top'
  | 'compare'
  /** The best time over a distance */
  | 'best'
  /** The longest, the fastest, the hardest of all */
  | 'most'
  | 'first'
  | 'last'

/** How a sore place is doing, by the runner's own words */
export type PainCourse = 'hurts' | 'returns' | 'eases' | 'better' | 'healed'

// ---- What is wanted of the plan ----

export type WishAction =
  /** Days or sessions go; with `others`, all but those that are named */
  | 'free'
  /** A session goes to another day; two days change places */
  | 'move'
  | 'swap'
  /** Shorter or longer, fewer or more */
  | 'less'
  | 'more'
  /** All that comes, because it is too much */
  | 'ease'
  /** Another session in its place, or one more */
  | 'replace'
  | 'add'
  /** Weeks from the beginning */
  | 'make'
  /** A time wanted of the race, a race that was entered, one that is off or on another day */
  | 'goal'
  | 'enter'
  | 'race'
  /** Another hour of the same day */
  | 'time'
  /** All stays as it was */
  | 'keep'

export interface Wish {
  does: WishAction
  /** Where it goes: 挪到周五 */
  to: Period | null
  /** Or by how many days, earlier ones below zero: 往后推一天 */
  byDays: number | null
  /** 减到 20 公里, 少两组, 降 10% */
  amount: Amount | null
  /** What comes instead, or more */
  session: WantedSession | null
  /** 以后长距离都放周六 */
  isWeekly: boolean
  /** 下周只能跑周二和周四: all but what is named */
  others: boolean
  /** 周五加班: nothing else comes on the day that it leaves. */
  isBusy: boolean
}

export interface Amount {
  value: number
  unit: 'km' | 'minutes' | 'reps' | 'percent' | 'secondsPerKm'
  /** So much less or more; else it becomes so much. */
  isBy: boolean
}

export interface WantedSession {
  sport: Sport | null
  kind: RunKind | null
  km: number | null
  minutes: number | null
  /** 6 × 800 */
  reps: number | null
  metres: number | null
  pace: number | null
}

export const EMPTY_QUESTION: ParsedQuestion = {
  text: '',
  shape: '',
  past: [],
  ahead: [],
  mates: [],
  isOfTeam: null,
  name: null,
  sport: null,
  kind: null,
  km: null,
  seconds: null,
  pace: null,
  turn: null,
  measure: null,
  unit: null,
  isLeast: null,
  isAll: null,
  isAtLeast: null,
  last: null,
  wrong: null,
  wish: null,
  site: null,
  course: null,
  isIll: null,
  painScore: null,
}
