import { TRAINING_GLOSSARY } from '../../../src/training/terms/glossary.ts'
import places from '../data/places.json'
import terms from '../data/terms.json'

/** What a word means, and where in the app a thing is changed: the texts stand in `data`. */

const NOTIONS = Object.entries(terms).map(([words, say]) => [words, say] as const)
const ASKS_WHAT =
  /是什么(?!时候|原因|水平)|什么是|什么叫|叫什么|什么意思|啥意思|指什么|是指|解释|是个?什么东西|不懂|没听过/

/** 什么是配速, and then 那我应该多少 */
const WANTS_OWN = /我.{0,4}(应该|该|要|得)?.{0,4}(多少|多快|多高)/

/** Of several the longest word counts: 乳酸阈值 before 阈值. */
export function notionTold(question: string): string[] | null {
  if (WANTS_OWN.test(question)) return null
  if (!ASKS_WHAT.test(question) && !/(法特莱克|亚索|变速跑).*怎么/.test(question)) return null
  const found = NOTIONS.flatMap(([words, say]) => {
    const [word] = new RegExp(words, 'i').exec(question) ?? []
    return word ? { length: word.length, say } : []
  })
  const [longest] = found.sort((a, b) => b.length - a.length)
  // Whatever else a view has a word for, it explains.
  const entry = TRAINING_GLOSSARY.find(({ term, aliases = [] }) =>
    [term, ...aliases].some((word) => word.length > 1 && question.includes(word)),
  )
  return longest?.say ?? (entry ? [entry.explanation] : null)
}

const PLACES = places.map(({ words, needs, say }) => ({
  words: new RegExp(words, 'i'),
  needs: new RegExp(
    needs ?? '改|换|设|开|关|删|忘|加|退|找|移|踢|发|注销|取消|怎么|哪里|在哪|别|拉|建|不要|太',
  ),
  say,
}))

export function placeTold(question: string): string[] | null {
  const found = PLACES.find(({ words, needs }) => words.test(question) && needs.test(question))
  return found ? [found.say] : null
}
