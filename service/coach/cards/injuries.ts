/*
 * Reads injuries out of a question and drafts cards for three cases: a new injury, a change to a
 * known one, and a teammate's injury or the response to it. Each case pairs a check with a draft
 * function that asserts what the check has found, so the check must hold first. Nothing is stored
 * here. The status comes from mustStop for injuries, but from the wording of the question for
 * responses to a teammate.
 */
import { randomUUID } from 'node:crypto'
import type { InjuryStatus } from '../../../src/lib/api/injuries.ts'
import { injuryStatusLabel, mayRunWith } from '../../../src/training/body/injury.ts'
import { injuriesOf, isSameSite, type Injury } from '../../body/injuries.ts'
import { openInjuries } from '../../figures/body.ts'
import { openComplaints } from '../../figures/complaint.ts'
import type { Glance } from '../../figures/glance.ts'
import { people } from '../../people.ts'
import { visibleToCoach } from '../../visibility/to-coach.ts'
import { teamsOf } from '../../teams/teams.ts'
import { noteOfInjury, saysCannotRun } from '../changes/reported.ts'
import { isAboutOthers } from '../parsing/whose.ts'

/** Drafts records of new injuries and changes to known ones, the runner's own or a teammate's. */

const draft = (action: string) => ({ status: 'draft', draftKind: 'injury', draftId: randomUUID(), action })

/** Whether the card proposes 停练, to match the answer if that forbids running */
const mustStop = (glance: Glance) =>
  saysCannotRun(glance) ||
  openComplaints(glance).some(({ trouble }) => trouble !== 'while-ill' && trouble !== 'while-hurting') ||
  !mayRunWith([{ status: 'REDUCED', painScore: glance.parsed.painScore }])

/** A question alone leads to an answer, not to a record. */
export const reportsInjury = (glance: Glance) =>
  glance.parsed.site !== null && noteOfInjury(glance) !== '' && !isAboutOthers(glance.parsed)

export function draftInjury(glance: Glance) {
  const { parsed, today } = glance
  // Only a single day before today counts as the start. If just today or a longer span is named,
  // `startedOn` stays undefined.
  const startedOn = parsed.past.find(({ of, from }) => of === 'day' && from < today)?.from
  const status = mustStop(glance) ? 'STOPPED' : 'REDUCED'
  return {
    ...draft('CREATE'),
    changes: { bodySite: parsed.site, status, startedOn, note: noteOfInjury(glance) },
  }
}

// ---- A known injury ----

/** 崴了, 摔了 mean a new injury, unless the site of a known one is named. */
const IS_NEW = /崴|扭|摔|撞|拉伤/

/**
 * A known injury at the named site wins, even if the text has a word such as 摔. Without such a
 * match, these words give undefined, so the report isn't taken for a change to an old injury. In
 * all other cases the first open injury is meant. Questions about others never match the runner's
 * own injuries.
 */
function injuryMeant(glance: Glance): Injury | undefined {
  const { site, text } = glance.parsed
  const open = isAboutOthers(glance.parsed) ? [] : openInjuries(glance)
  const own = open.find((injury) => site && isSameSite({ bodySite: site }, injury))
  return own ?? (IS_NEW.test(text) ? undefined : open[0])
}

/** One remark doesn't end 停练, and feeling better isn't having healed. */
function reportedStatus(glance: Glance, { status }: Injury): InjuryStatus {
  // Healing is checked before mustStop, so a REDUCED injury that is reported as healed becomes
  // RECOVERED. A STOPPED one falls through and stays STOPPED, whatever mustStop says.
  if (glance.parsed.course === 'healed' && status !== 'STOPPED') return 'RECOVERED'
  return mustStop(glance) ? 'STOPPED' : status
}

const stateOf = ({ bodySite, status, startedOn, note }: Injury) => ({
  bodySite,
  status,
  statusLabel: injuryStatusLabel(status),
  startedOn,
  note,
})
const newStatus = (status: InjuryStatus) => ({ status, statusLabel: injuryStatusLabel(status) })

