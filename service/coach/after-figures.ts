import { shiftDateKey } from '../../src/lib/time.ts'
import type { Glance } from '../figures/glance.ts'
import { periodsIn, withoutPeriods } from '../figures/periods.ts'
import { raceNamed, timeNamed } from '../figures/question.ts'
import { spaced } from '../figures/words.ts'
import { beyondFigure } from './beyond-figures.ts'
import { answersSaid, type Conversation } from './conversation.ts'
import { asking, type Read, type Talk } from './going-on.ts'
import { changeAsked } from './reading/change.ts'
import { timeTold } from './reading/figure-times.ts'
import { figureIn } from './reading/figure.ts'
import { distanceIn } from './reading/figure-parts.ts'
import { turnsMeant } from './reading/figure-wording.ts'
import { ALL_RUNS, type Turn } from './reading/figure-asked.ts'
import { figureGoingOn, isOnlyPart, resultTold } from './reading/figure-follow-up.ts'
import { asksToGo } from './own-day.ts'
import { scriptWithId, withSidesFirst, type Script } from './scripts.ts'
import { distanceText, KIND_NAMES, kmOf, total } from './told/amounts.ts'
import { currentOf } from './told/beside.ts'
import { figuresTold } from './told/records.ts'
import { amountJudged } from './told/from-figures.ts'
import { levelOfResult } from './told/prospects.ts'
import { figuresOfThat, runGoingOn, runTold } from './told/one-run.ts'
import { ownTellers } from './told/own.ts'
import { ownRecords, runsMeant } from './told/runs.ts'
import { weekWithMore } from './week-with-more.ts'
import { namesSession } from './which-session.ts'

/** What goes on from a figure, a run or a fact that was told: another figure, a verdict on it, or the run behind it */

/** Their answers are figures, and what follows may ask for another one. */
export const TELLS_FIGURES: ReadonlySet<string> = new Set([
  'own-figures',
  'planned-missing',
  'month',
  'year',
  'last-week',
  'this-week',
  'last-run',
  'last-race',
  'reps',
  'own-run',
  'vs-plan',
  'own-best-rep',
  'own-over-time',
  'own-felt-hard',
  'own-felt-easy',
  'own-felt-pain',
  'own-cut-short',
])
/** What is reckoned of the body or a run may be asked about like any other figure: 影响比赛吗, 要多久 */
const ALSO_FIGURES = /^own-(worth|form|peak|easy-heart|may-beat|zones|best-rep|fitness-lost|tired)$/
const figureSides = scriptWithId('own-figures').more ?? []
const knownWithFigures = new Map<string, Script>()
export function withFigures(script: Script): Script {
  const isOfFigures = TELLS_FIGURES.has(script.id) || ALSO_FIGURES.test(script.id)
  if (!isOfFigures || script.id === 'own-figures') return script
  const whole =
    knownWithFigures.get(script.id) ??
    withSidesFirst({ ...script, more: [...figureSides] }, script.more ?? [])
  knownWithFigures.set(script.id, whole)
  return whole
}

const RESULTS = new Set<Turn>(['best', 'race', 'most', 'faster'])

