import type { Glance, Person } from '../figures/glance.ts'
import { massTold, USUAL_HEIGHT } from '../figures/ability.ts'
import { weekSituations } from '../figures/weeks.ts'
import type { Conversation } from './conversation.ts'
import { kinds, persons as own } from './data/suited.json'
import { NAMED } from './reading/body.ts'
import { plain } from './reading/plain.ts'
import { scriptWithId, type Script } from './scripts.ts'
import { speaksOfSomebody } from './told/who.ts'

/** What runners say of themselves, which holds for all that they ask afterwards: 我怀孕四个月, 我 260 斤 */

const PREGNANT =
  /怀孕|怀着|怀上|身孕|孕(早|中|晚|期|妇|吐|\d+周)|(?<!备)孕[\d一二三四五六七八九]个?月|两[道条]杠/
/** 做完阑尾手术一个月 */
const OPERATED =
  /(刚|才)(做完?|动).{0,8}(手术|开刀)|做完.{0,8}手术.{0,4}([一两二三\d]个?(周|月|星期)|半个月|几天)(?!前)|刚?出院/
const NEW_MOTHER =
  /(才|刚)(出月子|生完)|坐月子|月子里|(生完|产后).{0,4}([一两二12]个月|[一二三四五六七八\d]周)/
/** 怀孕前, 会不会影响怀孕 */
const NOT_PREGNANT = /备孕|怀孕(前|以前|之前)|没怀孕|不孕|影响怀孕|想怀|产后|生完|流产|小产/
const OVER_SIXTY =
  /(?:^|[我年都已经快满\s，,])(?:6\d|7\d|8\d|六十|七十|八十)[一二三四五六七八九多几来]*(?:岁|了|(?=$|[\s，,]))(?![\d公分秒斤米])/
const YOUNG =
  /我[^他她]{0,6}(?:1[0-7]|十[一二三四五六七])岁|我才(1[0-7]|十[一二三四五六七])(?!\d|斤|公|分|[次天周个])|我[^他她]{0,4}(初[中一二三]|高[中一二三])(?!毕业)/
const SAYS_HEAVY = /大基数|(体重)?基数(特别|很|比较)?大|(?<!不)(特别|太|非常|超级)胖(?!了?[吗么不])/
const SAYS_SLIM = /我(本来|已经|现在)?(就|也|都)?(很|太|特别|偏|挺|比较)瘦/
/** Kilograms for each square metre, of whoever names only the weight */
const [LEAST, SLIM, HEAVY] = [11, 19.5, 32]
/** 想瘦到 90 斤 is no weight of today. */
const HOPED = /(到|成|想要?|变|目标)\s*\d+(斤|公斤|kg)/i

function personsIn(text: string): Person[] {
  if (speaksOfSomebody(text) || NAMED.ofSomeoneElse.test(text)) return []
  const mass = HOPED.test(text) ? NaN : massTold(text, USUAL_HEIGHT)
  const found: Record<Exclude<Person, 'seasoned'>, boolean> = {
    pregnant: PREGNANT.test(text) && !NOT_PREGNANT.test(text),
    operated: OPERATED.test(text),
    newMother: NEW_MOTHER.test(text),
    young: YOUNG.test(text),
    sixty: OVER_SIXTY.test(text),
    slim: (mass > LEAST && mass < SLIM) || SAYS_SLIM.test(text),
    heavy: mass > HEAVY || SAYS_HEAVY.test(text),
  }
  return (Object.keys(found) as (keyof typeof found)[]).filter((person) => found[person])
}

const FIRST_TIME = /第一[次个场]|头一[次回个场]|首(个|场|次)?(半|全|马)|新手|新人/
/** 四周后的半马怎么练, of somebody whose records go back for years */
const isSeasoned = ({ asked }: Pick<Conversation, 'asked'>, glance: Glance): boolean =>
  ![asked ?? '', glance.question].some((text) => FIRST_TIME.test(text) || speaksOfSomebody(text)) &&
  weekSituations.seasoned(glance)

/** All that was said of it in the same talk, this question among it */
const personsTold = ({ messages }: Pick<Conversation, 'messages'>, question: string): Person[] => [
  ...new Set(
    [
      ...messages.flatMap(({ role, content }) => (role === 'USER' && content ? content : [])),
      question,
    ].flatMap((text) => personsIn(plain(text))),
  ),
]

/** What was said of it, and what the records show */
export const personsOf = (conversation: Conversation, glance: Glance): Person[] => [
  ...personsTold(conversation, glance.question),
  ...(isSeasoned(conversation, glance) ? (['seasoned'] as const) : []),
]

const INSTEAD: Partial<Record<Person, Record<string, string>>> = own
const KIND_OF = new Map(Object.entries(kinds).flatMap(([kind, ids]) => ids.map((id) => [id, kind] as const)))

/** What is said to whoever is pregnant, heavy or past sixty where others hear this */
export function forPersons(script: Script, persons: Glance['persons']): Script {
  for (const person of persons) {
    const instead = INSTEAD[person] ?? {}
    const id = [script.id, script.matter ?? '']
      .flatMap((name) => [name, KIND_OF.get(name) ?? ''])
      .map((name) => instead[name])
      .find(Boolean)
    if (id && id !== script.id) return scriptWithId(id)
  }
  return script
}