export function reportsInjuryChange(glance: Glance): boolean {
  const injury = injuryMeant(glance)
  // Either a note or a different status is enough. With neither, there would be nothing to put on
  // the card.
  return Boolean(injury && (noteOfInjury(glance) || reportedStatus(glance, injury) !== injury.status))
}

export function draftInjuryChange(glance: Glance) {
  const injury = injuryMeant(glance)!
  // The status gets into `changes` only if it differs from the stored one, while `current` shows
  // the state before the change.
  const status = reportedStatus(glance, injury)
  return {
    ...draft('UPDATE'),
    injuryId: injury.id,
    changes: { ...(status !== injury.status && newStatus(status)), text: noteOfInjury(glance) },
    current: stateOf(injury),
  }
}

// ---- A teammate's injury ----

/** The teammate in the question, if the runner may respond to their injuries through the coach */
function mateNamed({ world, userId, parsed }: Glance) {
  // Only the first teammate named counts. The list may be empty, which is why `memberUserId` is
  // tested again below before it is used.
  const [memberUserId] = parsed.mates
  const team = teamsOf(world, userId).find(({ members }) => members.has(memberUserId!))
  return team && memberUserId && visibleToCoach(world, userId, memberUserId).mayRespond
    ? { teamId: team.id, memberUserId, memberName: people(world).get(memberUserId)!.nickname }
    : null
}

export const canDraftMateInjury = (glance: Glance) =>
  glance.parsed.site !== null && mateNamed(glance) !== null
/**
 * The order of the spreads matters: `action` has to follow draftInjury, whose own action is
 * CREATE.
 */
export const draftMateInjury = (glance: Glance) => ({
  ...draftInjury(glance),
  action: 'MEMBER_CREATE',
  ...mateNamed(glance)!,
})

/**
 * Takes the first injury that hasn't recovered. Permission is checked through mateNamed, so an
 * injury that the runner may not respond to gives undefined as well.
 */
function injuryOfMate(glance: Glance): Injury | undefined {
  const mate = mateNamed(glance)
  return mate
    ? injuriesOf(glance.world, mate.memberUserId).find(({ status }) => status !== 'RECOVERED')
    : undefined
}
export const canDraftInjuryResponse = (glance: Glance) => injuryOfMate(glance) !== undefined

/**
 * The first match wins, so a text with both 停练 and 减量 gives STOPPED.
 */
const STATUSES: [asked: RegExp, status: InjuryStatus][] = [
  [/停练|停跑/, 'STOPPED'],
  [/减量/, 'REDUCED'],
  [/照常/, 'NORMAL'],
]

export function draftInjuryResponse(glance: Glance) {
  const { text: question } = glance.parsed
  const { memberUserId, memberName } = mateNamed(glance)!
  const injury = injuryOfMate(glance)!
  // The message is what follows the first colon or comma: 回复他：好好休息 gives 好好休息. Without either sign
  // it is empty.
  const [, text = ''] = /[：:，,]\s*(.+)$/.exec(question) ?? []
  const status = STATUSES.find(([asked]) => asked.test(question))?.[1]
  // A status in the question takes precedence over any message. Otherwise an empty message or a
  // bare 收到 is an ACK without changes, and other words become a NOTE: 回复他：收到。 gives ACK, 回复他：好好休息
  // gives NOTE.
  const isHeard = !text || /^(收到|知道了)[。！]?$/.test(text)
  return {
    ...draft('MEMBER_RESPOND'),
    respond: status ? 'STATUS' : isHeard ? 'ACK' : 'NOTE',
    injuryId: injury.id,
    memberUserId,
    memberName,
    changes: status ? newStatus(status) : isHeard ? {} : { text },
    current: stateOf(injury),
  }
}
