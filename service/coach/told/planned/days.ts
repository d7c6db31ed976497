/*
 * Answers what is planned on the days, weeks or race span of a question, as lines of text or null
 * where the question isn't one for these answers. daysMeantTold is the way in: it runs down a
 * ladder of checks, and the first that applies decides. Special forms go to tellers in other
 * modules, one day goes to dayTold, a longer span to daysTold, and a named kind of session to
 * kindOfDayTold. All of them read the plan through ahead or duesMeant, so they agree on which
 * sessions count.
 */
import { sumOf } from '../../../../src/lib/checks.ts'
import { daysBetween, shiftDateKey } from '../../../../src/lib/time.ts'
import type { Glance } from '../../../figures/glance.ts'
import { type Period, periodsIn } from '../../../figures/periods.ts'
import { type Due, behind, isInMorning } from '../../../figures/plan.ts'
import { dayText } from '../../../figures/words.ts'
import { isIll } from '../../reading/body.ts'
import { kmText } from '../records.ts'
import { countTold, hardestTold, leftTold, longestTold, nextTold } from './amounts.ts'
import { dayBeside, EVENING, restTold } from './behind.ts'
import { thingsAsked } from './facts.ts'
import { beside, besideFree, dueInWords, listOf, withoutPlan } from './in-words.ts'
import { ahead, duesMeant, hasPlan } from './meant.ts'
import {
  dayToldBefore,
  FURTHER,
  isWithin,
  type Meant,
  nextDays,
  read,
  spanMeant,
  spanOfRace,
} from './times.ts'
import { howTold, MAY_LEAVE_OUT, mayLeaveTold, whyTold } from './session.ts'

/** What stands on days and in weeks */

/** 1 月 3 号是长距离吗, 31 号有课吗 */
function yesOrNo({ question }: Glance, dues: readonly Due[], kind: Meant['kind']): string {
  // 周五的坡跑是不是取消了
  if (/取消|删|没了|不在/.test(question)) return '没取消，'
  // kind is a tuple: its second place tests a session, its third is the name to say. This comes
  // before the tests for 有, so that 是…吗 gets 是 or 不是.
  if (kind && /是.{0,12}[吗吧不嘛]/.test(question)) return dues.some(kind[1]) ? '是，' : '不是，'
  // 周四要力量吗, where something else stands there
  if (kind && !dues.some(kind[1]))
    return /[有要练].{0,8}[吗吧不没嘛]/.test(question) ? `没有${kind[2]}，` : ''
  // Reached only where no kind is named or one of that kind does stand there, so 有 holds.
  return /有.{0,6}[吗吧不没嘛]|有没有/.test(question) ? '有，' : ''
}

/**
 * Compares with from alone, so the period has to be a single day; longer ones belong to daysTold.
 */
function dayTold(glance: Glance, { from, name }: Period): string[] {
  const dues = ahead(glance).filter(({ day }) => day === from)
  const [first] = dues
  if (!first) return [`${name}没有排课，歇着就好。`, ...besideFree(glance, from)]
  // 周四晚上有啥安排
  if (EVENING.test(glance.question) && dues.every(isInMorning)) return restTold(glance)!
  const list = dues.map(dueInWords).join('，还有')
  return [
    `${yesOrNo(glance, dues, read(glance).kind)}${name}是${list}${thingsAsked(glance, first)}。`,
    ...beside(glance, dues),
  ]
}

/**
 * With more sessions than this the list is left out, and only distance and count are told.
 */
const MOST_LISTED = 10
/**
 * Counted from today to the first day of the period: 27 days ahead is still near, 28 is far.
 */
const FAR_DAYS = 27

