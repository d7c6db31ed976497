import { randomUUID } from 'node:crypto'
import type { InjuryStatus } from '../../src/lib/api/injuries.ts'
import { injuriesOf, isSamePlace } from '../body/injuries.ts'
import { injuryStatusLabel } from '../../src/training/body/injury.ts'
import { openInjuries } from '../figures/body.ts'
import { sightOf } from '../sight/sight.ts'
import type { Glance } from '../figures/glance.ts'
import { isSure, scriptFor } from './choosing.ts'
import type { Conversation } from './conversation.ts'
import { mentionDirectory } from './mentions.ts'
import {
  courseOf,
  hasFever,
  isCleared,
  isIll,
  isTooSore,
  NAMED,
  painTold,
  placeNamed,
  withoutDenied,
} from './reading/body.ts'
import { changeAsked } from './reading/change.ts'
import { daysNamed, withoutDays } from '../figures/question.ts'

/** What the coach hands over about an injury: a new one, or what has changed with one */

const ofPlace = (glance: Glance) => {
  const bodySite = placeNamed(glance.question)
  return openInjuries(glance).find((injury) => bodySite && isSamePlace({ bodySite }, injury))
}
/** What hurts and is on no body map */
const UNMAPPED =
  /腹肌|肚皮|胸肌|皮肤|落枕|刀口|伤口|耳朵|眼睛|牙|乳头|指甲|嗓子|喉咙|(?<![小大])腿.{0,4}[疼酸]/

/** Another place than those that hurt already */
export const hurtsElsewhere = (glance: Glance) =>
  UNMAPPED.test(glance.question) || (placeNamed(glance.question) !== null && !ofPlace(glance))

/** 膝盖疼怎么办, 要不要去医院: nothing that an injury's record could keep */
const ASKS =
  /[吗呢?？]$|怎么|什么|为什么|多久|几天|哪[里个种]|如何|(?<word>\p{Script=Han})不\k<word>|不$|没事吧|是不是/u

const partsOf = (question: string) =>
  question.split(/[，,。；;]|(?<=[?？])|(?<=\p{Script=Han})\s+(?=[\p{Script=Han}\d])/u)
/** 想慢跑 3 公里试试 wants to run, and tells nothing of the calf. */
const WANTS = /^(我|就|那)*(想|打算|准备|能)|试试$/
const asks = (part: string) => ASKS.test(part.trim()) || WANTS.test(part.trim())

/** 不是赛前减量，是膝盖疼才减的 puts something else right, and has nothing new of the knee. */
const EXPLAINS = /不是.+是.*(疼|伤)|(疼|伤)了?才|因为.*(疼|伤)/

/** Who asks something wants an answer, and no record that nobody spoke of. */
const wantsRecord = ({ question }: Glance) =>
  !NAMED.ofSomeoneElse.test(question) &&
  (/记(?!得|不|忆)|写(进|下|到)/.test(question) ||
    (!EXPLAINS.test(question) && !partsOf(question).some(asks)))

/** 周三的间歇挪到周四 tells nothing of the knee. */
const isOfPlan = (part: string) =>
  placeNamed(part) === null &&
  courseOf(part) === null &&
  isSure(part, scriptFor(part)) &&
  changeAsked(part) !== null

/** Without what the draft has a line for, or the coach an answer: 帮我记个伤：左小腿拉伤，前天开始的 */
function told({ question }: Glance): string {
  const parts = partsOf(question.replace(/^(帮我|请)?((替|给).{1,12})?(记|补)[^：:，,]{0,6}[：:]/, ''))
  const news = parts.filter((part) => !asks(part) && !isOfPlan(part))
  // 按着不疼了，帮我把伤改成好转: only the first tells how it is.
  const tellsHow = news.filter((part) => !/^(行|好|那)*$|改(成|一|为)|更新/.test(part.trim()))
  return (tellsHow.length ? tellsHow : news)
    .map((part) =>
      withoutDays(part)
        .replace(/从(?=开始|起)(开始|起)?/, '')
        .replace(/^(帮我|请)?记(一下|下来)/, '')
        .trim(),
    )
    .filter((part) => part && !/^(就|才)?开始/.test(part))
    .join('，')
    .slice(0, 200)
}

