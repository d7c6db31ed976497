/*
 * Answers what the asking runner wants to know about their own injuries, from the injury records
 * and, for the load before an injury, from the recorded runs. The main path cuts the question down
 * with askingIn, narrows the injuries by period and body part, and tries the narrow questions
 * before the broad ones. What singles out one injury is answered first, then what is asked of the
 * open one, and a counted list is the fallback. Either teller may return null, which means that it
 * has no answer to give. The answers lean on the order of the lists: events are read as oldest
 * first, and the first injuries as the latest.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { daysBetween, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { injuryStatusLabel } from '../../../src/training/body/injury.ts'
import { injuriesOf, injuryDays, type Injury } from '../../body/injuries.ts'
import { openInjuries } from '../../figures/body.ts'
import type { Glance } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { dayText } from '../../figures/words.ts'
import { dayOf, isRun, kilometresOf } from '../../runs/activity.ts'
import { askingIn } from '../reading/asking.ts'
import { kmText } from './amounts.ts'
import { ownRecords, within } from './runs.ts'
import type { Tellers } from './tellers.ts'

/** What stands in the runner's injuries, the one that is open and those before it */

const siteOf = ({ bodySite }: Injury) => bodySite.split(' · ')[0]!
const dayOfEvent = ({ createdAt }: Injury['events'][number]): DateKey => (createdAt ?? '').slice(0, 10)

/** How bad it was, each time that it was written down */
const painOf = ({ events }: Injury) =>
  events.flatMap((event) =>
    event.painScore == null ? [] : { day: dayOfEvent(event), score: event.painScore },
  )

/** On how many days nothing was to be run at all, today with them */
function stoppedDays({ events, recoveredOn }: Injury, today: DateKey): number {
  // Events that leave the status alone are dropped, so the next entry in turns is the next change
  // of status and can close a stop.
  const turns = events.flatMap((event) =>
    event.toStatus ? { day: dayOfEvent(event), status: event.toStatus } : [],
  )
  // A stop lasts until the next turn, else until recovery, else through today. Tomorrow is the end
  // for one that still goes on, because daysBetween leaves out the last day: stopped on the 3rd
  // with today the 5th counts to the 6th, which is 3 days. Events out of order would give wrong or
  // negative spans.
  return sumOf(
    turns.map(({ day, status }, place) =>
      status === 'STOPPED'
        ? daysBetween(day, turns[place + 1]?.day ?? recoveredOn ?? shiftDateKey(today, 1))
        : 0,
    ),
  )
}

/**
 * An open injury is passed to injuryDays as if it had recovered today, so that its length so far
 * can be reckoned.
 */
const lengthText = (injury: Injury, { world, today }: Glance) =>
  injury.recoveredOn
    ? `${daysBetween(injury.startedOn, injury.recoveredOn)}天好的`
    : `${injuryDays(world, { ...injury, recoveredOn: today })}天了，还没好`

function oneTold(injury: Injury, glance: Glance): string[] {
  const { today } = glance
  const stopped = stoppedDays(injury, today)
  return [
    `${dayText(injury.startedOn, today)}的${siteOf(injury)}，${lengthText(injury, glance)}。`,
    stopped ? `中间停跑${stopped}天。` : '没有停跑，只减了量。',
  ]
}

// ---- The one that is open ----

