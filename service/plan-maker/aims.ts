import type { KeySessionKind } from './key-sessions.ts'

/** What each race and goal requires */

/**
 * How many minutes a repetition may take (at first, later, and in the end), and how long all of them may be together: a
 * share of the week's kilometres, up to `maxKm`
 */
export type WorkDose = [minutes: [number, number, number], share: number, maxKm: number]

export interface Aim {
  km?: number
  /** More weekly kilometres than this gain little. */
  enoughKm: number
  longestKm: number
  longestMinutes: number
  /** The share of a usual week's kilometres: in the race week (without the race), in the week before it, and so on */
  taper: number[]
  /** Of a long run that includes race pace, the share at that pace; only for long races */
  longRace?: number
}

export const AIMS: Record<string, Aim> = {
  '800 米': { km: 0.8, enoughKm: 70, longestKm: 16, longestMinutes: 80, taper: [0.6, 0.85] },
  '1500 米': { km: 1.5, enoughKm: 80, longestKm: 18, longestMinutes: 90, taper: [0.6, 0.85] },
  '5 公里': { km: 5, enoughKm: 90, longestKm: 20, longestMinutes: 95, taper: [0.55, 0.85] },
  '10 公里': { km: 10, enoughKm: 100, longestKm: 24, longestMinutes: 110, taper: [0.5, 0.8] },
  半程马拉松: {
    km: 21.0975,
    enoughKm: 110,
    longestKm: 26,
    longestMinutes: 140,
    taper: [0.45, 0.72],
    longRace: 0.3,
  },
  全程马拉松: {
    km: 42.195,
    enoughKm: 125,
    longestKm: 34,
    longestMinutes: 180,
    taper: [0.35, 0.6, 0.8],
    longRace: 0.38,
  },
  FASTER: { enoughKm: 80, longestKm: 20, longestMinutes: 95, taper: [] },
  FARTHER: { enoughKm: 100, longestKm: 30, longestMinutes: 165, taper: [] },
  BASE: { enoughKm: 90, longestKm: 24, longestMinutes: 120, taper: [] },
  MAINTAIN: { enoughKm: 0, longestKm: 20, longestMinutes: 100, taper: [] },
}

/**
 * The kinds of hard sessions in the early and in the late weeks, the more important one first, and the dose of
 * repetitions at race pace
 */
export const KEY_SESSIONS_BY_AIM: Record<
  string,
  { early: [KeySessionKind, KeySessionKind]; late: [KeySessionKind, KeySessionKind]; atRacePace?: WorkDose }
> = {
  '800 米': { early: ['threshold', 'hills'], late: ['reps', 'vo2'] },
  '1500 米': { early: ['threshold', 'hills'], late: ['vo2', 'reps'] },
  '5 公里': {
    early: ['threshold', 'hills'],
    late: ['race', 'threshold'],
    atRacePace: [[2.5, 3.5, 4.5], 0.08, 6],
  },
  '10 公里': { early: ['threshold', 'hills'], late: ['race', 'vo2'], atRacePace: [[4, 6.5, 9], 0.1, 9] },
  半程马拉松: {
    early: ['threshold', 'hills'],
    late: ['race', 'threshold'],
    atRacePace: [[8, 12, 18], 0.13, 13],
  },
  全程马拉松: {
    early: ['threshold', 'hills'],
    late: ['threshold', 'race'],
    atRacePace: [[12, 17, 24], 0.15, 15],
  },
  FASTER: { early: ['threshold', 'hills'], late: ['vo2', 'reps'] },
  FARTHER: { early: ['fartlek', 'threshold'], late: ['threshold', 'fartlek'] },
  BASE: { early: ['fartlek', 'hills'], late: ['threshold', 'hills'] },
  MAINTAIN: { early: ['threshold', 'vo2'], late: ['threshold', 'vo2'] },
}
/** For beginners, and after injuries and breaks */
export const GENTLE_KEY_SESSIONS: [KeySessionKind, KeySessionKind] = ['fartlek', 'threshold']

export const GOAL_AIMS: Record<string, string> = {
  FASTER: '跑得更快',
  FARTHER: '跑得更远',
  BASE: '把底子打牢',
  MAINTAIN: '保持状态',
}

/** The phases with the themes of their weeks. The client recognises all but the race week by these names. */
export const PHASES = {
  累积: ['把跑量铺稳', '有氧里加一点节奏', '长距离慢慢拉长', '腿上攒力量'],
  转化: ['练用得上的速度', '每组跑得更长', '累了也守得住配速', '把配速跑熟'],
  减量: ['跑量降，配速不降'],
  比赛: ['养足力气去比赛'],
}
export type Phase = keyof typeof PHASES
