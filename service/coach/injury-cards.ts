import { randomUUID } from 'node:crypto'
import type { InjuryStatus } from '../../src/lib/api/injuries.ts'
import { injuriesOf, isSamePlace } from '../body/injuries.ts'
import { injuryStatusLabel } from '../../src/training/body/injury.ts'
import { openInjuries } from '../figures/body.ts'
import { sightOf } from '../sight/sight.ts'
import type { Glance } from '../figures/glance.ts'
import { mentionDirectory } from './mentions.ts'
import { courseOf, isIll, placeNamed } from './reading/body.ts'
import { daysNamed, withoutDays } from '../figures/question.ts'

/** What the coach hands over about an injury: a new one, or what has changed with one */

const ofPlace = (glance: Glance) => {
  const bodySite = placeNamed(glance.question)
  return openInjuries(glance).find((injury) => bodySite && isSamePlace({ bodySite }, injury))
}
/** Another place than those that hurt already */
export const hurtsElsewhere = (glance: Glance) => placeNamed(glance.question) !== null && !ofPlace(glance)

/** 左小腿紧 按摩有用吗 */
const ASKS = /(^|[\s，,。；;])[^\s，,。；;]*(吗|呢|怎么办|[?？])[?？]*$/

/** Without what the draft has a line for, or the coach an answer: 帮我记个伤：左小腿拉伤，前天开始的 */
const told = ({ question }: Glance) =>
  question
    .replace(ASKS, '')
    .replace(/^(帮我|请)?((替|给).{1,12})?(记|补)[^：:，,]{0,6}[：:]/, '')
    .split(/[，,。；;]/)
    .map((part) =>
      withoutDays(part)
        .replace(/从(?=开始|起)(开始|起)?/, '')
        .trim(),
    )
    .filter((part) => part && !/^(就|才)?开始|^(帮我|请)?记(一下|下来)/.test(part))
    .join('，')
    .slice(0, 200)

const CANNOT_RUN = /停跑|停练|跑不了|不能跑|走不了/

export function draftInjury(glance: Glance) {
  const { question, today } = glance
  const [startedOn] = daysNamed(question, today, 'past').filter((day) => day < today)
  const status = CANNOT_RUN.test(question) ? 'STOPPED' : 'REDUCED'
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
  saysIll: ({ question }: Glance) => isIll(question),
}

function statusTold(glance: Glance, status: InjuryStatus): InjuryStatus {
  const course = courseIn(glance)
  if (course === 'healed') return 'RECOVERED'
  if (course === 'better') return 'NORMAL'
  return CANNOT_RUN.test(glance.question) ? 'STOPPED' : status
}

const injuryMeant = (glance: Glance) => ofPlace(glance) ?? openInjuries(glance)[0]!

/** There is something new to write down. */
export const hasInjuryNews = (glance: Glance) =>
  openInjuries(glance).length > 0 &&
  (told(glance) !== '' || statusTold(glance, injuryMeant(glance).status) !== injuryMeant(glance).status)

export function draftInjuryChange(glance: Glance) {
  const { id, bodySite, status, startedOn, note } = injuryMeant(glance)
  const next = statusTold(glance, status)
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
  return { ...draftInjury(glance), action: 'MEMBER_CREATE', teamId, memberUserId, memberName }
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
