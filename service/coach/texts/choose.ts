import type { ParsedQuestion } from '../../figures/parsed-question.ts'
import { shapeOf } from '../parsing/shape.ts'
import { scripts, scriptWithId, type FollowUp, type Script } from './scripts.ts'

/** Finds the script whose examples are most like a question. */

type Weights = ReadonlyMap<string, number>

/** The weights of pieces with one, two and three characters */
const SHARES = [1, 1, 0.6]

/** With `^` and `$`, pieces also show where a question begins and ends. */
function piecesOf(shape: string): Weights {
  const text = `^${shape}$`
  const pieces = new Map<string, number>()
  for (const [place, share] of SHARES.entries())
    for (let end = place + 1; end <= text.length; end++) pieces.set(text.slice(end - place - 1, end), share)
  return pieces
}

/** Scales a vector to length 1. Otherwise long texts would resemble every question. */
function unit(weights: Weights): Weights {
  const length = Math.hypot(...weights.values()) || 1
  return new Map([...weights].map(([piece, weight]) => [piece, weight / length]))
}

function likeness(one: Weights, other: Weights): number {
  let sum = 0
  for (const [piece, weight] of one) sum += weight * (other.get(piece) ?? 0)
  return sum
}

/** The day hardly matters, because shapes contain no dates. */
const A_DAY = '2026-01-01'
/** Scripts with fewer typed examples aren't compared. */
const MIN = 6
/** Longer texts are mostly those of buttons, unlike what runners type. */
const LONGEST_TYPED = 26

const typed = (asked: readonly string[]) =>
  asked.filter((text) => !text.includes('…') && text.length <= LONGEST_TYPED)
const shapeOfExample = (text: string) => shapeOf(text, A_DAY, ['某人'])

const known = scripts.flatMap((script) => {
  const shapes = typed(script.asked).map(shapeOfExample)
  return shapes.length >= MIN ? [{ script, shapes, examples: shapes.map(piecesOf) }] : []
})
const all = known.flatMap(({ examples }) => examples)
const counts = new Map<string, number>()
for (const pieces of all) for (const piece of pieces.keys()) counts.set(piece, (counts.get(piece) ?? 0) + 1)

/** The more examples contain a piece, the less it says. */
const rarityOf = (piece: string) => Math.log((1 + all.length) / (1 + (counts.get(piece) ?? 0))) ** 2
const weigh = (pieces: Weights): Weights =>
  unit(new Map([...pieces].map(([piece, share]) => [piece, share * rarityOf(piece)])))

function meanOf(examples: readonly Weights[]): Weights {
  const sum = new Map<string, number>()
  for (const pieces of examples)
    for (const [piece, weight] of weigh(pieces)) sum.set(piece, (sum.get(piece) ?? 0) + weight)
  return unit(sum)
}

/** In a shape, `P` stands for somebody's name. */
const namesOne = (shape: string) => shape.includes('P')

const means = known.map(({ script, shapes, examples }) => ({
  script,
  mean: meanOf(examples),
  isOfOthers: shapes.some(namesOne),
  isOnlyOfOthers: shapes.every(namesOne),
}))

/** How much the lead over the second most similar script counts */
const LEAD = 2
const LIKE_ENOUGH = 0.4
/** Lower, because the question may hide a danger, and answers about the body always say whom to call */
const LIKE_BODY = 0.27
/** Lowest, because a later check finds out whether the runner really wants a change */
const LIKE_A_WISH = 0.15

function likest({ shape }: ParsedQuestion) {
  const question = weigh(piecesOf(shape))
  const [first, ...others] = means
    .filter((one) => (namesOne(shape) ? one.isOfOthers : !one.isOnlyOfOthers))
    .map(({ script, mean }) => ({ script, like: likeness(question, mean) }))
    .sort((one, other) => other.like - one.like)
  const { script, like } = first!
  // Scripts that calculate the same answer don't compete with each other.
  const second = others.find((other) => !script.tells || other.script.tells !== script.tells)!
  return { script, like: like + LEAD * (like - second.like) }
}

/** Null if nothing is similar enough */
export function mostSimilarScript(parsed: ParsedQuestion): Script | null {
  const { script, like } = likest(parsed)
  const enough = script.does ? LIKE_A_WISH : script.isOfBody ? LIKE_BODY : LIKE_ENOUGH
  return like >= enough ? script : null
}

/** Lower than `LIKE_ENOUGH`, because only the follow-up questions of a single script are compared */
const LIKE_MORE = 0.3

export function findFollowUp(
  { more = [], moreOf: other }: Script,
  { shape }: ParsedQuestion,
): FollowUp | null {
  const question = weigh(piecesOf(shape))
  const [best] = (other ? scriptWithId(other).more! : more)
    .map((more) => ({
      more,
      likeness: Math.max(
        ...more.asked.map((text) => likeness(question, weigh(piecesOf(shapeOfExample(text))))),
      ),
    }))
    .sort((one, other) => other.likeness - one.likeness)
  return best && best.likeness >= LIKE_MORE ? best.more : null
}
