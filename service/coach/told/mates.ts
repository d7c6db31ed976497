import { shiftDateKey } from '../../../src/lib/time.ts'
import { injuryStatusLabel } from '../../../src/training/body/injury.ts'
import type { Glance } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { paceNamed } from '../../figures/question.ts'
import { dayText, paceText } from '../../figures/words.ts'
import { relationOf } from '../../friendships.ts'
import { sightOf } from '../../sight/sight.ts'
import { dayOf } from '../../runs/activity.ts'
import { sessionsOfTeam } from '../../teams/sessions.ts'
import { looksAfter, teamsOf, teamsShared } from '../../teams/teams.ts'
import { groupsSeen } from '../../teams/training-groups.ts'
import { diaryOf } from '../../training/diary.ts'
import { withoutHead } from './team-notice.ts'
import { withDigits } from '../reading/pace.ts'
import { together, versus, whyFaster } from './mate-beside.ts'
import { back, hurt, hurtSince, mayRun, openInjuries, saysFine, siteOf } from './mate-body.ts'
import {
  best,
  figures,
  goal,
  lastTime,
  ownReach,
  progress,
  reach,
  theirGoal,
  tooMuch,
  trained,
  usual,
} from './mate-training.ts'
import { inviteTold } from './meetings.ts'
import { nextOfTeam, whereText } from './next-of-team.ts'
import { kmText } from './records.ts'
import {
  amountIn,
  ASK_THEM,
  fourWeeksBefore,
  lastWeeks,
  ofTraining,
  recordsOf,
  timeAsked,
  usualPace,
} from './seen.ts'
import type { Tellers } from './tellers.ts'
import { matesNamed, nameless, strangerNamed, type Mate } from './who.ts'

/** What the coach says of teammates and friends: as much as they let the asking one see, and that there is more he may not see */

/** More or less than this is a change. */
const CHANGED = 0.15

const state = (glance: Glance, mate: Mate): string[] => {
  // 今天练得怎么样
  if (timeAsked(glance)[0]?.of === 'day') return figures(glance, mate)
  const training = ofTraining((_, { name }, records) => {
    const { runs, km } = amountIn(records, lastWeeks(glance, 4, ''))
    const before = amountIn(records, fourWeeksBefore(glance))
    if (!runs) return [`${name}最近四周没有看得到的跑步。`, ASK_THEM]
    const change = before.km ? km / before.km - 1 : 0
    const beside = Math.abs(change) < CHANGED ? '跟前四周差不多' : `比前四周${change > 0 ? '多' : '少'}了`
    return [`${name}最近四周跑了${runs}次，${kmText(km)}，${before.km ? beside : '前四周没有记录'}。`]
  })(glance, mate)
  const open = openInjuries(glance, mate)?.[0]
  return open ? [...training, `${siteOf(open)}还没好，现在${injuryStatusLabel(open.status)}。`] : training
}

const absent = (glance: Glance, mate: Mate): string[] => {
  const ofInjury = hurtSince(glance, mate)
  if (ofInjury) return ofInjury
  const [last, ...more] = lastTime(glance, mate)
  return [`为什么没来我不知道。${last}`, ...(more.length ? more : ['[做：发个消息问一句]。'])]
}

