import { type DateKey, mondayOf, shiftDateKey, toDateKey, zonedTimeOfDay } from '../../../src/lib/time.ts'
import { expandPlanVariants } from '../../../src/training/entries/team-plans.ts'
import { quantityText } from '../../../src/training/quantities.ts'
import { sessionFacts } from '../../../src/training/session/facts.ts'
import { repsText } from '../../../src/training/session/reps.ts'
import { sessionTimeAndPlace } from '../../../src/training/workout/time-place.ts'
import { trimmedText } from '../../../src/lib/checks.ts'
import { agreedRuns } from '../../agreed-runs.ts'
import type { Glance } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { inWords, isHard, ownAhead } from '../../figures/plan.ts'
import { dayText, paceText, shortNumber, tableOf } from '../../figures/words.ts'
import { friendIdsOf } from '../../friendships.ts'
import { people, zoneOf } from '../../people.ts'
import { sightOf } from '../../sight/sight.ts'
import { sessionsOfTeam } from '../../teams/sessions.ts'
import { teamsOf, type Team } from '../../teams/teams.ts'
import { groupsSeen } from '../../teams/training-groups.ts'
import { figure, situations } from '../figures.ts'
import { isLong } from '../which-session.ts'
import { kmText } from './records.ts'
import { ownRecords } from './runs.ts'
import { amountIn, bestOf, recordsOf, thisWeek, timeAsked } from './seen.ts'
import type { Tellers } from './tellers.ts'

/** Whom the runner can meet, when and where: the team, also where they haven't signed up, and friends */

const DAYS_AHEAD = 28

/** On the day that is asked of, else the next one, and which day it missed */
export function nextOfTeam({ world, userId, question, today }: Glance, of?: Team) {
  const [period] = periodsIn(question, today, 'future').filter(
    ({ from, to }) => to >= today && from >= mondayOf(today),
  )
  const own = teamsOf(world, userId)
  const named = own.filter(({ name }) => question.includes(name))
  const sessions = (of ? [of] : named.length ? named : own)
    .flatMap((team) => sessionsOfTeam(world, team, today, shiftDateKey(today, DAYS_AHEAD)))
    .sort((one, other) => one.date.localeCompare(other.date))
  const dayOf = ({ date }: { date: string }) => date.slice(0, 10)
  const byName = sessions.find(({ details }) => details?.name && question.includes(details.name))
  const onDays =
    byName ?? sessions.find((one) => !period || (dayOf(one) >= period.from && dayOf(one) <= period.to))
  const session = onDays ?? sessions[0]
  return session && { session, day: dayOf(session), missed: onDays ? undefined : period }
}

type Next = NonNullable<ReturnType<typeof nextOfTeam>>

const ofNext = (tell: (next: Next, day: string, glance: Glance) => string[]) => (glance: Glance) => {
  const next = nextOfTeam(glance)
  if (!next)
    return teamsOf(glance.world, glance.userId).length
      ? ['往后四周没有排团课。']
      : ['你还没有加入跑团。', '[做：在下面的「群组」里找一个离你近的]，慢组最好进。']
  const { missed, day } = next
  const told = tell(next, dayText(day, glance.today), glance)
  return missed
    ? [
        `${missed.of === 'day' ? dayText(missed.from, glance.today) : missed.name}没有团课，下一次是${told[0]}`,
        ...told.slice(1),
      ]
    : told
}

const ASKS_PLACE = /在哪(?!天)|哪里|哪儿|哪个门|地点|地址|什么地方/

/** A time between the quarters stands in the text. */
export function whereText({ session: { details } }: Next, question: string): string {
  const { time, location } = sessionTimeAndPlace(details)
  const [clock = time] =
    /\d{1,2}:\d{2}/.exec(/\d/.test(time ?? '') ? time! : (details?.description ?? '')) ?? []
  const place = location && `在${location}集合`
  return (ASKS_PLACE.test(question) ? [place, clock] : [clock, place]).filter(Boolean).join('，')
}

const ASKS_CHANGED = /真的|真假|准不准|是不是(改|换|提前|推迟|取消)|[改变换]了(没|吗)/

