import { tellsFact, tellsFigures } from './after-figures.ts'
import type { Glance } from '../figures/glance.ts'
import { shiftDateKey, weekdayIndex, type DateKey } from '../../src/lib/time.ts'
import { periodsIn, withoutPeriods } from '../figures/periods.ts'
import { clockNamed } from '../figures/question.ts'
import { dayText, shortNumber, spaced } from '../figures/words.ts'
import { lastAnswer, type Conversation } from './conversation.ts'
import { callsByLength, standingThere } from './called-sessions.ts'
import { kmOf } from './draft-told.ts'
import { becameOf, isApplied, LEAVES_IT, OFFERS_EASIER } from './draft-before.ts'
import { situations } from './figures.ts'
import { askedOfWeek, asksBesideWeek, changesWeek, FIRST_WEEK } from './first-week.ts'
import { asking, type Read, type Talk } from './going-on.ts'
import { changeAsked, ofWish, type Wish } from './reading/change.ts'
import { isOnlyParts, partSaid } from './reading/next-said.ts'
import { daysTold } from './reading/week-wish.ts'
import { isForOthers, scriptWithId } from './scripts.ts'
import { asksToMakeUp, changeFigures, clashInWords } from './plan-changes-told.ts'
import { changesWished } from './plan-changes.ts'
import { inFull } from './reading/follow-up.ts'
import { givesUp, OF_SESSIONS, wishesNext, without } from './next-wishes.ts'
import { askedOfSession, daysTalkedOf, REST, sessionsTalkedOf } from './talked-session.ts'
import { ONLY_FOR } from './team-cards.ts'
import { matesNamed } from './told/who.ts'
import { OF_STRIDES } from './told/planned/session.ts'
import { allAhead, daysMeant, namesSession, sessionsMeant } from './which-session.ts'
import { changesPlan } from './wishes.ts'

/** What is said to something planned, or to a draft of his */

export const GOES_BACK =
  /^(那么?|算了|嗯+|好吧?)*[，,\s]*(还是|就|改成?|换成?|太|[短长少多]一?点|再[短长少多])/

const SURE = 0.5

/** 周末有一天得带娃 leaves open which; the next word says it. */
const ONE_OF_TWO = /周末.{0,3}一天/

/** 周一别排, of the weeks that he is just planning */
export function ofWeeks({ conversation, glance, text, before, script, side }: Talk): Read | null {
  const ofWeek = askedOfWeek(conversation, glance)
  if (ofWeek) return { question: text, side: ofWeek }
  if (script.id === FIRST_WEEK && side && side.likelihood > SURE && asksBesideWeek(text))
    return { question: text, side: { script, answers: [{ say: side.of.say }] } }
  if (script.id !== 'make-plan' || !changesWeek(text) || !daysTold(text)) return null
  // 周二周四带团 能算进去不 asks whether those count.
  if (/[吗么不]$/.test(text) && side?.of.side === 'leading') return null
  if (ONE_OF_TWO.test(text)) {
    conversation.asked = `${before}，周末一天没空`
    const say = ['周六还是周日没空？', '长距离放另一天，说一声我就照着排。']
    return { question: text, side: { script, answers: [{ say }] } }
  }
  const [day] = /周[六日天]/.exec(text) ?? []
  const known = day ? before.replace('周末一天没空', `${day}没空`) : before
  conversation.asked = known === before ? `${before}，${text}` : known
  return { question: conversation.asked, side: { script } }
}

/** 改成 14 吧, after 明天是 28 公里 */
const TO_AMOUNT = /^(那|就|改成?|只|跑)+\d+(公里)?[吧行就好了\s]*$|^\d+(公里|组|分钟)(就[行好够]|吧)了?$/

/** So many sessions one can mean without naming them. */
const FEW = 2

