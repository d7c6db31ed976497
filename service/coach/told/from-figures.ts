import { parseDurationSeconds } from '../../../src/lib/durations.ts'
import { shiftDateKey } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { bodySituations, buildFigures, openInjuries } from '../../figures/body.ts'
import { runsOfDays, type Glance, type Run } from '../../figures/glance.ts'
import { lengthOf } from '../../figures/periods.ts'
import { isHard } from '../../figures/which-run.ts'
import { dayText, shortNumber } from '../../figures/words.ts'
import { stopInWords } from '../own-day.ts'
import { profileOf } from '../../profile/athlete-profile.ts'
import { ALL_RUNS } from '../reading/figure-asked.ts'
import { days, daysTold, timeAround, timeTold } from '../reading/figure-times.ts'
import { kmOf, kmText, total } from './amounts.ts'
import { restLeftTold, siteOf } from './hopes.ts'
import { gainAheadTold, levelOfResult } from './prospects.ts'
import { ownRecords, runsMeant } from './runs.ts'
import type { Tellers } from './tellers.ts'
import { injuryWithin } from './why.ts'

/** What follows from a figure: how much to run from now on, whether there is more in it, and what others have */

const WEEKS = 4
const ULTRA_KM = 43
/** Days that lead up to a race */
const BUILD_UP = 84
/** So many weeks are in it, and so it is called. */
const UNITS: [asked: RegExp, weeks: number, name: (question: string) => string][] = [
  [/年/, 52, () => '明年'],
  [/月/, 4.35, () => '一个月'],
  [/^/, 1, () => '一周'],
]
/** So much may be added */
const GROWTH = 1.1
const roundedTo = (step: number, km: number) => Math.round(km / step) * step

/** 明年跑多少合适, 下周跑多少好: as much as of late, up to a tenth more */
function nextAmountTold(glance: Glance): string[] | null {
  const all = runsOfDays(glance, 7 * WEEKS)
  // A week with 75 kilometres of mountains in it is no measure for the next.
  const runs = all.filter((run) => kmOf(run) < ULTRA_KM)
  if (!runs.length) return ['先一周三次、每次 25 分钟，一个月三四十公里就够。']
  const [hurt] = openInjuries(glance)
  if (bodySituations.stopped(glance))
    return [`先是 0，${siteOf(hurt!)}还在停练。`, '好了从以前的六成开始，一周加一成。']
  // What was asked last counts, and only that names 明年.
  const asked = glance.question.split(' ').at(-1)!
  const [, weeks, name] = UNITS.find(([unit]) => unit.test(asked))!
  const usual = (total(runs, kmOf) / WEEKS) * weeks
  const step = weeks > 10 ? 100 : weeks > 1 ? 10 : 1
  const [least, most] = [usual, usual * GROWTH].map((km) => roundedTo(step, km))
  return [
    `${name(asked)}${least}到${most}公里，${runs.length < all.length ? '不算越野，' : ''}最近一周平均${shortNumber(total(runs, kmOf) / WEEKS)}，最多加一成。`,
    hurt ? `先等${siteOf(hurt)}好了再加，眼下跑一半。` : '多的都加在慢跑上，加三周退一周。',
  ]
}

/** 还能提高吗 after a best time */
function mayImproveTold(glance: Glance): string[] | null {
  const [first, ...more] = gainAheadTold(glance) ?? []
  return first ? [`能，${first}`, ...more] : null
}

/** Kilometres each week, up to which it is called so */
const AMOUNTS: [upTo: number, verdict: string][] = [
  [20, '不多，轻松跑着玩的量'],
  [50, '不多不少，常跑步的人多半这样'],
  [80, '算多的，跑全马的人才到这么多'],
  [Infinity, '很多，业余里少见'],
]
const WEEKS_IN: Record<string, number> = { 年: 52, 月: 4.35, 周: 1 }
/** So much of it may be hard. */
const MOST_HARD = 25

/** 这算多吗 after what is usual, or after how much of it was hard */
export function amountJudged(answer: string): string[] | null {
  const [first = ''] = answer.replaceAll(' ', '').split('\n')
  const hard = Number(/强度的课占(\d+)%/.exec(first)?.[1])
  if (hard)
    return [
      hard > MOST_HARD ? `多了点，快的占了${hard}%。` : `不多，快的只占${hard}%。`,
      '八成慢慢跑、两成快的，最稳。',
    ]
  const [, unit, km] = /一个?([年月周])([\d.]+)公里/.exec(first) ?? []
  if (!unit) return null
  const weekly = Number(km) / WEEKS_IN[unit]!
  return [`${AMOUNTS.find(([upTo]) => weekly < upTo)![1]}，一周合${shortNumber(weekly)}公里。`]
}