const when = ofNext((next, day, { question, said }) => {
  const where = whereText(next, question)
  const name = next.session.details?.name
  // 明天有活动吗 and then 几点啊
  const [clock] = /\d{1,2}:\d{2}/.exec(where) ?? []
  const asksClock = /几点|时间|[啥什]么?时候/.test(question)
  if (clock && asksClock && said?.replaceAll(' ', '').startsWith(`${day}${where}`.replaceAll(' ', '')))
    return [`${clock}集合。`, '早到十分钟，先活动开。']
  // 听说改到六点了 真的吗
  const still = ASKS_CHANGED.test(question) ? '课表上没有改，还是' : ''
  return [where ? `${still}${day}${where}，跑「${name}」。` : `${day}跑「${name}」，几点在哪里集合还没写。`]
})

const ONE_A_DAY = [
  '同一天只跑一堂，不叠着跑。',
  '都是快的，就跟团课，自己那堂拿掉；你那天该慢跑，就去跟慢组。',
  '[做：说一声哪天撞了]，我把你自己的那堂挪开。',
]

/** Whether the team's session stands on a day of the runner's own */
function clashTold(glance: Glance): string[] {
  const next = nextOfTeam(glance)
  const asksOwn =
    /冲突|撞|有没有|打架|对得上|重了|一天了/.test(glance.question) &&
    !/怎么|咋|听谁|哪个/.test(glance.question)
  if (!next || !asksOwn) return ONE_A_DAY
  const { missed, session } = next
  const what = `${dayText(next.day, glance.today)}的「${session.details?.name}」`
  if (missed)
    return [
      `不冲突，${missed.of === 'day' ? dayText(missed.from, glance.today) : missed.name}没有团课，下一次是${what}。`,
    ]
  const own = ownAhead(glance).find(({ day }) => day === next.day)
  return own
    ? [
        `撞了，${what}那天你自己还有「${own.session.name}」，只跑一堂。`,
        '[做：跟团跑，就说一句「把那天我自己的课删掉」]，我拟好给你看。',
      ]
    : [`不冲突，${what}那天你自己没有课。`]
}

/** What each group runs of it */
const groupsIn = ({ session }: Next) =>
  expandPlanVariants(session).flatMap(({ details }) => {
    const name = trimmedText(details?.trainingGroupName)
    const { reps, whole, pace, recovery } = sessionFacts(details)
    return name
      ? { name, reps, amount: reps ? repsText(reps) : whole ? quantityText(whole) : '', pace, recovery }
      : []
  })
type Group = ReturnType<typeof groupsIn>[number]

/** Of the group that is asked of, else of the asking one's own */
function groupMeant(glance: Glance, groups: readonly Group[]): Group | undefined {
  const [asked] = /[快中慢]组/.exec(glance.question) ?? []
  const own = teamsOf(glance.world, glance.userId)
    .flatMap((team) => groupsSeen(glance.world, team, glance.userId).groups)
    .find(({ userIds }) => userIds.includes(glance.userId))?.name
  return groups.find(({ name }) => name === (asked ?? own))
}

