import { placeNamed } from './reading/body.ts'
import { mondayOf, shiftDateKey, weekdayIndex, type DateKey } from '../../src/lib/time.ts'
import type { Glance } from '../figures/glance.ts'
import { periodsIn } from '../figures/periods.ts'
import { demand, type Due } from '../figures/plan.ts'
import { numberIn } from '../figures/words.ts'
import { sessionsCalled, standingThere, withLast } from './called-sessions.ts'
import { changeAsked, type Does, type Wish } from './reading/change.ts'
import { AMOUNT, SAYS_WRONG, opened, partSaid, type Part } from './reading/next-said.ts'
import { paceWanted } from './resized.ts'
import { hourNamed } from './wanted-session.ts'
import { allAhead, kindIn } from './which-session.ts'

/** What is said next to a draft changes what was wanted: another day, another amount, one more, none of it */

type Wishes = readonly Wish[]

const A_FEW = 2
const SIZES: readonly Does[] = ['less', 'more', 'ease']
const REMAKES: readonly Does[] = [...SIZES, 'replace']
const GOING: readonly Does[] = ['move', 'swap']
/** What a few words can ask of the sessions that are talked of */
export const OF_SESSIONS: readonly (Does | null)[] = [...REMAKES, 'free', 'time', 'move']

// ---- Which sessions ----

const idsOf = (dues: readonly Due[]) => dues.map(({ session }) => session.plan.id)
const duesOf = (glance: Glance, wishes: Wishes) =>
  allAhead(glance).filter(({ session }) => wishes.some(({ of }) => of.includes(session.plan.id)))

/** 周五 after 以后周三都下午跑: of as many weeks as that was said */
function inEachWeek(glance: Glance, days: readonly DateKey[], wishes: Wishes): readonly DateKey[] {
  const weeks = [...new Set(duesOf(glance, wishes.slice(-1)).map(({ day }) => mondayOf(day)))]
  const weekdays = duesOf(glance, wishes.slice(-1)).map(({ day }) => day)
  const isEach = weekdays.some((day) => weekdays.includes(shiftDateKey(day, 7)))
  return isEach ? weeks.flatMap((monday) => days.map((day) => shiftDateKey(monday, weekdayIndex(day)))) : days
}

/** Those that a part names by their day or kind; of a kind those that are talked of come first. */
function sessionsNamed(glance: Glance, part: Part, wishes: Wishes): number[] {
  const name = part.kind && !part.isMade ? kindIn(part.kind) : undefined
  const all = allAhead(glance).filter(({ session }) => !session.isRace && (!name || name.test(session.name)))
  if (part.days.length) {
    const days = part.isWeekday ? inEachWeek(glance, part.days, wishes) : part.days
    return idsOf(all.filter(({ day }) => days.includes(day)))
  }
  if (!name) return []
  const talkedOf = duesOf(glance, wishes).filter((due) => all.includes(due))
  // 间歇换成慢跑, where next week is talked of
  const [near] = duesOf(glance, wishes)
  const from = near ? mondayOf(near.day) : glance.today
  const next = all.find(({ day }) => day >= from) ?? all[0]
  return idsOf(talkedOf.length ? talkedOf : next ? [next] : [])
}

export const without = (wishes: Wishes, ids: readonly number[]): Wishes =>
  wishes.flatMap((wish) => {
    const of = wish.of.filter((id) => !ids.includes(id))
    return of.length || !wish.of.length ? { ...wish, of } : []
  })

// ---- How much, how fast, what instead ----

const AGAIN = /再|又|还[要想]/
const RELATIVE =
  /(?:[减少砍加多][掉跑做去]?|[短长])(?=\d|[一两三](公里|组|个|成))|[一二三四五六七八九两]成|[%折]|一半|减半/

const paceBefore = ({ how }: Wish): string[] => {
  const pace = how.flatMap((text) => paceWanted(text) ?? []).at(-1)
  return pace ? [`配速${Math.floor(pace / 60)}分${String(pace % 60).padStart(2, '0')}`] : []
}

/** 一周 40 公里 is said of all of them together. */
const isWeekly = ({ of, how: [first = ''] }: Wish) =>
  of.length > 1 && /\d公里/.test(first) && !RELATIVE.test(first)

const REPS = /\d+(?=\s*[×xX*个]\s*\d{2})/
/** 周四加个慢跑, and then 8 公里: written anew rather than made longer */
function addedSo({ how: [said = '', ...more] }: Wish, amount: string): string[] {
  // 跑个半马 was an amount, too, and so was 短一点.
  const first = said.replace(/半马|半程/, amount)
  const then = more.filter((one) => paceWanted(one) !== null)
  if (amount.endsWith('组') && REPS.test(first)) return [first.replace(REPS, amount.slice(0, -1)), ...then]
  return [AMOUNT.test(first) ? first.replace(AMOUNT, amount) : `${first}，${amount}`, ...then]
}

