/*
 * Tells what injuries a teammate has, as far as the asking runner may see them, and whether that
 * teammate should run. Nearly all of it goes through one lookup that gives null for hidden
 * injuries and an empty list for none open, and the answers word the two differently. The first
 * injury in that list is taken as the worst and stands for the mate's condition. Judging who may
 * run goes from the firmest reasons to hold back down to a plain yes, so the order of its checks
 * carries meaning.
 */
import { daysBetween } from '../../../src/lib/time.ts'
import { injuryStatusLabel } from '../../../src/training/body/injury.ts'
import { injuriesOf, injuryDays } from '../../body/injuries.ts'
import { teamInjuries } from '../../body/team-health.ts'
import type { Glance } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { dayText } from '../../figures/words.ts'
import { sightOf } from '../../sight/sight.ts'
import { answersToInjuries, teamsShared } from '../../teams/teams.ts'
import { isIll } from '../reading/body.ts'
import { matesNamed, type Mate } from './who.ts'

/** What ails a teammate, as far as they show it, and whether to have them along */

/** The worst first; null where they don't show it */
export function openInjuries({ world, userId }: Glance, mate: Mate) {
  // Recovered injuries are filtered out without changing the order. Callers that use only the
  // first entry depend on that order.
  return sightOf(world, userId, mate.userId).injuries
    ? injuriesOf(world, mate.userId).filter(({ status }) => status !== 'RECOVERED')
    : null
}
type Injury = NonNullable<ReturnType<typeof openInjuries>>[number]
export const siteOf = ({ bodySite }: Injury) => bodySite.split(' · ')[0]!
const scoreOf = ({ painScore }: Injury) => (painScore === null ? '' : `，最近一次记的是疼${painScore}分`)

/** 陈一鸣想进快组: his calf comes first. */
export const matesHurt = (glance: Glance): boolean =>
  matesNamed(glance).some((mate) => (openInjuries(glance, mate)?.length ?? 0) > 0)

/** 严重吗, from what the status and the pain say */
const howBad = ({ status, painScore }: Injury) =>
  status === 'STOPPED' || (painScore ?? 0) > 5 ? '不轻' : (painScore ?? 0) > 2 ? '不算重，也没好' : '不重'

/** Who of two is worse off */
function worse(glance: Glance, mates: readonly Mate[]): string[] {
  // A mate with no open injury, or with hidden ones, has no worst and sorts last with weight 0.
  // Both are then told as having no injury that can be seen.
  const all = mates
    .map((mate) => ({ ...mate, worst: openInjuries(glance, mate)?.[0] }))
    .sort((one, other) => weightOf(other.worst) - weightOf(one.worst))
  const told = all.map(({ name, worst }) =>
    worst
      ? `${name}${siteOf(worst)}，${injuryStatusLabel(worst.status)}${scoreOf(worst)}`
      : `${name}没有看得到的伤`,
  )
  // 谁会先好
  const lightest = all.at(-1)
  // Who heals first is the last of the sorted list, but only if that one has an injury. Otherwise
  // the answer is who is worse off.
  if (/先好/.test(glance.question) && lightest?.worst)
    return [`多半是${lightest.name}，伤得轻些，不过说不准。`, `${told.join('；')}。`]
  return all[0]?.worst ? [`${all[0].name}重。`, `${told.join('；')}。`] : [`${told.join('；')}。`]
}
/**
 * The 1 puts an injury without a score above no injury at all, and the 100 puts a stop above the
 * pain scores. Stopped with pain 2 weighs 103, still running with pain 7 weighs 8.
 */
const weightOf = (injury: Injury | undefined) =>
  injury ? 1 + (injury.status === 'STOPPED' ? 100 : 0) + (injury.painScore ?? 0) : 0