/** What was wanted so far; of a session that was only talked of it is still open what. */
function wishesBefore({ conversation, glance, text, before, answer, script }: Talk): readonly Wish[] {
  // 算了不去了, after the team's run, takes none of one's own away.
  if (isForOthers(script)) return []
  const { wishes } = conversation
  // 那要跑多久, and then 还是 24 吧: of the draft before it; 去掉哪天好, and then 周二吧
  const isOfPlan = script.tells?.startsWith('planned')
  const isChoice =
    isOfPlan && /哪[天个堂次节]|多[远少久长快]|几/.test(before) && isOnlyParts(text, glance.today)
  // 那晚上, after 起不来怎么办 in between
  const isPart = !script.tells && isOnlyParts(text, glance.today)
  const isStillWished =
    wishes.length > 0 &&
    (isChoice || isPart || GOES_BACK.test(text) || TO_AMOUNT.test(text) || callsByLength(text))
  if ((changesPlan(script) || isStillWished) && !isApplied(conversation, glance)) return wishes
  // 十点跑, after 明天不想早起; 那我那节改慢跑好了
  const isSaidOut = isOnlyParts(text, glance.today) && (clockNamed(text) !== null || /[改换]/.test(text))
  const isWish = OF_SESSIONS.includes(changeAsked(text)) || TO_AMOUNT.test(text) || givesUp(text) || isSaidOut
  if (!isWish) return []
  if (namesSession(glance)) return []
  const of =
    script.does === 'keep'
      ? wishes.flatMap((wish) => wish.of)
      : sessionsTalkedOf({ before, answer, text }, glance).map(({ session }) => session.plan.id)
  // 那就不跑了, after a whole week was talked of, takes out nothing by the way.
  // Nor does 那个删了.
  const isVague =
    of.length > FEW && (givesUp(text) || (changeAsked(text) === 'free' && !/都|全|所有|这几/.test(text)))
  return of.length && !isVague ? [{ does: 'open', of, how: [''] }] : []
}

/** 再往后呢 wants nothing moved. */
const GOES_ON = /(往后|后面|下一?[个次堂节])呢[？?]*$/
/** 周五行不, after 哪天晚上没课 */
const ASKS_WHETHER = /[行可能]以?[不吗么]?行?|[早晚]上|[中下]午|有空|没空|怎么样|[呢吗嘛吧啊呀那也？?\s]/g

const SO_ALREADY = ['行，草案里就是这么排的。', '[做：点上面的「应用」]，没点之前课表不动。']
/** 周一早上跑行不, of what has just been drafted for that morning */
function isSameMove(glance: Glance, known: readonly Wish[], wishes: readonly Wish[]): boolean {
  const [[before, more], [after, another]] = [known, wishes]
  if (!before || !after || more || another || before.does !== after.does) return false
  const toldOf = (wish: Wish) => changeFigures(ofWish(glance, wish)).told
  return before.to === after.to && toldOf(before) !== null && toldOf(before) === toldOf(after)
}

/** 那周四补上行不, where that is next to another hard day: he says so and drafts nothing. */
function unwiseMove(glance: Glance, wishes: readonly Wish[]): Read | null {
  const isMove = wishes.length > 0 && wishes.every(({ does }) => does === 'move')
  const days = changesWished(glance, wishes)
  // 周四补一堂行吗, of several that are left out
  if (isMove && !days.length && /补/.test(glance.question) && asksToMakeUp(glance)) {
    const script = scriptWithId('clear-days')
    const { say } = script.more!.find(({ side }) => side === 'make-up')!
    return { question: glance.question, side: { script, answers: [{ say }] } }
  }
  if (!isMove || !asksToMakeUp(glance) || !clashInWords(glance, days)) return null
  const script = scriptWithId('move-session')
  const answers = script.answers.filter(({ when }) => when?.includes('asksToMakeUp'))
  return { question: glance.question, side: { script, answers }, wishes }
}

/** What is said to a draft, or to a session that was talked of */
const ONLY_GOES = /^(那|就|帮我|给我)*(挪|改|换|调|移|放)[到成去]?(吧|行吗|行不行|可以吗|好了)?$/