/** 多跑 2 公里 */
const GROWS = /多[跑加]|加(?=\d|[一两三]公里)|长一?[点些]/
/** Another amount than before, or something of what came of it */
function sized(wish: Wish, text: string, { amount, hasPace, text: said }: Part): Wish {
  const { does, of, how } = wish
  if (does === 'open' || does === 'free' || does === 'time')
    return { does: GROWS.test(text) ? 'more' : 'less', of, how: [text] }
  if (does === 'add' && amount && !RELATIVE.test(said)) return { ...wish, how: addedSo(wish, amount) }
  const [first = '', ...then] = how
  if (AGAIN.test(said) || !amount) return { ...wish, how: [...how, text] }
  if (!SIZES.includes(does)) {
    // 少两组, and then 少一组就行
    const kept = RELATIVE.test(amount) ? then.filter((one) => !RELATIVE.test(one)) : then
    return { ...wish, how: [first, ...kept, text] }
  }
  // 每周 40 公里, and then 45
  const whole = isWeekly(wish) && !RELATIVE.test(text) ? first.replace(AMOUNT, amount) : text
  return { ...wish, how: [whole, ...(hasPace ? [] : paceBefore(wish))] }
}

const PLAINLY = { slower: '慢一点', less: '短一点', more: '长一点' }

/** What a part makes of the sessions that are talked of; null where it says nothing of the kind */
function made(glance: Glance, wish: Wish, part: Part): Wish[] | null {
  const { text, sport, kind, metres, isMade, amount, way, hasPace, hasHour, isBare } = part
  const { does, of, to, hour: known } = wish
  // 跑 8 公里, where one of many that go was just kept, brings none of the others back.
  if (does === 'free' && of.length > A_FEW && amount && !/都|每|全/.test(text)) return null
  const what = sport ?? (isMade ? kind : undefined) ?? (metres && `${metres}米`)
  if (what) {
    const pace = hasPace ? [text] : []
    if (does === 'add') return [{ ...wish, how: [`加一节${amount ?? ''}${what}`, ...pace] }]
    const instead: Wish = { does: 'replace', of, hour: known, how: [`换成${amount ?? ''}${what}`, ...pace] }
    return GOING.includes(does) ? [wish, instead] : [instead]
  }
  const slot = known?.slot ?? duesOf(glance, [wish])[0]?.session.plan.details?.slot
  const hour = (hasHour && hourNamed(text, slot)) || undefined
  if (!amount && !hasPace && !way) {
    if (!hour) return null
    return does === 'free' || does === 'open' || (does === 'move' && !to)
      ? [{ does: 'time', of, to, hour, how: [''] }]
      : [{ ...wish, hour }]
  }
  const isPlain = amount && isBare && !/[减少加多长短]/.test(text)
  // 20 公里以内 makes nothing longer.
  const isMost = /以内|以下|最多|封顶|超过/.test(text)
  const size = isPlain ? `${isMost ? '最多' : '改成'}${amount}${hasPace ? text : ''}` : text
  const said = way && !/\d/.test(text) && !amount ? PLAINLY[way] : size
  return [sized(hour ? { ...wish, hour } : wish, said, part)]
}

// ---- One part after the other ----

interface Said extends Part {
  glance: Glance
  /** As it was typed */
  said: string
  wishes: Wishes
  /** The one that is talked of, and those before it */
  last: Wish
  before: Wishes
  /** Sessions that it names, whether anything was wanted of them, and whether they are all that the last one is about */
  named: readonly number[]
  isKnown: boolean
  isOfAll: boolean
  /** It says how much, how fast or what. */
  hasContent: boolean
  /** What it would ask for by itself */
  does: Does | null
}

/** Undefined where it says no such thing, null where it leaves all as it is */
type Rule = (said: Said) => Wishes | null | undefined

const STAYS =
  /别[动删改减换少多砍缩]|不用([删减改换动请歇少多加]|了?$)|不(删|减|改|换|动|砍)|留着|保留|留下|(可以|能)留|照[旧常跑练]|不变|除外|(必须|得|要)留|还是((要|想|得)?[跑练]|原来|老样子|间歇|坡|节奏|长距离)|(可以|能)([跑练了]|$)|也[行可能]|有空|没事了?$|回来|到家/
