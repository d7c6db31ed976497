/*
 * Gives every sign that at least two texts share a direction of 64 numbers, and turns these until
 * wordings of the same thing point alike. The learning counts signs, starts from seeded random
 * directions, and then goes through the choices in rounds, pulling each question towards its own
 * thing and away from the others. It is a generator, so it can be run in pieces. Afterwards
 * closeTo adds up the directions of a text's signs and multiplies the result with that of the
 * thing asked for. Both halves share the weighing and the weight of the answer, which must stay
 * alike.
 */
import type { Signs } from './examples.ts'
import { lesson } from './lesson.ts'

/**
 * Learns how close a question is to others that ask for the same, though they may have no word in common: 贵不贵 and
 * 多少钱. Each sign of a text gets a direction, and what is asked for the same comes to point the same way.
 */

/** What may be asked for: in which words, and what is said to it */
export interface Asked {
  asked: readonly string[]
  say: string
}

/** Things among which a question chooses, and others beside them */
export interface Choice {
  own: readonly Asked[]
  beside: readonly Asked[]
}

type SignsOf = (text: string) => Signs

const SIZE = 64
const ROUNDS = 2
const STEP = 0.07
/** What few have counts most; what only one text has teaches nothing. */
const FEWEST = 2
/** How much the answer counts beside all wordings */
const BY_ANSWER = 0.5
/** So many of those beside, and so many of all others, are held against each question. */
const BESIDE = 12
const OTHERS = 20
const BEGINNING = 0.2
const NEARLY_NOTHING = 1e-4

interface Learned {
  signs: string[]
  rarities: Float32Array
  directions: Float32Array
}

interface Weighed {
  signs: Int32Array
  weights: Float32Array
}

/** The same at every start */
function dice() {
  // The product stays far below 2^53, so it is exact everywhere. From a start other than 0 the
  // remainder never becomes 0, and a roll lies strictly between 0 and 1, so below(end) never
  // returns end.
  let last = 7
  const roll = () => (last = (last * 48271) % 2147483647) / 2147483647
  return { roll, below: (end: number) => Math.floor(roll() * end) }
}

/**
 * Signs that weren't learned drop out, and the rest is scaled to length 1, so long texts don't
 * outweigh short ones. With no known sign the length falls back to 1, which avoids dividing by 0.
 */
function weigh(signs: Signs, numbers: ReadonlyMap<string, number>, rarities: Float32Array): Weighed {
  const known = [...signs].filter(([sign]) => numbers.has(sign))
  const own = Int32Array.from(known, ([sign]) => numbers.get(sign)!)
  const weights = Float32Array.from(known, ([, share], at) => share * rarities[own[at]!]!)
  let sum = 0
  for (const weight of weights) sum += weight * weight
  const length = Math.sqrt(sum) || 1
  return { signs: own, weights: weights.map((weight) => weight / length) }
}

/**
 * Only the 64 places beginning at from are cleared and filled, so many texts can lie one after
 * another in a single array.
 */
function point({ signs, weights }: Weighed, directions: Float32Array, into: Float32Array, from = 0) {
  into.fill(0, from, from + SIZE)
  for (let at = 0; at < signs.length; at++) {
    const [first, weight] = [signs[at]! * SIZE, weights[at]!]
    for (let one = 0; one < SIZE; one++) into[from + one]! += weight * directions[first + one]!
  }
}

function product(one: Float32Array, from: number, other: Float32Array, at: number): number {
  let sum = 0
  for (let place = 0; place < SIZE; place++) sum += one[from + place]! * other[at + place]!
  return sum
}