/** 疼几分, 轻了没, 停了几天, 几天了 */
function openTold(injury: Injury, question: string, { world, today }: Glance): string[] {
  // Events without a score are left out, so first and last are the earliest and latest scores
  // written down. They are compared below as objects, not as numbers: a lone score is the same
  // object twice and falls through to the later answers, while two entries of 4 pass and are told
  // as 没变.
  const pain = painOf(injury)
  const [first, last] = [pain[0], pain.at(-1)]
  const since = `${siteOf(injury)}从${dayText(injury.startedOn, today)}起，${injuryDays(world, { ...injury, recoveredOn: today })}天了`
  if (
    /[轻好]了?一?[点些]|减轻|[轻好重]了?[没吗]|加重|变化|越来越|怎么样|咋样/.test(question) &&
    first &&
    last &&
    first !== last
  )
    return [
      `${last.score < first.score ? '轻了' : last.score > first.score ? '重了' : '没变'}，${dayText(first.day, today)}疼${first.score}分，${dayText(last.day, today)}${last.score}分。`,
      `${since}。`,
    ]
  // 我这伤算轻还是重
  if (/算.{0,3}[轻重]|[严]重[吗不]|重不重/.test(question) && last) {
    // Up to 3 is light, above 3 up to 6 is middling, and more is heavy. The advice beneath splits
    // at the same 3, so the two have to be moved together.
    const level = last.score <= 3 ? '算轻的' : last.score <= 6 ? '不轻，中等' : '重'
    return [
      `${level}，最近记的是疼${last.score}分。`,
      last.score <= 3
        ? '三分以内能慢跑一半；疼得改了跑姿，再轻也得停。'
        : '先别跑，一周没降下来，[做：去看运动医学科]。',
    ]
  }
  // Without a written score this is passed over, and the general answer at the end leaves the pain
  // out.
  if (/几分|多疼/.test(question) && last)
    return [`最近记的是疼${last.score}分，${dayText(last.day, today)}。`, `${since}。`]
  if (/停(了|练|跑)|歇/.test(question)) {
    const stopped = stoppedDays(injury, today)
    return [
      stopped
        ? `${siteOf(injury)}停了${stopped}天，现在${injuryStatusLabel(injury.status)}。`
        : `${siteOf(injury)}没有停跑，现在${injuryStatusLabel(injury.status)}。`,
      `${dayText(injury.startedOn, today)}开始疼的。`,
    ]
  }
  // This score comes from the injury itself and not from its events, so it can be told even where
  // no event carries one.
  const score = injury.painScore === null ? '' : `，最近记的是疼${injury.painScore}分`
  return [
    `${since}，现在${injuryStatusLabel(injury.status)}${score}。`,
    injuryDays(world, { ...injury, recoveredOn: today }) > 20
      ? '三周了还不见轻，[做：去看运动医学科]。'
      : '[做：每天早上下床走几步，记一下疼几分]，连着三天轻下来再加。',
  ]
}

// ---- All of them ----

const PARTS = /膝|踝|跟腱|小腿|大腿|脚(?!踝)|臀|髋|腰|胫骨/
/**
 * Questions that are taken to mean the open injury when no period is named. With a period such as
 * 去年 the same words are answered from the list instead.
 */
const OF_OPEN =
  /算.{0,3}[轻重]|重不重|怎么样|情况|几分|多疼|多久|几天|多少天|现在|还没好|轻了|减轻|好点|加重|(什么时候|哪天|几号|几月).{0,3}(开始|疼|伤)|开始疼/
/**
 * Marks a question about an earlier injury, which singledOut answers with a healed one or with the
 * time since the newest.
 */
const FORMER = /(上一?|前一|之前那|以前那)[次回].*(伤|好|停|歇)/