const IS_BACK = /回来|到家/
const BEGINS = /再(开始|接着|继续|来|跑|练)/
/** 周五不用, 2 号还是跑一下, 周四就回来了 */
const keeps: Rule = (part) => {
  const { glance, said, text, days, kind, to, wishes, last, before } = part
  const [from] = days
  const [first] = duesOf(glance, [last])
  // 周三再开始: nothing until then
  if (last.does === 'free' && from && first && BEGINS.test(said) && !to) {
    const of = idsOf(allAhead(glance).filter(({ day }) => day >= first.day && day < from))
    return [...before, { ...last, of }]
  }
  // 只留周一的, of several that go
  if (last.does === 'free' && /只留/.test(said) && days.length && last.of.length > 1) {
    const staying = duesOf(glance, [last]).filter(({ day }) =>
      days.some((one) => weekdayIndex(one) === weekdayIndex(day)),
    )
    if (staying.length)
      return [...before, { ...last, of: last.of.filter((id) => !idsOf(staying).includes(id)) }]
  }
  if (!STAYS.test(said) || !(days.length || kind) || to) return undefined
  const staying =
    from && IS_BACK.test(text)
      ? idsOf(allAhead(glance).filter(({ day }) => day >= from))
      : sessionsNamed(glance, { ...part, isMade: false }, wishes)
  return wishes.some(({ of }) => of.some((id) => staying.includes(id))) ? without(wishes, staying) : null
}

const REFUSED =
  /(?<!行)不行|(?<!可)不可以|没空|没时间|有事|悬|够呛|不合适|去不了|跑不了|没戏|不方便|起不来|开会|加班|太[挤赶密]|[下有]大?[雨雪]|刮风|雾霾/
/** 周四也悬 */
const refuses: Rule = ({ text, days: told, to, named, last, before }) => {
  // 那天要加班, of the day to which it should go
  const days = !told.length && last.does === 'move' && last.to && text.startsWith('那天') ? [last.to] : told
  // 周二太累，还是周一, where it should go there
  const isRefused = REFUSED.test(text) || (last.does === 'move' && /太[累晚早忙]/.test(text))
  if (!days.length || to || !isRefused) return undefined
  if (last.does === 'free' && named.length) return [...before, { ...last, of: [...last.of, ...named] }]
  const not = [...(last.not ?? []), ...days]
  return last.does === 'move' ? [...before, { ...last, to: undefined, not }] : null
}

/** 就这一次, 只改这周的: no more than is drafted already */
const ONLY_NOW = /^(就|只)(是|改|换|动)?这一?(次|回|周|堂)的?(而已|吧|啊)?$/
const ONLY = /^(就|只)(是|要|有|改|换|减|动|删)?/
/** 就下周, 只是明天这次, 就换这一次, 只前两天轻一点 */
const narrows: Rule = ({ glance, text, amount, isBare, isKnown, named, last, before }) => {
  const [, side, count] = /(前|头|最后|后)([一两三四])[天次堂节]/.exec(text) ?? []
  const days = [...new Set(duesOf(glance, [last]).map(({ day }) => day))]
  if (count && days.length > numberIn(count)) {
    const some =
      side === '前' || side === '头' ? days.slice(0, numberIn(count)) : days.slice(-numberIn(count))
    const of = idsOf(duesOf(glance, [last]).filter(({ day }) => some.includes(day)))
    return [...before, { ...last, of }]
  }
  if (ONLY_NOW.test(text)) return [...before, last]
  if (!ONLY.test(text) || !isBare || amount) return undefined
  // 就周四周五, where he had chosen other days
  const isOtherChoice = last.does === 'free' && last.isLeft && named.some((id) => !last.of.includes(id))
  if (isOtherChoice) return [...before, { ...last, of: named }]
  if (isKnown) return [...before, { ...last, of: last.of.filter((id) => named.includes(id)) }]
  return /这一?[次回]|一次/.test(text) ? [...before, last] : undefined
}

