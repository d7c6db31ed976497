import type { Period } from '../../figures/periods.ts'
import type wordings from '../data/figures.json'

/** What a question can be after: of what time, of which training, and what of it */

/** What can be asked of records; how runners word each stands in `data/figures.json`. */
export type Turn = Exclude<keyof typeof wordings, 'none'>

export type Measure = 'km' | 'time' | 'pace' | 'heart' | 'climb' | 'energy' | 'cadence' | 'steps'
export type Sport = 'RUN' | 'RIDE' | 'SWIM' | 'STRENGTH' | 'WALK'
export type Kind = 'race' | 'trail' | 'reps' | 'long' | 'easy' | 'tempo' | 'hills' | 'hard'
export type Unit = 'day' | 'week' | 'month' | 'year'

export interface FigureAsked {
  turn: Turn
  /** Those of the past that it names */
  periods: Period[]
  sport: Sport
  /** 骑车加跑步: all that are to be taken together, where there are several */
  sports: readonly Sport[]
  kind: Kind | null
  /** Kilometres of a distance, or the least of them */
  km: number | null
  isAtLeast: boolean
  measure: Measure
  /** 破三, 40 分钟以内 */
  seconds: number | null
  /** 破 5 分配速: only those that were faster, in seconds per kilometre */
  fasterThan: number | null
  unit: Unit | null
  /** 最少, 最短, 最慢 */
  isLeast: boolean
  /** 第二多, 第三长: which of them, in their order */
  rank: number
  /** 一般几月份: the months of all years together */
  isOfSeason: boolean
  /** 历年, 都: each of them, not only the last */
  isAll: boolean
  /** 最近 10 场 */
  last: number | null
  /** 变速, 渐进: only those that are called so */
  title: string | null
  /** Only those on the treadmill */
  isIndoor: boolean
  /** 心率超过 160: only those whose mean was higher */
  heartOver: number | null
  /** 心率 150 以下: only those whose mean was lower */
  heartUnder: number | null
  /** 超过两个半小时的: only those that took as long, in seconds */
  longerThan: number | null
  /** 不算比赛 */
  isWithoutRaces: boolean
  /** 五分四的慢跑: only those near this pace, in seconds per kilometre */
  near: number | null
  /** Only those that began between these hours */
  hours: readonly [from: number, to: number] | null
  /** Only those of these days of the week, Monday first */
  weekdays: readonly number[] | null
  /** 操场, 绿道: only those there */
  place: string | null
  /** Only those after the last race */
  isSinceRace: boolean
  /** Of a day's runs the one that counts, without the way there */
  isMain: boolean
  /** 这次, 那次: the one that is talked of */
  isThis: boolean
  /** 高不高, 算多吗: the figure, and what it is beside what is usual */
  isJudged: boolean
  text: string
}

/** What a question is after that names nothing else */
export const ALL_RUNS: FigureAsked = {
  turn: 'sum',
  periods: [],
  sport: 'RUN',
  sports: [],
  kind: null,
  km: null,
  isAtLeast: false,
  measure: 'km',
  seconds: null,
  fasterThan: null,
  near: null,
  heartOver: null,
  heartUnder: null,
  longerThan: null,
  isWithoutRaces: false,
  unit: null,
  isLeast: false,
  rank: 1,
  isOfSeason: false,
  isAll: false,
  last: null,
  title: null,
  isIndoor: false,
  hours: null,
  weekdays: null,
  place: null,
  isSinceRace: false,
  isMain: false,
  isThis: false,
  isJudged: false,
  text: '',
}

/** 上次, 最近一次: one of them */
export const MEANS_LAST = /上一?次|最[近后]一次|那一?次/

/** What the time is called that ends with the run that was told */
export const BEFORE = '再往前'
/** And that begins after it */
export const AFTER = '那以后'

export const DAYS_IN: Record<Unit, number> = { day: 1, week: 7, month: 30, year: 365 }
