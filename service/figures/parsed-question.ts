import type { Period } from './periods.ts'

/**
 * What a question says, as `coach/parsing` reads it. Null or an empty list means that the question doesn't say it; a
 * follow-up question then usually takes it from the previous one.
 */
export interface ParsedQuestion {
  /** The question in normalised spelling */
  text: string
  /** The question as it was typed */
  typed: string
  /** The parts that aren't about somebody else */
  own: string
  /** The same, and the parts that may go on about somebody else */
  perhapsOwn: string
  /** The same with placeholders for days, distances, people and so on: see `coach/parsing/shape.ts` */
  shape: string

  // ---- When, whose, what ----
  /**
   * Periods that the question names, parsed twice because 周三 may be the last or the next one: `past` is for questions
   * about what was done, `ahead` for those about the plan.
   */
  past: readonly Period[]
  ahead: readonly Period[]
  /** User ids of teammates and friends; whoever is named last comes first. */
  mates: readonly number[]
  /** The question is about the runner's team, or about one of the team's sessions. */
  isOfTeam: boolean | null
  /** 「江湾公园晨跑」: a run or a session by its name */
  name: string | null
  sport: Sport | null
  kind: RunKind | null
  /** In kilometres, also for 半马 or 破三 */
  km: number | null
  /** 3:20, 一个小时, 破三 */
  seconds: number | null
  /** 5 分半配速, in seconds per kilometre */
  pace: number | null

  // ---- A figure ----
  turn: RequestedFigure | null
  measure: Measure | null
  /** 每周, 哪个月 */
  unit: Unit | null
  /** 最少, 最短, 最慢 */
  isLeast: boolean | null
  /** 历年, 都: all of them, not only one */
  isAll: boolean | null
  /** 10 公里以上 */
  isAtLeast: boolean | null
  /** 最近 10 场 */
  last: number | null

  /** What the watch got wrong: the heart rate, or laps and distance */
  wrong: 'heart' | 'laps' | null

  // ---- A change ----
  wish: Wish | null

  // ---- The body ----
  /** 左膝 */
  site: string | null
  course: PainCourse | null
  isIll: boolean | null
  /** From 0 to 10 */
  painScore: number | null
}

export type Sport = 'RUN' | 'RIDE' | 'SWIM' | 'WALK' | 'STRENGTH'
export type RunKind = 'race' | 'trail' | 'reps' | 'long' | 'easy' | 'tempo' | 'hills' | 'hard'
export type Measure = 'km' | 'time' | 'pace' | 'heart' | 'climb' | 'energy'
export type Unit = 'day' | 'week' | 'month' | 'year'

/** Which figure the question wants from the records; by default a sum */
export type RequestedFigure =
  | 'sum'
  | 'count'
  /** 跑了没有 */
  | 'did'
  /** Days without training, and days in a row with training */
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

/** How an injury or pain develops, according to the runner */
export type PainCourse = 'hurts' | 'returns' | 'eases' | 'better' | 'healed'

// ---- What is wanted of the plan ----

export type WishAction =
  /** Removes sessions; with `others`, those on the other days of the week */
  | 'free'
  /** Moves a session to another day, or swaps two days */
  | 'move'
  | 'swap'
  /** Shorter or longer, fewer or more */
  | 'less'
  | 'more'
  /** Makes training easier, because it is too much */
  | 'ease'
  /** Replaces a session, or adds one */
  | 'replace'
  | 'add'
  /** Makes a plan from the beginning */
  | 'make'
  /** Sets a target time, adds a race that the runner has entered, or changes a race that is cancelled or moved */
  | 'goal'
  | 'enter'
  | 'race'
  /** Moves a session to another hour of the same day */
  | 'time'
  /** Leaves everything as it was */
  | 'keep'

export interface Wish {
  does: WishAction
  /** The new day: 挪到周五 */
  to: Period | null
  /** If `to` is null: how many days later, negative for earlier: 往后推一天 */
  byDays: number | null
  /** 减到 20 公里, 少两组, 降 10% */
  amount: Amount | null
  /** The session that is added, or that replaces another one */
  session: WantedSession | null
  /** 以后长距离都放周六 */
  isWeekly: boolean
  /** 下周只能跑周二和周四: the change applies to the other days of that week. */
  others: boolean
  /** 周五加班: the runner has no time on the day that becomes free, so no other run is moved there. */
  isBusy: boolean
}

export interface Amount {
  value: number
  unit: 'km' | 'minutes' | 'reps' | 'percent' | 'secondsPerKm'
  /** True for 少两组, false for 减到 20 公里 */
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
  typed: '',
  own: '',
  perhapsOwn: '',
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