function* learning(choices: readonly Choice[], signsOf: SignsOf): Generator<void, Learned, void> {
  const all = [...new Set(choices.flatMap(({ own }) => own))]
  const texts = new Map<string, Signs>()
  const counts = new Map<string, number>()
  for (const { asked, say } of all) {
    for (const text of [...asked, say]) {
      if (texts.has(text)) continue
      const signs = signsOf(text)
      texts.set(text, signs)
      // Counts texts, not occurrences: a wording used for several things was skipped above and
      // counts once.
      for (const sign of signs.keys()) counts.set(sign, (counts.get(sign) ?? 0) + 1)
    }
    yield
  }
  const signs = [...counts.keys()].filter((sign) => counts.get(sign)! >= FEWEST)
  const numbers = new Map(signs.map((sign, number) => [sign, number]))
  // Of 100 texts, a sign found in 4 gets log(101 / 5), about 3; one found in all of them gets 0
  // and has no say.
  const rarities = Float32Array.from(signs, (sign) => Math.log((1 + texts.size) / (1 + counts.get(sign)!)))
  const { roll, below } = dice()
  // Three rolls less 1.5 centre on 0, so each number begins between -0.3 and 0.3.
  const directions = Float32Array.from(
    { length: signs.length * SIZE },
    () => (roll() + roll() + roll() - 1.5) * BEGINNING,
  )
  /** How far each has turned already: it turns less and less. */
  const turned = new Float32Array(signs.length)
  const weighed = new Map<Asked, { asked: Weighed[]; say: Weighed }>()
  // Things that only stand beside are weighed too, but their texts had no part in the counts.
  // Weighing once is enough, since learning changes the directions and never the weights.
  for (const one of new Set(choices.flatMap(({ own, beside }) => [...own, ...beside]))) {
    const weighedOf = (text: string) => weigh(texts.get(text) ?? signsOf(text), numbers, rarities)
    weighed.set(one, { asked: one.asked.map(weighedOf), say: weighedOf(one.say) })
  }

  // One shared buffer: learnFrom uses it for sums of its own and must then fill it anew before
  // each turn, which takes its slope from here.
  const change = new Float32Array(SIZE)
  function turn(text: Weighed, step: number) {
    let sum = 0
    for (const one of change) sum += one * one
    if (sum < 1e-12) return
    sum /= SIZE
    for (let at = 0; at < text.signs.length; at++) {
      const [sign, weight] = [text.signs[at]!, text.weights[at]!]
      turned[sign]! += sum * weight * weight
      // The step shrinks with the root of all earlier slopes of that sign, so frequent signs
      // settle while rare ones still move. The small number prevents a division by 0.
      const share = (step * weight) / Math.sqrt(turned[sign]! + 1e-8)
      for (let one = 0; one < SIZE; one++) directions[sign * SIZE + one]! -= share * change[one]!
    }
  }
  const some = (from: readonly Asked[], count: number) =>
    from.length <= count ? from : Array.from({ length: count }, () => from[below(from.length)]!)

  function learnFrom({ own, beside }: Choice, step: number) {
    const known = new Set(own)
    // Draws may repeat, and the set removes doubles, so there may be fewer than 32. The choice's
    // own things must go, or the right answer could stand among the wrong ones as well.
    const others = [...new Set([...some(beside, BESIDE), ...some(all, OTHERS)])].filter(
      (one) => !known.has(one),
    )
    // Own things come first, so a place in own is the same place in among; of and the check of
    // place below rely on it.
    const among = [...own, ...others].map((one) => weighed.get(one)!)
    const asking = own.flatMap((_, of) => among[of]!.asked.map((text) => ({ text, of })))
    const [questions, asked, said] = [asking.length, among.length, among.length].map(
      (length) => new Float32Array(length * SIZE),
    ) as [Float32Array, Float32Array, Float32Array]
    const [ofQuestions, ofAsked, ofSaid] = [questions, asked, said].map(
      ({ length }) => new Float32Array(length),
    ) as [Float32Array, Float32Array, Float32Array]
    // All sums are taken before anything turns, so every slope of this choice belongs to the same
    // state of the directions.
    for (const [at, { text }] of asking.entries()) point(text, directions, questions, at * SIZE)
    for (const [at, one] of among.entries()) {
      point(one.say, directions, said, at * SIZE)
      for (const text of one.asked) {
        point(text, directions, change)
        for (let place = 0; place < SIZE; place++)
          asked[at * SIZE + place]! += change[place]! / one.asked.length
      }
    }
    const scores = new Float32Array(among.length)
    const without = new Float32Array(SIZE)
    for (const [at, { of }] of asking.entries()) {
      const from = at * SIZE
      const count = among[of]!.asked.length
      // A question isn't held against itself.
      for (let place = 0; place < SIZE; place++)
        without[place] =
          count > 1 ? (asked[of * SIZE + place]! * count - questions[from + place]!) / (count - 1) : 0
      let sum = 0
      let top = -Infinity
      for (let one = 0; one < scores.length; one++) {
        const wording =
          one === of ? product(questions, from, without, 0) : product(questions, from, asked, one * SIZE)
        scores[one] = wording + BY_ANSWER * product(questions, from, said, one * SIZE)
        top = Math.max(top, scores[one]!)
      }
      // Taking off the top keeps every exponent at 0 or below, so nothing overflows. Scores 2 and
      // 1 become 1 and 0.37, shares of 0.73 and 0.27.
      for (let one = 0; one < scores.length; one++) sum += scores[one] = Math.exp(scores[one]! - top)
      for (let one = 0; one < scores.length; one++) {
        const isIt = one === of
        // Share less what it should be: a right thing with 0.73 gets -0.27 and is drawn closer, a
        // wrong one with 0.27 is pushed off by as much.
        const wrong = scores[one]! / sum - Number(isIt)
        if (Math.abs(wrong) < NEARLY_NOTHING) continue
        // The mean without the question divides by count - 1, but the turning below divides by
        // count; this factor makes up for it. With 4 wordings, 4/3 of a quarter is the third that
        // each of the other three is due.
        const [to, more] = [one * SIZE, isIt ? count / Math.max(1, count - 1) : 1]
        for (let place = 0; place < SIZE; place++) {
          const question = questions[from + place]!
          const other = isIt ? without[place]! : asked[to + place]!
          ofQuestions[from + place]! += wrong * (other + BY_ANSWER * said[to + place]!)
          ofSaid[to + place]! += wrong * BY_ANSWER * question
          // A single wording has no others to learn from, and count - 1 would be 0 below.
          if (isIt && count === 1) continue
          ofAsked[to + place]! += wrong * question * more
          // The slope spread over all wordings of the thing reaches the question too; this takes
          // its own part out again.
          if (isIt) ofQuestions[from + place]! -= (wrong * question) / (count - 1)
        }
      }
    }
    // Runs through the questions in the order in which asking was built, so it may only move on
    // for own things.
    let at = 0
    for (const [place, one] of among.entries()) {
      const from = place * SIZE
      change.set(ofSaid.subarray(from, from + SIZE))
      turn(one.say, step)
      for (const text of one.asked) {
        for (let part = 0; part < SIZE; part++) change[part] = ofAsked[from + part]! / one.asked.length
        if (place < own.length) {
          for (let part = 0; part < SIZE; part++) change[part]! += ofQuestions[at * SIZE + part]!
          at++
        }
        turn(text, step)
      }
    }
  }

  for (let round = 0; round < ROUNDS; round++) {
    const order = choices.map((_, place) => place)
    for (let last = order.length - 1; last > 0; last--) {
      const other = below(last + 1)
      ;[order[last], order[other]] = [order[other]!, order[last]!]
    }
    for (const place of order) {
      // The step is 0.07 in the first round and 0.035 in the second.
      learnFrom(choices[place]!, STEP * (1 - round / ROUNDS))
      yield
    }
  }
  return { signs, rarities, directions }
}

