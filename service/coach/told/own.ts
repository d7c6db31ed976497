/*
 * Answers in short Chinese lines what runners ask about their own records. figures first rewrites
 * ages, birthdays and the threshold into dates and numbers, then takes the question through a
 * fixed chain of tests, where a match hands it to another teller or gives it up with null. What
 * gets through is split where two things are asked at once, and is at last read as one figure.
 * figures calls itself on a part of the question, directly or through withMore, which also looks
 * up other tellers by key in the merged table ownTellers.
 */
import { addMonths, daysBetween, shiftDateKey } from '../../../src/lib/time.ts'
import type { Glance } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { spaced } from '../../figures/words.ts'
import { figureGoingOn } from '../reading/figure-follow-up.ts'
import { changeAsked } from '../reading/change.ts'
import { askingIn, twoAsked, wantsNoFigure } from '../reading/asking.ts'
import type { Turn } from '../reading/figure-asked.ts'
import { figureIn } from '../reading/figure.ts'
import { profileOf } from '../../profile/athlete-profile.ts'
import { meFigures } from '../../figures/ability.ts'
import { isSure, questionsIn } from '../choosing.ts'
import { sideMeant } from '../reading/following.ts'
import { runSideIn, type RunSide } from '../reading/run-side.ts'
import { scriptWithId } from '../scripts.ts'
import { ableTellers } from './able.ts'
import { afterRaceTellers } from './after-race.ts'
import { forecastBesideBest, hopeTellers } from './hopes.ts'
import { factTellers } from './facts.ts'
import { feltTellers } from './felt.ts'
import { formTellers } from './form.ts'
import { wasPlannedTold } from './planned/behind.ts'
import { planTellers } from './planned/index.ts'
import { figuresTold } from './records.ts'
import { nextStepTellers } from './from-figures.ts'
import { heartTellers } from './heart.ts'
import { injuryTellers } from './injuries.ts'
import { isOfOneRun, runGoingOn, runTellers, runTold } from './one-run.ts'
import { numberTellers } from './numbers-asked.ts'
import { ownRecords } from './runs.ts'
import { inItsTime } from './spans.ts'
import type { Tellers } from './tellers.ts'
import { missingTellers } from './unrecorded.ts'
import { verdictTellers } from './verdicts.ts'

/** What is reckoned from the runner's own records, or stands in them */

/** 这周还剩多少公里没跑 is what lies ahead. */
const IS_AHEAD = /(还有|剩)(下|多少|几).{0,4}没[跑练]|还剩(下?多少|几)(公里|堂|次)[？?]*$/
/** 这个月翘了几次课 is of what was planned. */
const IS_OF_MISSED = /(翘|逃|旷|漏|缺|落下?|没上)了?.{0,4}(课|训练|长距离|长跑|间歇)/
/** 元旦给我排课了没 looks into the calendar. */
const IS_OF_PLAN =
  /计划(里|中)?(总共|一共|是多少)|(总共|一共)?安排了(多少|几)|排(了|没|过)?(课|东西|训练|跑步)|[排有没]课|课表|排没排/

/** 今年还剩几天 */
function daysLeft({ question, today }: Glance): string | null {
  // The pattern is anchored at both ends, so it takes the bare question alone. That is why figures
  // cuts off the first piece before it asks here.
  if (!/^(今年|这个?月|本月|\d+月|离过年)?(还剩|还有|剩下?)(几|多少)天[了啊呢]?[？?]*$/.test(question.trim()))
    return null
  const isMonth = /月/.test(question)
  // A month ends on the day before the first of the next one: on 2024-02-10 that is 2024-03-01
  // less a day, 2024-02-29, so no table of month lengths is needed.
  const end = isMonth
    ? shiftDateKey(`${addMonths(today.slice(0, 7), 1)}-01`, -1)
    : `${today.slice(0, 4)}-12-31`
  return `${isMonth ? '这个月' : '今年'}还剩${daysBetween(today, end)}天。`
}

/** 心率超过阈值的有几次 */
function withThreshold(glance: Glance): Glance {
  const { thresholdHr } = meFigures(glance)
  // With a threshold of 170, 心率超过阈值的有几次 becomes 心率超过170的有几次, which can be counted like any number.
  // Without a known threshold the question stays as it is.
  return thresholdHr && /心率.{0,4}(超过|高于|过了?|到了?|上了?)阈值/.test(glance.question)
    ? { ...glance, question: glance.question.replace(/阈值(心率)?/, String(thresholdHr)) }
    : glance
}

