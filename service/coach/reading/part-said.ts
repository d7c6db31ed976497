import { dense } from './signs.ts'

/** 两次行不行, when he has just said 恢复得快可以两次: the part of his own words that speaks of it */

/** What only asks, and what any question has */
const ASKING =
  /[行能可要会该用]不[行能可要会该用]|可不?可以|[可还就]以?[行能]?吗|行吗|能[行不]|怎么样|怎么|什么|多少|[几哪啥咋吗呢吧么嘛啊呀不没那我你的了是就也都还再要能会该用得有够戴穿吃喝个]|换成|改成|如果|要是|[他她]们?|出去|直接|一点|一下|有点|跑/g
/** So much of what is asked of has to stand there. */
const MOST_OF_IT = 0.6
/** Who says more than this says something new. */
const MOST = 5
/** What joined it to the part before */
const JOINING = /^(但是?|[就才]|不过|或者|所以|然后|而且)/

const pairsOf = (text: string) => [...text].slice(1).map((letter, at) => text[at]! + letter)

/** 热身主课放松各几公里 wants more than a part. */
const OF_EACH = /各[几多是要]/

export function partSaid(said: readonly string[], question: string): string | null {
  if (OF_EACH.test(question)) return null
  const words = dense(question).split(ASKING).filter(Boolean)
  const pairs = words.flatMap((word) => (word.length > 1 ? pairsOf(word) : word))
  if (pairs.length > MOST || !words.some((word) => word.length > 1)) return null
  const likeness = (part: string) => {
    const known = pairs.filter((pair) => part.includes(pair))
    return known.some((pair) => pair.length > 1) ? known.length / pairs.length : 0
  }
  for (const text of said) {
    const sentences = text
      .split('\n\n可以接着问')[0]!
      .replaceAll(/\[(做|停)：|\]|\[资料[^\]]*\]/g, '')
      .split(/[。\n]+/)
      .filter((sentence) => !/^[|-]/.test(sentence))
    const found = sentences.find((sentence) => likeness(dense(sentence)) >= MOST_OF_IT)
    if (!found) continue
    const parts = found.split(/[，；]/)
    const at = parts.findIndex((part) => likeness(dense(part)) >= MOST_OF_IT)
    return `${parts.slice(Math.max(at, 0)).join('，').trim().replace(JOINING, '')}。`
  }
  return null
}
