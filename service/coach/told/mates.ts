import { bestEffortDistanceLabel } from '../../../src/home/bests/efforts.ts'
import { sumOf } from '../../../src/lib/checks.ts'
import { mondayOf, shiftDateKey } from '../../../src/lib/time.ts'
import { injuryStatusLabel } from '../../../src/training/body/injury.ts'
import { injuriesOf, injuryDays } from '../../body/injuries.ts'
import type { Glance } from '../../figures/glance.ts'
import { ahead, isOfTeam } from '../../figures/plan.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { bestEffortsOf } from '../../profile/best-efforts.ts'
import { dayText, tableOf } from '../../figures/words.ts'
import { friendIdsOf, friendPerson, relationOf } from '../../friendships.ts'
import { people } from '../../people.ts'
import { dayOf, isRun, kilometresOf } from '../../runs/activity.ts'
import { seesActivity, sightOf } from '../../sight/sight.ts'
import { requestsTo } from '../../teams/joining.ts'
import { sessionsOfTeam } from '../../teams/sessions.ts'
import { looksAfter, teamsOf, type Team } from '../../teams/teams.ts'
import { diaryOf } from '../../training/diary.ts'
import { mentionDirectory } from '../mentions.ts'
import { ALL_RUNS, distanceIn, figureAsked, type FigureAsked } from '../reading/figure.ts'
import { periodsIn, type Period } from '../../figures/periods.ts'
import { nextOfTeam } from './meetings.ts'
import { figuresTold, kmText } from './records.ts'
import { ownRecords, type Teller } from './runs.ts'

/** What the coach says of others: as much as they let the asking one see, and that there is more he may not see */

interface Mate {
  userId: number
  name: string
}

/** 一鸣 for 陈一鸣, Alexander for Alexander 王; two signs alone are a whole name. */
const givenName = (name: string) =>
  /^\p{Script=Han}{3,4}$/u.test(name) ? name.slice(-2) : name.split(' ')[0]!

/** 老程 for 程远山 */
const byFamily = (name: string) =>
  /^\p{Script=Han}{2,3}$/u.test(name) ? [`老${name[0]}`, `小${name[0]}`] : []

const namesOf = (name: string, remark: string | null | undefined) => [
  name,
  givenName(name),
  ...byFamily(name),
  ...(remark ? [remark] : []),
]

/** Teammates and friends by their name, what the asking one calls them, or their given name; the last named first */
export function matesNamed({ world, userId, question }: Glance): Mate[] {
  const known = new Map<number, string[]>()
  for (const { members } of mentionDirectory(world, userId))
    for (const { userId: id, self, displayName, remark } of members)
      if (!self) known.set(id, namesOf(displayName, remark))
  for (const id of friendIdsOf(world, userId)) {
    const { user, remark } = friendPerson(world, userId, id)
    known.set(id, [...(known.get(id) ?? []), ...namesOf(user.nickname!, remark)])
  }
  const placeOf = (names: readonly string[]) => Math.max(...names.map((name) => question.lastIndexOf(name)))
  return [...known]
    .map(([id, names]) => ({ userId: id, name: people(world).get(id)!.nickname, place: placeOf(names) }))
    .filter(({ place }) => place >= 0)
    .sort((one, other) => other.place - one.place)
}

const SURNAMES = '王李张刘陈杨黄赵吴周徐孙马朱胡郭何林高梁郑罗宋谢唐韩曹许邓冯'
const STRANGER = new RegExp(
  `^(?!周[一二三四五六日天末]|马拉|高[强温原]|何时|许多|黄金)([${SURNAMES}]\\p{Script=Han}{1,2}?|[老小][${SURNAMES}])(?=这|上|昨|今|前天|去年|最近|[跑练]了|的?(半马|全马|成绩|PB|跑量|膝|腿))`,
  'u',
)

/** Somebody whom the asking one doesn't know, or not by this name */
export const strangerNamed = ({ question }: Glance): string | undefined => STRANGER.exec(question)?.[1]