/** To the team's next session, or the one of that day */
const comes = (glance: Glance, { userId, name }: Mate): string[] => {
  // 周遥邀请我周日跑步 我去不去 asks whether to go oneself.
  if (/[约邀]请?我|我去不去|我.{0,3}去吗/.test(glance.question)) return inviteTold(glance, userId)
  // 那他周三来干嘛
  if (
    /[来去](干[嘛啥吗]|做[什啥]|能干)/.test(glance.question) &&
    openInjuries(glance, { userId, name })?.length
  )
    return [`来计时、看包、拍照，${name}的伤还没好。`, '跑完一起吃早饭或者夜宵，人就不会离队太久。']
  const next = nextOfTeam(glance)
  if (!next || next.missed) return [`那天没有团课，${name}来不来我不知道。`, ASK_THEM]
  const { session, day } = next
  const what = `${dayText(day, glance.today)}的「${session.details?.name}」`
  const mates = matesNamed(glance).reverse()
  if (mates.length > 1) {
    const [there, missing] = [true, false].map((isThere) =>
      mates.flatMap((mate) => (session.engagedUsers?.includes(mate.userId) === isThere ? mate.name : [])),
    ) as [string[], string[]]
    return [
      !missing.length
        ? `都来，${what}${there.join('和')}报了名。`
        : there.length
          ? `${there.join('和')}来，${missing.join('和')}没有报名。`
          : `${what}${missing.join('和')}都没有报名。`,
    ]
  }
  if (session.engagedUsers?.includes(userId))
    return [`${/请假|不来/.test(glance.question) ? '没请假' : '来'}，${what}${name}报了名。`]
  return [
    session.declinedUsers?.includes(userId)
      ? `不来，${what}${name}请了假。`
      : `${name}还没说，${what}没有报名。`,
  ]
}

const group = ({ world, userId }: Glance, mate: Mate): string[] => {
  const seen = teamsShared(world, userId, mate.userId).flatMap(
    (team) => groupsSeen(world, team, userId).groups,
  )
  const own = seen.find(({ userIds }) => userIds.includes(mate.userId))
  return [own ? `${mate.name}在${own.name}。` : `${mate.name}在哪组，我看不到。`]
}

/** In the team's sessions: what they agreed on by themselves stands nowhere */
const timesTogether = ({ world, userId, today }: Glance, mate: Mate): string[] => {
  const both = [userId, mate.userId]
  const days = teamsShared(world, userId, mate.userId)
    .flatMap((team) => sessionsOfTeam(world, team, shiftDateKey(today, -DAYS_IN_YEAR), today))
    .filter(({ engagedUsers = [] }) => both.every((id) => engagedUsers?.includes(id)))
    .map(({ date }) => date.slice(0, 10))
    .filter((day) => both.every((id) => diaryOf(world, id).activities.some((one) => dayOf(one) === day)))
    .sort()
  return [
    days.length
      ? `团课上一起跑过${days.length}次，上次是${dayText(days.at(-1)!, today)}。`
      : `团课上还没跟${mate.name}一起跑过。`,
    '私下约着跑的，记录里看不出来。',
  ]
}
const DAYS_IN_YEAR = 365

const ROLES = { OWNER: '队长', ADMIN: '管理员', MEMBER: '队友' }

const who = (glance: Glance, mate: Mate): string[] => {
  const { world, userId } = glance
  const [team] = teamsShared(world, userId, mate.userId)
  if (!team) return [`${mate.name}是你的好友，不在你的跑团里。`]
  const role = ROLES[team.members.get(mate.userId)!]
  return [`${mate.name}是${team.name}的${role}。`, ...group(glance, mate)]
}

const mayEdit = ({ world, userId }: Glance, mate: Mate): string[] => {
  const [team] = teamsShared(world, userId, mate.userId)
  if (!team) return [`不能，${mate.name}不在你的队里。`]
  return looksAfter(team, mate.userId)
    ? [`能，${mate.name}是${team.name}的${ROLES[team.members.get(mate.userId)!]}，团课、报名和成员都管得了。`]
    : [
        `现在不能，${mate.name}是普通队员。`,
        team.members.get(userId) === 'OWNER'
          ? '[做：在「成员」里把对方设成管理员]，就能改了。'
          : '[做：请队长在「成员」里设成管理员]，就能改了。',
      ]
}

