import type { Glance } from '../figures/glance.ts'
import { openInjuries } from '../figures/body.ts'
import { adviceFor, isGeneral, saysWhether } from './answers.ts'
import texts from './data/suited.json'
import { asksToGo } from './own-day.ts'
import { hasAmount } from './reading/amount-wanted.ts'
import { leaningOf, sideMeant, spokenOf } from './reading/following.ts'
import { isOfMatter, type More, type Script } from './scripts.ts'

/** 脚趾甲发黑要不要换鞋: a matter and one side of it in the same breath */

/** From here on something is asked. */
const ASKING =
  /(要不要|能不能|可不可以|是不是|会不会|该不该|用不用|有没有|多久|几[天周个次]|多少|怎么|为什么|为啥|咋|啥|什么|哪|能|可以|管用|有用|用|要|会|是).*$/

function askedOf(question: string): string | null {
  const last =
    question
      .split(/[\s，,。；;！!？?、~～…]+/)
      .filter(Boolean)
      .at(-1) ?? ''
  return ASKING.exec(last)?.[0] ?? null
}

/** Of these the answer itself speaks, or the runner's own day. */
const NEVER_FIRST = new Set([
  'still-run',
  'tomorrow',
  'today',
  'short',
  'slow',
  'plan',
  'now',
  'why',
  'how',
  'sure',
  'without',
  'risk',
  'matter',
  'worse',
])
const SURE = 0.7

function sideOf(question: string, script: Script): More | null {
  const asked = askedOf(question)
  const side = asked && sideMeant(asked, script)
  if (!side || NEVER_FIRST.has(side.of.side)) return null
  return side.isItsOwn || side.likelihood * leaningOf(asked) > SURE ? side.of : null
}

/** Who has few examples answers just what those ask for, and what is written beside it for this matter alone. */
const FEW = 30
/** What more of its examples ask for is what the answer says already. */
const OFTEN = 0.12
const often = new Map<string, Map<string, number>>()

function isOfAnswer(side: string, script: Script): boolean {
  const { id, asked = [] } = script
  let shares = often.get(id)
  if (!shares) {
    shares = new Map()
    for (const text of asked) {
      const found = sideOf(text, script)?.side
      if (found) shares.set(found, (shares.get(found) ?? 0) + 1 / asked.length)
    }
    often.set(id, shares)
  }
  return (shares.get(side) ?? 0) > OFTEN
}

/** 也差不多 only makes sense after what it goes on from. */
const GOES_ON = /^(也|那|先这样|一样|还是|再|照样|更|同样|倒)/

/** 抽筋是不是缺盐 is what the answer itself speaks of; of 泡多久 it may say nothing. */
function isAnswered(question: string, { answers }: Script, side: readonly string[]): boolean {
  const answer = answers.at(-1)!.say.slice(0, 1)
  return hasAmount(question, answer) && spokenOf(question, answer) >= spokenOf(question, side.slice(0, 1))
}

/** For whoever asks 还能跑吗 of an ailment whose advice begins with something else; what hurts is `pain`'s. */
export function whetherToRun(glance: Glance, script: Script): readonly string[] | null {
  const { isOfBody, stopsAll, matter, more = [] } = script
  if (!isOfBody || stopsAll || matter === 'hurt' || !asksToGo(glance) || saysWhether(glance, script))
    return null
  const sayOf = (name: string) => more.find(({ side }) => side === name)?.say[0]
  const whether = (glance.question.includes('明天') && sayOf('tomorrow')) || sayOf('still-run')
  if (!whether) return null
  const advice = adviceFor(glance, script).filter((text) => !text.includes(whether))
  return [whether, ...(openInjuries(glance).length ? [texts.beside] : []), ...advice]
}

/** Null where the answer itself is what is asked for */
export function sideFirst(glance: Glance, script: Script): readonly string[] | null {
  if (!script.isOfBody || script.stopsAll || asksToGo(glance) || !isGeneral(glance, script)) return null
  const side = sideOf(glance.question, script)
  const isNarrow = (script.asked?.length ?? 0) <= FEW
  if (!side || (isNarrow && isOfMatter(side)) || isOfAnswer(side.side, script)) return null
  return GOES_ON.test(side.say[0]!) || isAnswered(glance.question, script, side.say) ? null : side.say
}