const CHOOSES_FREE = /[删去拿]掉?|歇|空|休|不跑|少(?=周|掉)/
/** 三天吧, 可以轻松跑两次, 去掉周一: which days go */
const choosesFree: Rule = (part) => {
  const { glance, text, days, isBare, last, before } = part
  const [first] = duesOf(glance, [last])
  const [, length] = /^[就只]?(?:休息?|歇|停)?([一两二三四五六七]|\d)天/.exec(text) ?? []
  if (last.does === 'free' && length && (isBare || /^[就只]?(休|歇|停)/.test(text))) {
    const from = first?.day ?? shiftDateKey(glance.today, 1)
    const until = shiftDateKey(from, numberIn(length) - 1)
    const of = idsOf(allAhead(glance).filter(({ day }) => day >= from && day <= until))
    return [...before, { ...last, of }]
  }
  const [, fewer] = /(?:[去拿]掉|删掉?|少跑?|歇|空出?)([一两二三])[天次堂节]/.exec(text) ?? []
  // 去掉一天, of a week that was to become lighter: no more than that, and the next word may choose another
  if (fewer && !days.length && last.of.length > numberIn(fewer)) {
    const lightest = [...duesOf(glance, [last])].sort((one, other) => demand(one) - demand(other))
    const of = idsOf(lightest.slice(0, numberIn(fewer)))
    return [...before, { does: 'free', of, how: [''], isLeft: true }]
  }
  const [, times] =
    /(?:(?:能|可以|想|还是)[^，]{0,4}[跑练]|(?:留|保留)下?)([一两三])[次回趟堂节]/.exec(text) ?? []
  // 只留三次行不, of a week that was to become lighter
  const isThinned = SIZES.includes(last.does) && /只?留/.test(text)
  if ((last.does === 'free' || isThinned) && times && last.of.length > numberIn(times))
    return [...before, withSome(glance, { ...last, does: 'free', how: [''] }, numberIn(times))]
  return last.isLeft && days.length && CHOOSES_FREE.test(text)
    ? [...before, chosen(glance, last, part, false)]
    : undefined
}

/** Of all that should go the lightest stay. */
function withSome(glance: Glance, wish: Wish, count: number): Wish {
  const dues = duesOf(glance, [wish])
  const runs = dues.filter(({ session }) => session.isRun)
  const lightest = [...(runs.length ? runs : dues)].sort((one, other) => demand(one) - demand(other))
  const staying = idsOf(lightest.slice(0, count))
  return { ...wish, of: wish.of.filter((id) => !staying.includes(id)) }
}

/** 周二周四周日 are left of each week that he thinned out; 就周四吧 is the one that goes. */
function chosen(glance: Glance, wish: Wish, { days }: Part, isKept: boolean): Wish {
  const weekdays = days.map(weekdayIndex)
  const weeks = duesOf(glance, [wish]).map(({ day }) => mondayOf(day))
  const [first, last] = [weeks[0] ?? mondayOf(days[0]!), weeks.at(-1) ?? mondayOf(days[0]!)]
  const of = allAhead(glance).filter(
    ({ day, session }) =>
      !session.isRace &&
      mondayOf(day) >= first &&
      mondayOf(day) <= last &&
      weekdays.includes(weekdayIndex(day)) !== isKept,
  )
  return { does: isKept ? 'only' : 'free', of: idsOf(of), how: [''], isLeft: wish.isLeft }
}

const ALSO = /也(?!行|可以|好|成)/
/** 周四也跑, 再加个力量: one more beside what is only drafted */
const addsMore: Rule = ({ said, text, days, hasContent, does, last, wishes }) => {
  if (last.does === 'add' && ALSO.test(said) && days.length && !hasContent)
    return [...wishes, ...days.map((to) => ({ ...last, to }))]
  const isOneMore = last.does === 'add' ? ALSO.test(said) || AGAIN.test(said) : days.length > 0
  return does === 'add' && isOneMore && last.does !== 'free' && /[加排来添多]/.test(text)
    ? [...wishes, { does, of: [], to: days[0] ?? last.to, how: [text] }]
    : undefined
}

/** 周末可以长一点, where all should be shorter: those stay. */
const takesBack: Rule = ({ way, amount, isKnown, isOfAll, named, last, wishes }) => {
  const isOpposite =
    way === 'more' ? ['less', 'free', 'only'].includes(last.does) : way === 'less' && last.does === 'more'
  return isOpposite && isKnown && !isOfAll && !amount ? without(wishes, named) : undefined
}

/** 下周也减, after 长跑减到 15: the long one of that week */
function ofSameKind(glance: Glance, wish: Wish, ids: readonly number[]): readonly number[] {
  const kindOf = ({ session }: Due) => session.name.replaceAll(/[\d.\s]/g, '')
  const kinds = new Set(duesOf(glance, [wish]).map(kindOf))
  const alike = duesOf(glance, [{ ...wish, of: ids }]).filter((due) => kinds.has(kindOf(due)))
  return alike.length ? idsOf(alike) : ids
}