/** 那上周呢, 哪天, 平均呢 after a figure: null where it asks for something else */
function figureNext({ conversation, glance, before: from, answer, script }: Talk): Read | null {
  const { figure } = conversation
  const { question, today } = glance
  const known = figure?.from === from ? figure : null
  const ofRun = script.id === 'own-run' ? figuresOfThat({ question: from, answer }, glance) : null
  const before = known?.asked ?? ofRun ?? figureIn(from, today)
  if (!before) return null
  // 上周几公里 after a half marathon is of all that was run.
  if (before.km && /(几|多少)公里/.test(question) && periodsIn(question, today).length)
    return asking(question)
  const [whole, former] = [known?.whole ?? before, known?.former ?? null]
  // 那按这个配速全马多少
  const [pace] = /\d:\d\d(?=\/公里)/.exec(answer) ?? []
  if (pace && /[按照]这个(配速|速度)/.test(question))
    return asking(question.replace(/这个(配速|速度)/, `${pace}配速`))
  // 掉了多少 after 后面掉速了吗 is of that run's halves.
  const isOfFading = script.id === 'own-run' && /^(一共|总共)?([掉慢]了?|差)多少/.test(question)
  const asked = figureGoingOn(
    isOfFading ? `后半程${question}` : question,
    { asked: before, whole, former, answer },
    today,
  )
  if (!asked) return null
  const isOfResult = asked.turn === 'judge' && asked.measure !== 'heart' && RESULTS.has(before.turn)
  // 算多吗 after 一年大概跑多少 is of what others run.
  const isOfUsual = asked.turn === 'judge' && before.turn === 'each' && !before.periods.length
  const level = isOfResult
    ? levelOfResult(question, answer)
    : isOfUsual || before.turn === 'share'
      ? amountJudged(answer)
      : null
  if (level)
    return { question, side: { script: scriptWithId('own-figures'), answers: [{ say: level.map(spaced) }] } }
  // What is usual is that of these weeks: 低了吗 after 去年呢 compares with them.
  const isUsual = before.turn === 'each' || before.measure === 'heart' || before.measure === 'pace'
  const then = before.periods[0] ?? (isUsual ? currentOf('days', today) : undefined)
  const isOther = then && asked.periods[0] && asked.periods[0].from !== then.from
  conversation.figure = { from, asked, whole: asked.isMain ? whole : asked, former: isOther ? then : former }
  const say = figuresTold(ownRecords(glance), asked).map(spaced)
  return { question, side: { script: scriptWithId('own-figures'), answers: [{ say }] } }
}

/** 跑得怎么样, 为什么这么慢 after a run that was told of */
function runNext({ conversation, glance, text, before, answer }: Talk): Read | null {
  // 是不是减太狠了 after 比赛前一周跑了多少 is of that week, and not of the race.
  const isOfWeeks = /[赛马](之|以)?前.{0,4}[周月天]/.test(before)
  if (isOfWeeks && !/那一?[次场趟天]/.test(text)) return null
  // 差几秒 after the second best is of the best, and not of that race's halves.
  if (/^[那还]*差[几多]/.test(text) && (conversation.figure?.asked.rank ?? 1) > 1) return null
  const [, earlier] = answersSaid(conversation)
  const next = runGoingOn(text, { question: before, answer, earlier }, glance)
  if (!next) return null
  const { question, side } = next
  // 跑得好吗 after a race that was told with its time
  const level = side === 'how' && /[好行]吗|不错|成功/.test(text) ? levelOfResult(text, answer) : null
  if (level)
    return { question, side: { script: scriptWithId('own-run'), answers: [{ say: level.map(spaced) }] } }
  // The coach has texts of his own for that.
  if (side === 'how') return asking(question)
  const say = runTold({ ...glance, question, said: answer }, side)
  if (!say) return null
  conversation.asked = question
  return { question, side: { script: scriptWithId('own-run'), answers: [{ say: say.map(spaced) }] } }
}

const OF_THEN =
  /^(为什么|怎么)?(那|这|我)?(那年|那个月|那会儿?|那时候?|时候|当时|那阵子?|那段时间|那[次场趟天])/

export const tellsRuns = (topic: string) => TELLS_FIGURES.has(topic)
export const tellsFigures = ({ conversation }: Talk) => TELLS_FIGURES.has(conversation.topic ?? '')

const SURE = 0.5
/** From here on a message stands by itself. */
const SURE_OF_ITSELF = 0.7
const SURE_TO_STAND = 0.6

const WHETHER_AGAIN =
  /^(那|我)?(现在|今年)?(还|再)?能(再)?(不能)?(回去|回到|跑到|跑进|破|达到|跑回|超过它?)|^(那|我)?现在还(有|在)(没有)?[那这]个?(水平|实力|本事|状态)|^(那|我)?现在还?能?(跑得(出来|到|动)|做得到|跑[那这]么快)/

