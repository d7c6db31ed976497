/*
 * Describes what a runner sets out to do, as parts with a role, an effort and a length. sessionFor
 * looks up a kind in the catalogue and calls its maker with the runner's conditions. Makers scale
 * distances to the weekly kilometres, choose a variant by week, take the effort from a race
 * distance and the threshold, or ignore the conditions. Nothing is drawn at random here:
 * simulate-outing.ts adds the variation when it turns the parts and USUAL_START into an outing.
 */
import type { PlanAuxiliaryItem } from '../../src/lib/api/plan-sessions.ts'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import type { SegmentRole } from '../../src/training/zones/segmentation.ts'
import type { CourseName } from './courses.ts'
import { raceEffortOver } from '../fitness.ts'

/** The kinds of sessions that sample runners do */

/** One distance or time at one effort; an effort of 0 means standing. */
export interface Step {
  role: SegmentRole
  /**
   * A share of threshold speed. At a threshold of 240 seconds per kilometre, 900 seconds at 0.785
   * cover 900 × 1000 × 0.785 / 240, about 2944 m.
   */
  effort: number
  /**
   * Outside repeats, a step needs metres or seconds: runSteps works out missing metres from the
   * seconds. Within repeats, missing metres count as 0, which suits a standing rest.
   */
  metres?: number
  seconds?: number
  /** The pace from the plan, in seconds per kilometre; null if the runner goes by feel */
  pace?: { from: number; to: number } | null
}

/**
 * The steps are done in order, times over, so a recovery step also follows the last repetition.
 */
export interface Repeats {
  times: number
  steps: Step[]
}

export interface Exercise {
  name: string
  sets: number
  /**
   * The programmes below give each exercise either reps or holdSeconds, not both.
   */
  reps?: number
  holdSeconds?: number
  restSeconds: number
}

export interface Session {
  kind: SessionKind
  sport: 'RUN' | 'RIDE' | 'STRENGTH'
  name: string
  purpose: string
  description: string | null
  category: string | null
  /**
   * In the order in which they are run. runSteps also looks at their number: a session of several
   * parts strays less from its intended effort than one of a single part.
   */
  parts: (Step | Repeats)[]
  exercises?: Exercise[]
  /** Exercises around the run */
  drills?: PlanAuxiliaryItem[]
  /** If it must take place on a certain course */
  course?: CourseName
  /** The time at which a team meets for it, HH:MM */
  clock?: string
  /** The session's place in the plan, and the coach's notes on it */
  planned?: TrainSetDetails
}

/**
 * Tells the two apart by the times field alone, so Step must not get a field of that name.
 */
export const isRepeats = (part: Step | Repeats): part is Repeats => 'times' in part

/** The circumstances that decide the details of a session */
interface SessionConditions {
  /** The kilometres of the whole week */
  weekKm: number
  /** Counted from the current week; variants of a session alternate from week to week. */
  week: number
  /** Seconds per kilometre */
  threshold: number
  /**
   * Must be given for the kinds race and warmup, which read it without a check.
   */
  race?: { name: string; metres: number }
}

/**
 * Rounds to whole kilometres before applying the minimum, and returns metres: 4.2 km becomes 4, is
 * raised to 5, and gives 5000.
 */
const wholeKm = (km: number, least = 5) => Math.max(least, Math.round(km)) * 1000
/**
 * The second remainder keeps the index in range for weeks before the current one: with four
 * choices, week -1 gives -1, then 3, the last choice. The list must not be empty.
 */
const takeTurns = <T>(choices: readonly T[], week: number): T =>
  choices[((week % choices.length) + choices.length) % choices.length]!

export const warmupStep = (metres: number): Step => ({ role: 'WARMUP', effort: 0.785, metres })
export const cooldownStep = (metres: number): Step => ({ role: 'COOLDOWN', effort: 0.72, metres })
/**
 * The role is WORK whatever the effort, so recovery runs, easy runs and rides are built with this
 * too.
 */
export const hardStep = (metres: number, effort: number): Step => ({ role: 'WORK', effort, metres })
export const jogStep = (metres: number): Step => ({ role: 'RECOVERY', effort: 0.64, metres })

/**
 * The literal type of sport is kept by as const; as a plain string it would not fit Session.
 */
const run = (session: Omit<Session, 'kind' | 'sport'>) => ({ sport: 'RUN' as const, ...session })
type Made = Omit<Session, 'kind'>

