import { addMonths, daysBetween, mondayOf, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { lengthOf, periodsIn, type Period } from '../../figures/periods.ts'

/** A question that goes on from the one before it, in full */

const OPENING = /^(那么?|算了[，,\s]*还是|还是|然后|还有|哦+|噢+|嗯+|好的?|行|所以|对了|另外|哎|诶)[，,。\s]*/
const PARTICLES =
  /[\s，,。？?！!～~]|呢|吗|啊|呀|吧|嘛|的话?|是|那|也|又|场|次|个|我|他|她|怎么样|如何|换成?|改成?/g

/** What one question may have in the place of another's: a distance, a sport, a kind of run */
const SLOTS: readonly RegExp[] = [
  /半马|全马|马拉松|(?<!\d)(\d+(?:\.\d+)?)公里(?!以)|\d{3,5}米/,
  /骑车|骑行|游泳|力量|跑步/,
  /间歇|长距离|长跑|节奏跑|轻松跑|恢复跑|比赛/,
  /最大心率|静息心率|阈值心率|阈值配速|配速|心率|爬升|步频|跑量|次数|体重/,
]

/** It only makes sense after something else. */
const LEANS =
  /^(什么时候|哪[天年次个场]|(在哪|哪里).{0,3}$|谁(来|去|参加)|几天(能|会|才|就)?.{0,2}(好|退|恢复)|几个人|提前(多久|几)|怎么(保护|预防|避免)|不想跑(那么|这么|太)|几点|几号|多久|多少|几[次个组公]|[跑骑练游]多[久远少]|跑了(多久|多少|几)|(平均)?(配速|心率|速度|用时|时间)(多少|怎么样|高|呢|是)|为什么.|怎么(练|跑|办|弄|减|吃|调|改|安排)?[?？]*$|还能|还要|还可以|可以吗?[?？]*$|可以(跑|练|骑|游|走|吃)|能不能(跑|练)?[?？]*$|能[跑练骑]|行吗|有用吗|需要多久|要多久|要不要(跑|练|停|补|休息)?[?？]*$|要(停|休息|补|看医生)|[跟和比与]|比|应该|我(要|该|能|应该|可以|需要)|换一?个|再[减加少多短长]|改?[短长轻]一?点|[少多][跑做练].{0,3}[组公]|(要|用|需要)?(不要|不用)?(去|看)(医院|医生)|会(不会)?自己好|怎么治|要?拍片|太[难累多长重快]|不想[跑去练]了?[。！!]*$|.{1,6}呢[?？]*$|平均|一共|总共|换[成到]|改[成到]|挪|放|也|它|他|她|这个(?![月周季])|那个(?![月周季])|那[次场天]|第[一二三]|最[长快多后]|严重|会不会|大概|具体|每[组次天周])/
const COMPARES = /^[跟和与比]|相比|对比|比[起呢]?/
const LONGEST_LEANING = 16

/** 那会儿 is when the last answer was about. */
const BACK_THEN = /那年|那个月|那会儿?|那时候?|当时|那阵子?|那段时间/

const withoutSlots = (text: string) => SLOTS.reduce((rest, slot) => rest.replace(slot, ''), text)

/** 前一个月 and 后一年: beside the time that was talked of */
const NEXT_TO = /(再?往?)(?<side>前|后)一个?(月|年|周|天)|再往?(?<further>前|后)面?/

function besideIt(text: string, before: string, today: DateKey): string {
  const { side, further } = NEXT_TO.exec(text)?.groups ?? {}
  const [then] = periodsIn(before, today)
  if (!then || !(side ?? further)) return text
  const isBefore = (side ?? further) === '前'
  const { from } = then
  const month = addMonths(from.slice(0, 7), isBefore ? -1 : 1)
  const length = lengthOf(then)
  const names: Partial<Record<Period['of'], string>> = {
    year: `${Number(from.slice(0, 4)) + (isBefore ? -1 : 1)}年`,
    month: `${month.slice(0, 4)}年${Number(month.slice(5))}月`,
    day: shiftDateKey(from, isBefore ? -1 : 1),
  }
  const weeks = daysBetween(shiftDateKey(from, isBefore ? -length : length), mondayOf(today)) / 7
  const name = names[then.of] ?? (weeks > 0 ? `${'上'.repeat(weeks)}周` : '这周')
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
  for (const slot of SLOTS) {
    const [own] = slot.exec(text) ?? []
    if (!own) continue
    whole = slot.test(whole) ? whole.replace(slot, own) : `${own} ${whole}`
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

  // 20 公里吧: as much of what was just talked of
  if (/^(那|就)?\d+(公里|组|分钟)(吧|行吗|可以吗)/.test(text)) return `${before} 改成${text}`
  const asked = besideIt(text.replace(OPENING, ''), before, today)
  const times = periodsIn(asked, today)
  const withoutTimes = times.reduceRight((rest, { at, end }) => rest.slice(0, at) + rest.slice(end), asked)
  const isCompared = COMPARES.test(asked) && times.length > 0
  const rest = withoutSlots(withoutTimes).replaceAll(PARTICLES, '')
  const hasSlot = times.length > 0 || withoutSlots(withoutTimes) !== withoutTimes
  if (!rest && hasSlot && !isCompared) return swapped(asked, before, today)
  const leans = asked.length <= LONGEST_LEANING && LEANS.test(asked)
  return leans || isCompared ? `${before} ${asked}` : text
}