export const hurt = (glance: Glance, mate: Mate): string[] => {
  // One named mate is set beside the asking runner, two or more beside each other.
  const mates = matesNamed(glance)
  // 林越伤了怎么还在跑 我就得停
  if (/谁|更|哪个|(怎么|凭).*我|先好/.test(glance.question))
    return worse(glance, mates.length > 1 ? mates : [...mates, { userId: glance.userId, name: '你' }])
  const open = openInjuries(glance, mate)
  // Null means not shown and must not be told as healthy; the empty list is handled just after it.
  if (!open) return [`${mate.name}没把伤病给你看，我也看不到。`, '[做：直接问一句好点没有]。']
  const [worst] = open
  if (!worst) return [`${mate.name}的伤病记录里，现在没有没好的伤。`]
  // Asks for the day it began. With 好, 回 or 能 in the question the when is about recovery or
  // return, so it isn't answered here.
  if (/(什么|啥)时候|哪天|几号/.test(glance.question) && !/[好回能]/.test(glance.question))
    return [
      `${dayText(worst.startedOn, glance.today)}开始的，到今天${injuryDays(glance.world, { ...worst, recoveredOn: glance.today })}天了。`,
      `${mate.name}的${siteOf(worst)}，现在${injuryStatusLabel(worst.status)}。`,
    ]
  if (/多久|几天/.test(glance.question))
    return [
      `${mate.name}的${siteOf(worst)}伤了${injuryDays(glance.world, { ...worst, recoveredOn: glance.today })}天，现在${injuryStatusLabel(worst.status)}。`,
    ]
  if (/怎么(伤|弄|搞)|咋(伤|弄|搞)|为什么|为啥/.test(glance.question))
    return [
      `怎么伤的没写，只记着${mate.name}的${siteOf(worst)}，从${dayText(worst.startedOn, glance.today)}开始。`,
      '[做：当面问一句上周多跑了多少]。',
    ]
  // 好点没
  const scores = (worst.events ?? []).flatMap(({ painScore }) => painScore ?? [])
  // Without scores both are 0, and with a single score both are the same, so the question about
  // progress is left to the general answer below. From 6 to 3 reads as better, from 3 to 6 as
  // worse.
  const [begun, now] = [scores[0] ?? 0, scores.at(-1) ?? 0]
  if (/好[点些]|好一[点些]|好转/.test(glance.question) && begun !== now)
    return [
      `${begun > now ? '好些了' : '没有，还重了'}，${mate.name}的${siteOf(worst)}从疼${begun}分到${now}分。`,
      `还没好全，现在${injuryStatusLabel(worst.status)}。`,
    ]
  const first = /严重|重不重|厉害/.test(glance.question) ? `${howBad(worst)}：` : ''
  return [
    `${first}${mate.name}的${siteOf(worst)}还没好，现在${injuryStatusLabel(worst.status)}${scoreOf(worst)}。`,
    `从${dayText(worst.startedOn, glance.today)}开始的。`,
  ]
}

const TRENDS = { BETTER: '在好转', SAME: '还没轻', WORSE: '更重了' }

/** 一鸣怎么回事: since when, how bad, and what they wait for; null where no injury is seen */
export function hurtSince(glance: Glance, mate: Mate): string[] | null {
  const { world, userId, today, said } = glance
  const [worst] = openInjuries(glance, mate) ?? []
  if (!worst) return null
  const site = siteOf(worst)
  // Other kinds of event carry no say here: the trend is that of the latest check-in, and is left
  // out if that has none.
  const last = (worst.events ?? []).filter(({ kind }) => kind === 'CHECKIN').at(-1)
  const trend = last?.trend ? TRENDS[last.trend] : ''
  const since = `${dayText(worst.startedOn, today)}开始疼${scoreOf(worst)}${trend && `，${trend}`}`
  // Looks only at shared teams in which the asking one is answerable for injuries, and only for
  // this very injury. So nobody else is told to reply, and another injury's open request doesn't
  // count.
  const awaits = teamsShared(world, userId, mate.userId)
    .filter((team) => answersToInjuries(team, userId))
    .flatMap((team) => teamInjuries(world, team, userId).items)
    .some(({ injury }) => injury.id === worst.id && injury.awaitingResponse)
  return [
    // Who has just heard of the injury hears what came of it.
    said?.includes(site) ? `${mate.name}的${site}${since}。` : `多半是伤，${mate.name}的${site}${since}。`,
    `现在${injuryStatusLabel(worst.status)}。${awaits ? '他在等你回一句：打开队里的「成员」，在「等你回复」里。' : ''}`,
  ]
}

/** 他后来多久好的 */
function pastTold(glance: Glance, mate: Mate): string[] {
  // Sight is checked again because this reads the records directly, healed injuries included. It
  // is also reached when openInjuries gave null, and without the check hidden injuries would be
  // told.
  const { world, userId } = glance
  if (!sightOf(world, userId, mate.userId).injuries)
    return [`我看不到，${mate.name}没把伤病给你看。`, '[做：直接问一句当时怎么养的]，每个人好得不一样快。']
  const [last] = injuriesOf(world, mate.userId)
  return last
    ? [`${injuryDays(world, last)}天，${mate.name}的${siteOf(last)}。`, '别照这个数等，你的要看自己疼不疼。']
    : [`没有记着，${mate.name}的伤病记录是空的。`, '[做：直接问一句当时怎么养的]。']
}

export const back = (glance: Glance, mate: Mate): string[] => {
  const { world, today } = glance
  const open = openInjuries(glance, mate)
  const [worst] = open ?? []
  // Words about the past lead to the old injury only when none is open; an open one is what the
  // return depends on.
  if (/后来|当时|那[次回时]|上次|伤过|才好|好的/.test(glance.question) && !worst)
    return pastTold(glance, mate)
  if (!worst)
    return [
      `什么时候回来我说不准，${open ? `${mate.name}没有记着的伤` : `${mate.name}没把伤病给你看`}。`,
      '[做：发个消息问一句]。',
    ]
  return [
    `说不准，${mate.name}的${siteOf(worst)}从${dayText(worst.startedOn, today)}到今天${injuryDays(world, { ...worst, recoveredOn: today })}天了。`,
    '走路、上下楼、单腿跳都不疼，才轮到慢跑；慢跑两周没事，再回团课。',
    '[做：隔几天问一句疼几分]。',
  ]
}

