import { randomUUID } from 'node:crypto'
import type { InjuryStatus } from '../../src/lib/api/injuries.ts'
import { injurySpots } from '../../src/training/body/sites.ts'
import { injuriesOf, isSamePlace } from '../body/injuries.ts'
import { injuryStatusLabel } from '../../src/training/body/injury.ts'
import { openInjuries } from '../figures/body.ts'
import { sightOf } from '../sight/sight.ts'
import type { Glance } from '../figures/glance.ts'
import { mentionDirectory } from './mentions.ts'
import { daysNamed, withoutDays } from '../figures/question.ts'

/** What the coach hands over about an injury: a new one, or what has changed with one */

const PLACE =
  /(左|右|两边|双)?(侧|边|脚|腿)*(膝盖?|跟腱|脚踝|脚底|足底|脚背|脚跟|脚掌|小腿|大腿|胫骨|髋|胯|腰|背|腘绳肌|臀|脚趾)(外侧|内侧|前面|后面|下面)?/

/** 左跟腱 in 我左脚跟腱早上紧 */
export function placeNamed(question: string): string | null {
  const [, side = '', , place, part = ''] = PLACE.exec(question) ?? []
  const bodySite = place && side + place + part
  return bodySite && injurySpots({ bodySite }).length ? bodySite : null
}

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

const BETTER = /不疼了|好多了|没事了|(?<!没)好了|痊愈/
const HEALED = /(已经|完全|全|彻底)好了|痊愈/
export const feelsBetter = ({ question }: Glance) => BETTER.test(question)

function statusTold({ question }: Glance, status: InjuryStatus): InjuryStatus {
  if (HEALED.test(question)) return 'RECOVERED'
  if (BETTER.test(question)) return 'NORMAL'
  return CANNOT_RUN.test(question) ? 'STOPPED' : status
}

export function draftInjuryChange(glance: Glance) {
  const { id, bodySite, status, startedOn, note } = ofPlace(glance) ?? openInjuries(glance)[0]!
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