const ONLY_LESS = /^(那|就|能不能)*(短|少|轻|减|缩短?)[跑练]?一?[点些]儿?(吧|呗|行吗|行不行?|可以吗)?$/

/** 挪到周三 or 太长了 短一点 after 周二练什么, whatever else is like it */
function wishOfThat({ glance, text, before, script, answer }: Talk): Read | null {
  if (script.sameAs !== 'session-talk' || script.does) return null
  const { today } = glance
  const goes = ONLY_GOES.test(withoutPeriods(text, today)) && periodsIn(text, today, 'future').length === 1
  const last = text.split(/[\s，,。]+/).at(-1) ?? ''
  const wish = goes ? text : ONLY_LESS.test(last) ? last : null
  const days = wish ? daysTalkedOf(before, answer, glance) : []
  if (!wish || !days.length) return null
  const said = wish.replace(/^那?就?/, '')
  if (days.length === 1) return asking(`把${dayText(days[0]!, today)}的课${said}`)
  // 有点多 减一点吧 after 这周一共跑多少公里
  const week = goes ? undefined : periodsIn(before, today, 'future').find(({ of }) => of === 'week')
  return week ? asking(`${week.name}的量${said}`) : null
}

const BOTH = /^那?把?[这那]?(两|俩)[个天堂节次]?(的课)?(能不能|能|可以|想)?(换|对调|互换|调换|颠倒)/
/** 这两个能换一下吗, after 明天有什么课 and 后天呢 */
export function swapOfBoth({ messages }: Conversation, { question, today }: Glance): Read | null {
  if (!BOTH.test(question)) return null
  const asked = messages.filter(({ role }) => role === 'USER').map(({ content }) => content ?? '')
  const days = asked.flatMap((said) => periodsIn(said, today, 'future').filter(({ of }) => of === 'day'))
  const [one, other] = [...new Set(days.map(({ from }) => from))].slice(-2)
  return one && other ? asking(`把${dayText(one, today)}和${dayText(other, today)}的课对调`) : null
}

const FIRST_BACK = /回来.{0,4}(第一|头一?|先|接着).{0,4}[跑练]/
/** 那回来第一天跑啥, after the days that were taken out */
export function firstBack({ wishes }: Conversation, glance: Glance): Read | null {
  const free = wishes.filter(({ does }) => does === 'free').flatMap(({ of }) => of)
  if (!free.length || !FIRST_BACK.test(glance.question)) return null
  const dues = allAhead(glance)
  const last = dues.filter(({ session }) => free.includes(session.plan.id)).at(-1)?.day
  const next = last && dues.find(({ day, session }) => day > last && session.isRun)
  return next ? asking(`${dayText(next.day, glance.today)}的课是什么`) : null
}

/** 那天我要出差 换前一天, after 2 月哪天最长 */
export function toDayBeside(conversation: Conversation, glance: Glance): Read | null {
  const { question, today } = glance
  const [, side] = /[挪换改提放][到成在]?(前|后)[一1]天[吧行吗可以\s]*$/.exec(question) ?? []
  if (!side || periodsIn(question, today, 'future').some(({ of }) => of === 'day')) return null
  const [there, another] = daysTalkedOf('', lastAnswer(conversation), glance)
  const to = there && shiftDateKey(there, side === '前' ? -1 : 1)
  return to && !another ? asking(`把${dayText(there, today)}的课挪到${dayText(to, today)}`) : null
}

/** 周六那个也别跑了, where only his draft has put it, whatever was asked of that in between */
export function ofDraftedDay(conversation: Conversation, glance: Glance): Read | null {
  const { wishes } = conversation
  const { question, today } = glance
  const days = periodsIn(question, today, 'future').flatMap(({ of, from }) => (of === 'day' ? from : []))
  const isOnlyThere =
    OF_SESSIONS.includes(changeAsked(question)) &&
    !sessionsMeant(glance).length &&
    standingThere(glance, wishes, days).length > 0
  const next = isOnlyThere && !isApplied(conversation, glance) ? wishesNext(glance, wishes) : null
  return next?.length ? { question, side: null, wishes: next } : null
}

