import { setImmediate as othersTurn, setTimeout as later } from 'node:timers/promises'
import { kept, type Kept } from './kept.ts'

/** Learns from examples which of many things a text means: all its signs count together, and no single one decides. */

/** What may tell something, each with how much it counts */
export type Signs = ReadonlyMap<string, number>

export interface Meant<T> {
  of: T
  /** From 0 to 1, and 1 for all together */
  likelihood: number
}

const ROUNDS = 3
const FIRST_STEP = 5
/** Later steps are smaller. */
const SLOWING = 0.3
/** Coprime to any number of examples, so that each round meets all of them, and neighbours far apart */
const STRIDE = 7919
/** From this round on what has been learned is looked at now and then, and the mean of it counts. */
const FIRST_LOOKED_AT = 1
const LOOKS = 20
/** A mean is less sure than what was learned last. */
const SURER = 1.2
/** So far below the likeliest that it no longer counts */
const HOPELESS = -6
/** Surer than this it needn't become. */
const LEARNED = 0.05

/** So many examples at a time */
const STEP = 50

/** A text's signs by their numbers, and how much each weighs */
interface Weighed {
  signs: Int32Array
  weights: Float32Array
}

/** Numbers for names, in the order in which they come */
function numbering() {
  const numbers = new Map<string, number>()
  return {
    numbers,
    numberOf(name: string): number {
      let number = numbers.get(name)
      if (number === undefined) numbers.set(name, (number = numbers.size))
      return number
    },
  }
}

type Examples<T> = readonly { text: string; of: T }[]
type SignsOf = (text: string) => Signs
interface Understanding<T> {
  meaningOf: (text: string) => Meant<T>[]
  /** From 0 to 1, by what both have: what few texts have counts most. */
  likeness: (one: string, other: string) => number
}

/** For each sign one stretch: the kinds that have it in an example, and how much it speaks for each of them. */
interface Learned {
  signs: string[]
  rarities: Float32Array
  starts: Int32Array
  ofKind: Uint16Array
  speaks: Float32Array
}

const kindsIn = <T>(examples: Examples<T>) => [...new Set(examples.map(({ of }) => of))]

/** All of the same length, so that a long text isn't like everything */
function weigh({ signs, weights }: Weighed, rarities: Float32Array) {
  let sum = 0
  for (let at = 0; at < signs.length; at++) {
    weights[at]! *= rarities[signs[at]!]!
    sum += weights[at]! ** 2
  }
  const length = Math.sqrt(sum) || 1
  for (let at = 0; at < weights.length; at++) weights[at]! /= length
}

/** How likely each kind is */
interface Judged {
  /** Of those that have any of the text's signs; what stands for the others means nothing. */
  scores: Float32Array
  met: Int32Array
  /** What each of the others gets */
  rest: number
}

/** Most kinds have nothing in common with a text: only the others are looked at. */
function judging(kinds: number) {
  const scores = new Float32Array(kinds)
  const met = new Int32Array(kinds)
  const metAt = new Int32Array(kinds)
  let turn = 0
  return ({ signs, weights }: Weighed, { starts, ofKind, speaks }: Learned): Judged => {
    turn++
    let count = 0
    for (let at = 0; at < signs.length; at++) {
      const weight = weights[at]!
      const end = starts[signs[at]! + 1]!
      for (let one = starts[signs[at]!]!; one < end; one++) {
        const kind = ofKind[one]!
        if (metAt[kind] !== turn) {
          metAt[kind] = turn
          scores[kind] = 0
          met[count++] = kind
        }
        scores[kind]! += weight * speaks[one]!
      }
    }
    let top = count < kinds ? 0 : -Infinity
    for (let at = 0; at < count; at++) if (scores[met[at]!]! > top) top = scores[met[at]!]!
    const share = (score: number) => (score - top < HOPELESS ? 0 : Math.exp(score - top))
    let sum = share(0) * (kinds - count)
    for (let at = 0; at < count; at++) sum += scores[met[at]!] = share(scores[met[at]!]!)
    for (let at = 0; at < count; at++) scores[met[at]!]! /= sum
    return { scores, met: met.subarray(0, count), rest: share(0) / sum }
  }
}