/** 周五也是, 后天呢 after 明天不跑: the same of others */
const alsoOthers: Rule = (part) => {
  const { glance, said, text, days, to, named, isKnown, isOfAll, hasContent, last, before, wishes } = part
  const isAsked = text.endsWith('呢') && (last.does === 'free' || /都|全/.test(last.how.join()))
  const isAlso = ALSO.test(said) || isAsked
  const alike = part.kind || days.length <= A_FEW ? named : ofSameKind(glance, last, named)
  // 2 号呢, where nothing stands
  if (isAsked && last.does === 'free' && days.length && !named.length) return null
  if (!isAlso || !named.length || to || isOfAll || hasContent || last.does === 'open') return undefined
  if (GOING.includes(last.does)) return undefined
  // 间歇也不跑了, where all became shorter
  if (isKnown && part.does === 'free' && last.does !== 'free')
    return [...without(wishes, named), { does: 'free', of: named, how: [''] }]
  if (isKnown) return last.does === 'free' ? wishes : null
  return last.does === 'free'
    ? [...before, { ...last, of: [...last.of, ...named] }]
    : [...wishes, { ...last, of: alike }]
}

/** 周六吧, 周五早上, 挪到 3 号改成 8 公里 */
const onOtherDay: Rule = (part) => {
  const { glance, text, days, to, kind, isBare, hasContent, hasHour, last } = part
  // 后天呢, after 明天改成 5 公里, asks what stands there.
  const isOnlyAsked = text.endsWith('呢') || (days.length > A_FEW && /[吗不]$/.test(text))
  const isOnlyDay = isBare && !hasContent && !kind
  // 力量挪到周四, of the one that is only drafted
  const isAdded = last.does === 'add' && kind !== undefined && last.how.some((one) => one.includes(kind))
  // 后天早上跑, of the one that has come there in exchange
  const hour = last.does === 'swap' && hasHour && days.length === 1 && !hasContent ? hourNamed(text) : null
  if (hour && part.named.length) return [...part.wishes, { does: 'time', of: part.named, hour, how: [''] }]
  const isDay = to
    ? !days.length && (isAdded || !(kind && !part.isMade))
    : days.length > 0 && (isOnlyDay || last.does === 'add')
  if (!isDay) return undefined
  if (isOnlyAsked && REMAKES.includes(last.does)) return null
  const moved = toDay(part)
  const changed = moved?.length && (hasContent || hasHour) ? made(glance, moved.at(-1)!, part) : null
  return changed ? [...moved!.slice(0, -1), ...changed] : moved
}

const withoutDate = ({ how: [first = ''] }: Wish) => first.replace(/^\d{4}-\d\d-\d\d/, '')
/** The same on several days */
const isEachAdded = (wishes: Wishes): boolean =>
  wishes.length > 1 &&
  wishes.every((wish) => wish.does === 'add' && withoutDate(wish) === withoutDate(wishes[0]!))

function toDay(part: Said): Wishes | null {
  const { glance, days, to: place, isMended, last, before, wishes } = part
  const to = place ?? days[0]!
  // 放周四, where one is added each week
  if (isEachAdded(wishes))
    return wishes.map((wish) => ({ ...wish, to: shiftDateKey(mondayOf(wish.to!), weekdayIndex(to)) }))
  if (last.does === 'add' || last.does === 'swap') return [...before, { ...last, to }]
  const there = sessionsNamed(glance, { ...part, days: days.length ? days : [to], kind: undefined }, wishes)
  const instead = there.length ? [...before, { ...last, of: there }] : null
  // 点错了，是周二
  if (isMended && last.does !== 'move') return instead
  if ((last.isLeft || last.does === 'only') && (!place || /[换改]/.test(part.text)))
    return [...before, chosen(glance, last, { ...part, days: place ? [place] : days }, last.does === 'only')]
  // 明天改成 20 公里, and then 周一跑行不行: there, and not as far as that on Monday, too
  const isRunThere = REMAKES.includes(last.does) && /跑/.test(part.text) && !isMended
  const mayMove = place ?? (isRunThere || ['move', 'free', 'time', 'open'].includes(last.does))
  if (!mayMove || !last.of.length || days.length > 1) return instead
  if (to === duesOf(glance, [last])[0]?.day) return []
  const isTaken = last.isTaken ?? (last.does === 'free' || last.does === 'time')
  const how = last.does === 'move' ? last.how : ['']
  const move: Wish = { does: 'move', of: last.of, to, isTaken, hour: last.hour, how }
  // 改成 6 公里, and then 放到 2 号: what has become of it goes there.
  return REMAKES.includes(last.does) ? [...before, move, last] : [...before, move]
}

