/*
 * Compares a teammate with the asking runner, or two teammates with each other, in kilometres,
 * speed, progress, heart rate and whether they can run together. One entry sorts a comparing
 * question by its words and hands it on; the others explain why somebody is faster and judge a
 * shared run by usual paces. Kilometres and progress are told after checking that the training of
 * each teammate compared is visible, and speed rests on a distance for which both have a best
 * time. Where running together or choosing somebody is the point, an injury that means no running
 * is settled before any figures.
 */
import { bestEffortDistanceLabel } from '../../../src/home/bests/efforts.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { runOf, type Glance } from '../../figures/glance.ts'
import { type Period, periodsIn } from '../../figures/periods.ts'
import { paceText } from '../../figures/words.ts'
import { dayOf, isRun, kilometresOf } from '../../runs/activity.ts'
import { sightOf } from '../../sight/sight.ts'
import { figure, situations } from '../figures.ts'
import { figures, USUAL_WEEKS } from './mate-training.ts'
import { hurt, openInjuries, siteOf } from './mate-body.ts'
import { kmText } from './records.ts'
import { ownRecords } from './runs.ts'
import {
  amountIn,
  ASK_THEM,
  bestOf,
  FASTEST,
  fourWeeksBefore,
  hidden,
  lastWeeks,
  metresAsked,
  ofTraining,
  recordsOf,
  timeAsked,
  usualPace,
} from './seen.ts'
import { matesNamed, type Mate } from './who.ts'

/** A teammate beside the asking one, or two beside each other */

const showsTraining = ({ world, userId }: Glance, mate: Mate) =>
  sightOf(world, userId, mate.userId).training !== 'NONE'

/** 程远山这周还没跑，上周跑了 50 公里, and then 比我多多少: of the week whose kilometres were told */
function timeToldOf({ said, today }: Glance, { name }: Mate): Period | undefined {
  // Only the first sentence of the last answer counts, and only if it names this mate, so another
  // person's kilometres can't lend their week.
  const [first = ''] = (said ?? '').replaceAll(' ', '').split(/[。\n]/)
  // The match ends at the first amount in kilometres, and the last period before it is the one the
  // amount belongs to. In the example above both 这周 and 上周 are found, and 上周 is taken.
  const told = first.includes(name) ? /^.*?\d+(?:\.\d+)?公里/.exec(first)?.[0] : undefined
  return told ? periodsIn(told, today).at(-1) : undefined
}

function more(glance: Glance, mate: Mate): string[] {
  // A period in the question wins over the one carried on from the last answer. With neither, or
  // with a bare 最近, the last four weeks are used.
  const asked = timeAsked(glance)[0] ?? timeToldOf(glance, mate)
  const period = asked && asked.name !== '最近' ? asked : lastWeeks(glance, 4, '最近四周')
  const [, other] = matesNamed(glance)
  // Both teammates are checked before any amount is read, so one hidden training ends the
  // comparison. The asking runner's own records need no such check.
  const unseen = [mate, ...(other ? [other] : [])].find((one) => !showsTraining(glance, one))
  if (unseen) return hidden(unseen)
  const one = other ? recordsOf(glance, other) : ownRecords(glance)
  // The first is the other named mate or the asking runner, the second is always this mate. The
  // wording below relies on that order.
  const [first, second] = [amountIn(one, period).km, amountIn(recordsOf(glance, mate), period).km]
  const who = other ? other.name : '你'
  const most = first === second ? '一样多' : `${first > second ? who : mate.name}多`
  if (/差|[多少]多少/.test(glance.question) && first !== second)
    return [
      `差${kmText(Math.abs(first - second))}，${most}。`,
      `${period.name}${who}${kmText(first)}，${mate.name}${kmText(second)}。`,
    ]
  return [`${most}：${period.name}${who}${kmText(first)}，${mate.name}${kmText(second)}。`]
}

/** More than this above the other's is a difference. */
const CLEARLY = 1.1