function recordsOf(glance: Glance, { userId, name }: Mate): Teller {
  const sight = sightOf(glance.world, glance.userId, userId)
  const activities = diaryOf(glance.world, userId).activities.filter(
    (activity) =>
      seesActivity(sight, activity) && Date.parse(activity.item.trainResult.date) <= glance.now.getTime(),
  )
  return { glance, userId, name, activities, isOwn: false }
}

const ASK_THEM = '[做：想知道细的，直接问一句]。'
const BODY =
  /伤|疼|膝|腱|脚踝|小腿|恢复|身体|好了(没|吗)|回来|归队|复出|能(不能)?(参加|来|跑|跟)|能跑了?吗|还能(上|练|跑)|能上|怎么没来|怎么了|不见人|没(看|见)到|(要不要|该不该|可以).{0,3}[让叫喊].{0,12}[来去跑练参上]/

function injuriesTold(glance: Glance, mate: Mate): string[] {
  const { world, userId, today } = glance
  if (!sightOf(world, userId, mate.userId).injuries)
    return [`${mate.name}没把伤病给你看，我也看不到。`, '[做：直接问一句好点没有]。']
  const open = injuriesOf(world, mate.userId).filter(({ status }) => status !== 'RECOVERED')
  if (!open.length) return [`${mate.name}的伤病记录里，现在没有没好的伤。`]
  const [worst] = open
  if (/(什么时候|多久|几天).{0,6}(好|恢复|回来|归队)/.test(glance.question))
    return [
      `说不准，从${dayText(worst!.startedOn, today)}到今天${injuryDays(world, { ...worst!, recoveredOn: today })}天了。`,
      '肌肉拉伤多半两到六周，肌腱更久。走路、上下楼、单腿跳都不疼，才轮到慢跑，[做：隔几天问一句疼几分]。',
    ]
  if (worst!.status === 'STOPPED' && /[让叫喊]|能|还/.test(glance.question))
    return [
      `${mate.name}先别跑，${worst!.bodySite.split(' · ')[0]}还在停练${worst!.painScore === null ? '' : `，记的是疼${worst!.painScore}分`}。`,
      '想来就来热身、计时、吃早饭，[做：跟他说清楚不下场]。',
    ]
  const score = worst!.painScore === null ? '' : `，最近一次记的是疼${worst!.painScore}分`
  return [
    `${mate.name}的${worst!.bodySite.split(' · ')[0]}还没好，现在${injuryStatusLabel(worst!.status)}${score}。`,
    `从${dayText(worst!.startedOn, today)}开始的。强度课先别叫上，[做：当面问一句今天疼几分]。`,
  ]
}

const thisWeek = ({ today }: Glance): Period => ({
  from: mondayOf(today),
  to: today,
  name: '这周',
  of: 'week',
})

function comparedTold(glance: Glance, mate: Mate, asked: FigureAsked): string[] {
  const own = ownRecords(glance)
  if (/快|厉害|强/.test(glance.question)) {
    const bestOf = (userId: number) =>
      bestEffortsOf(glance.world, userId, glance.today).distances.find(
        ({ distanceM }) => distanceM === 10_000,
      )?.best
    const [mine, theirs] = [bestOf(own.userId), bestOf(mate.userId)]
    if (mine && theirs)
      return [
        `10公里你最快${formatClockDuration(mine.elapsedSeconds)}，${mate.name}${formatClockDuration(theirs.elapsedSeconds)}。`,
        '各练各的就好，比的是自己上个月。',
      ]
  }
  const period = asked.periods[0] ?? {
    ...thisWeek(glance),
    from: shiftDateKey(glance.today, -27),
    name: '最近四周',
  }
  const kmOf = ({ activities }: Teller) =>
    sumOf(
      activities
        .filter((one) => isRun(one) && dayOf(one) >= period.from && dayOf(one) <= period.to)
        .map(kilometresOf),
    )
  const [mine, theirs] = [kmOf(own), kmOf(recordsOf(glance, mate))]
  return [
    `${period.name}你${kmText(mine)}，${mate.name}${kmText(theirs)}。`,
    '各练各的就好，比的是自己上个月。',
  ]
}