/** 周五的课挪到周四, said of several weeks: each within its own */
function movesTo(glance: Glance, of: readonly number[], to: DateKey): Wish[] {
  const dues = duesOf(glance, [{ does: 'move', of, how: [] }])
  const weeks = [...new Set(dues.map(({ day }) => mondayOf(day)))]
  if (weeks.length < 2) return [{ does: 'move', of, to, how: [''] }]
  return weeks.map((monday) => ({
    does: 'move',
    of: idsOf(dues.filter(({ day }) => mondayOf(day) === monday)),
    to: shiftDateKey(monday, weekdayIndex(to)),
    how: [''],
  }))
}

/** 不对，是周四和周五, of two that change places */
const otherTwo: Rule = ({ glance, days, isMended, isBare, wishes }) => {
  const [one, other, more] = days
  const swap = wishes.map(({ does }) => does).lastIndexOf('swap')
  if (swap < 0 || !isMended || !isBare || !one || !other || more) return undefined
  const of = idsOf(allAhead(glance).filter(({ day }) => day === one))
  // What was made of the two before goes with them.
  return of.length ? [...wishes.slice(0, swap), { ...wishes[swap]!, of, to: other }] : undefined
}

/** 那周三跑 40 分钟, where nothing stands on any of those days */
const onFreeDay: Rule = ({ text, days, to, named, hasContent, last, before }) =>
  !last.of.length && last.does !== 'add' && days.length === 1 && !to && !named.length && hasContent
    ? [...before, { does: 'add', of: [], to: days[0], how: [text] }]
    : undefined

/** 周五的也少两个, 那坡去掉, 周四那次改成 15: said of other sessions, or of one that is only drafted */
const ofOthers: Rule = (part) => {
  const { glance, text, days, to, named, isOfAll, hasContent, hasHour, does, last, wishes } = part
  const drafted = wishes.find((wish) => wish.does === 'add' && wish.to === days[0])
  if (drafted && hasContent) {
    const changed = made(glance, drafted, part)
    return changed && wishes.flatMap((wish) => (wish === drafted ? changed : wish))
  }
  // 后天那堂减一半, where two have changed places
  const isAll = isOfAll && last.does !== 'swap'
  if (!named.length || (isAll && !to) || last.does === 'add') return undefined
  // What becomes of one that goes to another day does so there.
  const isThat = ({ of }: Wish) => of.length > 0 && of.every((id) => named.includes(id))
  const going = to ? undefined : wishes.find((wish) => wish.does === 'move' && isThat(wish))
  const remade = going && hasContent ? made(glance, going, part) : null
  if (remade) return [...wishes.filter((wish) => !isThat(wish)), ...remade]
  const own: Wish = { does: 'open', of: named, how: [''] }
  const asked = does && OF_SESSIONS.includes(does) ? [{ ...own, does, how: [text] }] : null
  const changed = to ? movesTo(glance, named, to) : hasContent || hasHour ? made(glance, own, part) : asked
  // 周六那个也别跑了, where it was to go: it goes altogether.
  const isGone = !to && !hasContent && does === 'free'
  const isBeside = !isGone && (GOING.includes(last.does) || isWeekly(last))
  return changed && [...(isBeside ? wishes : without(wishes, named)), ...changed]
}

const GOES =
  /^(那|就|还是|干脆|直接|要不|我)*(都|全)?((能|可)?不(能|可以)?不?想?[跑练去做补]了?|别[跑练去做补]了?|[删去拿]掉?了?|免了|不要了|取消|歇了?)[行吗吧算了啊？?]*$/
const BECAUSE = /^(太[累难忙晚长多]|不行|没空|跑不动)了?(的话)?(?=.)/
/** 不想跑了, 拿掉吧, 太累了就去掉吧 */
export const givesUp = (text: string): boolean => GOES.test(opened(text).replace(BECAUSE, ''))

const goes: Rule = ({ said, does, to, isOfAll, hasContent, last, before }) => {
  // 周三的删了吧, of the one that was to move
  const isThatOne = does === 'free' && isOfAll && !to && !hasContent && GOING.includes(last.does)
  if (!givesUp(said) && !isThatOne) return undefined
  return last.does === 'add' ? [] : [...before, { does: 'free', of: last.of, how: [''] }]
}

/** 太长了, 配速六分, 换成慢跑, 往前挪 */
const ofLast: Rule = (part) => {
  const { glance, text, days, hasContent, hasHour, isBare, does, last, before, wishes } = part
  // 每次 10 公里, of one that is added each week
  if (hasContent && isBare && isEachAdded(wishes))
    return wishes.flatMap((wish) => made(glance, wish, part) ?? wish)
  if ((hasContent || hasHour) && (isBare || OF_SESSIONS.includes(does))) {
    const changed = made(glance, last, part)
    return changed && [...before, ...changed]
  }
  // 考试那天休息 names a day that nobody here knows.
  if (days.length || /\S那[天次]/.test(text)) return undefined
  if (!does || !OF_SESSIONS.includes(does) || !last.of.length) return undefined
  if (REMAKES.includes(last.does) && SIZES.includes(does))
    return [...before, { ...last, how: [...last.how, text] }]
  const isBeside = GOING.includes(last.does) && REMAKES.includes(does)
  return [...before, ...(isBeside ? [last] : []), { does, of: last.of, how: [text] }]
}