/** 38:34 has no hours. */
const inHours = (clock: string) => (clock.split(':').length < 3 ? `0:${clock}` : clock)
const CLOCK = /^\d+:\d\d(:\d\d)?$/

/** 差多少 after 是马思远，上周 43.3 公里，你 39.2 公里 */
function gapTold(glance: Glance): string[] | null {
  const said = glance.said ?? ''
  const [, theirs, own] =
    /([\d:.]+)(?: ?公里)?，你 ?([\d:.]+)/.exec(said.split('\n')[0]!) ??
    /你 ?(?:半马|全马)? ?([\d:.]+)(?: ?公里)?，\S+? ?([\d:.]+)/.exec(said) ??
    []
  if (!theirs || !own) return null
  if (CLOCK.test(theirs) !== CLOCK.test(own)) return null
  return CLOCK.test(own)
    ? [
        `差${formatClockDuration(Math.abs(parseDurationSeconds(inHours(own)) - parseDurationSeconds(inHours(theirs))))}。`,
      ]
    : [`差${kmText(Math.abs(Number(own) - Number(theirs)))}。`]
}

/** 一般人多少, by what was told: a result, a pace, a heart rate or kilometres */
const OF_MOST: [told: RegExp, say: string[]][] = [
  [/心率/, ['心率别跟别人比，同样的配速能差二三十下。', '跟自己平时比就行。']],
  [/年.*公里/, ['常跑步的人一年 1000 公里上下，跑全马的多在 1500 到 3000。']],
  [/月.*公里/, ['一个月 100 到 200 公里很常见，200 往上在业余里算多的。']],
  [/周.*公里/, ['一周 20 到 50 公里很常见，跑全马的多在 50 往上。']],
  [/\/公里/, ['多数人慢跑在 6 到 8 分，6 分以内就算跑得不错。']],
]

function besideOthersTold(glance: Glance): string[] | null {
  const [first = ''] = (glance.said ?? '').split('\n')
  return levelOfResult('', first) ?? OF_MOST.find(([told]) => told.test(first))?.[1] ?? null
}

/** 能偷偷跑一次吗 */
function runNowTold(glance: Glance): string[] {
  if (bodySituations.stopped(glance)) return [stopInWords(glance)]
  const [hurt] = openInjuries(glance)
  return hurt ? [`能慢跑，最多跑平时的一半，${siteOf(hurt)}疼过 3 分就停。`] : ['能，慢跑半小时，腿沉就歇。']
}

/** 落下的要补吗 */
function makeUpTold(glance: Glance): string[] {
  const [hurt] = openInjuries(glance)
  if (bodySituations.stopped(glance)) return [stopInWords(glance), '落下的都不用补，好了从六成开始。']
  return hurt
    ? [`不用补，${siteOf(hurt)}还没好，多跑只会拖长。`, '落下的不影响什么，好了照课表接着来。']
    : ['不用补，照课表接着来就行。', '真想补，只补一次慢跑，别在一次里练双份。']
}

/** 要多久: whoever mustn't run first has to get well */
const howLongTold = (glance: Glance): string[] | null =>
  bodySituations.stopped(glance) ? restLeftTold(glance) : null

/** 现在还跑得动这个距离吗 */
function againAbleTold(glance: Glance): string[] | null {
  const [hurt] = openInjuries(glance)
  return hurt ? [`眼下先不试，${siteOf(hurt)}还没好；底子在，好了再练几周，多半能。`] : null
}

/** 那这周加一次行吗 */
function moreNextTold(glance: Glance): string[] | null {
  const [hurt] = openInjuries(glance)
  if (bodySituations.stopped(glance)) return [stopInWords(glance)]
  return hurt ? [`先不加，${siteOf(hurt)}还没好。`, '连着两周跑完不疼，再一周加一成。'] : null
}

/** 下次几组合适 */
function nextSetsTold(glance: Glance): string[] | null {
  const [hurt] = openInjuries(glance)
  return hurt ? [`先不练间歇，${siteOf(hurt)}好了再从平时的一半组数开始。`] : null
}

