/*
 * Turns the wishes in a request into rides and exercise sessions, and puts them on days that
 * already have their runs. `addOtherTraining` places rides first and then goes through the wishes
 * in the order of `AUXILIARY`. It returns nothing: sessions go straight into the given slots, and
 * a remark on strength days goes into the frame's notes. It has to run after the runs are placed,
 * because the choice of a day depends on the sessions already there. A session that fits on no day
 * is dropped.
 */
import type { InjuryRegion } from '../../src/training/body/injury.ts'
import { weekdayName } from '../../src/training/format.ts'
import { weekdayAfter, type DayAssignment } from './days.ts'
import type { PlanFrame, Week } from './frame.ts'
import type { AuxiliaryWish, PlanRunner, PlanSession } from './records.ts'

/** Adds rides, strength and other exercises to a week's runs. */

interface Auxiliary {
  purpose: string
  /**
   * If given, the session is stored as OTHER with this kind; otherwise as STRENGTH.
   */
  kind?: string
  minutes: number
  restS: number
  intent: string
  /** Each with its name, the key of its demonstration, and sets × repetitions or seconds */
  moves: string[]
}

/** The first sessions get the best days. For light ones, the day before a hard run is as good as any other. */
const AUXILIARY: Record<AuxiliaryWish, Auxiliary> = {
  wantsStrength: {
    purpose: '下肢力量',
    minutes: 35,
    restS: 60,
    intent: '腿有力气，跑量加上去才不容易伤',
    moves: [
      '分腿蹲 split-squat 3×10',
      '罗马尼亚硬拉 rdl 3×10',
      '单腿提踵 single-leg-calf-raise 3×12',
      '臀桥 glute-bridge 3×15',
      '平板支撑 plank 3×40s',
    ],
  },
  wantsPlyometric: {
    purpose: '爆发力',
    kind: 'POWER',
    minutes: 15,
    restS: 90,
    intent: '落地短促，跑起来更省力',
    moves: ['原地弹跳 pogo-hops 3×15', '立定跳远 broad-jump 3×5'],
  },
  wantsMetcon: {
    purpose: '代谢循环',
    kind: 'METCON',
    minutes: 20,
    restS: 20,
    intent: '不多跑一公里，也练到心肺',
    moves: [
      '自重深蹲 bodyweight-squat 4×15',
      '登山跑 mountain-climber 4×30s',
      '壶铃摆荡 kettlebell-swing 4×15',
    ],
  },
  wantsCore: {
    purpose: '核心稳定',
    kind: 'CORE',
    minutes: 15,
    restS: 30,
    intent: '躯干稳住，后半程跑姿不散',
    moves: ['死虫 dead-bug 3×10', '鸟狗 bird-dog 3×10', '侧桥 side-plank 3×30s'],
  },
  wantsMobility: {
    purpose: '髋踝灵活性',
    kind: 'MOBILITY',
    minutes: 15,
    restS: 15,
    intent: '关节活动得开，步子才放得开',
    moves: [
      '胸椎关节放松 thoracic-open-book 2×8',
      '弹力带踝关节练习 ankle-band 2×12',
      '单腿平衡 single-leg-balance 2×30s',
    ],
  },
}
/**
 * These may go on the long run's day or before a hard day at no extra cost, and they continue in
 * every phase but 比赛.
 */
const LIGHT_WISHES: AuxiliaryWish[] = ['wantsCore', 'wantsMobility']

/** For each region, the exercises that strain an injury there. Exercises that heal it are up to a physiotherapist. */
const LOADED: Partial<Record<InjuryRegion, string[]>> = {
  SHIN: ['single-leg-calf-raise', 'ankle-band'],
  ANKLE: ['single-leg-calf-raise', 'ankle-band', 'single-leg-balance'],
  FOOT: ['single-leg-calf-raise', 'ankle-band', 'single-leg-balance'],
  KNEE: ['split-squat'],
  THIGH: ['split-squat', 'rdl', 'glute-bridge'],
  HIP: ['split-squat', 'rdl', 'single-leg-balance'],
  BACK: ['split-squat', 'rdl', 'thoracic-open-book'],
  UPPER: ['plank', 'side-plank', 'thoracic-open-book'],
}
/** Replacements, done lying down or on all fours. Only the last one strains one of these regions, the upper body. */
const SPARING = ['死虫 dead-bug 3×10', '鸟狗 bird-dog 3×10', '侧桥 side-plank 3×30s']

/**
 * Replaces each exercise that strains the injured region with the next unused one from `SPARING`,
 * and drops it when none is left. With a KNEE injury, split-squat becomes dead-bug. With an UPPER
 * injury, the core session loses side-plank without a replacement, because it already contains all
 * of `SPARING`.
 */
function movesFor(moves: readonly string[], injury: PlanRunner['injury']): string[] {
  const loaded = (injury?.region && LOADED[injury.region]) ?? []
  const isSparing = (move: string) => !loaded.includes(move.split(' ')[1]!)
  const spare = SPARING.filter((move) => !moves.includes(move) && isSparing(move))
  return moves.flatMap((move) => (isSparing(move) ? move : (spare.shift() ?? [])))
}