const EACH_WEEK =
  /^(那|就|以后|最好|[，,\s])*每个?周[一二三四五六日天]?都?(加|来|排|要|有|这样)?(上|一?[次节堂个])?[吧呗行吗不]*$/
const WEEKS = 4
/** 每周都加, of one more session: for as many weeks as anybody plans at once */
export function eachWeekToo({ wishes }: Conversation, { question }: Glance): Read | null {
  const [only, another] = wishes
  if (only?.does !== 'add' || !only.to || another || !EACH_WEEK.test(question)) return null
  const weekly = Array.from({ length: WEEKS }, (_, week) => ({
    ...only,
    to: shiftDateKey(only.to!, 7 * week),
    how: only.how.map((said) => withoutPeriods(said, '').trim()),
  }))
  return { question, side: null, wishes: weekly }
}

const TAKES_UP =
  /^(那|嗯+|算了|不|等等|等下)*[，,\s]*还是(要)?(按(刚才|刚刚|前面)(说的|那样)?)?(改|换|挪|删|减)(一下|掉|了)?[吧呗]*$/
/** 还是改吧, after 算了: what was wanted before it */
export const takenUp = ({ topic, wishes }: Conversation, { question }: Glance): Read | null =>
  topic === 'drop-draft' && wishes.length && TAKES_UP.test(question) ? { question, side: null, wishes } : null

/** 行, to what he would do with the session */
const TAKES_MOVE = /^(好的?|行|可以|嗯+|那就?|就|[，,\s])*(挪(过去)?)?[吧啊呗]*$/
/** 都行, 你帮我定吧, after a draft: as it is, or with the easy run that he has just offered beside it */
export function offerTaken(conversation: Conversation, glance: Glance): Read | null {
  const { wishes } = conversation
  const taken = TAKES_MOVE.test(glance.question) && wishes.length > 0 ? lastAnswer(conversation) : ''
  if (taken.includes('说一句「挪过去」')) return { question: glance.question, side: null, wishes }
  if (taken.includes('说一句「删掉」') && !glance.question.includes('挪')) {
    const gone = wishesNext({ ...glance, question: '删掉' }, wishes)
    if (gone?.length) return { question: glance.question, side: null, wishes: gone }
  }
  if (!LEAVES_IT.test(glance.question) || !lastAnswer(conversation).includes(OFFERS_EASIER)) return null
  const next = wishesNext({ ...glance, question: '换成慢跑' }, wishes)
  return next?.length ? { question: glance.question, side: null, wishes: next } : null
}

/** 那就骑车吧, or what spares the legs where it is left to him */
function insteadSaid(glance: Glance): string | null {
  const { question, today } = glance
  if (LEAVES_IT.test(question)) return situations.injured!(glance) ? '骑车45分钟' : '慢跑'
  const { sport, kind, isMade, amount = '' } = partSaid(question, { near: today, unit: '分钟', today })
  const what = sport ?? (isMade ? kind : undefined)
  return what && isOnlyParts(question, today) ? `${what}${amount}` : null
}

/** 你帮我定吧 周三那堂, after what it might become */
export function chosenInstead(conversation: Conversation, glance: Glance): Read | null {
  const { topic, asked: before, wishes, messages } = conversation
  // 那换成啥, however that was answered
  const said = messages.flatMap(({ role, content }) => (role === 'USER' && content ? content : []))
  const hasAsked = said.slice(-2).some((one) => /[换改]成?(什么|啥)/.test(one))
  const isOpen =
    topic === 'replace-what' ||
    (hasAsked && topic !== null && changesPlan(scriptWithId(topic))) ||
    (topic === 'replace-session' && !wishes[0]?.of.length)
  const instead = isOpen && before ? insteadSaid(glance) : null
  const [day = daysTalkedOf(before ?? '', '', glance)[0]] = daysMeant(glance)
  return instead && day ? asking(`把${dayText(day, glance.today)}的课换成${instead}`) : null
}