/** Days in which an injury stays as it is */
const SOON = 4

/** Whether to have them along */
export const mayRun = (glance: Glance, mate: Mate): string[] => {
  // The order matters from here on: helping without running, illness, a day too far off, a stop,
  // and then the milder cases. An earlier answer hides all the later ones.
  const open = openInjuries(glance, mate)
  const [worst] = open ?? []
  // 他能来吃早饭不
  if (/早饭|吃饭|计时|帮忙|拍照|看看|热身/.test(glance.question))
    return [
      `能来${worst ? `，${siteOf(worst)}还没好，就是不下场跑` : ''}。`,
      '跑完一起吃早饭，人就不会离队太久。',
    ]
  // Comes before the injuries, so a sick mate without any is still told not to run.
  if (isIll(glance.question))
    return [
      `别让${mate.name}跑，病没好全，一步都不跑。`,
      '发烧的，退烧后再歇三天；只是流鼻涕，等睡得好、吃得下了，先慢跑 20 分钟。',
    ]
  // 他小腿疼还想来 劝不劝
  if (worst && /劝|拦/.test(glance.question))
    return [
      `劝，${mate.name}的${siteOf(worst)}还没好，现在${injuryStatusLabel(worst.status)}。`,
      `复制这句发：「${siteOf(worst)}没好之前别跑，来吃早饭，计时那块表归你。」`,
    ]
  // Pain named in the question counts even when no injury is on record or shown; it is used once
  // the known injuries have been dealt with.
  const saysPain = /疼|痛|伤|肿|崴|扭|拉了|瘸|抽筋/.test(glance.question)
  const [day] = periodsIn(glance.question, glance.today, 'future')
  // More than four days ahead nothing is promised. Asked on a Monday, Saturday is 5 days off and
  // stays open, while Friday is judged by how things stand now. This precedes the stop, since a
  // stop today needn't hold by then.
  if (worst && day && daysBetween(glance.today, day.from) > SOON)
    return [
      `${day.name}还说不准，要看${mate.name}的${siteOf(worst)}到时候疼不疼。`,
      '走路、下楼、单腿跳连着三天不疼，就能来慢跑，间歇再等两周。',
    ]
  if (worst?.status === 'STOPPED')
    return [
      `${mate.name}先别跑，${siteOf(worst)}还在停练${scoreOf(worst)}。`,
      '想来就来热身、计时、吃早饭，[做：跟对方说清楚不下场]。',
    ]
  // Reached only when the injury isn't a stop, so a short easy run may be offered in place of the
  // long one.
  if (worst && /长距离|长跑|拉练|全程|公里/.test(glance.question))
    return [
      `跑不了全程，最多慢跑 5 公里，${mate.name}的${siteOf(worst)}还没好${scoreOf(worst)}。`,
      '[做：跑前让对方单腿跳十下]，疼就不跑。',
    ]
  if (worst)
    return [
      `${mate.name}只慢跑，间歇先别上，${siteOf(worst)}还没好${scoreOf(worst)}。`,
      '[做：跑前让对方单腿跳十下]，疼就不跑。',
    ]
  if (saysPain && day && day.from > glance.today)
    return [
      `先别答应，${day.name}走路、单腿跳都不疼才来，来了也只慢跑。`,
      '这两天不跑。骨头上一个点疼、肿了、走路瘸，[做：请对方去看医生]。',
    ]
  if (saysPain)
    return [
      `今天别让${mate.name}跑，疼着跑只会拖久。`,
      '走路、单腿跳都不疼了，先慢跑两次，再跟强度课。',
      '[做：骨头上一个点疼、肿了、走路瘸，请对方去看医生]。',
    ]
  // No open injury allows a yes, but hidden ones don't: there the mate has to be asked.
  return open
    ? [`可以，${mate.name}没有记着的伤。`, '[做：跑前问一句今天腿怎么样]，沉就去慢的那组。']
    : [`${mate.name}没把伤病给你看，能不能跑得问本人。`, '[做：问一句走路疼不疼]，疼就先别来。']
}

/** 陈一鸣说慢跑没事: who is hurt is believed by what the leg says */
export const saysFine = (glance: Glance, mate: Mate): string[] =>
  openInjuries(glance, mate)?.length
    ? mayRun(glance, mate)
    : ['没有记着的伤就信，再看一样：慢跑时能不能整句说话。', '说不了，或者走路、单腿跳有一点疼，今天就不跑。']