/** 该提速了吗 */
function maySpeedUpTold(glance: Glance): string[] | null {
  const [hurt] = openInjuries(glance)
  if (bodySituations.stopped(glance)) return [stopInWords(glance)]
  return hurt ? [`先别，${siteOf(hurt)}好了再说。`, '连着两周跑完不疼，先加一堂快的。'] : null
}

// ---- Whether it was that ----

/** 为什么停练 */
function whyStoppedTold(glance: Glance): string[] | null {
  const [hurt] = openInjuries(glance)
  return hurt && bodySituations.stopped(glance)
    ? [`因为${siteOf(hurt)}还伤着，现在跑只会拖得更久。`, '走路、单脚跳都不疼了，就能重新开始。']
    : null
}

/** 那时候腿疼吗: of the time that was told */
function hurtThenTold(glance: Glance): string[] | null {
  const time = timeTold(glance.said ?? '', glance.today)
  const hurt = time && injuryWithin(ownRecords(glance), { ...time, name: '' })
  return hurt ? [`伤着，${siteOf(hurt)}的伤从${dayText(hurt.startedOn, glance.today)}开始记的。`] : null
}

/** What it means that a figure changed, by the figure */
const MEANINGS: [told: RegExp, say: string[]][] = [
  [/心率.*低|低了.*心率/, ['说明底子厚了，同样的路心跳得少。', '配速也慢了的话，只是那阵子跑得轻。']],
  [/心率.*高|高了.*心率/, ['多半是累了、没睡好，或者跑快了。', '连着两三周都高，就减一周。']],
  [/每公里快|快了|进步/, ['说明在进步，心率没跟着高就更准。', '接着这样练，别急着加量。']],
  [/每公里慢|慢了|退步/, ['不一定是退步，慢跑多了、天热了都会拉慢。', '看同样的心率跑得快没快。']],
  [/多了|公里多/, ['说明量上去了，能不能变成成绩，六周以后看。']],
  [/少了/, ['只说明跑得少，停一两周什么都不会丢。']],
]
const meansTold = ({ said }: Glance): string[] | null =>
  MEANINGS.find(([told]) => told.test((said ?? '').split('\n')[0]!))?.[1] ?? null

/** 快在哪: what of these four weeks was other than in those before */
function whereFasterTold(glance: Glance): string[] | null {
  const days = 7 * WEEKS
  const all = runsOfDays(glance, 2 * days)
  const since = shiftDateKey(glance.today, -days)
  const [late, before] = [all.filter(({ day }) => day > since), all.filter(({ day }) => day <= since)]
  if (!late.length || !before.length) return null
  const [hard, hardBefore] = [late, before].map((runs) => runs.filter(isHard).length) as [number, number]
  const [length, lengthBefore] = [late, before].map((runs) => total(runs, kmOf) / runs.length) as [
    number,
    number,
  ]
  if (hard > hardBefore) return [`快的课多了：最近四周${hard}次，再往前四周${hardBefore}次，平均就拉快了。`]
  if (length < lengthBefore - 1)
    return [`每次短了：最近四周平均${kmText(length)}，再往前${kmText(lengthBefore)}，短了就跑得快。`]
  return ['快在慢跑上：课的长短和次数都没变，同样的路跑得快了。']
}

/** 是因为膝盖吗 */
function byInjuryTold(glance: Glance): string[] {
  const [hurt] = openInjuries(glance)
  return hurt
    ? [
        `多半是，${siteOf(hurt)}的伤从${dayText(hurt.startedOn, glance.today)}记到现在。`,
        '疼着的时候跑得少、跑得慢都正常，好了会回来。',
      ]
    : ['不像，这阵子没有没好的伤。']
}

/** From then on somebody slows for his years. */
const SLOWS = 45
function byAgeTold(glance: Glance): string[] | null {
  const age = Number(buildFigures(glance).age)
  if (!age) return null
  return age < SLOWS
    ? [`不是，你才${age}岁，耐力还在长。`, '先看练得断没断、睡得够不够。']
    : [`有一点，${age}岁，一年慢百分之一左右很正常。`, '一周两次力量、一堂快的，能慢得更少。']
}