/** The first that applies says what comes of it. */
const RULES: readonly Rule[] = [
  keeps,
  refuses,
  narrows,
  choosesFree,
  addsMore,
  takesBack,
  alsoOthers,
  otherTwo,
  onFreeDay,
  onOtherDay,
  ofOthers,
  goes,
  ofLast,
]

/** 8 of them: what is run in repeats, unless it has become a run of so many kilometres */
const isCounted = ({ how }: Wish, due: Due | undefined): boolean =>
  /[组×]|\d[个次]\d{3}/.test(how.join()) ||
  (/×/.test(due?.session.name ?? '') && !/ \+ /.test(due!.session.name) && !/公里|慢跑|轻松/.test(how.join()))

const ASKS =
  /什么|多[少久长快远]|哪|怎么|为啥|是不是|会不会|几(?!点)|要不要|有没有|原来|本来|(往后|后面|下一?[个次堂节])呢|中间|组间|还要?[跑练去][吗么不]/

/** 周六下雨呢 */
const OF_WEATHER = /(雨|雪|风|冰|雷|太?[冷热]).{0,4}(呢|怎么办|[吗么])$/

const REPS_NAMED = /(?<![改换变][成到为]?|做|少|加)(\d+)\s*[×xX*乘]\s*(\d{3,4})米?/
/** 我说的是周三那个 4×2500: what stands there is called by its repeats, and shall not become them. */
function withoutName(glance: Glance, said: string): string {
  const [name, times, metres] = REPS_NAMED.exec(said) ?? []
  const due =
    name &&
    allAhead(glance).find(({ session }) =>
      session.name.replaceAll(/\s/g, '').startsWith(`${times}×${metres}`),
    )
  if (!due) return said
  const isDated = periodsIn(said, glance.today, 'future').length > 0
  return said.replace(name, isDated ? '' : due.day)
}

/** One part of what is said; null where it isn't understood, or only says why */
function next(glance: Glance, wishes: Wishes, told: string): Wishes | null {
  const said = withoutName(glance, told)
  const last = wishes.at(-1)!
  const [first] = duesOf(glance, [last])
  const part = partSaid(said, {
    isMended: SAYS_WRONG.test(glance.question),
    near: first?.day ?? last.to ?? shiftDateKey(glance.today, 1),
    unit: isCounted(last, first) ? '组' : '公里',
    today: glance.today,
  })
  const there = wishes.some(({ does }) => GOING.includes(does)) && !part.to && (!part.kind || part.isMade)
  const does = changeAsked(part.text)
  // 周三的删了吧, after 把周三的课挪到周五, still calls it by the day on which it stands.
  const isLeftOut = does === 'free' && duesOf(glance, wishes).some(({ day }) => part.days.includes(day))
  const arrived = there && !isLeftOut ? standingThere(glance, wishes, part.days) : []
  const named = arrived.length ? arrived : sessionsNamed(glance, part, wishes)
  const all: Said = {
    ...part,
    glance,
    said,
    wishes,
    last,
    before: wishes.slice(0, -1),
    named,
    isKnown: named.some((id) => wishes.some(({ of }) => of.includes(id))),
    isOfAll: named.length > 0 && last.of.length > 0 && last.of.every((id) => named.includes(id)),
    hasContent: Boolean(part.amount ?? part.sport ?? part.metres ?? part.way) || part.isMade || part.hasPace,
    does,
  }
  for (const rule of RULES) {
    const changed = rule(all)
    if (changed !== undefined) return changed
  }
  return null
}

const GONE_BEFORE = /(原来|本来|原先).{0,6}(删|拿掉|去掉|不要|取消|不跑)/
const DROPS =
  /^(算了|不用了?|当我没说|不要了|取消|别[改动]了|不(用|要)?[改换加挪删动补推减]了|(那|还是)*[挪改换调]回(去|来))[吧啊啦]*$/

/** 挪周二，周二的挪周三: two days for one another */
function exchanged(glance: Glance, wishes: Wishes): Wishes {
  const stands = (wish: Wish) => duesOf(glance, [wish])[0]?.day
  for (const one of wishes) {
    const other = wishes.find(
      (wish) =>
        wish.does === 'move' && one.does === 'move' && wish.to === stands(one) && one.to === stands(wish),
    )
    if (other && other !== one)
      return [...wishes.filter((wish) => wish !== one && wish !== other), { ...one, does: 'swap' }]
  }
  return wishes
}

