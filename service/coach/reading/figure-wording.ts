import { withoutPeriods } from '../../figures/periods.ts'
import wordings from '../data/figures.json'
import { learner, type Meant } from './examples.ts'
import type { Turn } from './figure-asked.ts'
import { plain } from './plain.ts'
import { dense, signsOf } from './signs.ts'

/** What is to be done with the figures, as learned from `data/figures.json` */

/** As questions come to it: without times and numbers */
const ANY_DAY = '2026-01-01'
const bare = (text: string) => text.replaceAll(/\d+([.:：]\d+)?/g, '0')

const examples = Object.entries(wordings).flatMap(([turn, texts]) =>
  texts.map((text) => ({ text: bare(withoutPeriods(plain(text), ANY_DAY)), of: turn as Turn | 'none' })),
)

const turns = learner(() => examples, signsOf)

/** Word for word one of the examples, which short ones often are */
const known = new Map(examples.map(({ text, of }) => [dense(text), of]))

const knownAs = (text: string) => {
  const own = dense(bare(text))
  return known.get(own) ?? known.get(own.replace(/^我(自己)?/, ''))
}

/** It asks for a figure and can't mean anything else after one. */
export const isKnownWording = (text: string): boolean => (knownAs(text) ?? 'none') !== 'none'

/** The likeliest first; of a text without its times */
export function turnsMeant(text: string): Meant<Turn | 'none'>[] {
  const of = knownAs(text)
  return of ? [{ of, likelihood: 1 }] : turns.meaningOf(bare(text))
}

/** What compares says so. */
const SETS_BESIDE =
  /比|差|[跟和与]|还是|哪|百分|几成|超|赶上|同期|[多少快慢高低升降掉涨长短]了|[多少快慢]多少/
export const isLikely = (turn: Turn | 'none', text: string) => turn !== 'compare' || SETS_BESIDE.test(text)

/** Where nothing that was learned is like it, what it counts or measures */
export function plainTurn(text: string): Turn | null {
  if (/[几多少]+[次趟回场]/.test(text)) return 'count'
  if (/哪一?个?[年月周].*最|最.*哪一?个?[年月周]/.test(text)) return 'top'
  if (/最[长远久累快慢高]/.test(text)) return 'most'
  return /多少|几公里|多远|多久/.test(text) ? 'sum' : null
}

/** 有没有哪周上过 60 */
export const OF_WEEKS =
  /(哪|几|多少|有|(?=[周月]跑量.{0,3}[上超破到]过))一?个?[周月](?!几).{0,5}(上|超|过|破|到|满)过?了?\s*(\d{2,3}|[一两二三四五六七八九]百)(?![\d:：号月])/
