import { addMonths, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { lengthOf, type Period } from '../../figures/periods.ts'
import { numberIn } from '../../figures/words.ts'
import { ALL_RUNS, DAYS_IN, type FigureAsked, type Turn } from './figure-asked.ts'
import { OF_WEEKS } from './figure-wording.ts'

/** What follows a figure and puts another one beside it */

/** What the new words say, and what stood before them */
export interface Talk {
  /** Without its times */
  text: string
  /** What it wants done, where it says so */
  turn: Turn | null
  /** Nothing but that, a time or a measure */
  isBare: boolean
  parts: Partial<FigureAsked>
  periods: Period[]
  /** The figure that it goes on from; for another time the whole, not the one run singled out of it */
  before: FigureAsked
  whole: FigureAsked
  /** The time that was talked of last, and the one before that */
  time: Period | undefined
  former: Period | null
  /** The day or the time that the answer named */
  told: Period | undefined
  today: DateKey
}

/** Of a time, and of no single run */
export const AMOUNTS: readonly Turn[] = ['sum', 'count', 'each', 'compare', 'top']

interface Beside extends Talk {
  /** The time that was talked of and the one named now, else the last two that were talked of */
  both: Period[] | null
  /** 比上个月呢 */
  isCompared: boolean
}

interface Rule {
  /** What was asked before */
  after?: readonly Turn[]
  /** What the new words want done */
  turn?: readonly Turn[]
  says?: RegExp
  /** How many times the new words name */
  times?: 0 | 1
  when?: (talk: Beside) => unknown
  /** What becomes other than it was; the text is the new one */
  to: (talk: Beside) => Partial<FigureAsked>
}

const EVER: Period = { from: '2000-01-01', to: '2999-12-31', name: 'PB', of: 'days' }

const same = () => ({})
/** In January this year says little beside the last. */
const isMostlyOver = (time: Period, today: DateKey) =>
  shiftDateKey(time.from, Math.round(lengthOf(time) / 2)) <= today

/** The new words beside the old ones, which say of what */
const together = ({ text, before }: Beside) => ({ text: `${text} ${before.text}` })
const ofTold = ({ told }: Beside) => ({ periods: [told!] })
const isOfRace = ({ before }: Beside) => before.kind === 'race' || before.turn === 'race'
const toldOfDay = ({ told }: Beside) => told?.of === 'day'
/** A race beside another: its own telling knows which. */
const asRace = ({ whole, told, text }: Beside) => ({
  ...whole,
  turn: 'race' as const,
  periods: [told!],
  text: `比${text}`,
})

const UNIT_NAMES: Partial<Record<Period['of'], string>> = { week: '周', month: '月', year: '年' }

/** So many weeks, months or years on end, from the earliest that was talked of, but none that is still to come */
function talkedOf({ text, time, former, today }: Beside): Period {
  const unit = UNIT_NAMES[time!.of]!
  const count = numberIn(/([一二三四五六七八九十]|\d)(?=个?[周月年])/.exec(text)?.[1])
  const moved = (day: DateKey, by: number) =>
    unit === '周'
      ? shiftDateKey(day, 7 * by)
      : `${addMonths(day.slice(0, 7), unit === '月' ? by : 12 * by)}-01`
  const first = former && former.of === time!.of && former.from < time!.from ? former.from : time!.from
  let from = first
  while (moved(from, count - 1) > today) from = moved(from, -1)
  return {
    from,
    to: shiftDateKey(moved(from, count), -1),
    name: `这${count}${unit === '月' ? '个' : ''}${unit}`,
    of: 'days',
  }
}

/** The first that fits holds. */
const RULES: readonly Rule[] = [
  // 比第一公里快不 after the last kilometre
  {
    after: ['splits'],
    says: /比(第.{1,2}公里|前面|之前|开头|平均|全程)/,
    times: 0,
    when: ({ before, text }) => /比第/.test(text) || /最后一?公里/.test(before.text),
    to: ({ text, before }) => ({ text: `${before.text} ${text}` }),
  },
  // 怎么差这么多 after two weeks
  {
    turn: ['why', 'compare'],
    says: /^(怎么|为什么).*差/,
    times: 0,
    when: ({ both }) => both,
    to: ({ both }) => ({ turn: 'why', periods: both! }),
  },
  // 差多少 after its last kilometres, and then its first
  {
    after: ['splits'],
    says: /^(那|前后|两[段头])*(差|[快慢]了?)多少/,
    times: 0,
    when: ({ told, before }) => told && /\d公里/.test(before.text),
    to: (talk) => ({ ...ofTold(talk), isMain: true, text: `前后 ${talk.before.text}` }),
  },
  // 主要多在哪个月 after two years
  {
    after: ['compare'],
    says: /[多少差]在哪一?个?月/,
    times: 0,
    when: ({ before }) => before.periods.length === 2,
    to: ({ before }) => ({ turn: 'compare', periods: before.periods }),
  },
  // 哪个月最多 after two years: a month of the later one
  {
    after: ['compare'],
    turn: ['top'],
    times: 0,
    when: ({ parts, before }) =>
      parts.unit && before.periods.length === 2 && lengthOf(before.periods[0]!) > 1.5 * DAYS_IN[parts.unit],
    to: ({ parts, before, today }) => ({
      ...parts,
      turn: 'top',
      periods: [...before.periods]
        .sort((a, b) => b.from.localeCompare(a.from))
        .filter((one, place) => place > 0 || isMostlyOver(one, today))
        .slice(0, 1),
    }),
  },
  // 为什么少了 after this year and then the last
  {
    after: ['sum', 'count'],
    turn: ['why'],
    times: 0,
    when: ({ both, text, today }) => both && /[多少]了/.test(text) && isMostlyOver(both[0]!, today),
    to: ({ both }) => ({ turn: 'why', periods: both! }),
  },
  // 最长一次几天 after how many days without a run
  { after: ['rest'], says: /最[长久]/, times: 0, to: ({ text }) => ({ text: `${text} 停跑` }) },
  // 心率都多少 of a session's repetitions
  {
    after: ['sets'],
    says: /都|每|各|分别/,
    times: 0,
    to: ({ parts, text }) => ({ measure: parts.measure ?? 'km', text: `每组 ${text}` }),
  },
  // 哪个快 after when one runs, 平时也这个点吗 after when it was
  { after: ['clock'], says: /[快慢]/, times: 0, to: () => ({ measure: 'pace' }) },
  {
    after: ['clock'],
    says: /平时|平常|一般|通常/,
    times: 0,
    to: () => ({ periods: [], isMain: false, isThis: false, text: '一般几点' }),
  },
  // 是比赛吗 after the fastest kilometre
  {
    says: /是(不是)?(在)?(比赛|训练|间歇)/,
    times: 0,
    when: toldOfDay,
    to: (talk) => ({ ...ALL_RUNS, ...ofTold(talk), turn: 'what', isMain: true }),
  },
  // 差多少 after 有没有哪个月跑过 300
  {
    after: ['count'],
    says: /^(还|那)?差/,
    times: 0,
    when: ({ before }) => OF_WEEKS.test(before.text),
    to: together,
  },
  // 哪次最早 after how often in the morning
  {
    says: /最[早晚]/,
    times: 0,
    when: ({ before }) => before.turn !== 'first',
    to: () => ({ turn: 'clock' }),
  },
  // 几天了 after the last race
  {
    after: ['race', 'last', 'best', 'most', 'first'],
    says: /^(到现在|距今|离现在|过去|有)?([几多少]+天|多久|几个月)了?/,
    times: 0,
    when: (talk) => toldOfDay(talk),
    to: (talk) => ({ ...ofTold(talk), turn: 'when' }),
  },
  // 跑量呢, 比赛呢 after how much better two years were
  {
    after: ['progress', 'compare'],
    times: 0,
    when: ({ parts, turn }) => (turn === null || turn === 'sum') && parts.kind === 'race' && !parts.km,
    to: () => ({ turn: 'compare', kind: null, km: null, measure: 'pace', text: '快了多少' }),
  },
  {
    after: ['progress'],
    times: 0,
    when: ({ parts, turn }) => (turn === null || turn === 'sum') && parts.measure === 'km',
    to: () => ({ turn: 'compare', kind: null, km: null, measure: 'km', text: '跑量多了多少' }),
  },
  // 第二次呢 after the first marathon
  {
    after: ['race', 'first', 'count'],
    says: /^(那|再)?第[二三四五六七八九2-9][次场个]/,
    times: 0,
    when: (talk) => isOfRace(talk),
    to: ({ text }) => ({ turn: 'race', isAll: false, text }),
  },
  // 最近一次是哪天 after how many bests
  {
    after: ['best'],
    says: /最近|上一?次|最后/,
    times: 0,
    when: ({ before }) => /[几多少]+[次回]/.test(before.text) && !before.seconds,
    to: () => ({ text: '最近一次PB', periods: [] }),
  },
  // 离 40 分差多少 after a best
  {
    after: ['best', 'race'],
    times: 0,
    when: ({ parts }) => parts.seconds,
    to: ({ parts, before }) => ({ turn: 'best', seconds: parts.seconds!, km: parts.km ?? before.km }),
  },
  // 那会儿多大 after a best
  { after: ['best'], says: /多大|[几少]岁/, times: 0, to: together },
  // 差几秒 after the second best
  { after: ['best'], says: /^[那还]?[差慢]/, times: 0, when: ({ before }) => before.rank > 1, to: same },
  // 现在还差多少 after the best of all times
  { after: ['best'], says: /^(那|我)?(现在|目前).*[差慢比]/, times: 0, to: together },
  // 那我是不是跑少了 after these months and the same of last year: the late ones beside those
  {
    turn: ['judge', 'compare', 'progress'],
    says: /是不是|[跑练]?[多少]了/,
    times: 0,
    when: ({ both, former, time, today }) => both && former!.to >= today && time!.to < today,
    to: ({ both }) => ({ turn: 'compare', periods: both! }),
  },
  // 差几秒 after the bests of two years
  { after: ['best'], says: /^差/, times: 0, when: ({ before }) => before.periods.length === 2, to: same },
  // 掉速了没 of a session's repetitions
  { after: ['sets'], says: /掉|崩|垮/, times: 0, to: same },
  // 比 11 月的远吗 after the longest run of December
  {
    after: ['most'],
    says: /比(?!赛)/,
    times: 1,
    when: ({ time }) => time,
    to: (talk) => ({ ...together(talk), turn: 'compare', periods: talk.both! }),
  },
  // 那算上今天 after two days together
  {
    after: ['sum'],
    says: /算上|加上/,
    times: 1,
    when: ({ before }) => before.periods.length > 1,
    to: ({ before, periods }) => ({ periods: [...before.periods, ...periods], text: '加起来' }),
  },
  // 是不是练少了 after two weeks beside one another: the later one
  {
    after: ['compare'],
    turn: ['judge'],
    times: 0,
    when: ({ before }) => before.periods.length === 2,
    to: ({ before, parts }) => ({
      ...parts,
      turn: 'judge',
      periods: [...before.periods].sort((a, b) => b.from.localeCompare(a.from)).slice(0, 1),
    }),
  },
  // 什么时候, 从哪天开始 after the longest time without a run
  {
    after: ['rest'],
    when: ({ turn, text }) => turn === 'when' || /从?哪天(开始|起)|哪(段|几天)/.test(text),
    to: ({ before }) => ({ text: `什么时候 ${before.text}` }),
  },
  // 为啥断的
  { after: ['rest'], turn: ['why'], when: ({ told }) => told, to: ofTold },
  // 几点啊 after the earliest run
  {
    after: ['clock'],
    turn: ['clock'],
    times: 0,
    when: ({ before }) => /最[早晚]/.test(before.text),
    to: together,
  },
  // 自己跑了几次 after how often with the team
  { after: ['mates'], says: /自己|一个人|独自/, times: 0, to: ({ text }) => ({ text: `一个人 ${text}` }) },
  // 晚上跑的快点不 after when one runs
  {
    after: ['clock'],
    times: 0,
    when: ({ parts }) => parts.measure === 'pace' || parts.measure === 'heart',
    to: ({ parts }) => parts,
  },
  // 哪次低 after the heart rates of two days
  {
    after: AMOUNTS,
    says: /^那?哪一?[次天个场]更?[高低快慢长短远多少]/,
    times: 0,
    when: ({ both }) => both?.every(({ of }) => of === 'day'),
    to: ({ both, before, text }) => ({
      turn: 'compare',
      measure: /[快慢]/.test(text) ? 'pace' : before.measure,
      isMain: false,
      periods: both!,
    }),
  },
  // 三周加起来 after one week and the ones before it
  {
    after: AMOUNTS,
    says: /([三四五六七八九十]|[3-9])个?[周月年].*(加|合|总|一共)/,
    times: 0,
    when: ({ time, text }) => time && text.includes(UNIT_NAMES[time.of] ?? '-'),
    to: (talk) => ({ turn: 'sum', isMain: false, periods: [talkedOf(talk)] }),
  },
  // 这两天加起来, the two that were just talked of
  {
    when: ({ former, time, periods, text }) =>
      former &&
      former.of === time?.of &&
      /[这两2]+[天周月年次].*(加|合|总|一共)/.test(`${periods[0]?.name ?? ''}${text}`),
    to: ({ former, time }) => ({ turn: 'sum', isMain: false, periods: [former!, time!], text: '加起来' }),
  },
  {
    says: /^(?!那).*(加起来|合计|总共|一共)/,
    times: 0,
    when: ({ both }) => both,
    to: ({ both }) => ({ turn: 'sum', periods: both! }),
  },
  // 2022 怎么那么少 after each year's kilometres is of that year alone.
  {
    turn: ['why'],
    times: 1,
    when: ({ both }) => both,
    to: ({ both, periods }) => ({ turn: 'why', periods: both![0]!.of === periods[0]!.of ? both! : periods }),
  },
  {
    after: ['top'],
    turn: ['why'],
    when: ({ told }) => told,
    to: (talk) => ({ ...ofTold(talk), turn: 'why' }),
  },
  // 哪几个月 after 有几个月不到 200
  {
    after: ['count'],
    says: /^哪(几|些)/,
    times: 0,
    when: ({ before }) => OF_WEEKS.test(before.text),
    to: together,
  },
  // 少了几次 after two months' counts
  {
    after: ['count'],
    says: /^[多少]了?[跑练]?了?几/,
    times: 0,
    when: ({ both }) => both,
    to: ({ both }) => ({ turn: 'compare', periods: both! }),
  },
  // 那还差多少 after how often round the earth
  {
    turn: ['compare', 'reach'],
    times: 0,
    when: ({ before }) => /地球|赤道|月球/.test(before.text),
    to: (talk) => ({ ...together(talk), turn: 'reach' }),
  },
  // 快多少 after two seasons beside one another, 百分之几 after how much more, 多几次 after kilometres
  { after: ['compare'], says: /^[快慢多少高低]了?多少/, times: 0, to: same },
  { after: ['compare'], says: /百分|几成/, times: 0, to: together },
  { after: ['compare'], turn: ['count'], times: 0, to: same },
  // 比 9 号那次 800 稳吗: two sessions of repetitions
  {
    after: ['sets'],
    says: /比|[跟和与]/,
    times: 1,
    to: ({ before, periods }) => ({ periods: [...before.periods, ...periods] }),
  },
  // 比上次快吗 after one of them
  {
    after: ['sets'],
    turn: ['former'],
    when: ({ told }) => told,
    to: (talk) => ({ ...ofTold(talk), measure: talk.parts.measure ?? talk.before.measure }),
  },
  // 差多少 after 还没进过 40 分钟, 第一个是哪年 after 几个破三
  {
    after: ['best'],
    turn: ['first', 'last', 'when', 'compare', 'faster', 'count', 'race'],
    times: 0,
    when: ({ before, parts }) => before.seconds && !parts.km,
    to: same,
  },
  // 差多少 to a round number
  { after: ['reach'], turn: ['compare', 'reach'], times: 0, to: together },
  // 跟前一年那场比呢 after a race's splits
  {
    says: /^(?=.*比(?!赛)).*(那[场次]|上一?[场次]|前一?[场次])/,
    when: (talk) => talk.before.kind === 'race' && toldOfDay(talk),
    to: asRace,
  },
  // 好在哪, 差几分钟 of two runs
  { after: ['faster'], says: /^[好快强赢]在?哪/, times: 0, to: () => ({ text: '心率' }) },
  { after: ['faster'], turn: ['faster', 'compare'], times: 0, to: together },
  // 快了没 after two months' paces, 差了多少 after two years' kilometres
  {
    turn: ['progress'],
    times: 0,
    when: ({ both, before }) => both && before.measure !== 'km',
    to: ({ both }) => ({ turn: 'compare', periods: both! }),
  },
  {
    after: AMOUNTS,
    turn: ['faster'],
    times: 0,
    when: ({ both, before }) => both && before.measure === 'km',
    to: ({ both }) => ({ turn: 'compare', periods: both! }),
  },
  // 哪年快 after two years' races
  {
    after: ['race'],
    turn: ['faster', 'compare'],
    times: 0,
    when: ({ both }) => both,
    to: (talk) => ({ ...together(talk), turn: 'faster', periods: talk.both! }),
  },
  // 比 PB 差多少 after a race
  { says: /pb|最好成绩|个人纪录|巅峰/i, when: (talk) => isOfRace(talk) && toldOfDay(talk), to: asRace },
  // 跟今年差多少 after a race of another year: the best of both
  {
    after: ['race'],
    turn: ['compare', 'former', 'faster'],
    times: 1,
    when: ({ time, before, periods }) => before.km && time?.of === 'year' && periods[0]!.of === 'year',
    to: ({ time, before, periods }) => ({ turn: 'best', km: before.km, periods: [time!, periods[0]!] }),
  },
  {
    after: ['race'],
    turn: ['compare', 'former'],
    to: ({ time, text }) => ({ periods: time ? [time] : [], text: `比${text}` }),
  },
  // 比去年最好的快多少 after a best of all times
  {
    after: ['best'],
    says: /比(?!赛)|差/,
    when: ({ before, periods }) => before.km && periods[0],
    to: ({ time, periods }) => ({ periods: [time ?? EVER, periods[0]!] }),
  },
  {
    after: ['best'],
    turn: ['faster', 'compare'],
    times: 0,
    when: ({ both }) => both,
    to: ({ both }) => ({ periods: both! }),
  },
  { after: ['best'], turn: ['faster', 'compare'], to: () => ({ turn: 'progress', periods: [] }) },
  {
    turn: ['former'],
    times: 0,
    when: toldOfDay,
    to: (talk) => ({
      ...talk.whole,
      ...talk.parts,
      ...ofTold(talk),
      turn: 'former',
      measure: talk.parts.measure ?? talk.before.measure,
      isAll: false,
      last: null,
      text: talk.text,
    }),
  },
  // 那公里数哪年多 after two years' races is of all runs.
  {
    when: ({ isCompared, both, before, parts }) =>
      isCompared && both && before.kind === 'race' && parts.measure === 'km' && !parts.kind,
    to: ({ both, parts }) => ({ ...parts, kind: null, km: null, turn: 'compare', periods: both! }),
  },
  // 差多少 of two years' races
  {
    when: ({ isCompared, both, before }) =>
      isCompared && both && (before.kind === 'race' || before.kind === 'trail') && before.turn !== 'count',
    to: (talk) => ({ ...together(talk), turn: 'faster', periods: talk.both! }),
  },
  {
    when: ({ isCompared, both }) => isCompared && both,
    to: ({ both, parts }) => ({ ...parts, turn: 'compare', periods: both! }),
  },
]

const COMPARES = /^[跟和与比]|比(?!赛)|相比/

/** 哪个多, 加起来, 比这周多多少, 快了没: two times, or two runs, beside one another */
export function bothMeant(talk: Talk): FigureAsked | null {
  const { text, turn, periods, before, time, former } = talk
  const named = periods.length === 1 && time ? [time, ...periods] : null
  // 少了多少 after both is of the later one.
  const known = !periods.length && former && time ? [former, time] : null
  const both = named ?? known?.sort((a, b) => b.from.localeCompare(a.from)) ?? null
  const isCompared = turn !== 'judge' && (turn === 'compare' || turn === 'former' || COMPARES.test(text))
  const beside: Beside = { ...talk, both, isCompared }
  const rule = RULES.find(
    ({ after, turn: wanted, says, times, when }) =>
      (!after || after.includes(before.turn)) &&
      (!wanted || (turn !== null && wanted.includes(turn))) &&
      (!says || says.test(text)) &&
      (times === undefined || times === periods.length) &&
      (!when || when(beside)),
  )
  return rule ? { ...before, text, ...rule.to(beside) } : null
}