/** 我生日那天跑了吗: the last one; 43 岁那年 */
function withBirthday(given: Glance): Glance {
  const { birthDate } = profileOf(given.world, given.userId)
  // Born in 1980, 43 岁那年 becomes 2023年, the whole calendar year. The birth date may be asserted
  // here, since the replacements run only where there is one.
  const ofAge = (_: string, age: string) => `${Number(birthDate!.slice(0, 4)) + Number(age)}年`
  // 45 岁以后 is from that birthday on, and 50 岁以后 still lies ahead.
  const sinceAge = (whole: string, age: string) => {
    const day = dayAt(age)
    // Both are year-month-day strings, so comparing them as text compares the dates. An age not
    // yet reached leaves the words untouched.
    return day < given.today ? `${day}到现在` : whole
  }
  const dayAt = (age: string) => `${Number(birthDate!.slice(0, 4)) + Number(age)}${birthDate!.slice(4, 10)}`
  // The range has to be replaced first: in 40到45岁时 the second pattern would otherwise take 45岁时
  // for itself and tear the range apart. The last pattern passes over 以后跑得慢了, so that figures can
  // still turn that question away by its age.
  const glance = birthDate
    ? {
        ...given,
        question: given.question
          // 40 到 45 岁
          .replace(
            /(\d\d)岁?[到至](\d\d)岁(之?间|那几年|期间)?/,
            (_, from: string, to: string) => `${dayAt(from)}到${dayAt(to)}`,
          )
          .replace(/(\d\d)岁(那年|的?时候|时|那会儿?)/, ofAge)
          .replace(/(\d\d)岁(?:以后|之后|过后|以来|后|到现在)(?!.{0,6}[慢快]了)/, sinceAge),
      }
    : given
  if (!birthDate || !/我?(过?生日|生日)(?=那天|当天|我|跑|有)/.test(glance.question)) return glance
  const [, month, day] = birthDate.split('-').map(Number)
  // A birth date ending in 05-03 gives 5月3号, as Number drops the leading zeros. No year is put in.
  return { ...glance, question: glance.question.replace(/我?过?生日/, `${month}月${day}号`) }
}

const AMOUNTS = new Set<Turn>(['sum', 'count', 'did'])
/**
 * Takes 64.5 or 4:30 as one figure, so a 5 is not found inside 64.5.
 */
const FIGURES = /\d+([.:]\d+)*/g
/** 上周跑了 5 次，64.5 公里 has told both already. */
const hasFiguresOf = (told: string, more: string): boolean => {
  const [known, figures] = [told, more].map((text): string[] => text.match(FIGURES) ?? []) as [
    string[],
    string[],
  ]
  // every is true of an empty list, so without the length test a text with no figures at all would
  // pass as already told.
  return figures.length > 0 && figures.every((one) => known.includes(one))
}

const ASKS_WHY = new Set<RunSide | null>(['why', 'why-slow', 'why-high', 'why-faded'])
/** What is asked besides a figure, and is none: 后半程慢了多少 为啥, 上次比赛几天了 能上强度了吗 */
function withMore(glance: Glance): string[] | null {
  // Exactly two parts are handled. One part, or three and more, go on through the rest of figures.
  const [first, second, ...others] = questionsIn(glance.question).map((part) => part.trim())
  if (!first || !second || others.length) return null
  const side = sideMeant(second, scriptWithId('own-figures'))
  const isWhy = ASKS_WHY.has(runSideIn(second, glance.today))
  if (!isWhy && !side?.isItsOwn) return null
  // The first part goes through all of figures by itself. If nothing is told for it, there is
  // nothing the second could be added to.
  const told = figures({ ...glance, question: first })
  if (!told) return null
  const said = told.map(spaced).join('\n')
  // The first part and its answer stand in for an earlier turn of the talk, from which runGoingOn
  // finds the run that the why is about.
  const run = isWhy ? runGoingOn(second, { question: first, answer: said }, glance) : null
  const why = run && runTold({ ...glance, question: run.question, said }, run.side)
  // The reason comes right after the figure, and at most one more line of the first answer follows
  // it.
  if (why) return [told[0]!, why[0]!, ...told.slice(1, 2)]
  if (!side?.isItsOwn) return null
  const { tells, say } = side.of
  // The teller named by the side gets both parts and what was just said. The side's fixed say
  // steps in where there is no such teller or it returns null.
  const more = (tells && ownTellers[tells]?.({ ...glance, question: `${first} ${second}`, said })) || say
  return [told[0]!, ...more.slice(0, 2)]
}