const MOBILITY_AGE = 45

function auxiliaryOf(wish: AuxiliaryWish, { isLighter, isCalm }: Week, { injury }: PlanRunner): PlanSession {
  const { purpose, kind, minutes, restS, intent, moves } = AUXILIARY[wish]
  // An injury changes the exercises only in calm weeks.
  const exercises = movesFor(moves, isCalm ? injury : undefined).map((move) => {
    const [name, moveKey, dose] = move.split(' ') as [string, string, string]
    // `parseInt` ignores the s at the end: 3×40s gives 3 sets and the amount 40, which then counts
    // as seconds.
    const [sets, amount] = dose.split('×').map((part) => Number.parseInt(part, 10)) as [number, number]
    const work = dose.endsWith('s') ? { durationS: amount } : { reps: amount }
    // Lighter weeks have one set less, but at least two: 4 become 3, and 2 stay 2.
    return { name, moveKey, sets: isLighter ? Math.max(2, sets - 1) : sets, ...work, restS }
  })
  return {
    slot: '',
    activityType: kind ? 'OTHER' : 'STRENGTH',
    ...(kind && { conditioningKind: kind }),
    sessionRole: 'SUPPORT',
    purpose,
    durationMin: minutes,
    exercises,
    coachIntent: intent,
  }
}

/**
 * Without distance and segments, it adds nothing to the week's kilometres or running load.
 */
const ride = (): PlanSession => ({
  slot: '',
  activityType: 'RIDE',
  sessionRole: 'SUPPORT',
  purpose: '有氧骑行',
  zone: 'Z2',
  durationMin: 45,
  coachIntent: '能说整句话的强度，踏频轻快，不站起来骑',
})

/**
 * Adds what the runner wants besides running. If they made no choice, they get strength training, and what their age or
 * injury requires.
 */
export function addOtherTraining(slots: DayAssignment[], week: Week, frame: PlanFrame) {
  const { request, runner, hardDays, notes } = frame
  const isHealing = runner.injury !== undefined && week.backShare !== undefined
  const hasRoom = ({ role, toRace, profile, sessions }: DayAssignment) =>
    role !== 'rest' && toRace > 2 && sessions.length < (request.dayProfiles ? profile!.maxSessions : 2)
  const isBeforeHard = ({ weekday }: DayAssignment) =>
    [hardDays.long, ...hardDays.quality].includes(weekdayAfter(weekday, 1))
  const place = (session: PlanSession, isLight: boolean) => {
    // The lowest cost wins. For strength, a day with one run costs 2 and an empty day before a
    // hard one costs 4, so the day with the run is taken. The long run's day costs at least 9.
    const costOf = (slot: DayAssignment) =>
      slot.sessions.length * 2 + (isLight ? 0 : (isBeforeHard(slot) ? 4 : 0) + (slot.role === 'long' ? 9 : 0))
    const isNew = ({ sessions }: DayAssignment) =>
      sessions.every(({ activityType }) => activityType !== session.activityType)
    // `filter` makes a new array, so sorting doesn't reorder `slots`. Among equal costs, the
    // earlier slot wins.
    const [best] = slots
      .filter((slot) => hasRoom(slot) && isNew(slot))
      .sort((one, other) => costOf(one) - costOf(other))
    best?.sessions.push(session)
    return best
  }
  // A choice in the request wins, even a refusal; healing brings rides only if there is none.
  const wantsRide = request.wantsCrossTraining ?? isHealing
  if (wantsRide && week.phase !== '比赛')
    for (let rides = isHealing ? 2 : 1; rides > 0; rides--) place(ride(), true)

  const usual: Partial<Record<AuxiliaryWish, boolean>> = {
    wantsStrength: true,
    wantsMobility: (runner.age ?? 0) >= MOBILITY_AGE || runner.injury !== undefined,
  }
  for (const wish of Object.keys(AUXILIARY) as AuxiliaryWish[]) {
    const isLight = LIGHT_WISHES.includes(wish)
    const isWise = isLight ? week.phase !== '比赛' : ['累积', '转化'].includes(week.phase)
    const isJumping = wish === 'wantsPlyometric' || wish === 'wantsMetcon'
    // An explicit false also overrides the usual choice. Jumping sessions are left out with any
    // injury, whatever its status.
    if (!(request[wish] ?? usual[wish]) || !isWise || (isJumping && (runner.injury || week.isCalm))) continue
    const slot = place(auxiliaryOf(wish, week, runner), isLight)
    // The remark is only for strength on a day that isn't free. Looking for its code first keeps
    // it from being added again in later weeks.
    if (
      wish !== 'wantsStrength' ||
      !slot ||
      slot.role === 'free' ||
      notes.some(({ code }) => code === 'STRENGTH_AFTER_RUN')
    )
      continue
    const text = `力量排在${weekdayName(slot.date)}跑完之后：先跑后练，同一天练完，休息日就能真正休息。`
    notes.push({ code: 'STRENGTH_AFTER_RUN', text, week: week.number, date: slot.date, editable: true })
  }
}
