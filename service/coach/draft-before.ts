import type { Glance } from '../figures/glance.ts'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { weekdayIndex, type DateKey } from '../../src/lib/time.ts'
import { periodsIn } from '../figures/periods.ts'
import { inWords, plansOn } from '../figures/plan.ts'
import { dayText, secondsPerKm, shortNumber, spaced } from '../figures/words.ts'
import type { DayChange } from '../plans/day-changes.ts'
import { planDraftOf } from '../plans/draft.ts'
import type { World } from '../world.ts'
import { answersSaid, type Conversation } from './conversation.ts'
import { draftInWords, kmOf, nameOf } from './draft-told.ts'
import type { Wish } from './reading/change.ts'
import { sessionsMeant } from './which-session.ts'
import { askedOfDraft, KINDS_STAYING } from './draft-asked.ts'
import { clashInWords } from './plan-changes-told.ts'
import { changesWished } from './plan-changes.ts'

/** The draft of the plan that a conversation has come to */

function lastDraft(messages: Conversation['messages'], world: World, userId: number) {
  const last = messages
    .filter(({ role, content }) => role === 'TOOL' && content?.includes('"generatedPlanId"'))
    .at(-1)
  const [, id] = /"generatedPlanId":(\d+)/.exec(last?.content ?? '') ?? []
  return id === undefined ? undefined : planDraftOf(world, userId, Number(id))
}

/** The last draft that he handed over went into the calendar. */
export const isApplied = ({ messages }: Conversation, { world, userId }: Glance): boolean =>
  lastDraft(messages, world, userId)?.status === 'APPLIED'

/** A draft of any time before it still waits. */
export const isWaiting = ({ messages, userId }: Conversation, world: World): boolean =>
  lastDraft(messages, world, userId)?.status === 'DRAFT'

/** It waits, and not all of its days are over. */
export function isStillAhead({ messages }: Conversation, { world, userId, today }: Glance): boolean {
  const draft = lastDraft(messages, world, userId)
  return draft?.status === 'DRAFT' && draft.sessions.some(({ date }) => date >= today)
}

const TURNS_KEPT = 4
/** The draft that is still talked of, and neither applied nor dropped */
export function draftBefore({ messages, userId, topic }: Conversation, world: World) {
  const asked = messages.flatMap(({ role }, place) => (role === 'USER' ? place : []))
  const draft = lastDraft(messages.slice(asked.at(-TURNS_KEPT) ?? 0), world, userId)
  return draft?.status === 'DRAFT' && !draft.teamId && topic !== 'drop-draft' ? draft : null
}

const ASSENTS =
  /^(?=.)(嗯+|好+|行|可以|成|中|对|ok|没问题)?(的|吧|啊|呀|了|嘞|哒)*[，,\s]*(那?就?(这样|这么[改定办来]|按这个来?|这么着)|那?加上?|那?(加|排|写)[到进](课表|日历)[里去]?|那?你?(看着办|定|安排)|听你的|那?换|那?改|改|删掉?|应用|排上去?|定了|挪|换)?(吧|了|上)*[。！!]*$/i

/** 你帮我定吧, 都行 */
export const LEAVES_IT =
  /(你|教练)(来|就|直接|帮我|替我|给我|看着)*(定|挑|选|决定|安排|办|说了算)|听你的|^(都行|随便|都可以)/
const ONLY_LEAVES = 10
export const OFFERS_EASIER = '想换成慢跑'

/** 全删了，那长距离啥时候补: what they did with the draft comes before what they ask. */
const DONE =
  /^(好的?|行|嗯+|那|我)*[，,\s]*(全|都|已经)*(删|点|应用|加|改|换)(掉|好|上|完)?了[\s，,。]+(?=.{3})/
export const sinceDone = (text: string): string => text.replace(DONE, '')

