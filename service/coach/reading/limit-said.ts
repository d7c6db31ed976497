/*
 * Finds, in answers already given, the first clause whose limit the amount in a new text meets.
 * Amounts in both are brought to one base unit per kind, so minutes compare with hours but not
 * with kilometres. Answers are searched in the order given, split into sentences, parts and
 * clauses, and the matching clause comes back as a sentence of its own.
 */
import { counted } from './plain.ts'

/** 就跑半小时, when he has just said 一小时以内不用带: the part whose limit the runner's own amount keeps */

const UNITS: Record<string, [kind: string, times: number]> = {
  分钟: ['time', 1],
  小时: ['time', 60],
  天: ['days', 1],
  周: ['days', 7],
  月: ['days', 30],
  公里: ['distance', 1],
  度: ['degrees', 1],
  斤: ['weight', 1],
  岁: ['age', 1],
  级: ['wind', 1],
}
const NUMBER = String.raw`\d+(?:\.\d+)?|[一两二三四五六七八九十百半]+`
const UNIT = Object.keys(UNITS).join('|')
const AMOUNT = new RegExp(`(零下)?(${NUMBER}) ?个?(半)?(${UNIT})(半)?`, 'g')

interface Amount {
  kind: string
  value: number
  at: number
  end: number
}

const ALONE: Record<string, number> = { 半: 0.5, 一: 1, 两: 2 }
const valueOf = (number: string) => ALONE[number] ?? Number(counted(number))

const amountsIn = (text: string): Amount[] =>
  [...text.matchAll(AMOUNT)].flatMap((found) => {
    const [whole, below, number, before, unit, after] = found
    const [kind, times] = UNITS[unit!]!
    // 半小时 is 0.5 * 60 = 30, and 一小时半 is (1 + 0.5) * 60 = 90.
    const value = (valueOf(number!) + (before || after ? 0.5 : 0)) * times * (below ? -1 : 1)
    return Number.isNaN(value) ? [] : { kind, value, at: found.index, end: found.index + whole.length }
  })

const UP_TO = /^ ?(以内|以下|内|之内)/
const FROM = /^ ?(以上|往上)/
const LESS_THAN = /(不到|低于|少于|不超过) ?$/
const MORE_THAN = /(超过|过了|高过|高于|满) ?$/

/**
 * A clause that names an amount without a word for its direction sets no limit, so it yields
 * false.
 */
function keeps(own: number, { value: most, at, end }: Amount, text: string): boolean {
  // 零下十度以内 are the warmer ones.
  const [value, limit] = most < 0 ? [-own, -most] : [own, most]
  const [before, after] = [text.slice(0, at), text.slice(end)]
  if (UP_TO.test(after) || LESS_THAN.test(before)) return value <= limit
  return (FROM.test(after) || MORE_THAN.test(before)) && value >= limit
}

/** 一小时以内 alone says nothing to do. */
const SHORTEST = 4

export function limitSaid(said: readonly string[], text: string): string | null {
  // Exactly one amount must be named: with none or several there is no telling which to compare.
  const [own, other] = amountsIn(text)
  if (!own || other) return null
  for (const answer of said) {
    const sentences = answer.replaceAll(/\[(做|停)：|\]/g, '').split(/[。\n]+/)
    for (const part of sentences.flatMap((sentence) => sentence.split('；'))) {
      const clauses = part.split('，')
      const at = clauses.findIndex((clause) =>
        amountsIn(clause).some((limit) => limit.kind === own.kind && keeps(own.value, limit, clause)),
      )
      if (at < 0) continue
      // 过了 150 就换室内 says what to do at once, 超过两小时的，带两支 in the next part.
      const saysAll = clauses[at]!.replaceAll(AMOUNT, '').length > SHORTEST
      return `${clauses
        .slice(at, saysAll ? at + 1 : at + 2)
        .join('，')
        .trim()}。`
    }
  }
  return null
}