/** To the team's next session, or the one of that day */
function comingTold(glance: Glance, { userId, name }: Mate): string[] {
  const next = nextOfTeam(glance)
  if (!next || next.missed) return [`那天没有团课，${name}来不来我不知道。`, ASK_THEM]
  const { session, day } = next
  const what = `${dayText(day, glance.today)}的「${session.details?.name}」`
  if (session.engagedUsers?.includes(userId)) return [`来，${what}${name}报了名。`]
  return [`${what}${name}${session.declinedUsers?.includes(userId) ? '说了不来' : '还没有报名'}。`]
}

const RELATIONS = {
  FRIEND: '已经是你的好友了。',
  INCOMING: '申请加你好友，[做：在「群组」的「好友」里点接受]。',
  OUTGOING: '还没有接受，你的申请发过去了。',
  NONE: '还不是你的好友，[做：在「群组」的「好友」里按名字找]。',
}

/** 他最近练得多吗 in 魏来说昨天太累了 他最近练得多吗: what leads up to it names another time. */
function timeAsked({ question, today }: Glance): Period[] {
  const asking = question.split(/[\s，,。]+/).filter((part) => /[吗呢]|多少|几|怎么样/.test(part))
  const [period] = asking.flatMap((part) => periodsIn(part, today))
  return period ? [period] : periodsIn(question, today).slice(0, 1)
}

/** 马思远和高明谁快, by their best 10 km as far as they show it */
export function fasterMateTold(
  { world, userId, today, question }: Glance,
  mates: readonly Mate[],
): string[] | null {
  if (mates.length < 2 || !/谁.{0,4}(快|厉害|强)/.test(question)) return null
  const bests = mates.flatMap(({ userId: id, name }) => {
    const best = sightOf(world, userId, id).bestEfforts
      ? bestEffortsOf(world, id, today).distances.find(({ distanceM }) => distanceM === 10_000)?.best
      : null
    return best ? [{ name, seconds: best.elapsedSeconds }] : []
  })
  if (bests.length < 2) return ['他们没有都把成绩给你看，我比不出来。']
  const [first, second] = bests.sort((one, other) => one.seconds - other.seconds)
  return [
    `${first!.name}快，10公里最好${formatClockDuration(first!.seconds)}，${second!.name}是${formatClockDuration(second!.seconds)}。`,
  ]
}

/** Null where the question is about no figure of theirs */
export function mateTold(glance: Glance, mate: Mate): string[] | null {
  const { question, today, world, userId } = glance
  if (/好友/.test(question))
    return [`${mate.name}${RELATIONS[relationOf(world, userId, mate.userId) ?? 'NONE']}`]
  if (/一起跑(过|了)|[跟和]我跑过/.test(question))
    return [`跟${mate.name}一起跑过几次，打开对方的资料看得到。`]
  if (/来不来|去不去|会?来吗|去吗|参加吗|报名了(吗|没)/.test(question)) return comingTold(glance, mate)
  if (BODY.test(question)) {
    const hurt = injuriesTold(glance, mate)
    const asksBoth =
      /[跑练]得.{0,3}(怎么样|多)/.test(question) && sightOf(world, userId, mate.userId).training !== 'NONE'
    const periods = asksBoth ? timeAsked(glance) : []
    return periods.length
      ? [figuresTold(recordsOf(glance, mate), { ...ALL_RUNS, text: question, periods })[0]!, ...hurt]
      : hurt
  }
  const sight = sightOf(world, userId, mate.userId)
  const asked = figureAsked(question, today)
  if (asked?.turn === 'best' && !sight.bestEfforts)
    return [`${mate.name}没把成绩给你看，我也看不到。`, ASK_THEM]
  if (sight.training === 'NONE') return [`${mate.name}没把训练给队里看，我也看不到。`, ASK_THEM]
  if (/明天|下周|课表|练什么|计划/.test(question) && !asked)
    return [`${mate.name}自己的课表我看不到，队里的课才看得到。`, ASK_THEM]
  const isCompared = /我.*比|比我|[和跟与]我|我[和跟与]/.test(question)
  const isGeneral = /怎么样|最近|如何|来了|练得|跑得|多少|成绩|跑了|练了/.test(question)
  if (!asked && !isGeneral && !isCompared) return null
  const meant = asked ?? { ...ALL_RUNS, text: question, periods: timeAsked(glance) }
  if (isCompared) return comparedTold(glance, mate, meant)
  const periods = meant.periods.length || meant.turn !== 'sum' ? meant.periods : [thisWeek(glance)]
  const told = figuresTold(recordsOf(glance, mate), { ...meant, periods })
  if (/减[点量一]|歇|休息/.test(question) && /累|吃力|跟不上/.test(question))
    return [
      ...told.slice(0, 1),
      '说累就减：下一堂让他慢跑，或者组数减一半。',
      '[做：跑前再问一句]，还累就歇一天。',
    ]
  return sight.training === 'MATCHED' ? [...told, '我只看得到跟团队课有关的。'] : told
}