const CANNOT_RUN = /停跑|停练|跑不了|不能跑|走不了/
/** 一步都先别跑, 先歇几天别跑, 先停跑一周 */
const SAYS_STOP = /(^|，)(先|一步|停下)[^，。]{0,5}(别跑|不跑|停跑)/
/** 下面这张卡点一下，我就不再提 */
const SAYS_OVER = /我就不再提/

/** The card keeps a runner from running wherever the words beside it do. */
const isToStop = ({ question }: Glance, [first = '']: readonly string[]) =>
  SAYS_STOP.test(first) ||
  CANNOT_RUN.test(question) ||
  // 先停跑一周 is what he says of a shin.
  NAMED.atShin.test(question) ||
  isTooSore(painTold(question)) ||
  scriptFor(question).stopsAll !== undefined

/** @param say what he says with it */
export function draftInjury(glance: Glance, say: readonly string[]) {
  const { question, today } = glance
  const [startedOn] = daysNamed(question, today, 'past').filter((day) => day < today)
  const status = isToStop(glance, say) ? 'STOPPED' : 'REDUCED'
  return {
    status: 'draft',
    draftKind: 'injury',
    draftId: randomUUID(),
    action: 'CREATE',
    changes: { bodySite: placeNamed(question), status, startedOn, note: told(glance) },
  }
}

/** How the sore place is doing, by the runner's own words */
const courseIn = ({ question }: Glance) => courseOf(question)
export const courseSituations = {
  feelsBetter: (glance: Glance) => ['better', 'healed'].includes(courseIn(glance) ?? ''),
  /** Better, and not yet good */
  eases: (glance: Glance) => courseIn(glance) === 'eases',
  /** Gone for a while, or back the next day */
  comesBack: (glance: Glance) => courseIn(glance) === 'returns',
  tooSore: ({ question }: Glance) => isTooSore(painTold(question)),
  saysIll: ({ question }: Glance) => isIll(question),
  hasFever: ({ question }: Glance) => hasFever(question),
  /** There is something to write down, not only to answer. */
  tellsHurt(glance: Glance) {
    const bodySite = placeNamed(glance.question)
    const isNoted = glance.noted.some((one) => bodySite && isSamePlace({ bodySite: one }, { bodySite }))
    return wantsRecord(glance) && told(glance) !== '' && bodySite !== null && !isNoted
  },
  mayRunAgain: ({ mayRunAgain }: Glance) => mayRunAgain,
  isCleared: ({ question }: Glance) => isCleared(question),
  ...Object.fromEntries(
    Object.entries(NAMED).map(([name, words]) => [
      name,
      ({ question }: Glance) => words.test(withoutDenied(question)),
    ]),
  ),
}

/** 把那个伤病状态去掉 */
const CLOSES = /去掉|取消|关(掉|了)|清掉|销掉|删|已恢复|[改标记]成?(已经?|全|都)*(好了|恢复|痊愈)/

/** 改成恢复中 is no leave for all of it, and 好多了 or 按着不疼了 none for more. */
const RECOVERING = /恢复(中|期)|[成到为]减量/
const ONLY_MILDER = /好多了|好转|(按|走|揉|碰|摸|蹲|骑|上楼|下楼|平地).{0,4}不疼了/

function statusTold(glance: Glance, status: InjuryStatus): InjuryStatus {
  const course = courseIn(glance)
  // Nobody runs again on a remark; and whoever may, first runs a little.
  if (status === 'STOPPED')
    return glance.mayRunAgain &&
      (RECOVERING.test(glance.question) ||
        CLOSES.test(glance.question) ||
        course === 'better' ||
        course === 'healed')
      ? 'REDUCED'
      : status
  if (RECOVERING.test(glance.question)) return 'REDUCED'
  if (course === 'better' && ONLY_MILDER.test(glance.question) && !CLOSES.test(glance.question)) return status
  if (course === 'healed' || (course === 'better' && CLOSES.test(glance.question))) return 'RECOVERED'
  // 膝盖不疼了 is no leave for more: first come the tests, and two weeks of easy running.
  if (course === 'better' || course === 'eases') return status
  return CANNOT_RUN.test(glance.question) ? 'STOPPED' : status
}