function intervals({ weekKm, week }: SessionConditions): Made {
  // A larger share means fewer repetitions. For a week of 60 km, 13 gives 5 and 19 gives 3, which
  // is also the minimum.
  const reps = (share: number) => Math.max(3, Math.round(weekKm / share))
  const [times, metres, effort] = takeTurns(
    [
      [reps(13), 1000, 1.07],
      [reps(15), 1600, 1.015],
      [reps(13), 800, 1.085],
      [reps(19), 2000, 1.015],
    ] as const,
    week,
  )
  // Separates the 1600 and 2000 m variants, at 1.015, from the faster 1000 and 800 m ones. A new
  // variant gets its purpose and description from this limit.
  const isCritical = effort < 1.05
  return run({
    name: `${times} × ${metres} 米`,
    purpose: isCritical ? '临界配速' : '最大摄氧量间歇',
    description: `${isCritical ? '临界配速' : '间歇课'}，每组之间慢跑 400 米，最后一组不慢于第一组。`,
    category: '无氧阈值',
    parts: [warmupStep(2500), { times, steps: [hardStep(metres, effort), jogStep(400)] }, cooldownStep(2000)],
    drills: [
      { name: '原地弹跳', category: '爆发力', sets: 3, reps: 10, restS: 60, cue: '脚踝绷紧，落地短促' },
      { name: '高抬腿', sets: 2, durationS: 20 },
    ],
  })
}

/** The same session for everybody, each at their own pace */
const together = () =>
  run({
    name: '6 × 1000 米',
    purpose: '最大摄氧量间歇',
    description: '跑团一起练，按配速分组，每组之间慢跑 400 米。',
    category: '无氧阈值',
    parts: [warmupStep(2500), { times: 6, steps: [hardStep(1000, 1.07), jogStep(400)] }, cooldownStep(2000)],
  })

function repeats({ weekKm }: SessionConditions): Made {
  // Doubling after rounding keeps the number even: 70 km a week gives 5 × 2 = 10, and 40 km gives
  // 3 × 2 = 6, the minimum.
  const times = Math.max(6, Math.round(weekKm / 15) * 2)
  return run({
    name: `${times} × 400 米`,
    purpose: '重复跑',
    description: '重复跑，跑得快而不紧，歇够了再起跑。',
    category: '速度',
    parts: [
      { role: 'WARMUP', effort: 0.785, seconds: 900 },
      { times, steps: [hardStep(400, 1.155), { role: 'RECOVERY', effort: 0, seconds: 90 }] },
      { role: 'COOLDOWN', effort: 0.72, seconds: 600 },
    ],
  })
}

function tempo({ weekKm }: SessionConditions): Made {
  // The distance is also part of the name, so a week of 78 km gives 8000 m and 节奏跑 8 公里, while
  // another volume can give another name.
  const metres = wholeKm(weekKm * 0.1, 4)
  return run({
    name: `节奏跑 ${metres / 1000} 公里`,
    purpose: '节奏跑',
    description: '节奏跑，稳在阈值配速，说得出短句。',
    category: '有氧阈值',
    parts: [warmupStep(2000), hardStep(metres, 0.984), cooldownStep(2000)],
  })
}

/** The repetitions are long enough for the watch to start new laps automatically. */
const cruise = () =>
  run({
    name: '3 × 4000 米',
    purpose: '节奏跑',
    description: '长段节奏跑，每段之间慢跑 600 米。',
    category: '有氧阈值',
    parts: [warmupStep(2000), { times: 3, steps: [hardStep(4000, 0.985), jogStep(600)] }, cooldownStep(1500)],
  })

const shortRepeats = () =>
  run({
    name: '20 × 200 米',
    purpose: '重复跑',
    description: '重复跑，放松着跑快，慢跑 200 米回到起点。',
    category: '速度',
    parts: [warmupStep(2500), { times: 20, steps: [hardStep(200, 1.2), jogStep(200)] }, cooldownStep(1500)],
  })

/**
 * Used for both the distance and the effort of the park race, so that the two agree.
 */
const PARK_RACE_METRES = 5000

/**
 * The limits are exclusive: 5000 m stays on the track, 10 km goes to riverside, a half marathon to
 * lake and a marathon to wholeRiver.
 */
function raceCourse(metres: number): CourseName {
  if (metres > 40_000) return 'wholeRiver'
  if (metres > 20_000) return 'lake'
  return metres > 5000 ? 'riverside' : 'track'
}

/**
 * Sets the planned length. gymSteps has its own figures, ten steps of about four minutes for a
 * full session, so the two should be changed together.
 */
export const STRENGTH_MINUTES = 40

const STRENGTH_PROGRAMMES: { purpose: string; exercises: Exercise[] }[] = [
  {
    purpose: '下肢与核心',
    exercises: [
      { name: '保加利亚分腿蹲', sets: 3, reps: 8, restSeconds: 90 },
      { name: '硬拉', sets: 4, reps: 6, restSeconds: 120 },
      { name: '提踵', sets: 3, reps: 15, restSeconds: 60 },
      { name: '平板支撑', sets: 3, holdSeconds: 60, restSeconds: 45 },
    ],
  },
  {
    purpose: '臀腿稳定',
    exercises: [
      { name: '深蹲', sets: 4, reps: 8, restSeconds: 90 },
      { name: '臀桥', sets: 3, reps: 12, restSeconds: 60 },
      { name: '弓步', sets: 3, reps: 10, restSeconds: 60 },
      { name: '侧平板支撑', sets: 3, holdSeconds: 40, restSeconds: 45 },
    ],
  },
]

/**
 * With satisfies, each maker is checked but the keys keep their own names, from which SessionKind
 * is derived. A new kind therefore also needs an entry in USUAL_START, or the types fail.
 */
