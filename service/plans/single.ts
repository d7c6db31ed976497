/*
 * Turns a runner's question into one session for the calendar. `singleSession` picks a kind by the
 * wording, takes the session that `sessionFor` has for it and reshapes its parts by the wishes
 * given. `adjustableOf` reads from the finished details what can still be changed, and `adjusted`
 * applies such a change to a copy of the details. Neither of these two looks at the question
 * again.
 */
import type { TrainSetDetails, TrainTaskNode } from '../../src/lib/api/records.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { singleRepeatBlock } from '../../src/training/workout/tree.ts'
import { sessionDetails } from '../runs/planned.ts'
import { isRepeats, jog, sessionFor, work, type Step, type SessionKind } from '../runs/sessions.ts'
import type { Adjustable, DraftedSession } from './draft.ts'

/** One session that a runner asked for, and what they changed of it before it went into the calendar */

const KINDS: [asked: RegExp, kind: SessionKind][] = [
  [/节奏|阈值/, 'tempo'],
  [/长距离|长跑/, 'long'],
  [/力量/, 'strength'],
  [/坡/, 'hills'],
  [/恢复|慢跑/, 'recovery'],
  [/轻松|有氧|走跑|跑走|\d\s*分钟/, 'easy'],
  // 10 公里 5 分配 is a run as it is, without anything fast in it.
  [/^(?!.*(间歇|(?<!\d组)\d{3,4}米(?!冲刺|加速|大步|快跑))).*\d\s*公里/, 'easy'],
  [/400|重复/, 'repeats'],
  [/./, 'intervals'],
]

/** As fast as one runs a hundred metres without straining */
const STRIDE = 1.2
const EASY = 0.74
/** One minute's run, two minutes' walk */
const WALKED: Step[] = [
  { role: 'WORK', effort: 0.68, seconds: 60 },
  { role: 'RECOVERY', effort: 0.4, seconds: 120 },
]

interface Wish {
  question: string
  today: DateKey
  date?: DateKey
  weekKm: number
  threshold: number
  /** Where the runner said how far */
  km?: number
  /** Where the runner said how long */
  minutes?: number
  /** Seconds per kilometre, where the runner named them */
  pace?: number | null
  /** So many short fast ones after it */
  strides?: { times: number; metres: number } | null
  /** So many kilometres more before it begins */
  warmupKm?: number
}

export function singleSession({
  question,
  today,
  date,
  weekKm,
  threshold,
  km,
  minutes,
  pace,
  strides,
  warmupKm = 0,
}: Wish): DraftedSession {
  // The first match wins, so 10 公里节奏跑 is a tempo run although it names a distance. The question
  // needs at least one character, or even the last pattern fails.
  const kind = KINDS.find(([asked]) => asked.test(question))![1]
  const session = sessionFor(kind, { weekKm, week: 1, threshold })
  // Only a session of a single part can take the whole distance; one with a separate warm-up keeps
  // its own lengths. This has to come before the strides, which add another part.
  const [only, ...others] = session.parts
  // Of repeats nobody knows which of them it would be.
  if (km && only && !others.length && !isRepeats(only))
    session.parts = [
      { ...only, seconds: undefined, metres: km * 1000, ...(pace && { pace: { from: pace, to: pace } }) },
    ]
  if (pace && kind === 'tempo') {
    session.description = '节奏跑，稳在这个配速，说得出短句。'
    session.parts = session.parts.map((part) =>
      !isRepeats(part) && part.role === 'WORK' ? { ...part, pace: { from: pace, to: pace } } : part,
    )
  }
  // A warm-up measured in time stays as it is.
  session.parts = session.parts.map((part) =>
    !isRepeats(part) && part.role === 'WARMUP' && part.metres
      ? { ...part, metres: part.metres + warmupKm * 1000 }
      : part,
  )
  // A distance takes precedence over a time. Rounds last 3 minutes, so 20 minutes of running and
  // walking become 7 rounds.
  if (!km && minutes && (kind === 'easy' || kind === 'recovery')) {
    const isWalked = /走/.test(question)
    session.name = `${isWalked ? '走跑交替' : '轻松跑'} ${minutes} 分钟`
    session.parts = isWalked
      ? [{ times: Math.max(1, Math.round(minutes / 3)), steps: WALKED }]
      : [{ role: 'WORK', effort: EASY, seconds: minutes * 60 }]
  }
  if (km && strides) {
    const { times, metres } = strides
    session.parts.push({ times, steps: [work(metres, STRIDE), jog(metres)] })
  }
  if (km && (kind === 'easy' || kind === 'recovery'))
    session.name = `${/测/.test(question) ? '测试跑' : pace ? '匀速跑' : '轻松跑'} ${km} 公里${strides ? ` + ${strides.times} × ${strides.metres} 米` : ''}`
  return { date: date ?? shiftDateKey(today, 1), details: sessionDetails(session, threshold, 0) }
}

const RECOVERY_NAMES: Record<string, string> = { 慢跑恢复: '恢复', 走: '走', 原地休息: '原地恢复' }

/**
 * Without a single repeat block, only the pace can be changed. 6 repeats can become 5 to 7, but 2
 * can't become fewer.
 */
export function adjustableOf({ details }: DraftedSession): Adjustable {
  const block = singleRepeatBlock(details.trainTask)
  const { paceRange } = details
  const pace = paceRange ? { paceRange: paceRange.replace('-', '–') } : {}
  if (!block) return pace
  const { repeats: value } = block
  return {
    ...pace,
    reps: { value, min: Math.max(2, value - 1), max: value + 1 },
    recoveryMode: block.recovery?.name === '原地恢复' ? '原地休息' : '慢跑恢复',
  }
}

/**
 * Both 4'30 and 4:30 give 270.
 */
const secondsIn = (clock: string) => {
  const [minutes, seconds] = clock.split(/[':]/).map(Number)
  return minutes! * 60 + seconds!
}

export interface Override {
  reps?: number
  paceRange?: string
  recoveryMode?: string
}

export function adjusted(details: TrainSetDetails, { reps, paceRange, recoveryMode }: Override) {
  // 4'30-4'40 gives [270, 280]. A single clock time serves as both ends, and a text without any
  // leaves the paces alone.
  const clocks = paceRange?.match(/\d+[':]\d\d/g)?.map(secondsIn)
  // `repeats` is the count of the group right above, which tells a recovery between repeats from
  // an easy part outside them.
  const change = (node: TrainTaskNode, repeats = 1): TrainTaskNode => {
    const own = node.repeatance ?? 1
    if (node.children)
      return {
        ...node,
        repeatance: own > 1 ? (reps ?? own) : own,
        children: node.children.map((child) => change(child, own)),
      }
    const value = node.intensityValue
    if (clocks && value?.mode === 'ABSOLUTE')
      return { ...node, intensityValue: { ...value, from: clocks[0], to: clocks.at(-1) } }
    const isRecovery = repeats > 1 && value?.mode === 'ZONE'
    return isRecovery && recoveryMode ? { ...node, name: RECOVERY_NAMES[recoveryMode] ?? recoveryMode } : node
  }
  // With 5 repeats, 6 × 800 米 becomes 5 × 800 米, because only the number before the × is replaced.
  return {
    ...details,
    name: reps ? details.name?.replace(/\d+(?= ×)/, String(reps)) : details.name,
    paceRange: paceRange ?? details.paceRange,
    trainTask: details.trainTask && change(details.trainTask),
  }
}