/** 凭啥他全马比我快: where they train more */
export const whyFaster = ofTraining((glance, mate, records) => {
  // The distance asked about is tried first, then those of FASTEST in turn, until one is found for
  // which both have a best. It stays undefined when there is none, and the answer then rests on
  // training alone.
  const metres = [metresAsked(glance.question) ?? [], FASTEST]
    .flat()
    .find((one) => bestOf(glance, glance.userId, one) && bestOf(glance, mate.userId, one))
  const [mine, other] = [glance.userId, mate.userId].map((id) => metres && bestOf(glance, id, metres))
  // True unless the question says that the asking one is the faster. Together with the times it
  // catches a wrong premise: someone who asks why they can't keep up, but has the shorter best
  // time, is told so.
  const saysSlower = !/我(怎么|咋)?(会|能)?比/.test(glance.question) || /追不上|跑不过/.test(glance.question)
  if (metres && mine && other && mine < other && saysSlower)
    return [
      `其实你比${mate.name}快，${bestEffortDistanceLabel(metres)}你${formatClockDuration(mine)}，${mate.name}${formatClockDuration(other)}。`,
      '哪次一起跑没跟上，多半是你那天累了，或者对方跑猛了。',
    ]
  // Both are measured over the same weeks. The 0 keeps longest at zero when there were no runs, as
  // Math.max of nothing is minus infinity. The answer below writes 八周 out in words, so it doesn't
  // follow a change of USUAL_WEEKS.
  const [own, theirs] = [ownRecords(glance), records].map((teller) => {
    const weeks = lastWeeks(glance, USUAL_WEEKS, '')
    const runs = teller.activities.filter((one) => isRun(one) && dayOf(one) >= weeks.from)
    return {
      week: amountIn(teller, weeks).km / USUAL_WEEKS,
      longest: Math.max(0, ...runs.map(kilometresOf)),
    }
  }) as [{ week: number; longest: number }, { week: number; longest: number }]
  // A reason counts when theirs is more than a tenth above: 50 km a week against 40 passes the bar
  // of 44, 43 doesn't. Both reasons may hold, and with none the answer falls back on years of
  // running.
  const why = [
    theirs.week > own.week * CLEARLY && '量',
    theirs.longest > own.longest * CLEARLY && '长跑',
  ].filter(Boolean)
  const amounts = `最近八周${mate.name}一周${kmText(theirs.week)}、最长${kmText(theirs.longest)}，你一周${kmText(own.week)}、最长${kmText(own.longest)}。`
  // 为啥我比她快
  if (/我(怎么|咋)?(会|能)?比/.test(glance.question)) {
    // The same bar turned round, for someone who asks why they are the faster. Weekly kilometres
    // are named before the long run when both are greater.
    const isMore = own.week > theirs.week * CLEARLY
    const isLonger = own.longest > theirs.longest * CLEARLY
    const reason = isMore
      ? '因为你一周跑得多'
      : isLonger
        ? '因为你的长跑更长'
        : '练得差不多，多半是你跑得久、底子厚'
    return [`${reason}。`, amounts]
  }
  // An injured runner is told to heal first, because the usual advice to lengthen the long run
  // would add load.
  const firstStep = situations.injured!(glance)
    ? `先把${figure(glance, 'injury.site')}养好，长跑以后再慢慢加。`
    : '[做：先补长跑，每周加一公里]，三周加、一周减。'
  return why.length
    ? [`差在${why.join('和')}上。`, amounts, firstStep]
    : ['练得不比你多，多半差在底子和跑了几年。', amounts]
})

/** So much faster somebody gets within a season. */
const SEASON_GAIN = 1.03

/** Seconds for a kilometre that people of one group are apart */
const SAME_GROUP = 30

function faster(glance: Glance, mate: Mate): string[] {
  const [, other] = matesNamed(glance)
  const who = other ?? { userId: glance.userId, name: '你' }
  const asked = metresAsked(glance.question)
  // The first distance with a best time for both gives the answer; where the asked one lacks a
  // time, the usual ones are tried after it.
  for (const metres of asked ? [asked, ...FASTEST] : FASTEST) {
    const [one, two] = [who, mate].map(({ userId }) => bestOf(glance, userId, metres))
    if (one && two && other && /一组|一起/.test(glance.question)) {
      // Turns the gap into seconds a kilometre, so that one limit fits all distances. Over 5000 m,
      // 20:00 and 22:00 are 120 seconds apart, which makes 24 a kilometre and one group.
      const apart = (Math.abs(one - two) * 1000) / metres
      const times = `${bestEffortDistanceLabel(metres)}${who.name}${formatClockDuration(one)}，${mate.name}${formatClockDuration(two)}。`
      return apart <= SAME_GROUP
        ? [`能，快慢差不多，${times}`]
        : [`间歇别放一组，${times}`, '慢跑可以一起，按慢的那个来。']
    }
    // 我啥时候能赶上她
    if (one && two && !other && one > two && /赶上|追上|超过|反超/.test(glance.question)) {
      // Counts how often a gain of 3 percent has to be compounded to close the gap, and says at
      // least one season. For 50:00 against 47:00 the ratio is about 1.064, which comes to 2.
      const seasons = Math.max(1, Math.round(Math.log(one / two) / Math.log(SEASON_GAIN)))
      return [
        `照常练大约要${seasons}个赛季，${bestEffortDistanceLabel(metres)}还差${formatClockDuration(one - two)}。`,
        '一个赛季能快百分之三左右，对方也在练，别拿慢跑的日子去追。',
      ]
    }
    if (one && two && /差(?!不多)|[快慢](多少|几)/.test(glance.question) && one !== two)
      return [
        `差${formatClockDuration(Math.abs(one - two))}，${one < two ? who.name : mate.name}快。`,
        `${bestEffortDistanceLabel(metres)}${who.name}${formatClockDuration(one)}，${mate.name}${formatClockDuration(two)}。`,
      ]
    if (one && two)
      return [
        `${one === two ? '一样快' : `${one < two ? who.name : mate.name}快`}，${bestEffortDistanceLabel(metres)}${who.name}${formatClockDuration(one)}，${mate.name}${formatClockDuration(two)}。`,
      ]
  }
  // besideEachOther looks for 比不出来 in this sentence to tell that there was nothing to compare, so
  // the wording is part of the contract.
  return ['比不出来，没有两个人都看得到的同一个距离的成绩。', ASK_THEM]
}