const TAKES_PLACE =
  /(替换|[换顶替]掉|代替|取代|顶替)(掉|了)?[^\d\s]{0,4}(原来|本来|原先|原有|那[个堂节次天]|间歇|长距离|坡|恢复跑|$)|^(不是|别|不要)(再|多|另外)?加/
const INSTEAD_OF = /^.*?[加排来添][上个一]*[节堂次个]?(?=.{2})/
/** 不是加 是换掉原来的, of one more session: what stands on its day gives way. */
export function insteadOfThere({ wishes }: Conversation, glance: Glance): Read | null {
  const { question, today } = glance
  const last = wishes.at(-1)
  if (!last || !TAKES_PLACE.test(question) || /[换改]成/.test(question)) return null
  // So it was drafted already.
  if (last.does === 'replace') return { question, side: null, wishes }
  if (last.does !== 'add' || !last.to) return null
  // 不是加在周六 是周五 换掉坡跑
  const there = periodsIn(question, today, 'future').filter((one) => one.of === 'day')
  const to = there.at(-1)?.from ?? last.to
  const of = allAhead(glance)
    .filter(({ day, session }) => day === to && session.isRun && !session.isRace)
    .map(({ session }) => session.plan.id)
  const [first = '', ...then] = last.how
  const what = withoutPeriods(first, today).replace(INSTEAD_OF, '')
  const instead: Wish = { does: 'replace', of, hour: last.hour, how: [`换成${what}`, ...then] }
  return of.length ? { question, side: null, wishes: [...wishes.slice(0, -1), instead] } : null
}

const GONE_INSTEAD =
  /(别|不用?|甭)(再)?[挪换改动推调折][腾]?了?[\s，,吧]*(直接|干脆|就|还是|全|都|把[它他])*(不要|删|不[跑练]|取消|[拿去]掉|歇|免)/
/** 还是别挪了 直接不要了吧: what was to go to another day goes altogether. */
export function goneInstead({ wishes }: Conversation, { question }: Glance): Read | null {
  const of = wishes.flatMap((wish) => (wish.does === 'add' ? [] : wish.of))
  return of.length && GONE_INSTEAD.test(question)
    ? { question, side: null, wishes: [{ does: 'free', of, how: [''] }] }
    : null
}

/** 周六跑会不会太累, of what has just been drafted for that day */
export function tiredByDraft(conversation: Conversation, glance: Glance): Read | null {
  const { topic, wishes } = conversation
  const isMove = wishes.length > 0 && wishes.every(({ does }) => does === 'move' || does === 'swap')
  if (!topic || !isMove || !changesPlan(scriptWithId(topic)) || !TIRES.test(glance.question)) return null
  const days = changesWished(glance, wishes)
  const clash = clashInWords(glance, days)
  const say = clash
    ? [`会，${clash}挨着。`, '后一堂改成慢跑就行，[做：说一句「那堂换成慢跑」]，我一起改。']
    : ['不会，前后没有两堂快的挨着，慢慢跑就好。', '那天腿还沉，就删掉它，少一堂没关系。']
  return { question: glance.question, side: { script: scriptWithId(topic), answers: [{ say }] } }
}
const DAY_AFTER = /跑完(周[一二三四五六日天]|明天|后天)(的)?还(能|要|用)?跑(\d+(公里)?)?[吗么不]/
/** 周六跑完周日还跑 28 吗 asks of that day's session, and not whether one may run two days in a row. */
export function dayAfterDraft({ topic }: Conversation, { question }: Glance): Read | null {
  const [, day] = DAY_AFTER.exec(question) ?? []
  return day && topic && changesPlan(scriptWithId(topic)) ? asking(`${day}的课还跑吗`) : null
}