function daysTold(glance: Glance, period: Period): string[] {
  const { today, question } = glance
  const dues = ahead(glance).filter((due) => isWithin(due, period))
  const isFar = daysBetween(today, period.from) > FAR_DAYS
  const sum = (of: readonly Due[]) => sumOf(of.map(({ session }) => session.km))
  const km = sum(dues)
  // Sessions from the start of the period through yesterday. With 20 km of them and 30 km ahead, a
  // question for the total hears 50 planned and 30 left.
  const before = behind(glance, period.from, shiftDateKey(today, -1))
  // 这周计划是多少公里 counts what is run already.
  if (before.length && /总|一共|计划.{0,2}多少|排了多少|多少量/.test(question))
    return [`${period.name}一共排了${kmText(sum(before) + km)}，还剩${kmText(km)}。`]
  // An empty span far ahead of somebody with a plan is merely not filled yet; otherwise the offer
  // to plan a week follows.
  if (!dues.length)
    return isFar && hasPlan(glance)
      ? [`${period.name}还没有排课。`, '到那时候再看，来得及。']
      : [`${period.name}没有排课。`, '[做：说一句「帮我排一周」]，我按你有空的日子来排。']
  // The first session, whatever it is; it counts as a race only after the check below.
  const [race] = dues
  if (race?.session.isRace && dues.length === 1)
    return [`${period.name}只有${race.session.name}，在${dayText(race.day, today)}，别的还没有排。`]
  // A sum of 0 km, as of strength sessions alone, is left out and just the count stays. Of the
  // advice only the first line is kept, since it is about one session and not the whole span.
  return [
    `${period.name}排了${km ? `${kmText(km)}，` : ''}${dues.length}堂课。`,
    ...(dues.length > MOST_LISTED ? [] : [listOf(dues, glance)]),
    ...(isFar ? ['离得还远，到时候会跟着你的身体改。'] : beside(glance, dues).slice(0, 1)),
  ]
}

/** 周三间歇几组 */
function kindOfDayTold(glance: Glance, { periods, kind }: Meant): string[] | null {
  const [period] = periods
  if (!kind || (period && period.of !== 'day')) return null
  // May be a session off the named day: duesMeant looks through the same week when the kind is
  // missing on that day.
  const due = duesMeant(glance).find(kind[1])
  // 周六的长距离 with the long run on Sunday ends here: the answer first says that Saturday has none,
  // then names Sunday's.
  if (due && period && !isWithin(due, period))
    return [
      `${period.name}没有${kind[2]}，${dayText(due.day, glance.today)}才是${dueInWords(due)}${thingsAsked(glance, due)}。`,
      ...beside(glance, [due]),
    ]
  // Null sends the caller on to its later checks, which can still say that nothing of the kind
  // stands there.
  return due
    ? [
        `${yesOrNo(glance, [due], kind)}${dayText(due.day, glance.today)}是${dueInWords(due)}${thingsAsked(glance, due)}。`,
        ...beside(glance, [due]),
      ]
    : null
}

/**
 * True as soon as one period is longer than a day. howTold is then passed over in FORMS, and the
 * days are listed instead.
 */
const isOfDays = (glance: Glance) => read(glance).periods.some(({ of }) => of !== 'day')

/** What asks for something else of those days than what stands there */
const FORMS: [asked: RegExp, tell: (glance: Glance) => string[] | null][] = [
  [FURTHER, nextTold],
  [/第[二三四五\d][次个堂节回]/, nextTold],
  [/怎么[跑练]|咋[跑练]/, howTold],
  [/为了?(啥|什么)|目的|有(什么|啥)用/, whyTold],
  [/热身|([中组]间|间歇|每组).{0,4}(歇|休息?|慢跑)/, howTold],
  [MAY_LEAVE_OUT, mayLeaveTold],
  [/最[长远]/, longestTold],
  [/哪[天个堂次].{0,6}(最|更|多|少|累|轻|狠|难|远)/, hardestTold],
  [/几(次|堂|节|回|练)/, countTold],
]

/**
 * The order of the checks matters. What must not be answered from the plan leaves first with null,
 * then come the special forms, and only then days and spans.
 */