/** 现在还能跑到吗 after a best time: what may be run over that distance now */
function againAble({ text, before, answer }: Talk): Read | null {
  const isOfThat = WHETHER_AGAIN.test(text) && !/\d/.test(text)
  const km = isOfThat ? (distanceIn(before) ?? resultTold(answer)?.km) : null
  return km ? asking(`我${distanceText(km)}现在能破PB吗`) : null
}

const THAN_THEN = /^[那我]*(?:现在|今年)?比(?:那时候?|那会儿?|当时|那年)([慢快])了?(?:多少|几)/

/** 现在比那时候慢多少 after a result of some year: over the same distance */
function besideThen({ text, before, answer, glance }: Talk): Read | null {
  const [, word] = THAN_THEN.exec(text) ?? []
  const km = word ? (distanceIn(before) ?? resultTold(answer)?.km) : null
  const then = km ? timeTold(answer, glance.today)?.from.slice(0, 4) : undefined
  return then && then < glance.today.slice(0, 4)
    ? asking(`我${distanceText(km!)}比${then}年${word}多少`)
    : null
}

const FOR_NEXT_YEAR = /^[那我]*明年(该|应该|要|得|可以)?跑?(多少|几)(公里)?(合适|好)?[呢啊？?]*$/
/** With less in a year there is nothing to hold on to. */
const A_YEARS_RUNNING = 500

/** 那明年该跑多少 after the kilometres of a year: what was borne in the last one, and little more */
function forNextYear({ text, glance }: Talk): Read | null {
  if (!FOR_NEXT_YEAR.test(text)) return null
  const year = { from: shiftDateKey(glance.today, -364), to: glance.today }
  const km = total(runsMeant(ownRecords(glance), ALL_RUNS, year), kmOf)
  if (km < A_YEARS_RUNNING) return asking('一年跑量多少合适')
  const say = [
    `跟这一年差不多就好，${Math.round(km / 100) * 100} 公里上下，最多加一成。`,
    '不用凑数，断得少就好。',
  ]
  return { question: text, side: { script: scriptWithId('own-figures'), answers: [{ say }] } }
}

/** 能到 18 分吗 after the results over 5 km */
function hopeAfter({ text, before }: Talk): Read | null {
  const [, minutes] = /^(?:那|我|现在|明年)*能(?:不能)?(?:跑)?[进到破].{0,3}?(\d+)分/.exec(text) ?? []
  const km = minutes && !raceNamed(text) ? distanceIn(before) : null
  return km ? asking(`我${distanceText(km)}能跑进${minutes}分钟吗`) : null
}

/** 离破 19 还差多少 after the best over 5 km */
function gapAfter({ text, before, answer }: Talk): Read | null {
  const [, minutes] = /[破进]\s*(\d\d)(?:分钟?)?还?(?:差|有)多/.exec(text) ?? []
  const km =
    minutes && !raceNamed(text.replace('破', '')) ? (distanceIn(before) ?? resultTold(answer)?.km) : null
  return km ? asking(`我${distanceText(km)}破${minutes}分钟还差多少`) : null
}

/** 那半马破 85 呢 after 离全马破 310 还差多远 */
function otherLimit({ text, before }: Talk): Read | null {
  const [limit] =
    /^(?:那|换成)*((?:半马|全马|\d+公里)[破进跑到]+[\d:：一二三四五十]+(?:小时|分钟?)?半?)呢?[？?]*$/
      .exec(text)
      ?.slice(1) ?? []
  const old = /(半马|全马|\d+公里)?[我能想要]{0,3}[破进][\d:：一二三四五十]+(小时|分钟?)?半?/
  return limit && old.test(before) ? asking(before.replace(old, limit)) : null
}

/** 第一次破是哪年 after 离全马破三还差几分钟 */
function reachedWhen({ text, before }: Talk): Read | null {
  const isOfThat =
    /^(那|我)*(第一次|头一次|最近一次|上一?次|最后一次)?[破进](的|了)?(它|这个)?是?(哪|什么时候|几几年)/.test(
      text,
    )
  const [limit] =
    (isOfThat && /(半马|全马|\d+公里)?.{0,3}[破进][\d:：一二三四五十]+(小时|分钟?)?半?/.exec(before)) || []
  return limit ? asking(`我${text.replace(/^(那|我)*/, '').replace(/[破进]/, `${limit}`)}`) : null
}