/** 跑 8 公里, after 周日还是想跑一下, where all the others of that week go */
export function ofKeptDay({ wishes, messages }: Conversation, glance: Glance): Read | null {
  const { question, today } = glance
  const last = wishes.at(-1)
  if (last?.does !== 'free' || last.of.length <= FEW) return null
  const { amount, days } = partSaid(question, { near: today, unit: '公里', today })
  if (!amount || days.length || !isOnlyParts(question, today)) return null
  const said = messages.filter(({ role, content }) => role === 'USER' && content !== question).at(-1)
  const [day] = periodsIn(said?.content ?? '', today, 'future').filter(({ of }) => of === 'day')
  const of = allAhead(glance)
    .filter((due) => due.day === day?.from && due.session.isRun && !last.of.includes(due.session.plan.id))
    .map(({ session }) => session.plan.id)
  return of.length
    ? { question, side: null, wishes: [...wishes, { does: 'less', of, how: [`改成${amount}`] }] }
    : null
}

const ASKS_LENGTH = /(还剩|还有|变成|现在|要跑|跑|是)?(多少(公里)?|几公里|多远|多长)[了啊呢？?]*$/
/** 周日那次还剩多少, of a week that he has just made lighter */
export function leftOnDay({ topic, wishes }: Conversation, glance: Glance): Read | null {
  const { question, today } = glance
  const [named, another] = periodsIn(question, today, 'future')
  if (!topic || !wishes.length || !changesPlan(scriptWithId(topic)) || !ASKS_LENGTH.test(question))
    return null
  if (named?.of !== 'day' || another || /[跑练]了|上周|昨|心率|配速/.test(question)) return null
  const days = changesWished(glance, wishes)
  // 周日 is that of the week that is talked of.
  const own =
    days.find(({ date }) => date === named.from) ??
    days.find(({ date }) => question.startsWith('周') && weekdayIndex(date) === weekdayIndex(named.from))
  if (!own) return null
  const km = shortNumber(kmOf(own.after))
  const say = [
    spaced(`${dayText(own.date, today)} ${km} 公里，没改之前是 ${shortNumber(kmOf(own.before))} 公里。`),
  ]
  return { question, side: { script: scriptWithId(topic), answers: [{ say }] } }
}

const TIRES = /(会不会|会|是不是|不会)太?(累|吃不消|密|赶)|累不累|吃得消[吗不]/

const ASKS_TO_RUN = /^[^\s，,]{2,9}还(能|要|用)?[跑练去][吗么不]/
export const SAYS_DROP = /^(那|嗯+|哦+|好吧?|还是|就|太麻烦了?)*(算了|不[改动换挪推减删]了)[吧啊啦]*$/

/** Where they will stand */
const daysWished = (glance: Glance, wishes: readonly Wish[]): readonly DateKey[] => {
  const goals = wishes.flatMap(({ does, to }) => (does === 'move' && to ? to : []))
  return goals.length ? goals : daysMeant({ ...glance, wishes })
}

/** 那挪到周二, where it stands already: what else was wanted of it stays. */
function standsThere(glance: Glance, known: readonly Wish[]): Read | null {
  const [only, another] = known
  const [day, more] = periodsIn(glance.question, glance.today, 'future')
  if (!only || another || !day || more || ['move', 'add', 'swap'].includes(only.does)) return null
  if (!/[挪换改移调放]到/.test(glance.question) || isOnlyParts(glance.question, glance.today) === false)
    return null
  const days = daysMeant({ ...glance, wishes: known })
  if (days.length !== 1 || days[0] !== day.from) return null
  const say = [`它本来就在${dayText(day.from, glance.today)}，不用挪。`, '想换到别的日子，说一声哪天。']
  return { question: glance.question, side: { script: scriptWithId('move-session'), answers: [{ say }] } }
}

/** One of several that become shorter, by itself */
const apart = (wishes: readonly Wish[], id: number): readonly Wish[] => [
  ...without(wishes, [id]),
  { does: 'less', of: [id], how: ['短一点'] },
]
const ALSO_LESS = /也(减|少|轻|短)(了|一?点)?[吗么？?]*$/
const OTHER_SPORT =
  /^(那|我|去|就|能|可以|换成?|改成?|不跑步?)*(游泳|骑车|骑行|单车|椭圆机?|瑜伽|快走|走路|散步|力量|划船)(呢|行|可以|能|总行|[吗吧不]|$)/

