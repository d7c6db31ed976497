import type { TrainTaskNode } from '@/lib/api/records'
import { sumOf, trimmedText } from '@/lib/checks'
import { distance, quantityText, timeSpan, type Quantity } from '../quantities'
import { primaryTarget, taskDistanceKm, taskDurationSeconds } from '../workout/targets'
import { childrenOf, isRestStep } from '../workout/tree'
import { walkWorkout } from '../workout/walk'
import { zoneNumber } from '../workout/zone-names'

/** The repetitions of a workout, in the order in which they are run: 3 × 1000 米 and then 4 × 200 米 */

type MaybeTask = TrainTaskNode | null | undefined

export interface SessionReps {
  count: number
  /** The amounts of the steps in a round, which is usually a single step; empty if any step has none */
  steps: readonly Quantity[]
}

export interface Repetitions {
  reps: readonly SessionReps[]
  /** The recovery between repetitions; null if there is none, or if it isn't always the same */
  recovery: Quantity | null
  /** Whether the first recovery is planned by distance, not by time */
  isJogged: boolean
}

// ---- Amounts ----

/** 2.5 公里, 400 米, 15 分钟 */
export function stepAmountOf(step: MaybeTask, kmInMetres = 1): Quantity | null {
  const km = taskDistanceKm(step)
  if (km) return km < kmInMetres ? { value: String(Math.round(km * 1000)), unit: '米' } : distance(km)
  const seconds = taskDurationSeconds(step)
  return seconds ? timeSpan(seconds) : null
}

/** Distances are in metres below 3 km, or below 10 km if planned in metres: 1000 米, 4000 米 */
function repAmount(step: TrainTaskNode): Quantity | null {
  const target = primaryTarget(step)
  return stepAmountOf(step, target?.targetType === 'DISTANCE' && target.unit === 'M' ? 10 : 3)
}

// ---- Step by step ----

interface Work {
  amount: Quantity | null
  /** Steps with the same text count as the same. */
  text: string
  isRepeated: boolean
  isEasy: boolean
  recovery: TrainTaskNode | null
}

const DRILL_NAME = /拉伸|马克操|高抬腿|后踢腿|核心|力量|跳绳/

const MAX_WORKS = 200

/** Empty if the workout is too large */
function worksOf(task: MaybeTask): Work[] {
  const works: Work[] = []
  const isWhole = walkWorkout(
    task,
    ({ node, zone, isRepeated, isWarmupOrRest }) => {
      const name = trimmedText(node.name)
      // Unlike elsewhere, 恢复强度 counts as a recovery here, not as a zone to run in.
      const isRest = isRestStep(node) || name.startsWith('恢复')
      const last = works.at(-1)
      if (isRest && last) last.recovery ??= node
      if (isWarmupOrRest || isRest || DRILL_NAME.test(name)) return
      const amount = repAmount(node)
      const effort = zoneNumber(node.intensityValue?.zone ?? zone)
      works.push({
        amount,
        text: amount ? quantityText(amount) : name,
        isRepeated,
        isEasy: effort === 1 || effort === 2,
        recovery: null,
      })
      return works.length <= MAX_WORKS
    },
    { everyRound: true },
  )
  return isWhole ? works : []
}

/**
 * Steps that are run once count, too, if they aren't easy and a recovery comes before or after them, as in a pyramid.
 */
const isRepetition = ({ isRepeated, isEasy, recovery }: Work, index: number, works: readonly Work[]) =>
  isRepeated || (!isEasy && Boolean(recovery ?? works[index - 1]?.recovery))

const LONGEST_ROUND = 4

/** The two to four steps of a round, if they differ and all rounds are alike: 400 米 and 200 米, eight times; or null */
function roundOf(works: readonly Work[]): readonly Work[] | null {
  for (let size = 2; size <= Math.min(LONGEST_ROUND, works.length / 2); size += 1) {
    const isRound = works.every(({ text }, index) => text === works[index % size]!.text)
    const isMixed = works.slice(0, size).some(({ text }) => text !== works[0]!.text)
    if (works.length % size === 0 && isMixed && isRound) return works.slice(0, size)
  }
  return null
}

interface Kind {
  count: number
  round: readonly Work[]
}

function kindsOf(works: readonly Work[]): Kind[] {
  const round = roundOf(works)
  if (round) return [{ count: works.length / round.length, round }]
  const kinds: Kind[] = []
  for (const work of works) {
    const last = kinds.at(-1)
    if (last?.round[0]!.text === work.text) last.count += 1
    else kinds.push({ count: 1, round: [work] })
  }
  return kinds
}

function stepsOf({ round }: Kind): Quantity[] {
  const steps = round.flatMap(({ amount }) => amount ?? [])
  return steps.length === round.length ? steps : []
}