/** Why there is nothing to see of somebody */
const unseen = (glance: Glance, mate: Mate): string[] => {
  const { name } = mate
  const sight = sightOf(glance.world, glance.userId, mate.userId)
  const parts = [
    [!sight.body, '身体状态'],
    [sight.training === 'NONE', '训练'],
    [!sight.injuries, '伤病'],
    [!sight.bestEfforts, '成绩'],
  ] as const
  // 看不到唐果的跑步记录 asks for nothing else that is closed.
  const isOfRuns = /跑步|训练|跑量|记录/.test(glance.question) && !/伤|睡|成绩/.test(glance.question)
  const closed = parts.flatMap(([isClosed, what]) => (isClosed && (!isOfRuns || what === '训练') ? what : []))
  return closed.length
    ? [
        `${name}没有把${closed.join('、')}分享给队里，要本人打开。`,
        '[做：请对方在「个人设置」的「隐私」里选给队里看]，不想给也别催。',
      ]
    : [
        `${name}${isOfRuns ? '的训练' : '都'}给队里看了，看不到多半是表没同步。`,
        '[做：刷新一下，还没有就请对方打开表的 App 同步]。',
      ]
}

/** What introduces the words that somebody shall be told */
const SAYS =
  /^.*?(告诉|转告|通知|提醒|回复?(?=某人)|(跟|和|给|对|替我|帮我)(?=某人)|问问|问一?下|问)(某人)?(一声|一下|一句|说一?[声下句]?|讲一?[声下句]?|说|讲|发(个|条|句)?(消息|信息|微信)?|写(句|段)?话?)*[，,：:\s]*(说(?=我|周|今|明|好))?/

/** What is written for an occasion; else the asking one's own words are */
const OCCASIONS = [
  [/生日/, '生日快乐！今年也一起多跑几次，早饭我请。'],
  [/祝贺|恭喜|庆祝/, '恭喜！那几公里都是你自己跑出来的，下次带带我。'],
  [/鼓励|打气|加油/, '慢慢来，跑一次算一次，周日我陪你跑。'],
  [/安慰|慰问|养伤|受伤/, '腿好点没？不急着跑，先养好，周日来吃早饭。'],
  [/劝/, '这阵子别太拼，歇一天再跑，腿才有劲。'],
  [/道歉|对不起/, '那天我话重了，对不住。下次一起跑，早饭我请。'],
] as const

/** To be copied into the talk with them */
const message = (glance: Glance, mate: Mate): string[] => {
  const { name } = mate
  const words = withoutHead(nameless(glance))
    .replace(SAYS, '')
    .replace(/^[帮替]我/, '')
    // 写一段给林越的 让她周三别上强度
    .replace(/^的?[\s，,：:]*([让叫请劝](某人|[他她]))?/, '')
    .replaceAll('某人', '你')
    .replace(/[吧啊呀嘛。\s]+$/, '')
  if (/打个?电话/.test(glance.question))
    return ['我打不了电话，得你自己打。', `想发消息，告诉我说什么，我写成一句给${name}。`]
  const [, written] = OCCASIONS.find(([named]) => named.test(words || glance.question)) ?? []
  if (written && words.length < 10)
    return [`复制这句发：「${name}，${written}」`, '我这边发不了消息，[做：打开和对方的聊天贴进去]。']
  const next = nextOfTeam(glance)
  const isHandingOver = /交给|带队|领队/.test(glance.said ?? '') && next
  if (isHandingOver)
    return [
      `复制这句发：「${name}，${dayText(next.day, glance.today)}我来不了，${whereText(next, '')}，你带一下大家行吗？」`,
      '发不发由你，我这边发不了消息。',
    ]
  const [worst] = openInjuries(glance, mate) ?? []
  // 那你帮他改了吧
  if (/帮(我|某人)?把?.{0,6}[改换删调]/.test(words.replace('帮你', '帮某人')))
    return [
      `${name}的课我改不了，得本人改。`,
      `复制这句发：「${name}，${worst ? `${siteOf(worst)}没好之前间歇先别上，只慢跑` : '这周的课改轻一点，先慢跑'}。」`,
    ]
  // 帮我约她周六
  if (/约|叫上|喊上/.test(glance.question)) {
    const [day] = periodsIn(nameless(glance), glance.today, 'future')
    const isOneDay = day !== undefined && day.from === day.to
    return [
      `复制这句发：「${name}，${isOneDay ? dayText(day.from, glance.today) : '周末'}一起慢跑吗？跑完吃早饭。」`,
      '也可以打开和对方的聊天，点加号里的「约跑」，时间地点都写在里面。',
    ]
  }
  // 给他们每人发一句问候
  const mates = matesNamed(glance).reverse()
  if (mates.length > 1 || /问候|关心|打个?招呼|什么|啥/.test(words))
    return [
      `复制这句发：「${mates.map((mate) => mate.name).join('、')}，好久没一起跑了，最近怎么样？」`,
      '我这边发不了消息，[做：贴到和对方的聊天里]，带着伤的别催。',
    ]
  // 提醒他一下, of those who haven't run
  if (words.length <= 2 && /没跑/.test(glance.said ?? '')) {
    const idle = matesNamed({ ...glance, question: glance.said ?? '' })
    const fit = idle.find((one) => !openInjuries(glance, one)?.length) ?? mate
    const where = next ? `${dayText(next.day, glance.today)}${whereText(next, '')}` : '这周'
    return [
      `复制这句发：「${fit.name}，${where}，来慢慢跑一圈？」`,
      ...(idle.length > 1 ? ['带着伤的别催。'] : []),
    ]
  }
  return words.length > 1
    ? [`复制这句发：「${name}，${words}。」`, '我这边发不了消息，[做：打开和对方的聊天贴进去]。']
    : ['消息得你自己发，想说什么告诉我，我写成一句。', '[做：打开和对方的聊天]，点加号还能约跑。']
}