/**
 * Null means that the question is not answered here. The order of the tests matters, because an
 * early match returns at once, in several places even when the teller it asked gives null.
 */
function figures(given: Glance): string[] | null {
  // Everything below tests the rewritten question, so 心率超过阈值 no longer reaches the tests for 阈值
  // once the threshold is known.
  const glance = withThreshold(withBirthday(given))
  if (IS_AHEAD.test(glance.question)) return null
  // 上周比计划少几公里
  const besidePlan = /[比跟和](计划|课表)/.test(glance.question) ? wasPlannedTold(glance) : null
  if (besidePlan) return besidePlan
  if (IS_OF_MISSED.test(glance.question)) return planTellers['what-missed']!(glance)
  // 这周负荷多少 is no sum of runs.
  if (/负荷/.test(glance.question) && !/[跑练]了/.test(glance.question)) return null
  // 那几天给我轻松点 wants no figure, nor does 要是那天没空呢.
  const isWish = changeAsked(glance.question) !== null || /给我.{0,3}(轻松|松|少|减)/.test(glance.question)
  // 最近 and 比赛 are kept out, because neither 最 nor 比 asks for an extreme or a comparison there.
  const namesFigure = /多少|[几哪]|最(?!近)|平均|比(?!赛)/.test(glance.question)
  // 我上次 5 公里前半程后半程 asks without a word for it.
  const isSaid = !namesFigure && !isSure(glance.question, scriptWithId('own-figures'))
  // A wish is turned away even if it has a word for a figure in it. wantsNoFigure counts only
  // where there is no such word and the choice of script is not sure.
  if (isWish || (isSaid && wantsNoFigure(glance.question, glance.today))) return null
  if (
    /[跑球]?鞋|碳板/.test(glance.question) &&
    (!/配速|心率|比赛/.test(glance.question) || /[几多少]+场/.test(glance.question))
  )
    return factTellers.shoes!(glance)
  // 最近一个月瘦了几公斤
  if (/体重|[几多少]公?斤|[瘦胖]了|次称/.test(glance.question)) return factTellers.profile!(glance)
  // 现在的阈值跟三年前比
  if (
    /阈值/.test(glance.question) &&
    /比(?!赛)|[快慢]了|进步/.test(glance.question) &&
    !/[跑练]了/.test(glance.question)
  )
    return factTellers.profile!(glance)
  // 我五十岁以后跑得慢了吗 asks no records.
  if (/\d岁.{0,8}([慢快]了|退步)/.test(glance.question)) return null
  // 跑了 3 公里用时 25 分 配速多少 is a sum.
  if (/公里.*\d+分.*配速/.test(glance.question)) return null
  // 完成了计划的百分之多少 is of the plan.
  if (/完成.{0,3}计划/.test(glance.question)) return null
  // 我平均心率为什么那么高 is of no run, either.
  if (/^我?(的)?(平均)?心率.{0,3}为什么|^为什么我?(的)?(平均)?心率/.test(glance.question)) return null
  // 我 10 公里什么水平 is worth a forecast, and 一个月的静息心率 stands in the nights.
  if (
    /什么水平/.test(glance.question) &&
    !periodsIn(glance.question, glance.today).some(({ to }) => to < glance.today)
  )
    return null
  if (/静息心率|HRV|睡/i.test(glance.question) && !/跑/.test(glance.question))
    return factTellers.night!(glance)
  if (IS_OF_PLAN.test(glance.question))
    return planTellers.planned!({ ...glance, question: askingIn(glance.question, glance.today) })
  // Null here is no refusal, unlike in the tests above: the question simply goes on to withMore
  // and then to the follow-ups.
  const ofForecast = forecastBesideBest(glance)
  if (ofForecast) return ofForecast
  const both = withMore(glance)
  if (both) return both
  const { today } = glance
  // 比前天晚上好吗 after a night
  const [night] = /睡了|HRV|静息心率/.exec(glance.said ?? '') ?? []
  // The word from the last answer is put in front: after 睡了, 比前天晚上好吗 becomes 睡了比前天晚上好吗. A question
  // that speaks of running is left alone.
  if (night && !/[跑练骑]|公里|配速/.test(glance.question))
    return factTellers.night!({ ...glance, question: `${night}${glance.question}` })
  // 今年还剩几天 我能凑够 2000 吗
  const [begun = '', ...others] = glance.question.trim().split(/[\s，,]+/)
  const left = daysLeft({ ...glance, question: begun })
  if (left) {
    const rest = others.join(' ')
    // The rest is answered first and the days left come last. They stand alone if there is no rest
    // or nothing is told of it.
    return [...((rest && figures({ ...glance, question: rest })) || []), left]
  }
  // 上周跑量和睡眠都给我说下
  const [, beside] = /[和跟、与]?(睡眠|静息心率|HRV)/i.exec(glance.question) ?? []
  if (beside && /跑量|公里|配速|里程/.test(glance.question)) {
    const of = (question: string) => ({ ...glance, question })
    // Each half is asked with the other's words cut out, since a question still naming sleep would
    // go to the nights as a whole.
    const [rest, night] = [
      figures(of(glance.question.replace(/[和跟、与]?(睡眠|静息心率|HRV)/gi, ''))),
      factTellers.night!(of(glance.question.replace(/(跑量|公里数?|配速|里程)[和跟、与]?/g, ''))),
    ]
    return [...(rest?.slice(0, 1) ?? []), ...(night?.slice(0, 1) ?? [])]
  }
  const two = twoAsked(glance.question, today)
  const first = two && figureIn(two[0], today)
  if (first) {
    const records = ownRecords(glance)
    const told = figuresTold(records, first)
    // 膝盖疼这几天跑了多少 是不是跑多了: the same days
    const whole = inItsTime(records, first)
    // Built like the memory of an earlier answer, so that a second question naming no days of its
    // own is read over the days of the first.
    const before = { asked: whole, whole, former: null, answer: told.map(spaced).join('\n') }
    const next = figureGoingOn(two[1], before, today)
    const more = next && figuresTold(ownRecords(glance), next)
    // 最近步频多少 低不低: the verdict has the figure in it.
    if (more && next.isJudged && next.measure === first.measure) return more
    // 上周是不是跑多了 平时多少: the verdict has that, too.
    const usual = told.find((text) => text.startsWith('你平时'))
    if (usual && /^(我|那)?(平时|平常|一般)/.test(two[1])) return told
    // 头一个全马是哪年跑的 跑了多久: a race is told with its time.
    const isSameRace = first.turn === 'race' && more && told[0]!.startsWith(more[0]!.split('跑了')[0]!)
    if (isSameRace) return told
    // For two amounts, a second answer whose figures all stand in the first adds nothing: after 5
    // 次，64.5 公里, a bare 64.5 is dropped.
    if (more && AMOUNTS.has(first.turn) && AMOUNTS.has(next.turn) && hasFiguresOf(told[0]!, more[0]!))
      return told
    // Otherwise the first line stays and up to two new lines join it. Where the second question
    // gives nothing, the code falls through and reads the whole question as one figure.
    if (more && !told.some((text) => text.includes(more[0]!)))
      return [told[0]!, ...more.filter((text) => !told.includes(text)).slice(0, 2)]
  }
  const asked = figureIn(glance.question, today)
  const ofRun = asked && isOfOneRun(asked) ? runTold(glance) : null
  // A question about one run that runTold cannot answer still gets its figure from the records,
  // and null is left only when no figure was read.
  return ofRun ?? (asked && figuresTold(ownRecords(glance), asked))
}

/**
 * Of two equal keys the later spread wins, so the order of this list decides. withMore may read
 * the table although it stands below, as that happens only when figures is called.
 */
export const ownTellers: Tellers = {
  figures,
  ...factTellers,
  ...injuryTellers,
  ...runTellers,
  ...formTellers,
  ...feltTellers,
  ...heartTellers,
  ...ableTellers,
  ...afterRaceTellers,
  ...missingTellers,
  ...hopeTellers,
  ...verdictTellers,
  ...nextStepTellers,
  ...numberTellers,
}
