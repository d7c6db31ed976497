import spellings from '../data/spellings.json'
import { plain } from './plain.ts'
import type { Signs } from './examples.ts'

/** What in a text may tell what it means: its meanings, and its words by one and two letters */

/** 冲凉 and 洗澡 mean the same, so what is meant counts more than the word for it. */
const files = import.meta.glob<Record<string, string>>('../data/meanings/*.json', {
  eager: true,
  import: 'default',
})
/** Changes with whatever signs come from. */
const code = import.meta.glob<string>(['./signs.ts', './plain.ts', './examples.ts'], {
  eager: true,
  query: '?raw',
  import: 'default',
})
export const basisOfSigns = JSON.stringify([files, spellings, code])

/** 冲凉 and 洗澡 are found by their first letter; only what is no plain word is a pattern. */
const words = new Map<string, { word: string; name: string }[]>()
const patterns: { pattern: RegExp; name: string }[] = []

/** The ways of saying it between the bars that stand in no bracket */
function waysIn(told: string): string[] {
  let depth = 0
  const ways = ['']
  for (const sign of told) {
    if ('([{'.includes(sign)) depth++
    if (')]}'.includes(sign)) depth--
    if (sign === '|' && !depth) ways.push('')
    else ways[ways.length - 1] += sign
  }
  return ways
}

const IS_WORD = /^[\p{Script=Han}a-z\d]+$/u
for (const [meaning, told] of Object.values(files).flatMap((file) => Object.entries(file))) {
  const name = `#${meaning}`
  const ways = waysIn(told)
  const rest = ways.filter((way) => !IS_WORD.test(way))
  if (rest.length) patterns.push({ pattern: new RegExp(rest.join('|')), name })
  for (const word of ways.filter((way) => IS_WORD.test(way))) {
    const known = words.get(word[0]!)
    if (known) known.push({ word, name })
    else words.set(word[0]!, [{ word, name }])
  }
}

function meaningsIn(text: string): Set<string> {
  const found = new Set(patterns.flatMap(({ pattern, name }) => (pattern.test(text) ? name : [])))
  for (let at = 0; at < text.length; at++)
    for (const { word, name } of words.get(text[at]!) ?? []) if (text.startsWith(word, at)) found.add(name)
  return found
}

const SHARES = { meaning: 1.5, letter: 1, pair: 0.8, apart: 0.4 }

/** Punctuation, and what is only said along with it */
const NOTHING = /[\s\p{P}]|[啊呀呢吧嘛哈哦诶哎啦哇噢](?=[\s\p{P}]|$)/gu

export const dense = (text: string) => plain(text).toLowerCase().replaceAll(NOTHING, '')

export function signsOf(text: string): Signs {
  const signs = new Map<string, number>()
  const own = dense(text)
  for (const meaning of meaningsIn(own)) signs.set(meaning, SHARES.meaning)
  const letters = ['^', ...own, '$']
  for (const [at, letter] of letters.entries()) {
    const [next, after] = [letters[at + 1], letters[at + 2]]
    if (at && next) signs.set(letter, SHARES.letter)
    if (next) signs.set(letter + next, SHARES.pair)
    if (after) signs.set(`${letter}…${after}`, SHARES.apart)
  }
  return signs
}