/** 好，就这么改 to a draft that waits: the runner has to press it. */
export function assentTold(conversation: Conversation, glance: Glance): string[] | null {
  const [last = '', before = ''] = answersSaid(conversation)
  // 多长时间 may have been asked between.
  const [, named] = /点(应用|删除)/.exec(last + (last.includes('就生效') ? '' : before)) ?? []
  const button = named ?? (last.startsWith('排好了') ? '应用' : undefined)
  // 你帮我定吧, after 那换成啥, chooses among what he has just named, and not the draft before it.
  const isLeft =
    glance.question.length < ONLY_LEAVES && LEAVES_IT.test(glance.question) && /应用|删除/.test(last)
  if (!button || !(isLeft || ASSENTS.test(glance.question)) || isApplied(conversation, glance)) return null
  // 好，换吧, to 想换成慢跑，说一声
  if (last.includes(OFFERS_EASIER) && (isLeft || /换/.test(glance.question))) return null
  if (isLeft) return [`那就按上面这份来，点一下「${button}」就生效。`, '不合适的地方，说一声我再改。']
  return [`点一下上面的「${button}」就生效，这一下得你来。`, '不合适的地方，说一声我再改。']
}

/** 那周一原来那节呢, 那天本来的课怎么办 */
const ASKS_BECAME =
  /^那?(冲刺|加速跑?)呢|(原来|本来|原先|原本|那?[节堂个]|那?天的?课?|的课?|\d号|周[一二三四五六日天])(的?那?[节堂个]?课?).{0,6}(怎么办|怎么弄|怎么处理|怎么算|去哪|呢|还[跑练]吗)|不是(还|都)?(有|排了?).{1,8}(吗|$)|(跑|力量|间歇|坡|长的|冲刺)还[跑练做]([吗不]|呢)/
const WANTS = /[删挪换改移]|去掉|不要|不跑|短|少|多[^久少]/
/** 周四也悬，周五呢 */
const ANOTHER_DAY = /^(?!.*(原来|本来|原先)).*(周[一二三四五六日天]|\d号|明天|后天)呢[？?]*$/

const ASKS_WHERE =
  /^那?(你)?(放|排|加|挪)(在|到)?了?(哪(?:一?天|去|儿)?|周几|几号|什么时候)(了|呢|合适|比较好|好|去了)?[吗啊呀呢？?]*$/

/** 放哪天合适, of what is drafted: where it stands */
function placeTold({ question, today }: Glance, draft: ReturnType<typeof draftBefore>): string[] | null {
  if (!draft || !ASKS_WHERE.test(question)) return null
  const days = [
    ...draft.sessions.map(({ date }) => date),
    ...(draft.changes?.days ?? [])
      .filter(({ before, after }) => after.some((one) => !before.includes(one)))
      .map(({ date }) => date),
  ]
  const names = [...new Set(days)].map((day) => dayText(day, today))
  return names.length
    ? [
        `放在${names.slice(0, 3).join('、')}${names.length > 3 ? '，后面的周也一样' : ''}。`,
        '想换一天，直接说哪天。',
      ].map(spaced)
    : null
}

const ASKS_AMOUNT = /^(一共|总共|那)?(减|少|多|加|慢|快|短|长)了?多少(公里|量|合适|好)?[了啊呀呢？?]*$/
/** 慢多少, where only the pace is another one */
function paceTold(days: readonly DayChange[]): string[] | null {
  const paces = days.flatMap(({ before, after }) =>
    [before, after].map((sets) => sets.find(({ paceRange }) => paceRange)?.paceRange ?? ''),
  )
  const [was, now] = paces.map(secondsPerKm)
  const seconds = Math.round((now ?? 0) - (was ?? 0))
  return seconds
    ? [spaced(`每公里${seconds > 0 ? '慢' : '快'} ${Math.abs(seconds)} 秒。`), '想再改，直接说个配速。']
    : null
}

/** 减了多少, of all that the draft changes */
function amountTold({ question }: Glance, draft: ReturnType<typeof draftBefore>): string[] | null {
  const days = draft?.changes?.days
  if (!days || !ASKS_AMOUNT.test(question)) return null
  const [before, after] = [days.flatMap((day) => day.before), days.flatMap((day) => day.after)].map(kmOf) as [
    number,
    number,
  ]
  const by = shortNumber(Math.abs(before - after))
  if (by === '0' || /[慢快]/.test(question)) return paceTold(days)
  return [
    spaced(
      `${after < before ? '少' : '多'}了 ${by} 公里，从 ${shortNumber(before)} 到 ${shortNumber(after)}。`,
    ),
    '想再减一点，直接说个数。',
  ]
}

