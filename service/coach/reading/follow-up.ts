import { addMonths, daysBetween, mondayOf, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { lengthOf, periodsIn, type Period } from '../../figures/periods.ts'

/** What goes on from the question before it, in full */

export const OPENING =
  /^(那么?(?!年|个|会|时|次|天|阵|段|场|双|条|周|一)|算了[，,\s]*还是|还是|然后|还有|哦+|噢+|嗯+|好的?(?!在?哪)|行|所以|对了|另外|哎|诶)[，,。\s]*/
const PARTICLES =
  /[\s，,。？?！!～~]|多少|呢|吗|啊|呀|吧|嘛|的话?|是|那|也|又|场|次|个|我|他|她|怎么样|如何|换成?|改成?/g

/** What one question may have in the place of another's: a distance, a sport, a kind of run */
const SLOTS: readonly RegExp[] = [
  /半马|全马|马拉松|(?<!\d)(\d+(?:\.\d+)?)公里(?!以)|\d{3,5}米/,
  /骑车|骑行|游泳|力量|跑步/,
  /间歇|长距离|长跑|节奏跑|轻松跑|恢复跑|比赛/,
  /最大心率|静息(?:心率)?|阈值心率|阈值配速|配速|心率|爬升|步频|跑量|次数|体重|身高|跑力/,
]

const COMPARES = /^[跟和与比]|相比|对比|比[起呢]?/

/** 那会儿 is when the last answer was about. */
export const BACK_THEN = /那年|那个月|那会儿?|那时候?|当时|那阵子?|那段时间/

const withoutSlots = (text: string) => SLOTS.reduce((rest, slot) => rest.replace(slot, ''), text)

/** 前一个月 and 后一年: beside the time that was talked of */
const NEXT_TO =
  /(再?往?)(?<side>前|后)面?那?一个?(?<unit>月|年|周|天)|再往?(?<further>前|后)面?(?!一?[次场回趟])/

export function besideIt(given: string, then: Period | undefined, today: DateKey): string {
  // 再上一周 is the one before that.
  const further = given
    .replace(/再往?上面?那?一?(?=个?[周月年])/, '再前一')
    // 再前面 7 天 is as long as what was talked of.
    .replace(/再往?(?=前面?那?[\d两二三四五六七八九十]+个?[天周月])/, '')
  const text = then?.of === 'day' ? further.replace(/隔天|第二天/, '后一天') : further
  const { side, further: furtherSide, unit } = NEXT_TO.exec(text)?.groups ?? {}
  if (!then || !(side ?? furtherSide)) return text
  const isBefore = (side ?? furtherSide) === '前'
  // 前一周呢 after one day's run is the week before that day's.
  if (then.of === 'day' && unit === '周')
    return text.replace(NEXT_TO, `${shiftDateKey(mondayOf(then.from), isBefore ? -7 : 7)}那周`)
  const { from } = then
  const month = addMonths(from.slice(0, 7), isBefore ? -1 : 1)
  const length = lengthOf(then)
  const names: Partial<Record<Period['of'], string>> = {
    year: `${Number(from.slice(0, 4)) + (isBefore ? -1 : 1)}年`,
    month: `${month.slice(0, 4)}年${Number(month.slice(5))}月`,
    day: shiftDateKey(from, isBefore ? -1 : 1),
  }
  const weeks = daysBetween(shiftDateKey(from, isBefore ? -length : length), mondayOf(today)) / 7
  const monday = mondayOf(shiftDateKey(from, isBefore ? -length : length))
  const week = weeks > 2 ? `${monday}那周` : weeks > 0 ? `${'上'.repeat(weeks)}周` : '这周'
  const name = names[then.of] ?? week
  return text.replace(NEXT_TO, name)
}

function swapped(text: string, before: string, today: DateKey): string {
  let whole = before
  const [time] = periodsIn(text, today)
  if (time) {
    const named = text.slice(time.at, time.end)
    // 挪到周五，还是周六吧: where it goes, not where it stands
    const old = periodsIn(before, today).at(/[挪换改移调推][到成]/.test(before) ? -1 : 0)
    whole = old ? whole.slice(0, old.at) + named + whole.slice(old.end) : named + whole
  }
  // 10 公里 42 分，能换算全马多少: what is asked for stands last.
  for (const slot of SLOTS) {
    const [own] = slot.exec(text) ?? []
    if (!own) continue
    // 心率呢 after 阈值配速
    const [threshold] = /^(配速|心率)$/.test(own) ? (/阈值?(配速|心率)/.exec(whole) ?? []) : []
    if (threshold) return whole.replace(threshold, `阈值${own}`)
    const told = [...whole.matchAll(new RegExp(slot, 'g'))].at(-1)
    whole = told
      ? whole.slice(0, told.index) + own + whole.slice(told.index + told[0].length)
      : `${own} ${whole}`
  }
  return whole
}

export interface Before {
  /** The question that is talked of */
  question: string | null
  answer: string
}

export function inFull(text: string, { question: before, answer }: Before, today: DateKey): string {
  if (!before) return text
  if (BACK_THEN.test(text)) {
    const [then] = periodsIn(
      answer.replaceAll(/(?<=\d) (?=\p{Script=Han})|(?<=\p{Script=Han}) (?=\d)/gu, ''),
      today,
    ).filter(({ to }) => to < today)
    if (then) {
      const { from, of } = then
      const isOfRun = of === 'day' && /配速|心率|用时|多快|爬升|几点/.test(text)
      const month = text.includes('那年') || of === 'year' ? '' : `${Number(from.slice(5, 7))}月`
      const [race = ''] = SLOTS[0]!.exec(before) ?? []
      const whole = text.replace(BACK_THEN, isOfRun ? from + race : `${from.slice(0, 4)}年${month}`)
      return /[跑练骑游]|配速|心率|爬升/.test(whole) ? whole : whole.replace(/多少|几/, '跑了$&')
    }
  }
  // 周六不行，换成周日: of the days just named another one
  const [, no, instead] =
    /(周.)(?:不行|不可以|没空|有事)[\s，,]*(?:那|就|还是)?(?:[换改挪][成到]?)?(周.)/.exec(text) ?? []
  if (no && instead && before.includes(no)) return before.replace(no, instead)

  // 碳板呢: the same of another thing; a space would part it into two questions.
  const [, thing] = /^(?:那么?)?(\p{Script=Han}{1,4})呢[？?]*$/u.exec(text) ?? []
  if (thing && !periodsIn(text, today).length && withoutSlots(thing) === thing && !/怎么|什么|哪/.test(thing))
    return `${before.replace(/[？?\s]+$/, '')}${thing}`

  // 20 公里吧: as much of what was just talked of
  if (/^(那|就)?\d+(公里|组|分钟)(吧|行吗|可以吗)/.test(text)) return `${before} 改成${text}`
  const asked = besideIt(text.replace(OPENING, ''), periodsIn(before, today)[0], today)
  const times = periodsIn(asked, today)
  const withoutTimes = times.reduceRight((rest, { at, end }) => rest.slice(0, at) + rest.slice(end), asked)
  const isCompared = COMPARES.test(asked) && times.length > 0
  const isMean = /平均/.test(asked) && !before.includes('平均')
  const rest = withoutSlots(withoutTimes).replace('平均', '').replaceAll(PARTICLES, '')
  const hasSlot = times.length > 0 || withoutSlots(withoutTimes) !== withoutTimes
  // 这周平均呢 after last night's sleep
  if (!rest && hasSlot && !isCompared) return (isMean ? '平均' : '') + swapped(asked, before, today)
  return `${before} ${asked}`
}