/** By how much each ran more than in the four weeks before */
function gained(glance: Glance, mate: Mate): string[] {
  const [, other] = matesNamed(glance)
  const unseen = [mate, ...(other ? [other] : [])].find((one) => !showsTraining(glance, one))
  if (unseen) return hidden(unseen)
  const of = [
    other ? recordsOf(glance, other) : { ...ownRecords(glance), name: '你' },
    recordsOf(glance, mate),
  ]
  // The rise is in kilometres, not in percent: from 100 to 120 ranks above 20 to 35.
  const [one, two] = of.map((records) => {
    const { km } = amountIn(records, lastWeeks(glance, 4, ''))
    return { name: records.name, km, more: km - amountIn(records, fourWeeksBefore(glance)).km }
  })
  const top = one!.more > two!.more ? one! : two!
  return [
    `跑量上${top.name}涨得多，最近四周${one!.name}${kmText(one!.km)}，${two!.name}${kmText(two!.km)}。`,
    '快了多少，要等下一场比赛才看得出来。',
  ]
}

const ASKS_KM =
  /跑得(更|比较)?远|跑量|里程|勤|几次|公里数|[跑练]得?(多|少)|多跑|少跑|多练|谁.{0,4}多|差.{0,10}多少公里|[多少]多少|比.{0,4}(多|少)([吗不没了呢吧啊]|$)/

/** 最后一棒给谁 */
const CHOOSES = /给谁|派谁|选谁|[一头末]棒|上场|还是/

/** Nobody runs with whoever mustn't run. */
function restingTold(glance: Glance): string[] | null {
  const mates = matesNamed(glance)
  // The asking runner's own stop comes first, unless two teammates are named and the question is
  // about them.
  if (mates.length < 2 && /我|一起/.test(glance.question) && situations.stopped!(glance))
    return [`先别一起跑，你的${figure(glance, 'injury.site')}还在停练。`, '想见面就去计时、吃早饭。']
  // Looks at the first open injury, which is the worst. A mate who doesn't show injuries gives
  // null here and is passed over.
  const resting = mates.find((mate) => openInjuries(glance, mate)?.[0]?.status === 'STOPPED')
  if (!resting) return null
  const why = `${resting.name}的${siteOf(openInjuries(glance, resting)![0]!)}还在停练。`
  // Where somebody has to be chosen out of two, the one who isn't resting is proposed; otherwise
  // the answer is that it won't do now.
  const other = mates.find((mate) => mate !== resting)
  return other && CHOOSES.test(glance.question)
    ? [`给${other.name}，${why}`]
    : [`现在不行，${why}`, '想见面，就请对方来计时、吃早饭。']
}

/** Of most runs lately, as the watches have it */
const heartsBeside = ofTraining((glance, mate, records) => {
  const { from } = lastWeeks(glance, USUAL_WEEKS, '')
  // Takes the median of the heart rates, so a few hard or faulty runs hardly move it. With an even
  // number it is the upper of the middle two: of 4 sorted rates, the third. Runs without a rate
  // are dropped, and with none left the result is undefined.
  const [own, theirs] = [ownRecords(glance), records].map(({ activities }) => {
    const rates = activities
      .filter((one) => isRun(one) && dayOf(one) >= from)
      .flatMap((one) => runOf(one).entry.heartRate ?? [])
      .sort((one, other) => one - other)
    return rates[Math.floor(rates.length / 2)]
  })
  if (!own || !theirs) return [`比不出来，${mate.name}没有看得到的心率。`, ASK_THEM]
  const asksLower = /低/.test(glance.question)
  // Equal rates make neither claim true, so a yes-or-no question then gets 不是.
  const isSo = asksLower ? theirs < own : theirs > own
  const verdict = /低|高/.test(glance.question)
    ? isSo
      ? '是'
      : '不是'
    : `${theirs < own ? mate.name : '你'}低`
  return [
    `${verdict}，${mate.name}平时${Math.round(theirs)}，你${Math.round(own)}。`,
    '心率各人天生不同，高低比不出谁强。',
  ]
})