/** 左膝还是右膝, 跟上次是同一个地方吗, 最严重的是哪次, 上次多久好的; null where it asks for all of them */
function singledOut(all: readonly Injury[], open: Injury | undefined, question: string, glance: Glance) {
  // The list is read by position: the first is this time's injury, the second last time's. A
  // different order from injuriesOf would change what these answers say.
  const [newest, former] = all
  if (!newest) return null
  if (
    /哪[只条边个].{0,2}[膝腿脚踝]|左.{0,4}还是右|哪儿伤|伤的?(是|在)?哪(?![天年次]|一?个?月)/.test(
      question,
    ) &&
    open
  )
    return [`${siteOf(open)}。`, ...openTold(open, '', glance).slice(0, 1)]
  // Sites are compared without what follows the separator, so the same place with another detail
  // after it still counts as the same.
  if (/同一?个?(地方|部位|位置|地儿)|一样的地方|老地方/.test(question) && former)
    return [
      siteOf(newest) === siteOf(former)
        ? `是同一个地方，${siteOf(newest)}。`
        : `不是，这次是${siteOf(newest)}，上次是${siteOf(former)}。`,
    ]
  // 哪天最疼 of the one that is open
  const worstDay = open && /哪天.*最(疼|厉害)|最(疼|厉害).*(哪天|什么时候)/.test(question) && painOf(open)
  // It is false or undefined when the question doesn't fit or nothing is open, and an empty list
  // when no pain was scored. The length has to be checked because reduce has no starting value and
  // throws on an empty list. Of equal scores the earliest day is kept.
  if (worstDay && worstDay.length) {
    const { day, score } = worstDay.reduce((most, one) => (one.score > most.score ? one : most))
    return [
      `${dayText(day, glance.today)}，疼${score}分。`,
      `说的是${siteOf(open)}，现在${open.painScore}分。`,
    ]
  }
  if (/比(上|前|以前|之前).*(严重|厉害|疼|重|轻)|(严重|厉害|疼|重|轻).*比(上|前|以前|之前)/.test(question)) {
    // Each injury is measured by its highest score ever, the current one included, with 0 where
    // none was written. This stands before the 最 and 更 questions, so a comparison with last time
    // isn't answered with the worst of all.
    const before = all.find((injury) => injury !== newest)
    const [now, then] = [newest, before].map((injury) =>
      injury ? Math.max(injury.painScore ?? 0, ...painOf(injury).map(({ score }) => score)) : 0,
    ) as [number, number]
    return before
      ? [
          `${now === then ? '差不多' : now > then ? '这次重' : '没上次重'}：这次${siteOf(newest)}最疼${now}分，上次${siteOf(before)}${then}分。`,
        ]
      : [`没得比，${siteOf(newest)}以前没记过伤，这次最疼${now}分。`]
  }
  if (/[最更](严重|厉害|疼|久|长|重)/.test(question)) {
    const worstOf = (injury: Injury) =>
      Math.max(injury.painScore ?? 0, ...painOf(injury).map(({ score }) => score))
    const byLength = /[最更][久长]/.test(question)
    const lengthOf = (injury: Injury) => daysBetween(injury.startedOn, injury.recoveredOn ?? glance.today)
    // Sorts a copy, so the caller's list keeps its order. By severity, a tie goes to the longer
    // injury: 6 points for 30 days comes before 6 points for 10. An open injury is measured up to
    // today.
    const [worst] = [...all].sort((a, b) =>
      byLength ? lengthOf(b) - lengthOf(a) : worstOf(b) - worstOf(a) || lengthOf(b) - lengthOf(a),
    )
    const [first, ...more] = oneTold(worst!, glance)
    return [first!, ...(byLength ? [] : [`最疼的时候${worstOf(worst!)}分。`]), ...more]
  }
  // 从上次受伤到现在多久了
  if (FORMER.test(question) && /到(现在|今天|目前)|距今/.test(question))
    return [
      `${dayText(newest.startedOn, glance.today)}到今天${daysBetween(newest.startedOn, glance.today)}天，那次是${siteOf(newest)}。`,
    ]
  const healed = all.find(({ recoveredOn }) => recoveredOn !== null)
  // Null sends the question back to injuriesTold, which goes on to the open injury or the list.
  return FORMER.test(question) && !/几分/.test(question) && healed ? oneTold(healed, glance) : null
}