/** To be copied into the team's discussion */
const praise = ofTraining((glance, { name }, records) => {
  const { runs, km } = amountIn(records, lastWeeks(glance, 4, ''))
  const more = km - amountIn(records, fourWeeksBefore(glance)).km
  const grown = more > km * CHANGED ? `，比前四周多${kmText(more)}` : ''
  return runs
    ? [`复制这段发：「${name}这四周跑了${runs}次、${kmText(km)}${grown}，一次次都是自己出的门。」`]
    : [`复制这句发：「${name}，队里有你在，大家都踏实。」`, '最近四周我没看到对方跑步，数字就不写了。']
})

const SEEN = [
  [/伤|疼/, '伤病', 'injuries'],
  [/睡|体力|状态|身体/, '身体状况', 'body'],
  [/成绩|纪录|PB/i, '成绩', 'bestEfforts'],
] as const

/** What of the asking one a mate sees */
const seesMe = ({ world, userId, question }: Glance, { userId: mateId, name }: Mate) => {
  const sight = sightOf(world, mateId, userId)
  const [, what, part] = SEEN.find(([named]) => named.test(question)) ?? [null, '训练', null]
  const isSeen = part ? sight[part] : sight.training !== 'NONE'
  return isSeen
    ? [`看得到，${name}看得到你的${what}。`, '[做：不想给看，在「个人设置」的「隐私」里关上]。']
    : [`看不到，你的${what}没有给${name}看。`]
}

/** Their own plan is theirs; what they have run lately may be seen. */
const plan = (glance: Glance, mate: Mate): string[] => {
  const { name } = mate
  if (/比赛|马拉松|半马|全马|什么赛|哪场/.test(glance.question))
    return [`${name}报了什么比赛，我看不到。`, '[做：直接问一句]，说不定能约上一起去。']
  const isOfPast = /最近|近来|这阵|进度|完成|练得/.test(glance.question)
  return isOfPast
    ? [...trained(glance, mate), `${name}自己的课表我看不到。`]
    : [`${name}自己的课表我看不到，队里的课才看得到。`, ASK_THEM]
}

/** 某人能不能当配速员 5分配: whoever usually runs nearly as fast leads at it without straining */
const EASILY = 15
const pacer = (glance: Glance, mate: Mate): string[] => {
  const pace = paceNamed(withDigits(glance.question.replace(/分配(?!速)/, '分配速')))
  const usually = usualPace(glance, recordsOf(glance, mate), PACE_WEEKS)
  if (!pace || !usually) return ['行不行，看平时跑多快：比要带的快 15 秒以上才稳。', ASK_THEM]
  const facts = `${mate.name}平时跑${paceText(usually)}，要带的是${paceText(pace)}。`
  return usually <= pace + EASILY
    ? [`行，${facts}`, '[做：先让他带一次慢跑]，看他等不等最后一个。']
    : [`带着吃力，${facts}`, '[做：让他带慢 30 秒的那组]，另找一个跑得快的。']
}
const PACE_WEEKS = 8