/** Between two of these steps others may have their turn. */
function* learning<T>(
  examples: Examples<T>,
  signsOf: SignsOf,
  tooMany: number,
): Generator<void, Learned, void> {
  const kinds = kindsIn(examples)
  const places = new Map(kinds.map((kind, place) => [kind, place]))
  const { numbers, numberOf } = numbering()
  const texts: { own: Weighed; place: number }[] = []
  for (const { text, of } of examples) {
    const signs = signsOf(text)
    const own: Weighed = {
      signs: Int32Array.from(signs.keys(), numberOf),
      weights: Float32Array.from(signs.values()),
    }
    texts.push({ own, place: places.get(of)! })
    if (texts.length % STEP === 0) yield
  }

  const counts = new Int32Array(numbers.size)
  const owners: number[][] = Array.from(counts, () => [])
  for (const { own, place } of [...texts].sort((one, other) => one.place - other.place))
    for (const sign of own.signs) {
      counts[sign]!++
      if (owners[sign]!.at(-1) !== place) owners[sign]!.push(place)
    }
  /** What stands in every other example says little. */
  const rarities = Float32Array.from(counts, (count) => Math.sqrt(Math.log((1 + texts.length) / (1 + count))))
  for (const own of owners) if (own.length > tooMany) own.length = 0
  const starts = new Int32Array(counts.length + 1)
  for (const [sign, own] of owners.entries()) starts[sign + 1] = starts[sign]! + own.length
  const ofKind = new Uint16Array(starts.at(-1)!)
  for (const [sign, own] of owners.entries()) ofKind.set(own, starts[sign])
  const speaks = new Float32Array(ofKind.length)

  const learned: Learned = { signs: [...numbers.keys()], rarities, starts, ofKind, speaks }
  for (const { own } of texts) weigh(own, rarities)

  const judge = judging(kinds.length)
  // Otherwise the examples that happen to come last would count most.
  const mean = new Float32Array(speaks.length)
  const between = Math.ceil(texts.length / LOOKS)
  let looks = 0
  for (let round = 0; round < ROUNDS; round++) {
    const step = FIRST_STEP / (1 + round * SLOWING)
    for (let turn = 0; turn < texts.length; turn++) {
      if (turn % STEP === 0) yield
      if (round >= FIRST_LOOKED_AT && turn % between === 0) {
        looks++
        for (let one = 0; one < mean.length; one++) mean[one]! += (speaks[one]! - mean[one]!) / looks
      }
      const { own, place } = texts[(turn * STRIDE + round) % texts.length]!
      const { scores } = judge(own, learned)
      scores[place]! -= 1
      // What is right already teaches nothing.
      if (-scores[place]! < LEARNED) continue
      const { signs, weights } = own
      for (let at = 0; at < signs.length; at++) {
        const change = step * weights[at]!
        const end = starts[signs[at]! + 1]!
        for (let one = starts[signs[at]!]!; one < end; one++) speaks[one]! -= change * scores[ofKind[one]!]!
      }
    }
  }

  for (let one = 0; one < mean.length; one++) speaks[one] = SURER * mean[one]!
  return learned
}

function understanding<T>(kinds: readonly T[], learned: Learned, signsOf: SignsOf): Understanding<T> {
  const numbers = new Map(learned.signs.map((sign, number) => [sign, number]))
  const judge = judging(kinds.length)
  function weighed(text: string): Weighed {
    const known = [...signsOf(text)].filter(([sign]) => numbers.has(sign))
    const own: Weighed = {
      signs: Int32Array.from(known, ([sign]) => numbers.get(sign)!),
      weights: Float32Array.from(known, ([, share]) => share),
    }
    weigh(own, learned.rarities)
    return own
  }
  const compared = new Map<string, ReadonlyMap<number, number>>()
  function comparable(text: string): ReadonlyMap<number, number> {
    let own = compared.get(text)
    if (!own) {
      const { signs, weights } = weighed(text)
      compared.set(text, (own = new Map(Array.from(signs, (sign, at) => [sign, weights[at]!]))))
    }
    return own
  }
  return {
    /** The likeliest first */
    meaningOf(text) {
      const { scores, met, rest } = judge(weighed(text), learned)
      const likelihoods = new Float32Array(kinds.length).fill(rest)
      for (const place of met) likelihoods[place] = scores[place]!
      return kinds
        .map((of, place) => ({ of, likelihood: likelihoods[place]! }))
        .sort((one, other) => other.likelihood - one.likelihood)
    },
    likeness(one, other) {
      const [few, many] = [comparable(one), comparable(other)].sort((a, b) => a.size - b.size) as [
        ReadonlyMap<number, number>,
        ReadonlyMap<number, number>,
      ]
      let sum = 0
      for (const [sign, weight] of few) sum += weight * (many.get(sign) ?? 0)
      return sum
    },
  }
}

export interface Learner<T> extends Understanding<T> {
  /** Learns step by step, so that the first who asks needn't wait for it */
  prepare: () => Promise<void>
}

const WAIT_MS = 100

/**
 * It learns when it is first asked, if nobody has let it prepare.
 *
 * @param basis all that the signs come from, where there is so much to learn that it is to be kept
 * @param tooMany a sign of more kinds than these tells none of them from the others, and only takes time
 */
export function learner<T>(
  examples: () => Examples<T>,
  signsOf: SignsOf,
  basis?: string,
  tooMany = Infinity,
): Learner<T> {
  let all: Examples<T> = []
  let before: Kept<Learned> | null = null
  let steps: ReturnType<typeof learning<T>> | null = null
  let known: Understanding<T> | null = null

  const understood = (learned: Learned | null) => learned && understanding(kindsIn(all), learned, signsOf)
  function open() {
    if (steps) return
    all = examples()
    steps = learning(all, signsOf, tooMany)
    if (!basis) return
    const places = new Map(kindsIn(all).map((kind, place) => [kind, place]))
    before = kept(basis + all.map(({ text, of }) => `${places.get(of)} ${text}`).join('\n'))
    known = understood(before.read())
  }
  function step() {
    const { done, value } = steps!.next()
    if (!done) return
    known = understood(value)
    before?.write(value)
  }
  function now(): Understanding<T> {
    open()
    while (!known) step()
    return known
  }
  return {
    meaningOf: (text) => now().meaningOf(text),
    likeness: (one, other) => now().likeness(one, other),
    async prepare() {
      open()
      while (!known && before?.isUnderWay()) {
        await later(WAIT_MS)
        known = understood(before.read())
      }
      while (!known) {
        before?.sayUnderWay()
        step()
        await othersTurn()
      }
    },
  }
}