/** 快了几秒 after 快了 17 秒：… : that alone */
function byHowMuchTold({ said }: Glance): string[] | null {
  const [, word, amount] =
    /([快慢多少高低])了? ?([\d:.]+ ?(?:秒|公里|下|次|分钟)?)/.exec((said ?? '').split('\n')[0]!) ?? []
  return amount ? [`${word}了${amount}。`] : null
}

/** 那时候我多大 after a race or a year that was told */
function ageThenTold(glance: Glance): string[] | null {
  const { birthDate } = profileOf(glance.world, glance.userId)
  const then = timeTold(glance.said ?? '', glance.today)
  if (!birthDate || !then) return null
  const years = Number(then.from.slice(0, 4)) - Number(birthDate.slice(0, 4))
  return [`${then.from.slice(5) < birthDate.slice(5, 10) ? years - 1 : years}岁。`]
}

/** 我 28 after how to reckon the highest heart rate */
function maxHeartOfAge({ question }: Glance): string[] | null {
  const age = Number(/(?<!\d)([1-8]\d)(?!\d)/.exec(question.split(' ').at(-1)!)?.[1])
  return age
    ? [`按年龄估是${Math.round(208 - 0.7 * age)}上下。`, '人和人能差十几下，跑出来的最高值才准。']
    : null
}

/** 那次停跑了吗 after an injury that was told */
function stoppedThenTold(glance: Glance): string[] | null {
  const time = timeTold(glance.said ?? '', glance.today)
  const hurt = time && injuryWithin(ownRecords(glance), { ...time, name: '' })
  if (!hurt) return null
  const isStopped = hurt.events.some(({ toStatus }) => toStatus === 'STOPPED')
  return [isStopped ? '停了，那次有几天一步没跑。' : '没有停跑，只减了量。']
}

/** 那年怎么练的: what an ordinary week was like, in the year or before the race that was told */
function trainedThenTold(glance: Glance): string[] | null {
  const said = glance.said ?? ''
  // 那场咋练的 after how many races there were, and the best of them
  const [race] = /那一?[场次]/.test(glance.question) ? daysTold(said, glance.today, () => true) : []
  const told = race ? days(race, race, '') : timeTold(said, glance.today)
  if (!told) return null
  const isOfYear = told.of === 'year' || /那年/.test(glance.question)
  const [length, name] = isOfYear ? [0, ''] : [BUILD_UP, `${dayText(told.from, glance.today)}以前的 12 周`]
  const period = isOfYear
    ? timeAround('那年', told)
    : { from: shiftDateKey(told.from, -length), to: shiftDateKey(told.from, -1), name }
  const runs = runsMeant(ownRecords(glance), { ...ALL_RUNS }, period)
  if (!runs.length) return null
  const weeks = lengthOf(period) / 7
  const perWeek = (some: readonly Run[]) => shortNumber(Math.round((10 * some.length) / weeks) / 10)
  return [
    `${period.name}平均一周${kmText(total(runs, kmOf) / weeks)}，跑${perWeek(runs)}次，其中强度课${perWeek(runs.filter(isHard))}次。`,
    `最长的一次${kmText(Math.max(...runs.map(kmOf)))}。想照着来，先打八折。`,
  ]
}

/** 算进负荷吗 after a swim that was written down */
const loggedTold = ({ question }: Glance): string[] | null =>
  /骑|游|走|徒步|爬山|瑜伽|椭圆|球|拉伸/.test(question) && !/跑了|慢跑/.test(question)
    ? ['不算，只有跑步算进公里数和负荷，这条记着练过就好。']
    : null

export const nextStepTellers: Tellers = {
  logged: loggedTold,
  'make-up': makeUpTold,
  means: meansTold,
  'why-stopped': whyStoppedTold,
  'hurt-then': hurtThenTold,
  'where-faster': whereFasterTold,
  'how-long': howLongTold,
  'again-able': againAbleTold,
  'more-next': moreNextTold,
  'next-sets': nextSetsTold,
  'gap-told': gapTold,
  'may-speed-up': maySpeedUpTold,
  'by-injury': byInjuryTold,
  'by-age': byAgeTold,
  'trained-then': trainedThenTold,
  'by-how-much': byHowMuchTold,
  'age-then': ageThenTold,
  'max-hr-of-age': maxHeartOfAge,
  'stopped-then': stoppedThenTold,
  'next-amount': nextAmountTold,
  'may-improve': mayImproveTold,
  'beside-others': besideOthersTold,
  'run-now': runNowTold,
}