export interface Closeness {
  /** How well a question fits what may be asked for: the higher, the better; 0 says nothing. */
  closeTo: (text: string, asked: Asked) => number
  prepare: () => Promise<void>
}

export function closeness(choices: () => readonly Choice[], signsOf: SignsOf, basis?: string): Closeness {
  // choices is called only when the lesson asks for it. The basis takes in the wordings and
  // answers of the own things, so it changes with them.
  const { learned, prepare } = lesson(() => {
    const all = choices()
    const own = new Set(all.flatMap((one) => one.own))
    const written = [...own].map(({ asked, say }) => `${asked.join()} ${say}`).join('\n')
    return { steps: learning(all, signsOf), basis: basis && `${basis}${written}` }
  })
  let numbers: Map<string, number> | null = null
  function pointed(text: string): Float32Array {
    const { signs, rarities, directions } = learned()
    numbers ??= new Map(signs.map((sign, number) => [sign, number]))
    const into = new Float32Array(SIZE)
    point(weigh(signsOf(text), numbers, rarities), directions, into)
    return into
  }
  // Kept by the object itself, so wordings changed in it after its first use go unnoticed.
  const known = new WeakMap<Asked, Float32Array>()
  function directionOf(one: Asked): Float32Array {
    const before = known.get(one)
    if (before) return before
    // Half the answer plus the mean of the wordings: one product with this sum equals the two that
    // learning added up for its score.
    const whole = pointed(one.say).map((part) => part * BY_ANSWER)
    for (const text of one.asked)
      for (const [place, part] of pointed(text).entries()) whole[place]! += part / one.asked.length
    known.set(one, whole)
    return whole
  }
  let last: { text: string; own: Float32Array } | null = null
  return {
    closeTo(text, asked) {
      // One question is usually held against many things in a row, so its direction is worked out
      // once.
      if (last?.text !== text) last = { text, own: pointed(text) }
      return product(last.own, 0, directionOf(asked), 0)
    },
    prepare,
  }
}