function injuriesTold(glance: Glance): string[] | null {
  const { world, today, userId } = glance
  const question = askingIn(glance.question, today)
  // 膝盖疼这十几天我跑了几次
  if (
    /强度|间歇|跑(多少|几|量)|[跑练]了(几|多少|什么|啥)|[跑练]过几|[跑练](步|了)?是(哪天|几号|什么)/.test(
      question,
    )
  )
    return null
  // 最近疼几分 is of the one that is open.
  const [period] = periodsIn(question, today).filter(({ from, to }) => from <= today && to < today)
  // Other periods count only once they are over, but a year counts while it still runs. So 今年
  // narrows the list, while 这周 before its last day has passed does not.
  const [year] = periodsIn(question, today).filter(({ of, from }) => of === 'year' && from <= today)
  const time = period ?? year
  // In 脚踝 the pattern passes over 脚 and finds 踝, so a question about the ankle isn't taken for one
  // about the foot.
  const [part] = PARTS.exec(question) ?? []
  // An injury belongs to the period it began in. One from 28 December that lasted into January
  // isn't counted for the new year.
  const isMeant = (injury: Injury) =>
    injury.startedOn <= today &&
    (!time || within(time)({ day: injury.startedOn })) &&
    (!part || injury.bodySite.includes(part))
  const all = injuriesOf(world, userId).filter(isMeant)
  const open = openInjuries(glance).find(isMeant)
  if (/怎么(受?伤|弄|搞|疼)/.test(question) && open)
    return [
      open.note ? `怎么伤的没有写，当时记的是：${open.note}。` : '怎么伤的没有记下来。',
      ...openTold(open, '', glance).slice(0, 1),
    ]
  // 左脚踝好之后还疼过没有
  const healed = /好(了|完)?(之|以)?后.*[疼犯伤]/.test(question)
    ? all.find(({ recoveredOn }) => recoveredOn)
    : null
  if (healed) {
    // A relapse has to be at the same site and to begin after the day of recovery. Date keys
    // compare correctly as text because year, month and day stand in that order at fixed width.
    const again = all.find(
      (injury) => siteOf(injury) === siteOf(healed) && injury.startedOn > healed.recoveredOn!,
    )
    return [
      again
        ? `又疼过，${dayText(again.startedOn, today)}起的${siteOf(again)}。`
        : `没有，${siteOf(healed)}${dayText(healed.recoveredOn!, today)}好了以后没再记过。`,
    ]
  }
  const one = singledOut(all, open, question, glance)
  if (one) return one
  // Has to come after singledOut, since words such as 几天 and 多久 also occur in questions about last
  // time or the longest one.
  if (open && !time && OF_OPEN.test(question)) return openTold(open, question, glance)
  const when = time?.name ?? ''
  // 今年伤了几次，一共停了几天
  const stopped = /停(了|跑|练)+.{0,3}[几多]/.test(question)
    ? [`停练一共${sumOf(all.map((injury) => stoppedDays(injury, today)))}天，别的日子只减了量。`]
    : []
  const list = all.map(
    (injury) => `${dayText(injury.startedOn, today)}的${siteOf(injury)}，${lengthText(injury, glance)}`,
  )
  const of = part ? `${part === '膝' ? '膝盖' : part === '踝' ? '脚踝' : part}的` : ''
  if (stopped.length && all.length)
    return [...stopped, `${when}伤病记录里一共${all.length}次：${list.join('；')}。`]
  // The answer opens with yes or no only where the question was put that way; the empty case below
  // also words itself by this.
  const is = /[过伤][没吗不]|有没有|是不是/.test(question) ? (all.length ? '有，' : '没有，') : ''
  return all.length
    ? [`${is}${when}${of}伤病记录里一共${all.length}次：${list.join('；')}。`, '没记下来的我数不到。']
    : [`${is}${when}${of}伤病记录里${is ? '查不到' : '没有'}。`, '没记下来的我数不到。']
}

// ---- What came before it ----

const BLOCK = 28
/**
 * A quarter more than before counts as a steep rise: after 30 km a week, 40 is above 37.5 and
 * steep, while 36 is not.
 */
const CLEARLY = 1.25

/** 是不是加量太猛才伤的: the four weeks before it beside the four before those */
function loadBeforeTold(glance: Glance): string[] | null {
  const { world, today, userId } = glance
  // The open injury goes first; with none open, the one that began last is taken.
  const hurt =
    openInjuries(glance)[0] ??
    injuriesOf(world, userId)
      .sort((a, b) => a.startedOn.localeCompare(b.startedOn))
      .at(-1)
  if (!hurt) return null
  const kmBetween = (first: number, last: number) =>
    sumOf(
      ownRecords(glance)
        .activities.filter((one) => isRun(one))
        .filter((one) => {
          // Days are counted back from the start of the injury, both ends included. The callers
          // begin at 1, so a run on the day it started is left out.
          const days = daysBetween(dayOf(one), hurt.startedOn)
          return days >= first && days <= last
        })
        .map(kilometresOf),
    )
  // Four-week sums become weekly averages: days 1 to 28 before the injury, then days 29 to 56.
  // With nothing run in the earlier stretch there is no base to compare with, so no answer is
  // given.
  const [late, early] = [kmBetween(1, BLOCK) / 4, kmBetween(BLOCK + 1, 2 * BLOCK) / 4]
  if (!early) return null
  // Oldest week first: 4 gives days 22 to 28 before the injury, 1 gives days 1 to 7.
  const weeks = [4, 3, 2, 1].map((week) => Math.round(kmBetween(7 * week - 6, 7 * week)))
  // A single big week is enough even when the average looks calm. With 30 km a week earlier, one
  // week above 48 makes it steep.
  const isSteep = late > early * CLEARLY || Math.max(...weeks) > early * 1.6
  return [
    isSteep
      ? `很可能，伤前四周平均一周${kmText(late)}，再往前四周才${kmText(early)}。`
      : `看着不像，伤前四周平均一周${kmText(late)}，再往前四周${kmText(early)}。`,
    `伤前四周一周一周是${weeks.join('、')}公里，${dayText(hurt.startedOn, today)}开始疼。`,
  ]
}

export const injuryTellers: Tellers = {
  injuries: injuriesTold,
  'load-before-injury': loadBeforeTold,
}
