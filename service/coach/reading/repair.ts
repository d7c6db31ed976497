import type { DateKey } from '../../../src/lib/time.ts'
import { questionsIn } from '../choosing.ts'
import { placeNamed } from './body.ts'
import { inFull } from './follow-up.ts'

/** Somebody puts right how he was understood: 不是昨天，我问的是 20 号那场; 我说的是后天那次; 问你还几周 */

export interface Repair {
  /** What was never meant, and has no say any more */
  denied: readonly string[]
  /** What is put in its place */
  put: string
  /** 我问的是, where 我说的是 may belong to what was just drafted */
  isAsked: boolean
  /** He was only told that he hadn't answered: what was asked last stands. */
  isRepeated?: boolean
  /** What was asked follows once more: 你没回答我 几点跑 */
  isAskedAgain?: boolean
}

const LEADS_UP =
  /^(?:(?:不是|不对|错了|[说打写搞弄听看]错了|反了|哎呀?|啊|呃|哦|噢|不|我的?意思)(?=[\s，,。！!]|$)[\s，,。！!]*)+/
const SAYS_WRONG = /^.{0,3}[说打写搞弄听看]错了/
const WHO = '(?:我|刚才|刚刚|明明|一直|就|都|其实)*'
const ASKED = new RegExp(
  `^${WHO}(?:(?:想|要)?问的(?:就|可)?是|是(?:想|在|要)?问你?|问你的?是?|(?:想|要)问的?是?|问题是|(?<=我)问(?![了过他她题的东]|医生|大夫|队长|教练))`,
)
const SAID = new RegExp(`^${WHO}(?:(?:想)?[说指讲]的(?:就|可)?是|是(?:想)?[说指]|意思是)`)
/** 我说下周三, only where something was denied before it */
const SAYS = /^我[说指](?![了过他她的])/
const IS = /^(?:而|就|应该|其实)*是(?!不是)/
/** 不是很疼, 不是每天, 不是说要歇吗 tell how something is, and put nothing right. */
const DENIES =
  /^(?<of>(?!.*(?:是$|要$|[吗呢]$)).{0,4}?)(?:(?:又|可|并)?(?<![是要])不是|没问|不问)(?!很|太|特别|每|一直|总|那么|说|因为|挺|故意|不|应该|[吗吧])(?<what>.+?)(?:(?:而|就)?是(?<put>.+))?$/
/** 我没头晕，是困 */
const NEVER_SO = /^我(?:又|可|并|也)?没(?:有|在)?(?<what>[^了过]+?)[啊呀]?$/

/** 问你话呢, 我问的不是这个: a complaint, which says nothing of what was meant */
const SAYS_NOTHING =
  /^(?:[这那]个?(?:意思|问题)?|别的(?:事|问题)?|另外.*|另一.*|话|东西|什么|你|的|.*你(?:答|说|没|还没|都).*|(?:个|一个|你个)?(?:事|问题))?[呢啊呀吧吗]*$/

/** 你没回答我, 答非所问, which may lead up to the same question once more: 你没回答我 几点跑 */
const NOT_ANSWERED =
  /^(?:你|还|还是|根本|都|又|就|压根|完全|也)*(?:没有?|不)(?:正面)?(?:回答|答|说)(?:到)?(?:我|点子?上)?(?:的?问题|问的)?[啊呀呢了]*$|^你?答非所问$|^你?文不对题$|^你?跑题了?吧?$/
export function notAnswered(text: string, askedLast: string): Repair | null {
  const [first = '', ...rest] = clausesOf(text)
  if (!NOT_ANSWERED.test(first)) return null
  const again = rest.join(' ')
  if (again && !repairIn(again)) return { denied: [], put: again, isAsked: true, isAskedAgain: true }
  return again || !askedLast ? null : { denied: [], put: askedLast, isAsked: true, isRepeated: true }
}

const clausesOf = (text: string) => text.split(/[\s，,。！!？?、；;]+/).filter(Boolean)
export const bare = (part: string) => part.replace(/(?:[啊呀呢哈]|的时候|的)+$/, '')