const RELATIONS = {
  FRIEND: '已经是你的好友了。',
  INCOMING: '申请加你好友，[做：在「群组」的「好友」里点接受]。',
  OUTGOING: '还没有接受，你的申请发过去了。',
  NONE: '还不是你的好友，[做：在「群组」的「好友」里按名字找]。',
}
const friend = ({ world, userId }: Glance, mate: Mate) => [
  `${mate.name}${RELATIONS[relationOf(world, userId, mate.userId) ?? 'NONE']}`,
]

const tellers: Record<string, (glance: Glance, mate: Mate) => string[]> = {
  // 高明今天怎么没跑
  mateFigures: (glance, mate) =>
    // 那她这周该跑多少, of somebody who is hurt
    (/该.{0,2}跑(多少|几)/.test(glance.question) && openInjuries(glance, mate)?.length
      ? mayRun
      : /(怎么|咋|为什么|为啥).{0,4}没(来|跑|练|动)/.test(glance.question)
        ? absent
        : figures)(glance, mate),
  mateTimesTogether: timesTogether,
  mateUsual: usual,
  mateLast: lastTime,
  mateState: state,
  mateBest: best,
  mateVersus: versus,
  mateTogether: together,
  // 怎么这么少 after what he ran
  mateWhyFaster: (glance, mate) =>
    /少(?!说)/.test(glance.question) && !/[快慢]|差/.test(glance.question)
      ? (hurtSince(glance, mate) ?? [`${mate.name}为什么跑得少，记录里看不出来。`, ASK_THEM])
      : whyFaster(glance, mate),
  mateProgress: progress,
  mateTooMuch: tooMuch,
  mateMayEdit: mayEdit,
  mateUnseen: unseen,
  matePraise: praise,
  mateSeesMe: seesMe,
  mateMessage: message,
  matePace: (glance, mate) => together({ ...glance, question: '' }, mate),
  mateReach: reach,
  mateGoal: goal,
  mateHurt: hurt,
  mateBack: back,
  mateMayRun: mayRun,
  mateSaysFine: saysFine,
  mateAbsent: absent,
  mateComes: comes,
  mateGroup: group,
  mateWho: who,
  mateFriend: friend,
  mateInvites: (glance, { userId }) => inviteTold(glance, userId),
  matePlan: plan,
  matePacer: pacer,
}

const LAST_SESSION = /(上一?次|刚才|最近一次)的?(团[课训跑练]|队里的?训练)/
/** 上次团练马思远跑多快 is of that day. */
function onSessionDay(glance: Glance): Glance {
  const { world, userId, today, question } = glance
  const [named] = LAST_SESSION.exec(question) ?? []
  const days = named
    ? teamsOf(world, userId).flatMap((team) => sessionsOfTeam(world, team, shiftDateKey(today, -28), today))
    : []
  const day = days
    .map(({ date }) => date.slice(0, 10))
    .filter((one) => one < today)
    .sort()
    .at(-1)
  return named && day ? { ...glance, question: question.replace(named, day) } : glance
}

/** Null where nobody is named whom they could be about */
export const mateTellers: Tellers = {
  ownReach,
  theirGoal,
  ...Object.fromEntries(
    Object.entries(tellers).map(([name, tell]) => [
      name,
      (glance) => {
        const [mate] = matesNamed(glance)
        if (mate) return tell(onSessionDay(glance), mate)
        const stranger = strangerNamed(glance)
        if (!stranger) return null
        const isToldAgain = glance.said?.includes(`没找到「${stranger}」`)
        return [
          isToldAgain ? `没找到「${stranger}」，所以说不了。` : `队友和好友里，我没找到「${stranger}」。`,
          '[做：用队里显示的名字再问一次]。',
        ]
      },
    ]),
  ),
}