// ---- The team ----

const TEAM =
  /团队|队里|群里|团里|团的|跑团|全队|全团|队友|队员|咱们?队|我们?队|大家|群友|我们队|团课|队伍|集合(?!点)|[几多少]+个?人.{0,3}(来|去|参加|报名)|[快慢中]组|申请.{0,3}(进|入|加)队?/
export const isAboutTeam = (glance: Glance): boolean => {
  const { world, userId, question } = glance
  const isSessionNamed = ahead(glance).some((due) => isOfTeam(due) && question.includes(due.session.name))
  return (
    isSessionNamed ||
    TEAM.test(question) ||
    /谁(?!都)/.test(question) ||
    teamsOf(world, userId).some(({ name }) => question.includes(name))
  )
}

function teamMeant({ world, userId, question }: Glance): Team | undefined {
  const own = teamsOf(world, userId)
  return (
    own.find(({ name }) => question.includes(name)) ?? own.find((team) => looksAfter(team, userId)) ?? own[0]
  )
}

const MOST_NAMED = 8
const listed = (names: readonly string[]) =>
  names.slice(0, MOST_NAMED).join('、') + (names.length > MOST_NAMED ? ` 等${names.length}人` : '')

function attendanceTold(glance: Glance, team: Team): string[] {
  const { world, question, today } = glance
  const [period] = periodsIn(question, today, 'future')
  const due = ahead(glance).find(
    (one) =>
      isOfTeam(one) &&
      one.session.plan.teamId === team.id &&
      (!period || (one.day >= period.from && one.day <= period.to)),
  )
  if (!due) return [`${team.name}${period ? dayText(period.from, today) : '最近'}没有排团课。`]
  const { engagedUsers, declinedUsers } = due.session.plan
  const nameOf = (id: number) => people(world).get(id)?.nickname ?? []
  const out = (declinedUsers ?? []).flatMap(nameOf)
  if (/没报|没说|没回/.test(question)) {
    const known = new Set([...(engagedUsers ?? []), ...(declinedUsers ?? [])])
    const open = [...team.members.keys()].filter((id) => !known.has(id)).flatMap(nameOf)
    return [
      open.length
        ? `${dayText(due.day, today)}的「${due.session.name}」还没说来不来的有${open.length}人：${listed(open)}。`
        : `${dayText(due.day, today)}的「${due.session.name}」人人都说过了。`,
    ]
  }
  if (/不来|不去|没来|请假|不参加/.test(question))
    return [
      out.length
        ? `${dayText(due.day, today)}的「${due.session.name}」说了不来的：${listed(out)}。`
        : `${dayText(due.day, today)}的「${due.session.name}」还没有人说不来。`,
      `现在算来的有${engagedUsers?.length ?? 0}人。`,
    ]
  return [
    `${dayText(due.day, today)}的「${due.session.name}」有${engagedUsers?.length ?? 0}人参加。`,
    `${listed((engagedUsers ?? []).flatMap(nameOf))}。${out.length ? `说了不来的：${listed(out)}。` : ''}`,
  ]
}

/** Only who looks after the team sees who asks to join. */
function askingTold({ world, userId }: Glance, team: Team): string[] {
  if (!looksAfter(team, userId)) return ['入队申请只有群主和管理员看得到。']
  const names = requestsTo(world, team.id).flatMap(({ requesterName }) => requesterName ?? [])
  return names.length
    ? [
        `有${names.length}个人申请加入${team.name}：${listed(names)}。`,
        '[做：在「群组」里打开你的队，点「成员」]，同意或者婉拒。',
      ]
    : [`现在没有人申请加入${team.name}。`]
}

