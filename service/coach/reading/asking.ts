import type { DateKey } from '../../../src/lib/time.ts'
import { periodsIn, withoutPeriods } from '../../figures/periods.ts'
import { knowsNoKind } from './figure-parts.ts'
import { turnsMeant } from './figure-wording.ts'
import { BACK_THEN, OPENING } from './follow-up.ts'

/** What of a text asks for a figure, and what only stands beside it */

const NOTHING =
  /[\s，,。？?！!～~、]|呢|吗|啊|呀|吧|嘛|的话?|那|也|又|还有|次|个|我|自己|是|多少|怎么样|如何|换成?|改成?|现在|看看|说说|一下|具体|分别|各|只算|只看|光算|光看|单看|单算|什么|啥|几/g
/** What can stand for a part of a figure */
const PARTS =
  /半马|全马|马拉松|一公里|\d+(\.\d+)?(公里|米)|骑车|骑行|游泳|力量|跑步|间歇|长距离|长跑|节奏跑|轻松跑|慢跑|恢复跑|比赛|越野|强度课?|坡跑|最大心率|平均心率|平均配速|配速|心率|心跳|爬升|步频|跑量|里程|公里数?|时长|用时|时间|热量|卡路里|大卡|消耗|早上|晚上|夜跑|晨跑|跑步机|平均/g

/** What is said besides a time and the parts of a figure */
export const wordsLeft = (rest: string): string =>
  rest.replace(BACK_THEN, '').replaceAll(PARTS, '').replaceAll(NOTHING, '')

const ASKS =
  /[吗呢几哪啥咋谁差]|[不没][?？]*$|多[少久远长快高大]|什么|怎么|如何|是不是|有没有|([\p{Script=Han}])[不没]\1|最([好快长远久]|多(?![\d一两三四五六七八九十]))|看看|统计|列|还是/u
/** 拿心率说话, 不是公里是时间: how the question is meant */
const TELLS_HOW = /^(看|拿|按|用|就(?!想|是想)|不是|是|算上?|不算|只)|都?算(上|进去)?$/
const COMPARES = /比(?!赛)|[跟和与]|哪|差/
const SHORT = 4

const partsOf = (text: string) =>
  text.split(/[，,。！!？?；;\n]+|(?<=\p{Script=Han})\s+(?=\p{Script=Han})/u).filter(Boolean)

/** 我想看看够没, 队里要统计 say what for. */
const SAYS_WHY = /^我?(就|也)?想(看|跟|发|给|让|要|知道)|要(统计|填|报|用|看|发)/
const isAsking = (part: string) => ASKS.test(part.replaceAll(/[没不]怎么/g, '')) && !SAYS_WHY.test(part)

const NAMES_FIGURE =
  /[多少几哪最够差比跑练赛骑游歇]|[快慢高低长远]|什么时候|啥|为什么|强度|配速|心率|爬升|[次组公里米秒分]|pb|成绩|纪录|平均/i

/** 上周跑了几次 有没有强度: both of them, where each asks for a figure */
export function twoAsked(text: string, today: DateKey): [string, string] | null {
  // 列一下 says how the first is to be told.
  const [first, second, ...more] = partsOf(text).filter(
    (part) => isAsking(part) && !/^(给我|帮我|我)?(列|看|说|算|统计)(一?下|看|个表)?(吧|呗|啊)?$/.test(part),
  )
  // 三年前要多久 现在要多久 is one question.
  if (!first || !second || more.length || second.startsWith('现在') || knowsNoKind(second)) return null
  // 公里数呢 哪周多 only says first of what.
  if (/^.{1,5}呢$/.test(first) && !periodsIn(first, today).length) return null
  // 分别多远 多快
  if (/分别|各/.test(first) && second.length < SHORT) return null
  // 是不是去旅游了 asks for none, whatever it is like.
  const isFigure = (part: string) =>
    turnsMeant(withoutPeriods(part, today))[0]!.of !== 'none' &&
    (NAMES_FIGURE.test(part) || !wordsLeft(withoutPeriods(part, today)))
  return isFigure(first) && (isFigure(second) || second.endsWith('呢')) ? [first, second] : null
}

/** 一月份那个半马 去年跑了多久: it only says of what */
function isTopic(part: string, today: DateKey): boolean {
  const rest = withoutPeriods(part, today)
  return (
    /[马跑赛骑泳]|间歇|距离|力量|公里/.test(rest) &&
    !wordsLeft(rest.replaceAll(/^就|上一?[次场]|最近一?[次场]/g, ''))
  )
}

/** 跑了多少公里了 从 11 月 1 号算起 */
const isOnlyTime = (part: string, today: DateKey): boolean =>
  periodsIn(part, today).some(({ from }) => from <= today) &&
  !withoutPeriods(part, today).replaceAll(/从|算?起|开始|的|那[次场天]|就|说的是|我/g, '')

/** 我 10 公里最快多少 想跟他吹一下: what only stands beside the question has no say in it. */
export function askingIn(text: string, today: DateKey): string {
  const parts = partsOf(text)
  const first = parts.findIndex(isAsking)
  if (parts.length < 2 || first < 0) return text
  const hasTime = (part: string) => periodsIn(part, today).length > 0
  const asking = parts.filter(isAsking)
  const isWhole = !asking.some(hasTime) || asking.some((part) => COMPARES.test(part))
  const isAhead = (part: string) => periodsIn(part, today).some(({ from }) => from > today)
  return parts
    .filter((part, place) => {
      if (isAsking(part)) return asking.length === 1 || !isAhead(part)
      if (isTopic(part, today)) return true
      if (place < first) return isWhole && !/^今天|^明天/.test(part)
      return TELLS_HOW.test(part) || part.length <= SHORT || (isWhole && isOnlyTime(part, today))
    })
    .join(' ')
}

/** 才这么点？上周呢: what is only said to the last answer asks for nothing. */
export function askedNext(text: string, today: DateKey): string {
  const parts = partsOf(text)
  const asking = parts.filter(isAsking)
  if (!asking.length || asking.length === parts.length) return text
  const hasTime = (part: string) => periodsIn(part, today).length > 0
  const isOpen = !asking.some(hasTime)
  return parts.filter((part) => isAsking(part) || TELLS_HOW.test(part) || (isOpen && hasTime(part))).join(' ')
}

/** 跑量我已经不低了呀 asks for nothing. */
export const isStatement = (text: string, today: DateKey): boolean =>
  !partsOf(text).some(isAsking) &&
  !/[?？]|^我?(上一?次|最近一次|第一次)|没有$|吧我?$|说一?[遍下]|报一?[遍下]|成绩$|PB$|干嘛|给我|记录|数据|比(?!赛)|[加差列再]|算上|第/.test(
    text,
  ) &&
  wordsLeft(withoutPeriods(text.replace(OPENING, ''), today)).length > 2

const HAS_AMOUNT = /\d|[一二两三四五六七八九十百半]+(公里|分|秒|组|次|天|周|年|岁|个月|小时)/
/** 我一周才 40, 我以前跑过 30 公里: a figure that he tells, and none that he asks for */
export const tellsFigure = (text: string): boolean =>
  HAS_AMOUNT.test(text) && !partsOf(text).some(isAsking) && !/[?？]|给我|记录|数据|成绩$/.test(text)

/** 下次再长两公里行不行 wants advice, whatever it follows. */
export function wantsNoFigure(text: string, today: DateKey): boolean {
  const [likeliest] = turnsMeant(withoutPeriods(askedNext(text, today), today).replace(OPENING, ''))
  return (likeliest?.of === 'none' && likeliest.likelihood > 0.5) || isStatement(text, today)
}