const ASKS_BESIDE =
  /(离|跟|和|不就|会不会|是不是).{0,8}(太近|挨着|连着|挨得)|连着两天|^(那|这样|会不会|是不是)?太[密挤]了?[吧啊吗]*$/
const TIRING = /^(那|这样|这么[改换排])*(会不会|是不是|会)?(太累|吃不消|累不累)了?[吗吧呢？?]*$/
/** 会不会离坡太近 */
function besideTold(glance: Glance, draft: ReturnType<typeof draftBefore>): string[] | null {
  const days = draft?.changes?.days
  const isTiring = TIRING.test(glance.question)
  if (!days || !(isTiring || ASKS_BESIDE.test(glance.question))) return null
  const clash = clashInWords(glance, days)
  if (isTiring)
    return clash
      ? [`会，${clash}挨着。`, '后一堂改成慢跑就行，[做：说一句「那堂换成慢跑」]，我一起改。'].map(spaced)
      : null
  return clash
    ? [`是挨着，${clash}。`, '后一堂改成慢跑就行，[做：说一句「那堂换成慢跑」]，我一起改。'].map(spaced)
    : ['不挨着，累的那几堂中间都隔着一天。']
}

const STAYS =
  /照旧|照常|正常|不变|不动|没问题|照跑|留着|留下|保留|(必须|得|要)留|别动|(接着|继续)(来|跑|练)|再(开始|来)|(能|可以)(回来)?(跑|练)了?$/
const ASKS_ENOUGH =
  /^(那|就)?(半(?:个?小时|公里)|\d+(?:公里|分钟)|[一两]个?小时)(就|也)?够(吗|不够|不|了吗)[？?]*$/
/** 半小时够吗, of what he has just drafted */
function enoughTold({ question }: Glance, draft: ReturnType<typeof draftBefore>): string[] | null {
  const [, , amount] = ASKS_ENOUGH.exec(question) ?? []
  return draft && amount
    ? [spaced(`够，${amount}也算数。`), spaced(`[做：说一句「改成${amount}」]，我改给你看。`)]
    : null
}

/** 周末照旧, where nothing is wanted of it */
function staysTold(glance: Glance, wishes: readonly Wish[]): string[] | null {
  const { question, today } = glance
  if (!wishes.length || !STAYS.test(question) || /还是(重|从)|[吗么？?]$|什么/.test(question)) return null
  const [named] = periodsIn(question, today, 'future')
  const dues = sessionsMeant({ ...glance, wishes })
  const kind = KINDS_STAYING.find(([asked]) => asked.test(question))
  const isOther = kind && !named && !dues.some(({ session }) => kind[1].test(session.name))
  if (isOther) return ['好，那几堂照旧，只动上面列出来的。']
  if (!named) return null
  const touched = [...dues.map(({ day }) => day), ...wishes.flatMap(({ to }) => to ?? [])]
  // 周五 is that of the week that is talked of.
  const isWeekday = named.of === 'day' && question.startsWith('周', named.at)
  const isTouched = touched.some(
    (day) =>
      (day >= named.from && day <= named.to) || (isWeekday && weekdayIndex(day) === weekdayIndex(named.from)),
  )
  return isTouched ? null : [spaced(`好，${named.name}不动，照课表跑。`), '上面列的你点了才算数。']
}

/** 那坡跑呢, where another session goes to its day or its day stays as it is */
function kindTold({ question, today }: Glance, draft: ReturnType<typeof draftBefore>): string[] | null {
  const days = draft?.changes?.days ?? []
  const [, asked = ''] = /^那?(.{1,4})呢[？?]*$/.exec(question) ?? []
  const kind = KINDS_STAYING.find(([words]) => words.test(asked))?.[1]
  const planned = new Set(days.flatMap(({ before }) => before))
  const isMove = days.some(({ before, after }) =>
    after.some((one) => planned.has(one) && !before.includes(one)),
  )
  if (!kind || !isMove) return null
  const from = days.find(({ before }) => before.some(({ name }) => kind.test(name ?? '')))
  const one = from?.before.find(({ name }) => kind.test(name ?? ''))
  const to = one && days.find(({ after }) => after.includes(one))
  const name = one && nameOf({ day: from!.date, details: one })
  if (!name || to === from) return ['照旧，不动。', '上面那份草案点了应用才算数。']
  return [spaced(to ? `${name}换到${dayText(to.date, today)}。` : `${name}这次省了，不用补。`)]
}

