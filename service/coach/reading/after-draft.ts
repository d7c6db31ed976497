import { shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { datesFrom } from '../../../src/training/load/training-weeks.ts'
import { lengthOf, periodsIn, withoutPeriods } from '../../figures/periods.ts'
import { numberIn } from '../../figures/words.ts'
import { inFull } from './follow-up.ts'
import { inDigits } from '../resized.ts'
import { WARMUP_MORE } from './pace.ts'
import { scriptsMeant } from '../choosing.ts'
import { changeAsked, THEN, type Does } from './change.ts'
import { isDayOff } from './day-off.ts'

/** What is said to a draft, or to a session just talked of, as a whole wish */

/** Between wishes for sessions of their own */
const AND = '，'

/** Where a session goes isn't where it stands. */
const WHERE_TO = /(?:[挪换改移调前迟延推放排][到成在]|放(?=周|明天|后天))[^，。；]+/g
const KIND = /间歇|长距离|长跑|上坡|坡跑|坡(?!度)|恢复跑|力量|核心|节奏跑?|有氧跑|轻松跑|慢跑|团课|强度课?/

/** Nor is what it becomes what it was. */
const INTO = new RegExp(`[改换变][成为做跑]?(${KIND.source}).*`)

/** 周三的间歇, 长距离; empty where it names none */
function subjectIn(question: string, today: DateKey): string {
  const words = question.replace(WHERE_TO, '').replace(INTO, '')
  const days = periodsIn(words, today, 'future')
    // 周日 in 1 月 3 日周日 is that day.
    .filter(({ at }, place, all) => !(words.startsWith('周', at) && all[place - 1]?.end === at))
    .filter(({ to }) => to >= today)
  const [kind] = KIND.exec(words) ?? []
  // 周四联欢会，周五的坡推一天: the day that stands before it
  const place = kind ? words.indexOf(kind) : words.length
  const day =
    days.find(({ end }) => /^[的那这]/.test(words.slice(end))) ??
    (kind ? days.filter(({ end }) => end <= place).at(-1) : undefined) ??
    days[0]
  return day ? `${words.slice(day.at, day.end)}的${kind ?? '课'}` : (kind ?? '')
}

const OPENING =
  /^(那么?|或者|算了|还是|嗯+|好的?|行|哦+|不对|不是(?=[\s，是])|等等|要不|所以|然后)[吧啊，,。\s]*/
const without = (text: string): string => {
  const rest = text.replace(OPENING, '')
  return rest === text ? text : without(rest)
}
const FILLERS =
  /听你的|[游骑走]|配速不变|配速|距离|只有|只能|(快|慢)一?[点些]|在家|做|去|早上|上午|中午|下午|傍晚|晚上|[\s，,。？?！!～~]|[呢吗啊呀吧嘛哈]|行不行|可以|就|够了?|行|好了?|得了|换|改|挪|推|到|成|为|放|是|的|跑|课|那|也|顺便|另外|一[个节次]|想|帮我|给我|再|补|我|当天/g

const AMOUNTS = [
  /[一两二三四五六七八]成|\d+%|[五六七八九]折|一半/,
  /\d分(?:半|\d\d)?(?!钟)(?:配速|配)?/,

  /(?:\d+(?:\.\d+)?|[一两])公里/,
  /(?:\d+|[一两二三四五六七八九十])组/,
  /\d+分钟|[一两二三]个?(?:半小时|小时半?)|半个?小时/,
]
const SPORTS = /骑车|骑行|单车|游泳|椭圆机?|瑜伽|快走|走路|散步|跑步/
const HOURS = /早上|上午|中午|下午|傍晚|晚上|晚点|早点/
const TOO_MUCH =
  /太(长|多|远|久|累|难|重|狠)|有点(长|多|难|累)|跑不(完|动|下来)|(短|少|温柔|柔和|轻松?|松|简单|容易)一?[点些]/
const TOO_LITTLE = /太(短|少|轻松|简单)|不够|(长|多)一?点/

const MOVES = /放|挪|[换改调推移]到/

interface Before {
  question: string
  answer: string
  /** What it wanted changed, if anything */
  does: Does | null
  /** The draft went into the calendar, so nothing of it is left to want. */
  isDone: boolean
}

const WEEKEND = 2

/** 周六不行，换成周日: only what it shall be */
const chosen = (text: string) =>
  text.replace(/^.{0,8}(不行|不可以|没空|有事|不合适|去不了)[\s，,。]*(?=.)/, '')

function corrected(text: string, { question, answer, does }: Before, today: DateKey): string | null {
  const bare = inDigits(without(chosen(text)))
  // 15 吧: of what was talked of
  const unit = /\d组|[一二三四五]组/.test(question) ? '组' : '公里'
  const said = bare
    .replace(/^(的?(?:[改换变][成到为]?)?)(\d+)(?=[吧呢啊也行就好\s。]*$)/, `$1$2${unit}`)
    .replace(/(\d+|[一两三四五六七八])个(?!半?小时)/, /[×xX*组]|\d个\d{3}/.test(question) ? '$1组' : '$&')
  // 6 个 800, after 加个间歇
  const [, times, metres] = /^(\d+)[个组次×xX*]\s*(\d{3,4})/.exec(said) ?? []
  const ownDay = subjectIn(question, today).split('的')[0]
  if (times && does === 'add' && ownDay && !/\d\s*[×xX*]/.test(question))
    return `${ownDay}给我加一节${times}组${metres}米间歇`
  const days = periodsIn(said, today, 'future').filter(
    (one) =>
      one.to >= today &&
      (one.of === 'day' || lengthOf(one) === WEEKEND || (one.of === 'week' && does === 'free')),
  )
  const day = days.at(-1)
  const amount = AMOUNTS.find((one) => one.test(said))
  const sport = SPORTS.exec(said)?.[0]
  // 少两组, and then 少一组就行
  const [less, more] = [/[少减砍]/, /[加多]/]
  // 减 5 公里, and then 减 8 公里
  const isSameWay =
    [less, more].some((way) => way.test(said) && way.test(question)) && !/再|又|还[要想]/.test(text)
  const isRather = /[少减加多]/.test(said) && (isSameWay || /就(行|好|够)|还是/.test(text))
  const before = amount && isRather ? amount.exec(question)?.[0] : undefined
  if (before && !day) return question.replace(before, amount!.exec(said)![0])
  const rest = [...AMOUNTS, SPORTS, KIND]
    .reduce((left, one) => left.replace(one, ''), withoutPeriods(said, today))
    .replaceAll(FILLERS, '')
    // 只删周五的, of what was to go
    .replace(does === 'free' ? /只?[删去拿]掉?/ : does === 'add' ? /加上?/ : '', '')
  if (rest) return null
  const subject = subjectIn(question, today)
  // 周一也改成 4 公里 says all of another wish.
  if (day && (amount ?? sport)) return null
  // Nor does 周五换成慢跑 say where something goes.
  if (day && /[换改变][成为]/.test(said) && KIND.test(said)) return null
  if (day) {
    const named = said.slice(day.at, day.end)
    // 周五也是: both days
    const [stood] = periodsIn(question, today, 'future')
    const isBoth = stood && /也(?!行|可以|好|成)/.test(text) && does !== 'move' && does !== 'swap'
    // What he wrote for one day goes to the other, too.
    const [, made] = (isBoth && does === 'add' && /加一节([^，。]+)/.exec(answer)) || []
    if (made)
      return [question.slice(stood!.at, stood!.end), named]
        .map((one) => `${one}加一节${made.replaceAll(' ', '')}`)
        .join(AND)
    if (isBoth) return `${joined(question)}${AND}${named}的课${wishAlone(question, today)}`
    // 长跑去掉, and then 周一跑行吗
    const isThen = /[跑练补]/.test(said) && !/[不别也]/.test(said) && subject
    if (does === 'free' && !MOVES.test(said) && !isThen) return `把${named}的课删掉`
    // 算了还是周三, where it stands, by whatever name
    const [stands] = periodsIn(subject, today, 'future')
    if (does === 'move' && /还是|就/.test(text) && stands?.from === day.from && stands.of === 'day')
      return '算了不改了'
    // 坡跑改成 6 公里慢跑, and then 放到 2 号: what has become of it goes there.
    if (REMAKES.includes(does) && MOVES.test(said) && subject)
      return `把${subject}挪到${named}${AND}${joined(question)}`
    if (
      does === 'move' ||
      does === 'swap' ||
      does === 'time' ||
      (does === 'free' && isThen) ||
      (MOVES.test(said) && does !== 'add')
    ) {
      // The day that was taken stays so, and so does one on which no hour fits.
      const isTaken = does === 'time' || does === 'free' || (does === 'move' && isDayOff(question, today))
      const why = isTaken ? `${subject.split('的')[0]}有事，` : ''
      return `${why}把${subject || '这节课'}挪到${named}${HOURS.exec(said.slice(day.end))?.[0] ?? ''}`
    }
    const [old] = periodsIn(question, today, 'future')
    return old
      ? question.slice(0, old.at) + ofSameWeek(named, question) + question.slice(old.end)
      : `${named}的课${question}`
  }
  // 那就慢跑 8 公里
  const kindSaid = KIND.exec(said)?.[0]
  if (
    amount &&
    kindSaid &&
    does !== 'add' &&
    !text.includes('也') &&
    !KIND.test(question.replace(subject, ''))
  )
    return `${subject || '这节课'}换成${amount.exec(said)![0]}${kindSaid}`
  if (amount) {
    const wanted = amount.exec(said)![0].replace(/^[一两](?=公里)/, (one) => String(numberIn(one)))
    const all = [...question.matchAll(new RegExp(amount, 'g'))]
    const last = all.at(-1)
    // 6 × 800, and then 5 组
    const times = /组|个/.test(wanted) && /\d+(?=\s*[×xX*个]\s*\d{2})/.exec(question)?.[0]
    if (times) return question.replace(times, wanted.replace(/[组个].*/, ''))
    // 跑个 30, and then 那 20
    const bareKm = /(?<=[跑拉来]个?)[1-4]\d(?![\d分:：米组个点号公×xX*])/.exec(question)?.[0]
    if (does === 'add' && !last && bareKm) return question.replace(bareKm, wanted)
    const pace = amount === AMOUNTS[1] ? '配速' : ''
    if (does === 'add') return last ? question.replace(last[0], wanted) : `${question}${pace}${wanted}`
    // 改成 16 公里, and then 配速 5 分半
    if (!last && amount === AMOUNTS[1] && REFINED.includes(does))
      return `${question}${THEN}配速${wanted.replace(/配速?$/, '')}`
    // 28 公里有点怕，改 15, and then 还是 20 吧
    const bareTo = /(?<=[改到成就跑])\d+(?=[吧\s]*$)/.exec(question)
    if (bareTo && /^\d+(公里|组)/.test(wanted)) return question.slice(0, bareTo.index) + wanted
    if (last && amount === AMOUNTS[0]) return question.replace(last[0], wanted)
    // 改成 12 公里, 还是 10 公里; 减 6 公里 says something else.
    if (last && !/[减少加多]/.test(question)) return question.replace(last[0], wanted)
    if (does === 'replace' && !amount.test(question)) return `${question}${wanted}`
    if (does === 'replace') return question.replace(last![0], wanted)
    const isRefined = question.includes(THEN) || does === 'move' || does === 'swap'
    if (REFINED.includes(does) && isRefined) return `${question}${THEN}改成${wanted}`
    return subject ? `${subject}改成${wanted}` : `这节课改成${wanted}`
  }
  if (sport && does === 'add' && KIND.test(question)) return question.replace(KIND, sport)
  if (sport && does === 'add' && subject && !SPORTS.test(question))
    return `${subject.split('的')[0]}给我加一节${sport}`
  if (sport) return SPORTS.test(question) ? question.replace(SPORTS, sport) : `${subject}换成${sport}`
  // 那下周的长跑呢 is another one.
  if (periodsIn(said, today, 'future').length) return null
  const kind = KIND.exec(said)?.[0]
  // 下周的强度都换成慢跑, and then 那长距离呢: that one, too
  const isToo = /呢/.test(text) && !/[改换]/.test(text) && /都|全部?|所有/.test(question)
  if (kind && does === 'replace' && isToo && /[改换]/.test(question)) {
    const [week = ''] = /^[这下]个?周(?=的)/.exec(subject) ?? []
    return `${week}${week && '的'}${kind}${question.slice(question.search(/[改换]/))}`
  }
  // 算了还是跑坡, where hills stood
  const [stoodSo = ''] = answer.split(/[换改]成/)
  if (kind && /还是/.test(text) && stoodSo.includes(kind)) return '算了不改了'
  if (kind && does === 'replace') return `${subject}换成${kind}`
  if (kind) return KIND.test(question) ? question.replace(KIND, kind) : `${kind}${question}`
  return null
}

const NEARLY = 0.8
/** 加 10 公里 and then 太长了: somewhat less of what isn't there yet */
function scaled({ question, answer }: Before, isLess: boolean): string {
  const [reps, times] = /(\d+)(?=\s*(?:组|[×xX*]))/.exec(question) ?? []
  if (reps && !question.includes('公里'))
    return question.replace(reps, String(Number(times) + (isLess ? -1 : 1)))
  const [told] = /(?:\d+(?:\.\d+)?|[一两])(?=公里|分钟)/.exec(question) ?? []
  const value = told ? Math.max(1, Math.round(numberIn(told) * (isLess ? NEARLY : 1 / NEARLY))) : 0
  if (told) return question.replace(told, String(value))
  // 帮我安排一个: of what he chose himself
  const [, way = '', amount, unit] =
    /(走跑)?\D{0,6}?(\d+(?:\.\d+)?) ?(公里|分钟)/.exec(answer.replace(/^.*加一节/, '')) ?? []
  return amount
    ? `${question}，${way}${Math.round(Number(amount) * (isLess ? NEARLY : 1 / NEARLY))}${unit}`
    : `${question}${isLess ? '短' : '长'}一点`
}

const PACE_STEP = 20
/** 配速 5 分, and then 太快了 */
function paced(question: string, isSlower: boolean): string {
  const [told, minutes, rest = '0'] = /(\d)分(半|\d\d)?(?!钟)/.exec(question) ?? []
  if (!told) return `${question}轻松跑`
  const seconds =
    Number(minutes) * 60 + (rest === '半' ? 30 : Number(rest)) + (isSlower ? PACE_STEP : -PACE_STEP)
  return question.replace(told, `${Math.floor(seconds / 60)}分${String(seconds % 60).padStart(2, '0')}`)
}

const ALSO_SO =
  /(也|同样|一样)(都|是)?(给我)?(这么|这样|那么|那样|照这样|照这个|照着|一样|同样)(改|弄|处理|来|办|换|减|调)?(一下|下)?[吧呢啊行吗不]*$/
/** 换个轻松点的 of 周三的间歇太难了 换个轻松点的 */
function wishAlone(question: string, today: DateKey): string {
  const [first = '', ...then] = question.split(THEN)
  const wishing = first.split(/[\s，,。]+/).filter((part) => changeAsked(part))
  const wish = withoutPeriods(wishing.at(-1) ?? first, today).replace(
    new RegExp(`^(把|将|给我|帮我|的|[那这][节堂个])*(${KIND.source})?的?`),
    '',
  )
  return [wish, ...then].join(THEN)
}

const GIVES_UP = /^(还是|干脆|要不|那|就)*(不(想)?[跑练去]了?|[删去拿]掉?了?)[吧算了啊]*$/
const CHOOSES = /^(那|要不|还是|干脆|不如|改|换)/

const SIZES: readonly (Does | null)[] = ['less', 'more']
const REMAKES: readonly (Does | null)[] = [...SIZES, 'replace']
/** What comes of it may still be longer, shorter or slower. */
const REFINED: readonly (Does | null)[] = [...REMAKES, 'ease', 'move', 'swap', 'several']

const dateSaid = (day: DateKey) => `${Number(day.slice(5, 7))}月${Number(day.slice(8))}号`

/** 元旦三天 lasts until the third of January, 周二走周五回 until Friday. */
const lasting = (question: string, today: DateKey) => {
  const periods = periodsIn(question, today, 'future')
  const [leaves, returns, ...more] = periods
  if (
    leaves &&
    returns &&
    !more.length &&
    leaves.from < returns.from &&
    /^.{0,3}回/.test(question.slice(returns.end))
  )
    return [{ ...leaves, to: returns.to, end: returns.end, of: 'days' as const }]
  return periods.map((period) => {
    const [, count] =
      /^[^，。\s]{0,2}([两三四五六七八九十])天(?!后|前)/.exec(question.slice(period.end)) ?? []
    return count && period.of === 'day'
      ? { ...period, to: shiftDateKey(period.from, numberIn(count) - 1), of: 'days' as const }
      : period
  })
}

/** 那天, where the question left the day to the answer: 哪天最累 */
function subjectOf({ question, answer }: Before, text: string, today: DateKey): string {
  const own = subjectIn(question, today)
  const [head = ''] = answer.split('\n')
  const first = head.replaceAll(' ', '')
  // 1 月最长一次在 1 月 24 日: the day, where it names one
  const periods = periodsIn(first, today, 'future')
  const wide = periods.some(({ of }) => of === 'day') ? periods.filter(({ of }) => of !== 'day') : []
  const said = subjectIn(
    wide.reduceRight((rest, { at, end }) => rest.slice(0, at) + rest.slice(end), first),
    today,
  )
  const isLeftOpen = /哪[天堂次节个]|什么时候/.test(question) || (!own && /那|这/.test(text))
  // 那个慢跑: the answer names its day.
  const isDated = /的/.test(own) || !own
  return (isLeftOpen && said) || (!isDated && said.includes('的') && said) || own
}

const OF_RUN = /配速|心率|多快/
/** 心率呢, 跑完要多久: of the session that was talked of rather than in general */
function isOfSession(whole: string, text: string): boolean {
  const [together] = scriptsMeant(whole)
  const [alone] = scriptsMeant(text)
  const isPlanned = together?.of.tells?.startsWith('planned')
  if (alone?.of.tells?.startsWith('planned')) return true
  // 配速按多少跑, after 明天跑几公里, asks of no race.
  const ofRun = (OF_RUN.test(text) || /歇多久|中间/.test(text)) && !/赛|马|目标/.test(text)
  const least = ofRun ? 0.3 : Math.max(0.5, alone?.likelihood ?? 0)
  return Boolean(isPlanned) && (together!.of === alone?.of || together!.likelihood > least)
}

/** As one wish: a space would part it. */
const joined = (text: string) =>
  text
    .split(/\s+/)
    .reduce((before, part) => before + (changeAsked(before) && changeAsked(part) ? AND : '') + part)

const ASKS_WHETHER =
  /能(歇|休息|不跑)吗?|[行可能]以?[不吗么]?行?|[早晚]上|[中下]午|有空|没空|怎么样|[呢吗嘛吧啊呀那也？?\s]/g

/** 那周日呢, after 下周哪天有空 */
const ofSameWeek = (day: string, question: string) =>
  day.startsWith('周') && /下个?周/.test(question) ? `下${day}` : day

/** As a whole; null where it is about something else, or says all by itself */
export function wishInFull(said: string, before: Before, today: DateKey): string | null {
  // 周六吧还是
  // 长跑要不要减 asks, and wants no draft.
  if (/要不要|用不用|需不需要/.test(said)) return null
  const text = inDigits(said).replace(/(?<=.)(吧|呢)?还是$/, '吧')
  const { question, does, isDone } = before
  const wants = changeAsked(text)
  const subject = subjectOf(before, text, today)
  const own = subjectIn(without(text), today)
  const isWish = does !== null && does !== 'keep' && does !== 'make'
  // 周五行不, after 哪天晚上没课
  const [asksDay] = periodsIn(text, today, 'future')
  if (!isWish && asksDay && !withoutPeriods(text, today).replaceAll(ASKS_WHETHER, '')) {
    // 周日呢 after 再往后呢 names another day than that.
    const isOfNext = /(往后|后面|下一?[个次堂节])呢?$/.test(question)
    const named = ofSameWeek(text.slice(asksDay.at, asksDay.end), question)
    return isOfNext ? text : inFull(`${named}呢`, before, today)
  }
  // 下周只能跑三天, and then 周二周四周日行不
  const isOnlyDays = asksDay && !withoutPeriods(text, today).replaceAll(ASKS_WHETHER, '')
  if (does === 'only' && !isDone && isOnlyDays)
    return `${question.match(/[这下]个?周/g)?.at(-1) ?? (/一周|每个?周|以后/.test(question) ? '以后' : '')}只能${text.slice(asksDay.at).replaceAll(ASKS_WHETHER, '')}跑`
  // 周五那节也这么改
  if (isWish && own && subject && ALSO_SO.test(text) && does !== 'move' && does !== 'swap') {
    const wish = wishAlone(question, today)
    return `${isDone ? '' : `${subject}${wish}${AND}`}${own}${wish}`
  }
  if (isWish && !isDone && /^(那|还是|就)?(算了|不用了|当我没说|不要了)[吧啊啦]*$/.test(text))
    return '算了不改了'
  // 下周想跑四天, and then 歇周一周三周五
  if (does === 'only' && !isDone && asksDay && /^(那|就)*(歇|休息?|空|不跑)/.test(text))
    return `把${periodsIn(text, today, 'future')
      .map(({ at, end }) => ofSameWeek(text.slice(at, end), question))
      .join('和')}的课删掉`
  // 后天不想做力量, and then 那跑步呢
  const [dayBefore, kindBefore] = subject.split('的')
  if (does === 'free' && kindBefore === '力量' && !own && /跑/.test(text))
    return `${dayBefore}${without(text)}`
  // 少跑点吧, and then 还是不跑了
  if (
    isWish &&
    !isDone &&
    does !== 'free' &&
    does !== 'add' &&
    subject &&
    !own &&
    GIVES_UP.test(without(text))
  )
    return `把${subject}删掉`
  // 元旦跑不跑, and then 不想跑
  if (
    !isWish &&
    subject &&
    !own &&
    /^我?(能不能|可不可以|能|可以|就)?不想?[去跑练做]了?[行吗吧啊？?]*$/.test(without(text))
  )
    return `${subject}不跑了`
  // 那周四原来的呢, where the session goes there: what has become of it is no wish.
  const target = question.match(WHERE_TO)?.join() ?? ''
  const isShifted = /提前|推迟|往[前后]/.test(question)
  const asksOfPlace =
    /怎么办|呢/.test(text) && /的/.test(text) && own && (isShifted || target.includes(own.split('的')[0]!))
  if (does === 'move' && asksOfPlace) return null
  // 以后长跑都放周六, and then 力量也放周六
  const [kindAlso] = KIND.exec(text) ?? []
  if (
    does === 'move' &&
    kindAlso &&
    !subject.includes(kindAlso) &&
    /也/.test(text) &&
    /都|以后|固定|每周/.test(question)
  )
    return without(text).replace('也', '都')
  if (isWish && !isDone) {
    // 还是 16 吧，比赛快了: the rest only says why.
    const parts = text.split(/[\s，,。]+/)
    // 18 也多，15 吧
    const amount = parts.filter((part) => /\d|半个?小时/.test(part)).at(-1)
    // 挪到后天吧，腿有点木
    const place = parts.find((part) => MOVES.test(part) && periodsIn(part, today, 'future').length > 0)
    // 不想早起，那就周五吧; 太挤了，周六吧
    const isChosen = (part: string) =>
      CHOOSES.test(part) ||
      (periodsIn(part, today, 'future').length > 0 &&
        !withoutPeriods(part, today).replaceAll(ASKS_WHETHER, ''))
    const last = parts.length > 1 ? parts.filter(isChosen).at(-1) : undefined
    const isNamed = own.includes('的') && place !== undefined && own !== subjectIn(without(place), today)
    const whole =
      corrected(text, before, today) ??
      (place && !isNamed ? corrected(place, before, today) : null) ??
      (last ? corrected(last, before, today) : null) ??
      (amount && !(does === 'free' && wants === 'add') ? corrected(amount, before, today) : null)
    if (whole) return whole
  }
  // 周五照旧: only that one of several
  const dayOf = (subject: string) => subject.split('的')[0]
  const wishes = joined(question).split(AND)
  const others = wishes.filter((wish) =>
    own.includes('的') ? dayOf(subjectIn(wish, today)) !== dayOf(own) : !wish.includes(own),
  )
  const isOneOfThem = others.length > 0 && others.length < wishes.length
  if (does === 'add' && /^(算了|不要了?|不加了?|不用了?|取消)/.test(text) && !/\d|还是|[改挪换放]/.test(text))
    return '算了，不要了'
  // 把周二那个取消, of a session that is only drafted
  const isOwn = !own || own.split('的')[0] === subject.split('的')[0]
  if (does === 'add' && wants === 'free' && isOwn) return '算了，不要了'
  const isKept = wants === 'keep' || /别|不用|留着|照旧|照常|还是(跑|练)/.test(text)
  if (isWish && own && isOneOfThem && isKept) return others.join(AND)
  // 下周的量减两成, and then 长距离别动
  const isOfSeveral = SIZES.includes(does) || does === 'ease' || does === 'free'
  if (isOfSeveral && !isDone && isKept && KIND.exec(own)?.[0] === own && own && !KIND.test(question))
    return `${question}${AND}${own}别动`
  // 请假周三到周五, and then 周五不用请了
  const [stretch] = lasting(question, today)
  const isInIt =
    stretch?.of === 'days' &&
    asksDay?.of === 'day' &&
    asksDay.from >= stretch.from &&
    asksDay.to <= stretch.to
  if (does === 'free' && !isDone && isInIt && (isKept || /还是|可以|能跑|回来|到家|有空/.test(text))) {
    // Who is back has all the days from then on.
    const isBack = /回来|到家/.test(text)
    const left = datesFrom(stretch.from, lengthOf(stretch)).filter((day) =>
      isBack ? day < asksDay.from : day !== asksDay.from,
    )
    return left.length ? `把${left.map(dateSaid).join('和')}的课删掉` : '算了不改了'
  }
  // 元旦三天在外地, and then 每天能跑半小时
  const most = AMOUNTS.at(-1)!.exec(text)?.[0]
  if (does === 'free' && !isDone && most && stretch && /能|可以|最多/.test(text)) {
    const until = stretch.to > stretch.from ? `到${dateSaid(stretch.to)}` : ''
    return `${dateSaid(stretch.from)}${until}每天最多跑${most}`
  }
  // 这两天都跑不了, and then 周一应该能跑了: what there is then
  if (does === 'free' && asksDay?.of === 'day' && /能跑|可以跑|有空|回来|到家/.test(text))
    return `${text.slice(asksDay.at, asksDay.end)}跑什么`
  // 周三和周五都换成骑车, and then 周五的不换
  const all = periodsIn(question, today, 'future').filter(({ of }) => of === 'day')
  const kept = all.find(({ from }) => asksDay?.of === 'day' && from === asksDay.from)
  if (REMAKES.includes(does) && !isDone && kept && all.length > 1 && (isKept || /不[换改动减]/.test(text)))
    return (question.slice(0, kept.at) + question.slice(kept.end)).replace(
      /[和、跟，\s]+(?=的|都|$)|^(把?)[和、跟]/,
      '$1',
    )
  // 空出周三和周四, 周三还是可以的
  const days = periodsIn(question, today, 'future').map(({ at, end }) => question.slice(at, end))
  const isOneDay = does === 'free' && days.length > 1 && days.includes(dayOf(own) ?? '')
  if (isOneDay && (isKept || /还是|可以|能跑/.test(text)))
    return `把${days.filter((day) => day !== dayOf(own)).join('和')}的课删掉`
  // 周二周四都改成骑车, and then 周四的骑一小时
  const isSized = wants === 'replace' || SIZES.includes(wants)
  if (
    isWish &&
    !isDone &&
    isSized &&
    wishes.length === 1 &&
    days.length > 1 &&
    own &&
    days.includes(dayOf(own)!)
  ) {
    const rest = withoutPeriods(text, today).replace(/^[那的课\s]+/, '')
    const mine = wants === 'replace' ? `${dayOf(own)}换成${rest.replace(/^[改换][成到为]?/, '')}` : text
    return `${joined(question.replace(dayOf(own)!, ''))}${AND}${joined(mine)}`
  }
  // 周二的改成 10 公里: of several wishes that one
  const mine = wishes.find((wish) => dayOf(subjectIn(wish, today)) === dayOf(own))
  if (isWish && !isDone && own && mine && (wishes.length > 1 || does === 'add')) {
    const [day] = periodsIn(text, today, 'future')
    const rest = day ? text.slice(0, day.at) + text.slice(day.end) : text
    const other = corrected(rest, { ...before, question: mine, does: changeAsked(mine) }, today)
    if (other) return wishes.map((wish) => (wish === mine ? other : wish)).join(AND)
  }
  if (wants === 'keep') return null
  // 2 号到家了，跑个 5 公里, after days were emptied: what goes is a card of its own.
  if (does === 'free' && wants === 'add' && own) return null
  // 那改成什么好, 减多少 wants no draft.
  if (isWish && /什么|多少|哪|怎么(?!办)/.test(text) && !/配速|心率/.test(text)) return null
  // 明天早上加个慢跑, and then 改到晚上吧
  const hour = HOURS.exec(text)?.[0]
  if (does === 'add' && !isDone && hour && !own && text.length < 10)
    return HOURS.test(question) ? question.replace(HOURS, hour) : `${question}，${hour}跑`
  if (isWish && HOURS.test(text) && !own && (wants === 'time' || text.length < 10))
    return `${subject || '这节课'}改到${HOURS.exec(text)![0]}`
  const isLess = TOO_MUCH.test(text)
  const isSize = isLess || TOO_LITTLE.test(text)
  if (isWish && !isDone && !own) {
    const strides = /\d+\s*(?:组|个|次|[×xX*])\s*1?\d0\s*米/.exec(text)?.[0]
    // 减到三组, and then 配速也慢点
    if (REFINED.includes(does) && /慢一?[点些]|太快/.test(text))
      return /\d分(?!钟)/.test(question) ? paced(question, true) : `${question}${THEN}配速慢10秒`
    const warmup = WARMUP_MORE.exec(text)?.[0]
    if (does === 'add' && warmup && !WARMUP_MORE.test(question)) return `${question}${warmup}`
    if (does === 'add' && strides) return `${question}加${strides}冲刺`
    if (does === 'add' && /冲刺|加速|大步/.test(text)) return `${question}加4组100米冲刺`
    const isTooFast = /太快|慢一?[点些]/.test(text)
    if (does === 'add' && (isTooFast || /太慢|快一?[点些]/.test(text))) return paced(question, isTooFast)
    const isMeasured = does === 'add' || (does === 'replace' && /\d(公里|分钟)/.test(question))
    if (isMeasured && isSize && !/\d/.test(text)) return scaled(before, isLess)
    const size = isSize && !/\d|[一两三]组/.test(text) ? (isLess ? '短一点' : '长一点') : without(text)
    const isSized = isSize || SIZES.includes(wants) || wants === 'ease'
    if (isSized && REFINED.includes(does)) return `${question}${THEN}${size}`
  }
  // 配速多少, after 周四的间歇: of that day's, not of every one
  const asked = subject.includes('的') && OF_RUN.test(text) ? `${subject.split('的')[0]}的课` : subject
  const whole = !own && subject ? `${asked}${without(text)}` : null
  // Of what was replaced nothing is worth telling any more.
  const isThere = does !== 'free'
  if (whole && isThere && !wants && isOfSession(whole, text)) return whole
  // 改成 14 吧, after 明天是 28 公里
  const [, km] = /(?:改成?|就跑|只跑|跑)(\d+)(?:公里)?[吧行就好了\s]*$/.exec(text) ?? []
  if (!isWish && km && subject && !own) return `${subject}改成${km}公里`
  if (!wants || wants === 'make' || wants === 'goal' || wants === 'enter' || wants === 'race') return null
  // 帮我空一天出来 leaves open which.
  if (!own && wants !== 'move' && /[一两二三\d][天次]/.test(text)) return isWish ? null : without(text)
  if (!own) return subject ? `${subject}${without(text)}` : null
  // 那周一歇了 says all of it.
  if (!isWish && own.split('的')[0] !== KIND.exec(own)?.[0]) return without(text)
  // 周五的也删了: the draft before it holds, too.
  const holds =
    isWish && !isDone && does !== 'open' && subject && own !== subject && !/算了|不要刚才|重新/.test(text)
  // 从下周起周二都歇, and then 周三也歇: as long as that
  const [lasts = ''] = (does === 'free' && /以后|往后|今后|从[^，。]{1,5}(起|开始)/.exec(question)) || []
  return holds ? `${joined(question)}${AND}${lasts}${joined(without(text))}` : null
}