/** Null with fewer than two repetitions */
export function repetitionsOf(task: MaybeTask): Repetitions | null {
  const works = worksOf(task).filter(isRepetition)
  if (works.length < 2) return null
  const kinds = kindsOf(works)

  // The last repetition needs no recovery.
  const recoveries = works.flatMap(({ recovery }, index) =>
    recovery || index < works.length - 1 ? [recovery] : [],
  )
  const [recovery = null, ...others] = recoveries.map((step) => stepAmountOf(step))
  const isSame = others.every((other) => other?.value === recovery?.value && other?.unit === recovery?.unit)
  return {
    reps: kinds.map((kind) => ({ count: kind.count, steps: stepsOf(kind) })),
    recovery: isSame ? recovery : null,
    isJogged: taskDistanceKm(recoveries[0]) !== null,
  }
}

// ---- In figures and words ----

type Reps = readonly SessionReps[]

export const repCount = (reps: Reps): number => sumOf(reps.map(({ count }) => count))

/** 6×1000 米 if all repetitions have the same amount, otherwise 8 组 */
export function repsFigure(reps: Reps): Quantity {
  const [{ count, steps }, another] = reps as [SessionReps, ...Reps]
  const [step, ...others] = steps
  if (step && !others.length && !another) return { value: `${count}×${step.value}`, unit: step.unit }
  return { value: String(repCount(reps)), unit: '组' }
}

function kindText({ count, steps }: SessionReps): string {
  const round = steps.map(quantityText).join(' + ')
  if (!round) return `${count} 组`
  const text = steps.length > 1 ? `(${round})` : round
  return count > 1 ? `${count} × ${text}` : text
}

/** 6 × 1000 米, 8 × (400 米 + 200 米), 3 × 1000 米 + 4 × 200 米, 400 + 800 + 400 米 */
export function repsText(reps: Reps): string {
  const units = new Set(reps.map(({ steps: [step] }) => step?.unit))
  const [unit] = units
  const isPyramid = unit && units.size === 1 && reps.every(({ count }) => count === 1)
  return isPyramid
    ? `${reps.map(({ steps: [step] }) => step!.value).join(' + ')} ${unit}`
    : reps.map(kindText).join(' + ')
}

/** What `repsFigure` leaves out: 3 × 1000 米 + 4 × 200 米 beside 7 组; empty if nothing */
export function repsDetailText(reps: Reps): string {
  const [figure, text] = [repsFigure(reps), repsText(reps)]
  return figure.unit === '组' && text !== quantityText(figure) ? text : ''
}

/** Whether the name has the number of repetitions (6×, 6 组) or, for a pyramid, their amounts */
export const nameIncludesReps = (name: string, reps: Reps): boolean =>
  reps.every(({ count, steps: [step] }) =>
    count > 1 || !step
      ? new RegExp(`(?:^|\\D)${count}\\s*(?:[×xX*]|组)`).test(name)
      : new RegExp(`(?:^|[^\\d.])${step.value}(?![\\d.])`).test(name),
  )

// ---- Names that change with the workout ----

const UNITS: Record<string, string | undefined> = { 米: '米|m', 公里: '公里|km', 分钟: '分钟|分|min' }
/** Also matches other spellings of the unit: 10km for 10 公里 */
export const amountPattern = ({ value, unit }: Quantity) =>
  `${value.replaceAll('.', '\\.')}(\\s*)(?:${UNITS[unit] ?? unit})`

/** 上坡 7 × 300 米 becomes 上坡 5 × 300 米 if the workout now has 5. */
function followReps(name: string, before: Reps, after: Reps): string {
  let [done, rest] = ['', name]
  for (const [index, { count, steps }] of before.entries()) {
    const now = after[index]!
    const [old, step] = [steps[0], now.steps[0]]
    const amount = old && step && steps.length === 1 ? `(?:${amountPattern(old)})?` : '()'
    const found = new RegExp(`(^|\\D)${count}(\\s*[×x*]\\s*)${amount}`, 'i').exec(rest)
    if (!found) continue
    const [text, previous, times, space] = found
    const told = space === undefined || !step || amount === '()' ? '' : step.value + space + step.unit
    done += `${rest.slice(0, found.index)}${previous}${now.count}${times}${told}`
    rest = rest.slice(found.index + text.length)
  }
  return done + rest
}

/** The session's name after its workout was changed, with the new repetitions and amounts if they can be matched */
export function updatedSessionName(name: string, before: MaybeTask, after: MaybeTask): string {
  const [old, now] = [before, after].map((task) => repetitionsOf(task)?.reps)
  if (old && now) return old.length === now.length ? followReps(name, old, now) : name
  const [was, is] = [before, after].map((task) => (childrenOf(task).length ? null : stepAmountOf(task)))
  if (old || now || !was || !is) return name
  return name.replace(
    new RegExp(`(^|[^\\d.])${amountPattern(was)}`, 'i'),
    (_, previous: string, space: string) => previous + is.value + space + is.unit,
  )
}