/** 86–88 秒, for each repeat of so many metres */
const repSeconds = (pace: string, metres: number) =>
  [...pace.matchAll(/(\d+)[':](\d\d)/g)]
    .map(([, minutes, seconds]) => Math.round(((Number(minutes) * 60 + Number(seconds)) * metres) / 1000))
    .join('–')

/** How fast a group runs the team's session */
function groupPaceTold(glance: Glance): string[] | null {
  const next = nextOfTeam(glance)
  if (!next) return null
  const group = groupMeant(glance, groupsIn(next))
  const what = `${dayText(next.day, glance.today)}的「${next.session.details?.name}」`
  if (/歇|休息|间隔/.test(glance.question) && group?.recovery)
    return [`${group.name}每个之间歇${quantityText(group.recovery)}。`, `${what}写的是${group.amount}。`]
  if (!group?.pace || !/\d[':]\d\d/.test(group.pace.value))
    return [`${what}没写配速，${group?.reps ? '第一个收着跑，后面一个比一个稳就对' : '能整句说话就对'}。`]
  const [step] = group.reps?.[0]?.steps ?? []
  const length = step?.unit === '米' ? Number(step.value) : 1000
  const metres = /圈/.test(glance.question) ? 400 : length
  const seconds = repSeconds(group.pace.value, metres)
  return [
    metres < 1000
      ? `${group.name}${metres === 400 ? '一圈' : `${metres}米`}跑${seconds}秒。`
      : `${group.name}跑${group.pace.value.replaceAll("'", ':')}/公里。`,
    `${what}写的是${group.amount}，${group.pace.value.replaceAll("'", ':')}/公里。`,
  ]
}

/** Seconds for a kilometre by which repeats may be faster than the best 10 km */
const QUICKER = [
  [400, 25],
  [1000, 12],
  [Infinity, 0],
] as const

/** Whether the asking one keeps up with a group */
function keepsUpTold(glance: Glance): string[] | null {
  const next = nextOfTeam(glance)
  const group = next && groupMeant(glance, groupsIn(next))
  const best = bestOf(glance, glance.userId, 10_000)
  const [clock] = /\d+[':]\d\d/.exec(group?.pace?.value ?? '') ?? []
  if (!next || !group || !best || !clock) return null
  const [step] = group.reps?.[0]?.steps ?? []
  const metres = step?.unit === '米' ? Number(step.value) : Infinity
  const [, quicker] = QUICKER.find(([length]) => metres <= length)!
  const [minutes, seconds] = clock.split(/[':]/).map(Number) as [number, number]
  const own = best / 10
  const facts = `${group.name}${dayText(next.day, glance.today)}跑${group.amount}，${group.pace!.value.replaceAll("'", ':')}/公里，你10公里最好是${paceText(own)}。`
  return own - quicker <= minutes * 60 + seconds + 5
    ? [`跟得上。`, facts, '[做：前两个收着]，后面一个比一个稳就对了。']
    : [`跟着吃力，去慢一组更练得到。`, facts]
}

/** 下个团课是间歇吗 */
const KINDS = [/间歇|重复跑/, /长距离|长跑/, /慢跑/]
function isAskedKind(question: string, name?: string | null): string {
  const [, asked] = /是(?:不是)?(间歇|长距离|长跑|慢跑)/.exec(question) ?? []
  const kind = asked && KINDS.find((one) => one.test(asked))
  return kind ? `${kind.test(name ?? '') ? '是' : '不是'}，` : ''
}

const what = ofNext((next, day, { question }) => {
  const begin = isAskedKind(question, next.session.details?.name)
  const more = trimmedText(next.session.details?.description)
  const where = whereText(next, question)
  const groups = groupsIn(next).filter(({ amount }) => amount)
  const [asked] = /[快中慢]组/.exec(question) ?? []
  const own = asked && groups.find(({ name }) => name === asked)
  if (own) return [`${day}${own.name}跑${own.amount}。`, ...(where ? [`${where}。`] : [])]
  if (groups.length)
    return [
      `${begin}${day}跑「${next.session.details?.name}」：${groups.map(({ name, amount }) => `${name}${amount}`).join('，')}。`,
      ...(where ? [`${where}。`] : []),
    ]
  return [
    `${begin}${day}跑「${next.session.details?.name}」${more ? `：${more}` : '。'}`,
    ...(where ? [`${where}。`] : []),
  ]
})

const ASKS_WHETHER =
  /去不去|[该能敢要].{0,8}(去|答应)|去[吗嘛么吧]|去(行|合适)|(行|合适|答应)[吗不]|[该要]不[该要]/

/** 去不去: hangs on what hurts and on the runner's own session of that day */
function whetherToGo(glance: Glance, day: DateKey): string {
  const site = figure(glance, 'injury.site')
  if (situations.stopped!(glance)) return `先别去，${site}还在停练。`
  const own = ownAhead(glance).find((due) => due.day === day && due.session.isRun)
  const when = dayText(day, glance.today)
  if (!own)
    return situations.injured!(glance) ? `可以去，${site}疼过3分就停。` : `去吧，${when}你没有别的课。`
  const what = inWords(own.session)
  if (situations.injured!(glance)) return `只跑一个：${site}还没好，去了，${when}的${what}就别跑。`
  return isHard(own.session) || isLong(own.session)
    ? `二选一，${when}你自己还有${what}，一天别跑两次。`
    : `去吧，${when}你自己的${what}就不用跑了。`
}

/** What friends have asked the runner to, or the runner them */
export function inviteTold(glance: Glance, mateId?: number): string[] {
  const { world, userId, now, today, question } = glance
  const zone = zoneOf(world, userId)
  const invite = agreedRuns(world, userId).find(
    ({ inviteAt, person }) => Date.parse(inviteAt) >= now.getTime() && (!mateId || person.user.id === mateId),
  )
  const [named] = periodsIn(question, today, 'future').filter(({ of }) => of === 'day')
  const asksWhether = ASKS_WHETHER.test(question)
  if (!invite && asksWhether && named)
    return [whetherToGo(glance, named.from), '[做：问清几点、多远、多快]，比平时长的就半路折返。']
  if (!invite) return ['往后几天没有约好的跑步。', '[做：打开好友的聊天，点加号约一次]。']
  const { inviteAt, invitePlace, inviteDistanceKm, inviteResponse, mine, person } = invite
  const name = person.user.nickname ?? ''
  const day = toDateKey(inviteAt, zone)
  const at = `${dayText(day, today)}${zonedTimeOfDay(inviteAt, zone).slice(0, 5)}`
  const distance = inviteDistanceKm && `${shortNumber(inviteDistanceKm)}公里`
  // 几点, when all of it has just been told
  const isTold = glance.said?.replaceAll(' ', '').includes(`${name}约你：`)
  const [, only] =
    (isTold &&
      (
        [
          [/几点|时间|时候/, at],
          [ASKS_PLACE, invitePlace && `在${invitePlace}`],
          [/多远|公里/, distance],
        ] as const
      ).find(([asked]) => asked.test(question))) ||
    []
  if (only) return [`${only}。`]
  const when = ASKS_PLACE.test(question) ? [invitePlace && `在${invitePlace}`, at] : [at, invitePlace]
  const facts = [...when, distance]
  return [
    ...(asksWhether ? [whetherToGo(glance, day)] : []),
    `${mine ? `你约了${name}` : `${name}约你`}：${facts.filter(Boolean).join('，')}。`,
    ...(mine || inviteResponse ? [] : [`还没有回，[做：打开和${name}的聊天，点一下去不去]。`]),
  ]
}

/** Who of the friends ran most */
function friendsMost(glance: Glance): string[] {
  const { world, userId } = glance
  const period = timeAsked(glance)[0] ?? thisWeek(glance)
  const all = friendIdsOf(world, userId)
    .flatMap((id) => {
      const name = people(world).get(id)?.nickname
      return name && sightOf(world, userId, id).training === 'FULL'
        ? { name, ...amountIn(recordsOf(glance, { userId: id, name }), period) }
        : []
    })
    .concat({ name: '你', ...amountIn(ownRecords(glance), period) })
    .sort((a, b) => b.km - a.km)
  const place = all.findIndex(({ name }) => name === '你') + 1
  const table = tableOf(
    ['谁', '公里', '次'],
    all.slice(0, 5).map(({ name, km, runs }) => [name, Math.round(km), runs]),
  )
  if (all.length < 2) return ['还没有看得到训练的好友。', '[做：在「群组」的「好友」里加一个]。']
  return /第几|名次|我排/.test(glance.question)
    ? [`${period.name}你在好友里排第${place}，一共${all.length}人。`, table]
    : [`${period.name}跑得最多的是${all[0]!.name}，${kmText(all[0]!.km)}。`, table]
}

export const meetingTellers: Tellers = {
  teamWhen: when,
  teamWhat: what,
  teamClash: clashTold,
  teamSessionPace: groupPaceTold,
  teamKeepUp: keepsUpTold,
  friendsMost,
  invites: (glance) => inviteTold(glance),
}