/** Null where nothing is put right, or nothing is said in its place */
export function repairIn(text: string): Repair | null {
  const clauses = clausesOf(text.replace(LEADS_UP, ''))
  const isMended = LEADS_UP.test(text)
  const denied: string[] = []
  let put: string[] = []
  let marked: 'asked' | 'said' | null = null
  for (const [place, clause] of clauses.entries()) {
    const never = IS.test(clauses[place + 1] ?? '') ? NEVER_SO.exec(clause)?.groups : null
    const marker =
      ASKED.exec(clause) ?? SAID.exec(clause) ?? (isMended || denied.length ? SAYS.exec(clause) : null)
    const rest = marker ? clause.slice(marker[0].length) : clause
    const no = DENIES.exec(marker && rest.startsWith('不是') ? rest : clause)?.groups
    if (never) denied.push(never.what!)
    else if (no) {
      denied.push(bare(no.what!.replace(/^[问说](?=..)/, '')))
      const of = no.of!.replace(/^我?(?:[问说]的)?$/, '')
      put.push(...[of, no.put ?? ''].filter(Boolean))
    } else if (marker) {
      denied.push(...put.flatMap((one) => NEVER_SO.exec(one)?.groups?.what ?? []))
      // What was said before it only leads up to it: 你到底在说啥，我问的是配速
      marked = ASKED.test(clause) ? 'asked' : 'said'
      put = rest ? [rest] : []
    } else put.push(denied.length || isMended ? clause.replace(IS, '').replace(/^问(?=..)/, '') : clause)
  }
  const said = put.join(' ')
  const isRepair =
    marked !== null || denied.length > 0 || (isMended && (IS.test(clauses[0] ?? '') || SAYS_WRONG.test(text)))
  return isRepair && !SAYS_NOTHING.test(said) ? { denied, put: said, isAsked: marked === 'asked' } : null
}

// ---- What was asked, with the part that was meant ----

/** Of each of these a question has one: another of its kind stands in its place. */
const KINDS: readonly RegExp[] = [
  /(?:比赛|赛|跑步|跑|训练|练|睡)(?:之|以)?(?:前|后|中|完|的时候)|半路上?/,
  /[下刮打](?:大|小|暴)?[雨雪风雷]|雾霾|高温/,
  /早上|早晨|上午|中午|下午|晚上|夜里/,
  /外侧|内侧|前面|后面|下面|上面/,
  /左边?|右边?|两边/,
]

const FROM_QUESTION =
  /(?:还|一|每)?(?:怎么|如何|什么|多[少久快远长]|几|哪|为什么|要不要|能不能|[能可要会该行]|(?<=.)(?:疼|酸|肿|抽筋)).*$/

const MEASURE = /^(?:比赛)?(?:配速|心率|步频|时间|距离|爬升|成绩|名次)$/
const HURTS = /疼|酸|肿|扭|紧|麻/

/** 脚踝疼怎么办 after 膝盖疼怎么办; 小腿肚子 is where 单腿跳还有点疼, too. */
function otherPlace(before: string, put: string): string | null {
  const [place, old] = [placeNamed(put), placeNamed(before)]
  if (!place) return null
  const where = put.replace(/(?:也|都|有点|那里|那儿)*疼?$/, '')
  if (!old) return HURTS.test(before) ? where + before : null
  return before.includes(old) ? before.replace(old, where) : null
}

function otherOfKind(before: string, put: string): string | null {
  for (const kind of KINDS) {
    const [own, old] = [put, before].map((text) => kind.exec(text)?.[0])
    // 比赛中吃什么 sounds like 比赛后吃什么 to him.
    if (own && old && own !== old) return before.replace(old, own.replace(/赛中$/, '赛途中'))
  }
  return null
}

/** What holds for one leg or one person holds for the other, too. */
export const isOfAnother = (put: string): boolean =>
  /^(?:左|右)(?:边|腿|脚|侧)?的?$|^我?(?:老婆|老公|对象|爸|妈|儿子|女儿|孩子|朋友|同事|队友|同学|队员|新人|跑友)的?$/.test(
    put,
  )

/** The question before it with the part that was meant: 昨天跑得怎么样 with 20 号那场 */
export function withPut(before: string, { denied, put }: Repair, today: DateKey): string | null {
  if (questionsIn(put).length > 0) return null
  const wrong = denied.find((one) => before.includes(one))
  if (!wrong && isOfAnother(put)) return otherOfKind(before, put) ?? put + before
  const place = wrong && !placeNamed(before) ? null : otherPlace(before, put)
  if (place) return place
  if (wrong) return otherOfKind(before.replace(wrong, ''), put) ?? before.replace(wrong, bare(put))
  const whole = inFull(bare(put), { question: before, answer: '' }, today)
  const isOnlyBeside = (whole.includes(' ') && !before.includes(' ')) || whole === before + put
  return isOnlyBeside ? otherOfKind(before, put) : whole
}

/** 袜子怎么选 after 跑鞋怎么选: the same asked of another thing; 距离比赛还几周: another thing asked of the same */
export function sameOf(before: string, { put }: Repair): string | null {
  const [asked = ''] = FROM_QUESTION.exec(before) ?? []
  const place = HURTS.test(put) && !placeNamed(put) ? placeNamed(before) : null
  if (place) return place + put
  if (questionsIn(put).length > 0 || MEASURE.test(put))
    return before.slice(0, before.length - asked.length) + put
  return asked && asked !== before ? bare(put) + asked : null
}

/** What was said, where each thing that was put right stands as it was meant */
export function asMeant(said: readonly string[], today: DateKey): string[] {
  const meant: string[] = []
  for (const text of said) {
    const repair = repairIn(text)
    const before = meant.at(-1)
    const whole = repair && before ? withPut(before, repair, today) : null
    if (whole) meant.pop()
    meant.push(whole ?? repair?.put ?? text)
  }
  return meant
}