/** 那游泳呢, of whoever mustn't run: whether that is possible */
function insteadOfRunning({ glance, text, script }: Talk): Read | null {
  const isOfRunning = script.tells?.startsWith('planned') || script.id === 'while-stopped'
  const [, , sport] = (isOfRunning && situations.stopped!(glance) && OTHER_SPORT.exec(text)) || []
  return sport ? asking(`明天能${sport}吗`) : null
}

export function ofDraft(talk: Talk): Read | null {
  const { conversation, glance, text, before, script, answer, sideShare } = talk
  const { today } = glance
  // 下周一能跑了吧 has its own answer for whoever mustn't, whatever was talked of.
  const asksToRun =
    /(能|可以)慢?跑步?了?[吗吧么不]/.test(text) && periodsIn(text, glance.today, 'future').length > 0
  if (asksToRun && situations.stopped!(glance)) return asking(text)
  const sport = insteadOfRunning(talk)
  if (sport) return sport
  const became = callsByLength(text) ? null : becameOf(conversation, glance)
  if (became) {
    // 那减到 15, after 长跑呢, is of the long run.
    const [due, another] = sessionsMeant(glance)
    if (due && !another && !conversation.wishes.some(({ of }) => of.includes(due.session.plan.id)))
      conversation.wishes = [...conversation.wishes, { does: 'open', of: [due.session.plan.id], how: [''] }]
    return { question: text, side: { script, answers: [{ say: became }] } }
  }
  const wished = wishOfThat(talk)
  if (wished) return wished
  // 那还有必要跑吗 after a race that was talked of asks for that, and for no session of the day that it named.
  // 长跑也减吗 asks what the draft does.
  const wants = GOES_ON.test(text) ? null : changeAsked(text)
  const asksOnly = wants === null || ALSO_LESS.test(text)
  // 配速呢 is reckoned for the day that the draft is about.
  const isReckoned = talk.side?.of.say[0]?.startsWith('{session.')
  // 那 100 米跑多快 is of a part of it.
  const isSide =
    !OF_STRIDES.test(text) && (script.does ? sideShare > 0.7 && asksOnly && !isReckoned : sideShare > 0.5)
  // 配速呢 after 周三我跟哪组 is of the team's session.
  const isOfTeam = /^(team|mate|ownGroup)/.test(script.tells ?? '') && wants === null
  // 几个小时 after the shortest night is of that night, and of no session.
  const isOfFact = tellsFact(script.id) && wants === null
  // 再短一点 after a notice shortens no session.
  const isWriting = script.id.startsWith('write-')
  // 那周一还跑吗 asks of another day.
  const isOfSessions = script.does !== undefined || script.tells?.startsWith('planned')
  if (isOfSessions && ASKS_TO_RUN.test(text) && periodsIn(text, today, 'future').length) return asking(text)
  const known = wishesBefore(talk)
  const restOf = (days: readonly DateKey[]) => askedOfSession(text, { before: '', days }, glance)
  const rest =
    isOfSessions && REST.test(text)
      ? restOf(known.length ? daysWished(glance, known) : daysTalkedOf(before, answer, glance))
      : null
  if (rest) return asking(rest)
  // 骑一个小时 says what it shall be, whatever side it is like.
  // 那周日就不跑了 删掉, after a climb, is no side of that.
  const isPlainWish = /[删去拿]掉|删了|取消|[挪改换]到/.test(text) && wants !== null && namesSession(glance)
  const isSaidOut = isPlainWish || (known.length > 0 && (isOnlyParts(text, today) || callsByLength(text)))
  // 周日的长跑也减, and then 减到 20: of that one
  const alsoOf = isSide && !isSaidOut && known.length > 0 && ALSO_LESS.test(text) ? sessionsMeant(glance) : []
  if (alsoOf.length === 1) conversation.wishes = apart(known, alsoOf[0]!.session.plan.id)
  if (tellsFigures(talk) || (isSide && !isSaidOut) || isOfTeam || isOfFact || isWriting) return null
  const stands = standsThere(glance, known)
  if (stands) return stands
  const wishes = known.length ? wishesNext(glance, known) : null
  if (
    wishes &&
    /行|可以|[吗么呢]$/.test(text) &&
    isOnlyParts(text.replace(/[吗么呢？?]+$/, ''), today) &&
    isSameMove(glance, known, wishes)
  )
    return { question: text, side: { script, answers: [{ say: SO_ALREADY }] } }
  const unwise = wishes && unwiseMove(glance, wishes)
  if (unwise) return unwise
  if (wishes) return wishes.length ? { question: text, side: null, wishes } : asking('算了不改了')
  // 减多少 wants no draft.
  const isDraft = changesPlan(script)
  if (isDraft && /什么|多少|哪|怎么(?!办)/.test(text) && !/配速|心率/.test(text)) return null
  const [day] = periodsIn(text, today, 'future')
  const isOnlyDay =
    day &&
    !withoutPeriods(text, today)
      .replace(/^(那么?)?的/, '')
      .replaceAll(ASKS_WHETHER, '')
  if (isOnlyDay && isDraft && text.endsWith('呢')) return asking(text.replace(/的呢$/, '呢'))
  if (isOnlyDay && !isDraft)
    return asking(
      GOES_ON.test(before)
        ? text
        : inFull(`${text.slice(day.at, day.end)}呢`, { question: before, answer }, today),
    )
  // 那周一歇了 says all of it.
  const isWhole = namesSession(glance) || (wants === 'move' && day !== undefined)
  if (!isDraft && OF_SESSIONS.includes(wants) && isWhole) return asking(text)
  // 游多久 is of that sport, whatever is planned.
  if (/^(那|要|得|该|快)*[骑游走](多[久长远]|几|步)/.test(text)) return null
  // 行李带什么, after 后天比赛: that day is the race's, and no session's.
  if (script.matter === 'race') return null
  // Of what was taken out nothing is worth telling any more.
  if (wants || namesSession(glance) || script.does === 'free') return null
  // 每个多快, after 400 米间歇跑几个, is of intervals, not of the next planned ones.
  const isGeneral =
    !script.tells && !script.does && !script.sameAs && !periodsIn(before, today, 'future').length
  if (isGeneral) return null
  // 今天就散散步, in advice on a full stomach, speaks of no session.
  const told = script.tells || script.does || script.leaves ? answer : ''
  const days = isDraft && known.length ? daysWished(glance, known) : daysTalkedOf(before, told, glance)
  // What was 周三的坡跑 is something else by now.
  const whole = askedOfSession(text, { before: isDraft ? '' : before, days }, glance)
  return whole ? asking(whole) : null
}

/** 只给程远山加, of the session that he has just drafted for all */
export function forSomeOfTeam(conversation: Conversation, glance: Glance): Read | null {
  const { topic, asked: before } = conversation
  if (topic !== 'team-add' || !before || !ONLY_FOR.test(glance.question)) return null
  if (!matesNamed(glance).length) {
    // 只给慢组加 names nobody either.
    const say = ['上面那张先别点，那是发给全队的。', '说一声他们在队里的名字，我只给他们写一张。']
    return { question: glance.question, side: { script: scriptWithId(topic), answers: [{ say }] } }
  }
  conversation.asked = `${glance.question}，${before}`
  return { question: conversation.asked, side: { script: scriptWithId(topic) } }
}

/** 九点吧, 改成八公里, of the team's session that he has just drafted: he drafts it anew. */
export function ofTeamDraft({ conversation, glance, text, before, script, sideShare }: Talk): Read | null {
  if (script.id !== 'team-add' || sideShare > SURE || !isOnlyParts(text, glance.today)) return null
  // What is named first counts.
  conversation.asked = `${text}，${before}`
  return { question: conversation.asked, side: { script } }
}