function groupsTold(glance: Glance): string[] {
  const { session, day } = nextOfTeam(glance) ?? {}
  if (!session) return ['往后四周没有排团课。']
  const { variants = [], assignments = {} } = session.details?.teamPlanGroups ?? {}
  const sizeOf = (id: string) => Object.values(assignments).filter((variant) => variant === id).length
  const what = `${dayText(day!, glance.today)}的「${session.details?.name}」`
  return variants.length
    ? [
        `${what}分${variants.length}组：${variants.map(({ id, name }) => `${name}${sizeOf(id)}人`).join('，')}。`,
      ]
    : [`${what}不分组，大家练一样的。`]
}

/** Of the next session that has groups */
function groupTold({ world, question, today }: Glance, team: Team): string[] {
  const session = sessionsOfTeam(world, team, today, shiftDateKey(today, 28))
    .sort((one, other) => one.date.localeCompare(other.date))
    .find(({ details }) => details?.teamPlanGroups)
  const { variants = [], assignments = {} } = session?.details?.teamPlanGroups ?? {}
  const [wanted = ''] = /[快慢中]组/.exec(question) ?? []
  const group = variants.find(({ name }) => name?.includes(wanted))
  if (!session || !group) return ['往后四周的团课都没有分组。']
  const names = Object.entries(assignments).flatMap(([id, variant]) =>
    variant === group.id ? (people(world).get(Number(id))?.nickname ?? []) : [],
  )
  return [
    `${dayText(session.date.slice(0, 10), today)}的「${session.details!.name}」，${group.name}有${names.length}人${names.length ? `：${listed(names)}` : ''}。`,
  ]
}

function hurtTold(glance: Glance, team: Team): string[] {
  const { world, userId } = glance
  const others = [...team.members.keys()].filter((id) => id !== userId && sightOf(world, userId, id).injuries)
  const hurt = others.flatMap((id) => {
    const [worst] = injuriesOf(world, id).filter(({ status }) => status !== 'RECOVERED')
    return worst
      ? `${people(world).get(id)!.nickname}（${worst.bodySite.split(' · ')[0]}，${injuryStatusLabel(worst.status)}）`
      : []
  })
  return [
    hurt.length
      ? `看得到的有${hurt.length}人带着伤：${hurt.join('、')}。`
      : '看得到的队员里，现在没有人带着伤。',
    '不愿意给队里看的，我也看不到。[做：团课前问一圈哪里不舒服]。',
  ]
}

function rankingTold(glance: Glance, team: Team): string[] {
  const { question, today, world } = glance
  const period = periodsIn(question, today).find(({ from }) => from <= today) ?? thisWeek(glance)
  const members = [...team.members.keys()].map((id) => {
    const isSelf = id === glance.userId
    const name = people(world).get(id)!.nickname
    const { activities } = isSelf ? ownRecords(glance) : recordsOf(glance, { userId: id, name })
    const runs = activities.filter(
      (one) => isRun(one) && dayOf(one) >= period.from && dayOf(one) <= period.to,
    )
    return { name: isSelf ? '你' : name, runs: runs.length, km: sumOf(runs.map(kilometresOf)) }
  })
  const ranked = members.sort((a, b) => b.km - a.km)
  const idle = ranked.filter(({ runs }) => !runs)
  if (/没(有)?[跑练动]|偷懒|最少/.test(question) && !/最多/.test(question))
    return [
      idle.length
        ? `${period.name}还没有记录的：${listed(idle.map(({ name }) => name))}。`
        : `${period.name}人人都跑了。`,
      '也可能只是表没同步，或者不给队里看。',
    ]
  const [top] = ranked
  if (!top?.km) return [`${period.name}队里还没有看得到的跑步。`]
  return [
    /谁|最/.test(question)
      ? `${period.name}跑得最多的是${top.name}，${kmText(top.km)}。`
      : `${period.name}全队跑了${kmText(sumOf(ranked.map(({ km }) => km)))}，${ranked.length - idle.length}个人动了。`,
    tableOf(
      ['谁', '公里', '次'],
      ranked.slice(0, 5).map(({ name, km, runs }) => [name, Math.round(km), runs]),
    ),
  ]
}