/** 明年能进 9 小时吗 after a trail race, whose time hangs on its way */
function trailHope({ text, before, answer }: Talk): Read | null {
  const isOfTrail = /越野/.test(before + answer) && /能.{0,4}[进破].{0,3}小时/.test(text) && !raceNamed(text)
  const say = ['说不准，越野的时间跟着路和天气走，推不出来。', '先定比上次快 10 到 20 分钟。']
  return isOfTrail
    ? { question: text, side: { script: scriptWithId('own-figures'), answers: [{ say }] } }
    : null
}

/** 比赛能跑这个配速吗, of the pace that was told last */
function paceInRace({ conversation, text }: Talk): Read | null {
  const isOfRace = /比赛|[半全]马/.test(text) && /(能|可以|守).{0,6}[这那]个(配速|速度)/.test(text)
  const [pace] = isOfRace
    ? answersSaid(conversation).flatMap((one) => /\d:\d\d(?=\/公里)/.exec(one)?.[0] ?? [])
    : []
  return pace ? asking(`${pace}的配速我能跑多远`) : null
}

/** 下次呢 after the last run of some kind: what is planned of it */
function nextOfKind({ text, before, glance }: Talk): Read | null {
  const kind =
    /^那?下一?[次堂回](呢|是?(什么时候|哪天))[？?]*$/.test(text) && figureIn(before, glance.today)?.kind
  return kind && kind !== 'race' && kind !== 'trail' ? asking(`下次${KIND_NAMES[kind]}是什么时候`) : null
}

/** 那第一次该跑多远, of somebody without a run */
function firstRun({ text, glance }: Talk): Read | null {
  const isAdvice = /该|要|合适|配速|多快|多久/.test(text) && !/[跑练]了/.test(text)
  return isAdvice && !ownRecords(glance).activities.length
    ? asking(`第一次跑步${text.replaceAll(/^那|我|第一次/g, '')}`)
    : null
}

const SO_LONG = /^[那我]*(以前|之前|有没有)?跑过[这那]么(长|远|多)/
/** 我跑过这么长吗 after the longest of the plan */
export function everSoLong(conversation: Conversation, { question }: Glance): Read | null {
  const told = SO_LONG.test(question) ? answersSaid(conversation) : []
  const [km] = told.flatMap((one) => /\d+(?:\.\d+)?(?= ?公里)/.exec(one)?.[0] ?? [])
  return km ? asking(`我跑过${km}公里以上吗`) : null
}

/** 穿的什么鞋 after one run: in that run */
function shoesThen({ text, answer, glance }: Talk): Read | null {
  const isOfShoes = /^(那[次场天]|当时|当天)?穿的?(是)?(什么|啥|哪)/.test(text)
  const told = isOfShoes ? timeTold(answer, glance.today) : undefined
  return told?.of === 'day' ? asking(`${told.from}那天穿的哪双鞋`) : null
}

/** 跑完睡得怎么样 after one day's run: the night that followed it */
function nightAfter({ text, answer, glance }: Talk): Read | null {
  const isOfNight = /^(那[天次]|当天|跑完|当晚|那晚)(跑完)?(当晚|晚上|以后|后)?睡[了得]/.test(text)
  const told = isOfNight ? timeTold(answer, glance.today) : undefined
  return told?.of === 'day' ? asking(`${told.from}那天晚上${text.slice(text.indexOf('睡'))}`) : null
}

