import type { DateKey } from '../../../src/lib/time.ts'
import { withoutPeriods } from '../../figures/periods.ts'
import figures from '../data/figures.json'
import wordings from '../data/run-sides.json'
import { learner, type Meant } from './examples.ts'
import { plain } from './plain.ts'
import { dense, signsOf } from './signs.ts'

/** What is asked of how one run went: 后面掉了没, 为啥这么慢; how runners word each stands in `data/run-sides.json`. */

export type RunSide = keyof typeof wordings

/** 上次, 最近一次 say which run it is, and nothing of the side. */
const bare = (text: string) =>
  plain(text)
    .replaceAll(/\d+([.:：]\d+)?/g, '0')
    .replace(/上一?次|最[近后]一?次/, '')

const own = Object.entries(wordings).flatMap(([side, texts]) =>
  texts.map((text) => ({ text: bare(text), of: side as RunSide })),
)
const known = new Map(own.map(({ text, of }) => [dense(text), of]))
/** What these ask of one run is among the sides, as is what asks for its figures. */
const { splits: _splits, sets: _sets, judge: _judge, why: _why, ...ofAnyTime } = figures
const others = Object.values(ofAnyTime)
  .flat()
  .map((text) => ({ text: bare(text), of: 'figure' as const }))
  .filter(({ text }) => !known.has(dense(text)))

const learned = learner<RunSide>(() => [...own, ...others], signsOf)
export const runSidesLearned = learned.prepare

const SURE = 0.5

/** Null where it asks for a figure, or for nothing of the kind */
export function runSideIn(given: string, today: DateKey): RunSide | null {
  const text = bare(withoutPeriods(given, today))
  // 那去年呢 says nothing of a run.
  if (!text.replaceAll(/[那呢的么加算上\s？?]/g, '')) return null
  const side = known.get(dense(text))
  const [{ of, likelihood }] = side
    ? [{ of: side, likelihood: 1 }]
    : (learned.meaningOf(text) as [Meant<RunSide>])
  return of === 'figure' || likelihood < SURE ? null : of
}

const LEAST = 0.15

/** Of what surely asks how a run went */
export function likeliestSide(given: string, today: DateKey): RunSide | null {
  const meant = learned.meaningOf(bare(withoutPeriods(given, today))).find(({ of }) => of !== 'figure')
  return runSideIn(given, today) ?? (meant && meant.likelihood > LEAST ? meant.of : null)
}