const RACES = new Map([
  [5, 5000],
  [10, 10_000],
  [21.0975, 21_097],
  [42.195, 42_195],
])

/** Of those who let the asking one see it */
function fastestTold(glance: Glance, team: Team): string[] {
  const { world, userId, today, question } = glance
  const km = distanceIn(question) ?? 10
  const metres = RACES.get(km) ?? 10_000
  const best = [...team.members.keys()]
    .filter((id) => sightOf(world, userId, id).bestEfforts)
    .flatMap((id) => {
      const found = bestEffortsOf(world, id, today).distances.find(
        ({ distanceM }) => distanceM === metres,
      )?.best
      return found
        ? { name: id === userId ? '你' : people(world).get(id)!.nickname, seconds: found.elapsedSeconds }
        : []
    })
    .sort((a, b) => a.seconds - b.seconds)
  if (!best.length) return ['这个距离队里还没有看得到的成绩。']
  const own = best.findIndex(({ name }) => name === '你') + 1
  return [
    ...(/第几|我的/.test(question) && own
      ? [`${bestEffortDistanceLabel(metres)}你在队里排第${own}，看得到的有${best.length}人。`]
      : []),
    `${bestEffortDistanceLabel(metres)}最快的是${best[0]!.name}，${formatClockDuration(best[0]!.seconds)}。`,
    tableOf(
      ['谁', '成绩'],
      best.slice(0, 5).map(({ name, seconds }) => [name, formatClockDuration(seconds)]),
    ),
  ]
}

/** Null where it asks for no figure of the team's */
export function teamTold(glance: Glance): string[] | null {
  const { question } = glance
  const team = teamMeant(glance)
  if (
    !team ||
    !isAboutTeam(glance) ||
    /怎么|该|应该|要不要|建议|合适|如何(?!了)|劝/.test(question.replace('怎么样', ''))
  )
    return null
  if (/(谁|哪些人|几个人?|多少人|有没有人).{0,8}(受伤|有伤|带伤|养伤|伤了|疼)|伤员|受伤的/.test(question))
    return hurtTold(glance, team)
  if (/申请.{0,4}(进|入|加)/.test(question)) return askingTold(glance, team)
  if (/分(了|成)?(几|多少)个?组/.test(question)) return groupsTold(glance)
  if (/[快慢中]组.{0,4}(谁|哪些|几个)|谁.{0,4}[快慢中]组/.test(question)) return groupTold(glance, team)
  if (/(谁|几个人|多少人).{0,6}(报名?|参加|跑).{0,6}(马拉松|半马|全马|比赛)/.test(question))
    return ['谁报了比赛，我看不到。', '[做：在群里问一声]，约上一起去。']
  if (/没(有)?(跑|练|动|训练)/.test(question) && !/团课/.test(question)) return rankingTold(glance, team)
  if (/(几|多少)个?人(?!在)|谁(会?来|去|参加|报|不来|请假)|报名|出勤|到齐|人齐/.test(question))
    return /队里|团里|跑团|群里/.test(question) && !/来|报|参加|团课|去/.test(question)
      ? [`${team.name}现在有${team.members.size + team.unseen}个人。`]
      : attendanceTold(glance, team)
  if (/谁.{0,8}最?(快|厉害)|最快的?是谁|PB|成绩|第几|(半马|全马|\d公里).{0,4}(平均|多少)/.test(question))
    return fastestTold(glance, team)
  if (
    /(跑|练|动)(了|得)?.{0,6}(最|多少|怎么样|情况|没)|最.{0,3}(跑|练|多|勤)|谁.{0,8}(跑|练|多|勤)|跑量|排名|总共|没(跑|练|动)/.test(
      question,
    )
  )
    return rankingTold(glance, team)
  return /谁.{0,6}最/.test(question)
    ? ['这个我比不出来。', '队里的跑量和最好成绩我比得了，[做：问「这个月谁跑得最多」]。']
    : null
}