const COMPARES = /谁|哪个|比|差|更|[快慢多少]|一组|一起|进步|长进|提高|涨/

/** Kilometres, speed, or what has become of them? */
export function versus(glance: Glance, mate: Mate): string[] {
  const { question } = glance
  // 我和林越谁伤得重
  if (/伤|疼|先好/.test(question)) return hurt(glance, mate)
  // What somebody weighs or how they sleep is their own.
  if (/静息|睡|HRV|体重|多重|[胖瘦]|身高|年纪|[几多]岁/i.test(question))
    return [`${mate.name}的这个我不替别人说。`, '想知道，当面问一句。']
  // 陈一鸣和罗一上周跑了多少 asks of each.
  const isCompared = COMPARES.test(question.replace('多少', '')) || CHOOSES.test(question)
  // 多少 is taken out before testing because 多 and 少 alone count as signs of a comparison. Without
  // that, asking how much two people ran would be answered with who ran more.
  if (matesNamed(glance).length > 1 && !isCompared) return figures(glance, mate)
  const resting = /一组|一起/.test(question) || CHOOSES.test(question) ? restingTold(glance) : null
  if (resting) return resting
  if (/进步|长进|提高|涨/.test(question)) return gained(glance, mate)
  if (/心率/.test(question)) return heartsBeside(glance, mate)
  // Words of speed outweigh words of amount, and what fits neither goes to speed. The lookbehind
  // spares 勤快, which speaks of diligence and not of pace.
  return (ASKS_KM.test(question) && !/(?<!勤)快|慢/.test(question) ? more : faster)(glance, mate)
}

/** Nobody talks any more who runs this much faster than usual. */
const TOO_FAST = 15

/**
 * Tells whether they can keep up with the asking one, not the other way round, which is why 我 may
 * not stand between. The caller puts 他 in place of the mate's name first, so a name works like a
 * pronoun.
 */
const THEY_FOLLOW = /[他她][^我，,。]{0,6}跟(得|不)|陪我.*跟(得|不)/
const ASKS_PACE = /([啥]|什么|多少)的?配速|配速(是|跑)?(多少|几)|多快|几分配/

/** Whether they can run together, by how fast each runs most days */
export const together = (glance: Glance, mate: Mate): string[] =>
  restingTold(glance) ??
  (matesNamed(glance).length > 1 && !glance.question.includes('我') ? faster : besideEachOther)(glance, mate)

const besideEachOther = ofTraining((glance, mate, records) => {
  const { question } = glance
  const [own, theirs] = [ownRecords(glance), records].map((teller) => usualPace(glance, teller, USUAL_WEEKS))
  // Without a usual pace for both, best times have to do, and only the first sentence of that
  // comparison is used.
  if (!own || !theirs) {
    const [known] = faster(glance, mate)
    return known!.includes('比不出来')
      ? ['说不准，你们最近的跑步我看得太少。', '[做：先一起慢跑一次]，能聊天就跟得上。']
      : [`慢跑就跟得上，快的${known}`, '[做：说好按慢的那个来]，能聊天就对。']
  }
  if (!/我/.test(question) || ASKS_PACE.test(question))
    return [`${mate.name}平时跑${paceText(theirs)}左右。`, `你是${paceText(own)}。`]
  const paces = `平时你${paceText(own)}，${mate.name}${paceText(theirs)}。`
  // 请高明陪我跑周三那堂 他跟得上不
  if (THEY_FOLLOW.test(question.replaceAll(mate.name, '他')))
    return theirs - own > TOO_FAST
      ? [`${mate.name}跟着吃力。`, paces, '[做：慢跑请对方来陪]，快的那堂各跑各的。']
      : [`跟得上。`, paces]
  // Paces are seconds a kilometre, so the larger is the slower. With 360 against 330 the asking
  // one is 30 slower, past the limit of 15, and is told that the mate has to hold back. Exactly 15
  // apart still counts as equally fast.
  if (own - theirs > TOO_FAST)
    return ['慢跑可以，得请对方压着你的速度。', paces, '[做：跑到说不了整句话就放手]，别硬跟。']
  return own - theirs < -TOO_FAST
    ? ['跟得上，你平时还快一些。', paces, '[做：一起跑就按慢的那个来]。']
    : ['跟得上，你们平时差不多快。', paces]
})