export function daysMeantTold(glance: Glance): string[] | null {
  // Who is ill hears of that, and of no session.
  if (isIll(glance.question)) return null
  // Nor does anything stand there yet for 减量那两周跑啥.
  if (/减量(期|那|的)/.test(glance.question)) return null
  // 上个月一共多少公里 has been run.
  const times = periodsIn(glance.question, glance.today, 'future')
  // The check on length is needed because every is true of an empty list, and a question without
  // any date would leave here.
  if (
    times.length &&
    times.every(({ to }) => to < glance.today) &&
    /(多少|几)(公里|次)/.test(glance.question) &&
    !/排|课|计划|安排/.test(glance.question)
  )
    return null
  // 我周末一般跑多远 is no plan either.
  if (/(一般|平时|通常).{0,4}[跑练]/.test(glance.question) && !/排|课|计划|安排/.test(glance.question))
    return null
  // 元旦三天怎么练 asks for all of them.
  const form =
    hasPlan(glance) &&
    FORMS.find(([asked, tell]) => asked.test(glance.question) && !(tell === howTold && isOfDays(glance)))
  // What the form's teller returns is final, null included: no later check is tried.
  if (form) return form[1](glance)
  const beside = dayBeside(glance)
  if (beside) return dayTold(glance, beside)
  const ofRace = hasPlan(glance) && spanOfRace(glance)
  if (ofRace) return daysTold(glance, ofRace)
  const meant = read(glance)
  const { periods } = meant
  const [period] = periods
  // Two or more periods skip this, so that each of them gets its own sentence further down.
  const ofKind = periods.length < 2 && kindOfDayTold(glance, meant)
  if (ofKind) return ofKind
  if (meant.kind && period && period.of !== 'day') return countTold(glance)
  const isToday = period?.from === glance.today && period.of === 'day'
  // 今天练什么 hangs on more than the plan, 今天有课吗 doesn't.
  if (isToday && glance.question.includes('今')) {
    // Null unless the question is plainly about the schedule. With a plan restTold then answers;
    // without one the next check does.
    if (!/排|有.{0,3}(课|训练|任务)|没.{0,3}课/.test(glance.question)) return null
    if (hasPlan(glance)) return restTold(glance)
  }
  // Everything below may rely on at least one session ahead.
  if (!hasPlan(glance)) return withoutPlan(glance)
  // 多少公里 after 最长一次在 1 月 24 日
  const then = dayToldBefore(glance)
  // Only a question without a day of its own leans on the day told before, and one for a total
  // doesn't, as that is more than one day's.
  if (
    !period &&
    then &&
    /公里|多远|多长|几组|几[个趟]/.test(glance.question) &&
    !/[一总]共|加起来/.test(glance.question)
  )
    return dayTold(glance, then)
  if (!period && /(计划|课表).*([一总]共|加起来)/.test(glance.question)) return leftTold(glance)
  // From here on period is set, so the lists below hold at least one entry.
  if (!period) return daysTold(glance, spanMeant(glance) ?? nextDays(glance))
  // 从明天到三号
  const spans = periods.filter(({ name }) => name.startsWith('到'))
  // 31 号跨年 is one day.
  const each = periods.filter(
    (one, place) => !periods.slice(0, place).some(({ from, to }) => from === one.from && to === one.to),
  )
  // A range to a day replaces the single days that were read along with it. No more than three
  // periods are told.
  const told = (spans.length ? spans : each)
    .slice(0, 3)
    .map((one) => (one.of === 'day' ? dayTold(glance, one) : daysTold(glance, one)))
  // A single period keeps all of its lines; several give only their first sentence each.
  if (told.length === 1) return told[0]!
  // 周三和周五都是强度课吗
  const { kind } = meant
  // The session test sits in the kind, so without a named kind there is nothing to compare.
  const areAll = kind && /都是.*[吗吧么不]/.test(glance.question)
  // Each named period needs at least one session of that kind; other sessions beside it don't
  // matter. Wednesday with intervals and Friday with an easy run give 不都是.
  const isSo =
    areAll && periods.every((one) => ahead(glance).some((due) => isWithin(due, one) && kind[1](due)))
  const word = areAll ? `${isSo ? '都是' : '不都是'}，` : ''
  // The shared answer stands once, before the first sentence. Each sentence loses its own 有, 是 or
  // 不是, which would otherwise repeat or contradict it.
  return told.map(([first = ''], place) => (place ? '' : word) + first.replace(/^(有|是|不是)，/, ''))
}