/** Moves first, so that what becomes of a session does so where it is by then */
const inOrder = (glance: Glance, wishes: Wishes): Wishes =>
  [...exchanged(glance, wishes)].sort(
    (one, other) => Number(other.does === 'move') - Number(one.does === 'move'),
  )

const COMPLAINS = /^(那|这)?(也|有点|太|还是太)[长多远久累难重]了?[吧啊]?$/
/** 太长了 短一点 is one wish. */
const saidOnce = (parts: readonly string[]) =>
  parts.filter(
    (part, at) => !COMPLAINS.test(part) || !SIZES.includes(changeAsked(parts[at + 1] ?? '') ?? 'keep'),
  )

/** 20 分钟太长 15 分钟: the amount that is refused isn't the one that is wanted. */
const REFUSED_AMOUNT =
  /^(那|可是?)*\d+(分钟|公里|组|个|小时)(也|还是|都|有点|太|实在)+[长多久远累虚][了吧点些]*[\s，,]+(?=\D{0,4}\d)/
/** 是周日 不是周六 */
const DENIED = /^(而)?不是[^\s，,]{1,6}$/

/** 那周五呢 也这么换 is one wish. */
const withSame = (text: string): string =>
  text.replace(/呢?[\s，,？?]+也(这[么样]|那[么样]|一样|同样)[改换减删挪弄来办]*/, '也是')

/** It speaks of the draft, whatever else it is like by itself: 不对 我是说周二和周三, 周五呢 也这么换 */
export const mendsWish = (text: string): boolean =>
  SAYS_WRONG.test(text) || withSame(text) !== text || REFUSED_AMOUNT.test(text)

/** As it is wanted now, nothing of it where all shall stay; null where it is about something else */
export function wishesNext({ question, ...own }: Glance, before: Wishes): Wishes | null {
  const glance = { ...own, question: withSame(question.trim()) }
  const called = sessionsCalled(glance, before)
  return called
    ? wishesSaid({ ...glance, question: called.wish }, withLast(before, called))
    : wishesSaid(glance, before)
}

function wishesSaid(glance: Glance, before: Wishes): Wishes | null {
  const question = glance.question.replace(REFUSED_AMOUNT, '')
  const said = question.split(/[，,。；;！!？?]+|\s+(?!\d)/).filter(Boolean)
  const parts = said.some((part) => !DENIED.test(part)) ? said.filter((part) => !DENIED.test(part)) : said
  // 那周二原来的课删了吧, where another one goes there: it changes no places.
  if (before.some(({ does }) => does === 'move') && GONE_BEFORE.test(question))
    return before.map((wish) => (wish.does === 'move' ? { ...wish, isAlone: true } : wish))
  // 18 要补给吗 asks of what is drafted.
  if (
    parts.some((part) => /[吗么]$/.test(part) && !/行|可以|能|成|好|要|[改换挪删减加补]|(?<!间)歇/.test(part))
  )
    return null
  // Nor does 我膝盖能跑坡吗 wish for anything.
  if (placeNamed(question) && /(能|可以).*[吗不么]$/.test(question)) return null
  // 上周才跑了 20 says why, and no amount.
  if (parts.some((part) => /上[周次]|昨天|前天|以前|[才刚]跑/.test(part))) return null
  const isAsked = parts.length === 2 && /^\d+(公里)?$/.test(parts[0]!) && /[吗么呢]$/.test(parts[1]!)
  if (isAsked || parts.some((part) => ASKS.test(part) || OF_WEATHER.test(part))) return null
  if (DROPS.test(parts.at(-1) ?? '')) return []
  let wishes = before
  let isUnderstood = false
  for (const part of saidOnce(parts)) {
    // 太久没跑了 25, 家里有事 8 点吧
    const [reason = '', said] = part.split(/\s+(?=\d+(?:[点个组]半?|公里|分钟)?[吧呗]?$)/)
    const changed = next(glance, wishes, part) ?? (said && reason ? next(glance, wishes, said) : null)
    if (!changed) continue
    isUnderstood = true
    wishes = changed
    if (!wishes.length) break
  }
  // What was only asked about stays as it is.
  const decided = wishes.filter(({ does }) => does !== 'open')
  if (isUnderstood) return inOrder(glance, decided.length ? decided : wishes)
  // 算了加班取消了
  return changeAsked(question) === 'keep' || question.startsWith('算了') ? [] : null
}
