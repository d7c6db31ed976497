import type { Glance } from '../figures/glance.ts'
import { isGeneral } from './answers.ts'
import { asksToGo } from './own-day.ts'
import { leaningOf, sideMeant } from './reading/following.ts'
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

/** Null where the answer itself is what is asked for */
export function sideFirst(glance: Glance, script: Script): readonly string[] | null {
  if (!script.isOfBody || script.stopsAll || asksToGo(glance) || !isGeneral(glance, script)) return null
  const side = sideOf(glance.question, script)
  const isNarrow = (script.asked?.length ?? 0) <= FEW
  if (!side || (isNarrow && isOfMatter(side)) || isOfAnswer(side.side, script)) return null
  return side.say
}