/** One session more changes its day, too. */
const daysOf = (draft: ReturnType<typeof draftBefore>): readonly DayChange[] | undefined =>
  draft?.changes?.days ?? draft?.sessions.map(({ date, details }) => ({ date, before: [], after: [details] }))

/** A list of sessions to delete is a draft, too. */
const daysWished = (conversation: Conversation, glance: Glance): readonly DayChange[] =>
  conversation.wishes.length &&
  conversation.wishes.every(({ does }) => does !== 'open') &&
  !isApplied(conversation, glance)
    ? changesWished(glance, conversation.wishes)
    : []

/** What the draft makes of the sessions that stand on a day now; null where nobody asks that */
export function becameOf(conversation: Conversation, glance: Glance): string[] | null {
  const { question, today } = glance
  const draft = draftBefore(conversation, glance.world)
  // A list to delete comes after the draft that it replaces.
  const onlyFrees = conversation.wishes.length > 0 && conversation.wishes.every(({ does }) => does === 'free')
  const found =
    placeTold(glance, draft) ??
    amountTold(glance, draft) ??
    besideTold(glance, draft) ??
    enoughTold(glance, draft) ??
    kindTold(glance, draft) ??
    staysTold(glance, conversation.wishes) ??
    askedOfDraft(glance, (onlyFrees ? undefined : daysOf(draft)) ?? daysWished(conversation, glance))
  if (found) return found
  if (!ASKS_BECAME.test(question) || ANOTHER_DAY.test(question) || WANTS.test(question)) return null
  const days = draft?.changes?.days ?? []
  const [named] = periodsIn(question, today, 'future')
  const stands =
    named && draft?.sessions.some(({ date }) => date === named.from) && plansOn(glance, named.from)[0]
  if (stands)
    return [
      `${dayText(named.from, today)}的${inWords(stands)}还在，两趟都跑太多。`,
      '应用以前打开下面的开关，就换掉原来那堂。',
    ].map(spaced)
  const kind = KINDS_STAYING.find(([asked]) => asked.test(question))?.[1]
  // 周日 may be the one of the draft rather than the next.
  const isNamed = (date: DateKey) =>
    named !== undefined &&
    ((date >= named.from && date <= named.to) ||
      (question.startsWith('周', named.at) && weekdayIndex(date) === weekdayIndex(named.from)))
  // 那天原来的: where something comes to
  const day = days.find(({ date, before, after }) =>
    named
      ? isNamed(date)
      : kind
        ? before.some((one) => kind.test(one.name ?? ''))
        : /原来|本来|原先|那天|不是/.test(question) &&
          before.length > 0 &&
          after.some((one) => !before.includes(one)),
  )
  if (!day || !day.before.length) return null
  // 周二那个呢, which only becomes shorter
  const isRemade = day.after.some((one) => !days.some(({ before }) => before.includes(one)))
  if (isRemade) return [`${draftInWords([day], today)}。`]
  const placeOf = (one: TrainSetDetails) => days.find(({ after }) => after.includes(one))
  const told = day.before.map((one) => {
    const place = placeOf(one)
    const name = nameOf({ day: day.date, details: one })
    if (!place) return { name, became: '省了，不用补', isKept: false }
    return place === day
      ? { name, became: '照旧', isKept: true }
      : { name, became: `换到${dayText(place.date, today)}`, isKept: false }
  })
  const [first, ...rest] = [...told].sort((one, other) => Number(one.isKept) - Number(other.isKept))
  return [
    `${dayText(day.date, today)}原来的${first!.name}${first!.became}。`,
    ...rest.map(({ name, became }) => `${name}${became}。`),
  ].map(spaced)
}