/** 帮我改成恢复中 asks for another state than 已恢复. */
export const isOver = (glance: Glance): boolean =>
  openInjuries(glance).length > 0 && statusTold(glance, injuryMeant(glance).status) === 'RECOVERED'

const injuryMeant = (glance: Glance) => ofPlace(glance) ?? openInjuries(glance)[0]!

/** There is something new to write down. */
export const hasInjuryNews = (glance: Glance) =>
  openInjuries(glance).length > 0 &&
  wantsRecord(glance) &&
  (told(glance) !== '' || statusTold(glance, injuryMeant(glance).status) !== injuryMeant(glance).status)

function statusSaid(glance: Glance, say: readonly string[], status: InjuryStatus): InjuryStatus {
  const told = statusTold(glance, status)
  if (SAYS_OVER.test(say[0] ?? '')) return 'RECOVERED'
  return told === status && isToStop(glance, say) ? 'STOPPED' : told
}

export function draftInjuryChange(glance: Glance, say: readonly string[]) {
  const { id, bodySite, status, startedOn, note } = injuryMeant(glance)
  const next = statusSaid(glance, say, status)
  return {
    status: 'draft',
    draftKind: 'injury',
    draftId: randomUUID(),
    action: 'UPDATE',
    injuryId: id,
    changes: {
      ...(next !== status && { status: next, statusLabel: injuryStatusLabel(next) }),
      text: told(glance),
    },
    current: { bodySite, status, statusLabel: injuryStatusLabel(status), startedOn, note },
  }
}

/** The places for which he has handed over a card in this conversation */
export const placesNoted = ({ messages }: Pick<Conversation, 'messages'>): string[] =>
  messages.flatMap(({ role, content }) => {
    if (role !== 'TOOL' || !content?.includes('"draftKind":"injury"')) return []
    const { changes } = JSON.parse(content) as { changes: { bodySite?: string } }
    return changes.bodySite ?? []
  })

// ---- A teammate's ----

/** The one whom the question names, if the asking one looks after their injuries */
function teammateNamed({ world, userId, question }: Glance) {
  const named = mentionDirectory(world, userId)
    .flatMap(({ teamId, members }) => members.map((member) => ({ teamId, ...member })))
    .find(({ self, displayName }) => !self && question.includes(displayName))
  return named && sightOf(world, userId, named.userId).mayRespond ? named : null
}

export const canReportTeammate = (glance: Glance) =>
  placeNamed(glance.question) !== null && teammateNamed(glance) !== null

export function reportTeammate(glance: Glance) {
  const { teamId, userId: memberUserId, displayName: memberName } = teammateNamed(glance)!
  return { ...draftInjury(glance, []), action: 'MEMBER_CREATE', teamId, memberUserId, memberName }
}

function hurtTeammate(glance: Glance) {
  const named = teammateNamed(glance)
  const injury = named && injuriesOf(glance.world, named.userId).find(({ status }) => status !== 'RECOVERED')
  return injury ? { name: named.displayName, injury } : null
}
export const canAnswerTeammate = (glance: Glance) => hurtTeammate(glance) !== null

const STATUSES: [asked: RegExp, status: InjuryStatus][] = [
  [/停练|停跑/, 'STOPPED'],
  [/减量/, 'REDUCED'],
  [/照常/, 'NORMAL'],
]

export function answerTeammate(glance: Glance) {
  const { name, injury } = hurtTeammate(glance)!
  const { id, bodySite, status, startedOn, note } = injury
  const [, text = ''] = /[：:，,]\s*(.+)$/.exec(glance.question) ?? []
  const next = STATUSES.find(([asked]) => asked.test(glance.question))?.[1]
  const isHeard = !text || /^(收到|知道了)[。！]?$/.test(text)
  return {
    status: 'draft',
    draftKind: 'injury',
    draftId: randomUUID(),
    action: 'MEMBER_RESPOND',
    respond: next ? 'STATUS' : isHeard ? 'ACK' : 'NOTE',
    injuryId: id,
    memberUserId: injury.userId,
    memberName: name,
    changes: next ? { status: next, statusLabel: injuryStatusLabel(next) } : isHeard ? {} : { text },
    current: { bodySite, status, statusLabel: injuryStatusLabel(status), startedOn, note },
  }
}
