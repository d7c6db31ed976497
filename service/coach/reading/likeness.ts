import { sumOf } from '../../../src/lib/checks.ts'
import meanings from '../data/meanings.json'

/** Which of many known texts is most like a question, by the meanings and words that both have and few others do */

const MEANINGS = Object.entries(meanings).map(([name, words]) => [`#${name}`, new RegExp(words)] as const)

const segmenter = new Intl.Segmenter('zh', { granularity: 'word' })
/** 冲凉 and 洗澡 mean the same, so what is meant counts more than the word for it. */
const SHARES = { meaning: 1, word: 0.6, sign: 0.15 }

function piecesOf(text: string): Map<string, number> {
  const pieces = new Map<string, number>()
  for (const [name, words] of MEANINGS) if (words.test(text)) pieces.set(name, SHARES.meaning)
  for (const { segment, isWordLike } of segmenter.segment(text.toLowerCase())) {
    if (!isWordLike) continue
    pieces.set(segment, SHARES.word)
    const signs = [...segment]
    if (signs.length > 1)
      for (const sign of signs) pieces.set(sign, Math.max(SHARES.sign, pieces.get(sign) ?? 0))
  }
  return pieces
}

type Weights = ReadonlyMap<string, number>

/** All of the same length, so that a long text isn't like everything */
function unit(weights: Weights): Weights {
  const length = Math.hypot(...weights.values()) || 1
  return new Map([...weights].map(([piece, weight]) => [piece, weight / length]))
}

function common(one: Weights, other: Weights): number {
  let sum = 0
  for (const [piece, weight] of one) sum += weight * (other.get(piece) ?? 0)
  return sum
}

/** Several that are like it say more than one. */
const SHARE_OF_NEXT = [0.7, 0.2, 0.1]
function together(likenesses: readonly number[]): number {
  const nearest = [...likenesses].sort((one, other) => other - one)
  return sumOf(SHARE_OF_NEXT.map((share, place) => share * (nearest[place] ?? 0)))
}

export function likenessTo<T>(known: readonly { text: string; of: T }[]) {
  const counts = new Map<string, number>()
  const all = known.map(({ text, of }) => ({ of, own: piecesOf(text) }))
  for (const { own } of all) for (const piece of own.keys()) counts.set(piece, (counts.get(piece) ?? 0) + 1)
  /** What stands in every other text says little. */
  const weightOf = (piece: string) => Math.log((1 + all.length) / (1 + (counts.get(piece) ?? 0)))
  const weighed = (own: ReadonlyMap<string, number>): Weights =>
    new Map([...own].map(([piece, share]) => [piece, share * weightOf(piece)]))
  const entries = all.map(({ of, own }) => ({ of, weights: unit(weighed(own)) }))

  /** The likest first, each once: 1 is the same text, 0 has nothing in common. */
  return (question: string): { of: T; likeness: number }[] => {
    const asked = unit(weighed(piecesOf(question)))
    const near = new Map<T, number[]>()
    for (const { of, weights } of entries) {
      const own = near.get(of)
      if (own) own.push(common(asked, weights))
      else near.set(of, [common(asked, weights)])
    }
    return [...near]
      .map(([of, likenesses]) => ({ of, likeness: together(likenesses) }))
      .sort((one, other) => other.likeness - one.likeness)
  }
}