/** 那时候心率多少, 那上个月呢, when something else has been talked of since the figure */
function backToFigure(talk: Talk): Read | null {
  const { conversation, text, script, answer, glance } = talk
  const { today } = glance
  const isPast = (told: string) => (timeTold(told, today)?.to ?? today) < today
  if (script.does || isPast(answer)) return null
  const isOfThen = OF_THEN.test(text)
  const isOfOther = !script.tells && !isOfThen && isOnlyPart(text, today)
  if (!isOfThen && !(isOfOther && periodsIn(text, today).some(({ to }) => to < today))) return null
  const told = conversation.figuresTold.find(
    (one) => isPast(one.answer) || (isOfOther && !tellsFigures(talk)),
  )
  if (!told) return null
  const then = { ...talk, before: told.question, answer: told.answer, script: scriptWithId(told.topic) }
  return runNext(then) ?? figureNext(then)
}

/** 下一次该多长 after long runs: the next one of them */
function nextLongRun({ text, before, answer, glance }: Talk): Read | null {
  const isOfLength = /^(那|我)?下一?[次回趟个].{0,3}(多长|多远|几公里|多少公里)/.test(text)
  const isLong = figureIn(before, glance.today)?.kind === 'long' || /长距离/.test(answer.split('\n')[0]!)
  return isOfLength && isLong ? asking('下次长距离跑多远') : null
}

const RESTED = /(休息|歇|休)了(几|多少)天/
const LESS_AHEAD = /^[那我]*(这周|下周)(就|能不能|可以)?(少|轻)跑?一?点跑?(行|可以|好)?不?[行吗吧]*$/

export function ofFigure(talk: Talk, standing: number): Read | null {
  const { conversation, meant, leaning } = talk
  // 那这周少点行吗 wants less, and no figure.
  const [, week] = (tellsFigures(talk) && LESS_AHEAD.exec(talk.text)) || []
  if (week) return asking(`${week}的量减一点`)
  // 上个月休息了几天 is of no run that was talked of.
  if (RESTED.test(talk.text) && periodsIn(talk.text, talk.glance.today).length) return asking(talk.text)
  const beyond = reachedWhen(talk) ?? otherLimit(talk) ?? beyondFigure(talk) ?? backToFigure(talk)
  if (beyond) return beyond
  // What is written to come next comes next.
  if (talk.side?.isItsOwn) return null
  // 那这周还照 75 跑吗, of somebody who is hurt, asks for no sum.
  const [first] = meant
  if (first?.of.isOfBody && first.of.tells && first.likelihood > SURE) return asking(talk.text)
  const own = tellsFigures(talk)
    ? (againAble(talk) ??
      besideThen(talk) ??
      trailHope(talk) ??
      paceInRace(talk) ??
      nextOfKind(talk) ??
      firstRun(talk) ??
      forNextYear(talk) ??
      hopeAfter(talk) ??
      gapAfter(talk) ??
      nightAfter(talk) ??
      shoesThen(talk) ??
      nextLongRun(talk))
    : null
  if (own) return own
  const sum = tellsFigures(talk) ? weekWithMore(talk) : null
  if (sum) return sum
  const [alone] = meant
  // 把周二的课挪到周三 says all of itself, 4 月呢 nothing.
  const isPart = isOnlyPart(talk.text, talk.glance.today)
  const isWish = !isPart && alone?.of.does && (alone.likelihood > 0.95 || namesSession(talk.glance))
  if (isWish && changeAsked(talk.text)) return null
  // 那全马能跑进四小时不 says all of itself.
  const isHope = alone?.of.id === 'now-able' && alone.likelihood > SURE_OF_ITSELF
  if (isHope && raceNamed(talk.text) && timeNamed(talk.text)) return asking(talk.text)
  // 都完成了吗 after 上周练了几次 is of that week's sessions.
  const isOfDues = alone && alone.of !== talk.script && /^(on-plan|what-missed)$/.test(alone.of.tells ?? '')
  if (isOfDues && alone.likelihood > SURE) {
    const { today } = talk.glance
    const [time] = periodsIn(talk.text, today).length ? [] : periodsIn(talk.before, today)
    return asking((time?.name ?? '') + talk.text)
  }
  // 我当时有写吗 is looked up by itself.
  const isOther = alone?.of.tells !== undefined && alone.of.tells !== 'figures' && alone.of.id !== 'own-run'
  // 有几次是慢跑, after last week's runs, speaks of nothing planned.
  const isStillPast =
    alone?.of.tells?.startsWith('planned') && !periodsIn(talk.text, talk.glance.today, 'future').length
  if (isOther && !isStillPast && standing > SURE_TO_STAND) return null
  const ofRun = tellsFigures(talk) ? runNext(talk) : null
  if (ofRun) return ofRun
  const isOfFigures =
    (leaning > SURE && (!alone || alone.likelihood < SURE)) ||
    alone?.of.id === conversation.topic ||
    meant.some(({ of }) => of.tells === 'figures')
  // 工作忙，一周最多三次 asks for no figure.
  const isOfDistance = isPart && distanceIn(talk.text) !== null
  const goesOn = isOfDistance || leaning > Math.max(standing, 1 - SURE_OF_ITSELF)
  return tellsFigures(talk) && (goesOn || isOfFigures) ? figureNext(talk) : null
}