const catalogue = {
  recovery: ({ weekKm }) =>
    run({
      name: '恢复跑',
      purpose: '恢复',
      description: '恢复跑，宁慢勿快，跑完比出门时松快。',
      category: '恢复',
      parts: [hardStep(wholeKm(weekKm * 0.1), 0.705)],
    }),
  easy: ({ weekKm }) =>
    run({
      name: '有氧跑',
      purpose: '有氧基础',
      description: '有氧基础跑，全程能聊天。',
      category: '有氧',
      parts: [hardStep(wholeKm(weekKm * 0.155), 0.805)],
    }),
  hills: ({ weekKm }) =>
    run({
      name: '北山爬坡',
      purpose: '有氧基础',
      description: '有氧基础跑，上坡收着步子，下坡不砸。',
      category: '有氧',
      parts: [hardStep(wholeKm(weekKm * 0.14), 0.8)],
      course: 'hill',
    }),
  // Limited at both ends: a week of 120 km gives 34 km instead of 40, and one of 20 km gives 8
  // instead of 7.
  long: ({ weekKm }) =>
    run({
      name: '长距离',
      purpose: '长距离耐力',
      description: '前半程收着跑，每 5 公里补一次水。',
      category: '有氧',
      parts: [hardStep(wholeKm(Math.min(weekKm * 0.333, 34), 8), 0.795)],
    }),
  // The first part carries most of the volume. For a week of 60 km it is 8 km, followed by 1.2 km
  // of strides and jogs and 1 km to cool down.
  strides: ({ weekKm }) =>
    run({
      name: '有氧跑 + 6 × 100 米',
      purpose: '有氧基础',
      description: '有氧基础跑，最后 6 组放开步子。',
      category: '有氧',
      parts: [
        warmupStep(wholeKm(weekKm * 0.13, 4)),
        { times: 6, steps: [hardStep(100, 1.34), jogStep(100)] },
        cooldownStep(1000),
      ],
    }),
  intervals,
  together,
  repeats,
  shortRepeats,
  cruise,
  tempo,
  activation: () =>
    run({
      name: '赛前激活',
      purpose: '赛前激活',
      description: '热身后 4 组 200 米，把腿叫醒就收。',
      category: '热身',
      parts: [warmupStep(3000), { times: 4, steps: [hardStep(200, 1.12), jogStep(200)] }, cooldownStep(400)],
    }),
  // Uses the race's distance to choose the course, so that the warm-up takes place where the race
  // does.
  warmup: ({ race }) =>
    run({
      name: '赛前热身',
      purpose: '热身',
      description: null,
      category: '热身',
      parts: [hardStep(2000, 0.74)],
      course: raceCourse(race!.metres),
    }),
  race: ({ race, threshold }) =>
    run({
      name: race!.name,
      purpose: '比赛',
      description: null,
      category: null,
      parts: [hardStep(race!.metres, raceEffortOver(race!.metres, threshold))],
      course: raceCourse(race!.metres),
    }),
  parkRace: ({ threshold }) =>
    run({
      name: '江北公园 5 公里赛',
      purpose: '比赛',
      description: null,
      category: null,
      parts: [hardStep(PARK_RACE_METRES, raceEffortOver(PARK_RACE_METRES, threshold))],
      course: 'park',
    }),
  // The spread supplies purpose and exercises; name repeats the purpose. The single timed part
  // stands for the whole programme.
  strength({ week }) {
    const programme = takeTurns(STRENGTH_PROGRAMMES, week)
    return {
      sport: 'STRENGTH',
      name: programme.purpose,
      ...programme,
      description: null,
      category: null,
      parts: [{ role: 'WORK', effort: 0.4, seconds: STRENGTH_MINUTES * 60 }],
    }
  },
  ultra: () =>
    run({
      name: '西岭越野 75 公里',
      purpose: '山地超长距离',
      description: null,
      category: null,
      parts: [hardStep(75_000, 0.525)],
      course: 'ridge',
    }),
  ride: ({ weekKm }) => ({
    sport: 'RIDE',
    name: '骑行',
    purpose: '有氧交叉训练',
    description: null,
    category: '有氧',
    parts: [hardStep(wholeKm(weekKm * 0.4, 18), 0.74)],
  }),
} satisfies Record<string, (conditions: SessionConditions) => Made>

export type SessionKind = keyof typeof catalogue

/** Minutes after midnight */
export const USUAL_START: Record<SessionKind, number> = {
  recovery: 425,
  easy: 1122,
  hills: 1105,
  long: 385,
  strides: 1110,
  intervals: 1122,
  together: 1140,
  repeats: 1130,
  shortRepeats: 1130,
  cruise: 440,
  tempo: 440,
  activation: 420,
  warmup: 400,
  race: 450,
  parkRace: 540,
  strength: 1185,
  ultra: 330,
  ride: 480,
}

/**
 * The makers' return type leaves out kind, so the spread cannot replace the one asked for.
 */
export const sessionFor = (kind: SessionKind, conditions: SessionConditions): Session => ({
  kind,
  ...catalogue[kind](conditions),
})