/** What stands in the profile, the nights, the injuries or the shoes, and the words that ask for more of it */
const FACTS: Readonly<Record<string, RegExp>> = {
  'own-night': /^(那|再)?.{0,3}[晚夜]呢|哪[天晚].{0,3}(最|睡)|^那?(hrv|静息|晨脉|睡眠)/i,
  'own-profile': /^那?(体重|身高|阈值|最大心率|跑力)/,
  'own-injuries': /最疼|哪次[更最]/,
  'own-shoes':
    /(几月|几个月|多久|什么时候).{0,4}换|还能[跑穿拿用]|该(买|换)|要(买|换)|买新|撑到|[上最].{0,4}穿/,
}
export const asksMoreOf = (topic: string, text: string): boolean => FACTS[topic]?.test(text) === true

/** 低吗, 比上个月呢 after last night's figure, 以前多少 after the weight */
export function ofFact(talk: Talk): Read | null {
  const { glance, text, before, answer, script, side, leaning, meant, both } = talk
  const words = FACTS[script.id]
  // 今天团课还上吗 is of no night.
  if (script.id === 'own-night' && asksToGo(glance)) return null
  if (!words || side?.isItsOwn || (side && !side.isCommon && side.likelihood > SURE)) return null
  // 那天跑了什么 after the day on which it began to hurt
  const [then] = /^(那天|当天|第二天|前一天|(那|从那)?[以之]?后(?!来))(?=.*[跑练])/.exec(text) ?? []
  const day = then && timeTold(answer, glance.today)?.from
  if (day) {
    const days = then === '第二天' ? 1 : then === '前一天' ? -1 : 0
    const named = shiftDateKey(day, days)
    return asking(text.replace(then, then.endsWith('后') ? `从${named}到现在` : named))
  }
  const [figure] = turnsMeant(withoutPeriods(text, glance.today))
  const isFigure = figure!.of !== 'none' && figure!.likelihood > SURE
  const [alone] = meant
  const isElsewhere =
    both[0]?.of !== script && alone && alone.of !== script && alone.likelihood > SURE && leaning < SURE
  if (!words.test(text) && (!isFigure || isElsewhere)) return null
  // 哪天睡得最少 after 这周睡得够吗 is of that week.
  const times = periodsIn(before, glance.today).filter(({ of }) => of === 'week' || of === 'month')
  const time = /哪.*(睡|最)/.test(text) && times.length === 1 ? times[0]!.name : ''
  // 正常不 is still of the resting heart that was asked for first.
  const said = `${answer}\n${before}`
  const say = ownTellers[script.tells!]!({ ...glance, question: time + text, said })
  const question = before.replace(/[？?。\s]+$/, '') + text
  return say && { question, side: { script, answers: [{ say: say.map(spaced) }] } }
}

export const tellsFact = (topic: string) => topic in FACTS

/** 有点少吧 after any of these asks whether it is little. */
export const tellsAmounts = (topic: string | null) =>
  topic !== null && (TELLS_FIGURES.has(topic) || tellsFact(topic) || topic === 'load')
