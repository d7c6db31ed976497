/*
 * Reads an injury draft from a tool's result, words it for the card and compares it with stored
 * injuries. `readInjuryDraft` accepts only complete drafts, so the code that stores them can rely
 * on the ids that each action needs. The drafted changes are always a full set of fields, in which
 * an empty text, null or absent choice means that the coach didn't mention it. The rows leave such
 * fields out, and the comparison at the end ignores them.
 */
import { injuryForm, siteOf as writtenSite } from '@/body/injuries/injury-form'
import type { InjuryChoices, InjuryRecord, InjuryStatus } from '@/lib/api/injuries'
import { finiteNumberOrNull, isRecord, knownValueOrNull, trimmedText } from '@/lib/checks'
import { isDateKey, monthDayWithYearInSentence, todayKey, type DateKey } from '@/lib/time'
import {
  INJURY_FIELD_KEYS,
  INJURY_FIELDS,
  INJURY_TRAINING_STATUSES,
  injuryChoiceLabels,
  injuryStatusLabel,
  validInjuryChoices,
} from '@/training/body/injury'
import { shortSite } from '@/training/body/sites'
import type { ToolResult } from '../../process/tool-result'

/** What the coach has drafted about an injury of the runner or a teammate: a new record, a change, or a reply */

export interface InjuryFields {
  bodySite: string
  status: InjuryStatus | null
  startedOn: DateKey | null
  choices: Partial<InjuryChoices>
  note: string
  /** A note on the injury, or a reply to the teammate who has it */
  text: string
}

const ACTIONS = ['CREATE', 'UPDATE', 'MEMBER_CREATE', 'MEMBER_RESPOND'] as const
const RESPONSES = ['ACK', 'NOTE', 'STATUS'] as const

export interface InjuryDraft {
  draftId: string
  action: (typeof ACTIONS)[number]
  respond: (typeof RESPONSES)[number] | null
  injuryId: number | null
  teamId: number | null
  memberUserId: number | null
  member: string
  changes: InjuryFields
  /** The injury as it was when the coach drafted the change */
  current: InjuryFields | null
}

const STATUSES = INJURY_TRAINING_STATUSES.map(({ value }) => value)

/**
 * Anything but a record is read as one without fields, so the result is complete yet empty and
 * callers needn't check it.
 */
function readFields(value: unknown): InjuryFields {
  const fields = isRecord(value) ? value : {}
  return {
    bodySite: trimmedText(fields.bodySite),
    status: knownValueOrNull(STATUSES, fields.status),
    startedOn: isDateKey(fields.startedOn) ? fields.startedOn : null,
    choices: validInjuryChoices(fields),
    note: trimmedText(fields.note),
    text: trimmedText(fields.text),
  }
}

const TOOLS = new Set([
  'recordMyInjury',
  'updateMyInjury',
  'recordTeamMemberInjury',
  'respondToTeamMemberInjury',
])

/** Whether the draft has its required fields */
function isWhole({ action, changes, injuryId, teamId, memberUserId, respond }: InjuryDraft): boolean {
  // A new injury has no id yet, so its site is what identifies it. For a teammate, the team and
  // the member are needed as well.
  if (action === 'CREATE') return changes.bodySite !== ''
  if (action === 'MEMBER_CREATE') return changes.bodySite !== '' && Boolean(teamId && memberUserId)
  // An update needs only the injury's id. A reply must also say which kind it is, because that
  // decides what is sent.
  return injuryId !== null && (action === 'UPDATE' || respond !== null)
}

export function readInjuryDraft({ record }: ToolResult, tool: string): InjuryDraft | null {
  const { status, draftKind, draftId } = record
  // An unknown action becomes null and rejects the whole draft, as does a tool outside the set or
  // another kind of draft.
  const action = knownValueOrNull(ACTIONS, record.action)
  if (!TOOLS.has(tool) || status !== 'draft' || draftKind !== 'injury' || !action) return null
  if (typeof draftId !== 'string' || !draftId) return null
  // `current` stays null if the tool sent none, so that a missing earlier state differs from one
  // with empty fields. A member without a name is called 队员.
  const draft = {
    draftId,
    action,
    respond: knownValueOrNull(RESPONSES, record.respond),
    injuryId: finiteNumberOrNull(record.injuryId),
    teamId: finiteNumberOrNull(record.teamId),
    memberUserId: finiteNumberOrNull(record.memberUserId),
    member: trimmedText(record.memberName) || '队员',
    changes: readFields(record.changes),
    current: record.current ? readFields(record.current) : null,
  }
  return isWhole(draft) ? draft : null
}

// ---- What the card says ----

const siteOf = ({ changes, current }: InjuryDraft) =>
  shortSite(changes.bodySite || current?.bodySite || '这处伤')

export function titleOf(draft: InjuryDraft): string {
  const { action, respond, member } = draft
  if (action === 'CREATE') return '新增伤病'
  if (action === 'UPDATE') return `更新伤病 · ${siteOf(draft)}`
  if (action === 'MEMBER_CREATE') return `替${member}记伤病`
  if (respond === 'STATUS') return `调整${member}状态`
  return respond === 'ACK' ? `回复${member}：收到` : `回复${member}`
}

/**
 * A reply with STATUS changes the injury record as an update does, so it doesn't count as a
 * message.
 */
export const isMessageToMember = ({ action, respond }: InjuryDraft): boolean =>
  action === 'MEMBER_RESPOND' && respond !== 'STATUS'

export function effectText({ action, member }: InjuryDraft): string {
  if (action === 'CREATE') return '谁能看到由你的共享设置决定'
  if (action === 'UPDATE') return '更新后将通知有权限的教练'
  return action === 'MEMBER_CREATE' ? `保存后将通知${member}，记录归本人` : `发送后将通知${member}`
}

export interface InjuryRow {
  label: string
  /**
   * Null if there is nothing to compare with; an earlier value that was empty is 未填 instead.
   */
  before: string | null
  value: string
}

const UNTOLD = '未填'
const wordsOf = (key: keyof InjuryChoices, choices: Partial<InjuryChoices> = {}) =>
  injuryChoiceLabels(key, choices).join('、')

export function rowsOf({ action, changes, current }: InjuryDraft): InjuryRow[] {
  const { bodySite, status, startedOn, choices, note, text } = changes
  // The ending covers both CREATE and MEMBER_CREATE.
  const [isNew, isReply] = [action.endsWith('CREATE'), action === 'MEMBER_RESPOND']
  // For a change, a field that was empty before is shown as 未填, so the runner sees that something
  // is being added. A new injury has no earlier values at all.
  const row = (label: string, value: string, before: string | null | undefined): InjuryRow => ({
    label,
    value,
    before: isNew ? null : before || UNTOLD,
  })
  // For rows that never have an earlier value, even when an existing injury is changed.
  const newRow = (label: string, value: string): InjuryRow => ({ label, value, before: null })
  // The order here is the order on the card. In a reply the site only says which injury is meant,
  // so it comes from the current record and not from the changes.
  return [
    ...(isReply ? [newRow('伤病', current?.bodySite || '伤病记录')] : []),
    ...(bodySite && !isReply ? [row('部位', bodySite, current?.bodySite)] : []),
    ...(status
      ? [row('训练状态', injuryStatusLabel(status), current?.status && injuryStatusLabel(current.status))]
      : []),
    ...(startedOn
      ? [
          row(
            '开始日期',
            monthDayWithYearInSentence(startedOn),
            current?.startedOn && monthDayWithYearInSentence(current.startedOn),
          ),
        ]
      : []),
    ...(!startedOn && isNew ? [newRow('开始日期', '今天')] : []),
    ...INJURY_FIELD_KEYS.filter((key) => key in choices).map((key) =>
      row(INJURY_FIELDS[key].label, wordsOf(key, choices), wordsOf(key, current?.choices)),
    ),
    ...(note ? [row('备注', note, current?.note)] : []),
    ...(text ? [newRow(isReply ? '回复' : '补充说明', text)] : []),
  ]
}

// ---- Is it recorded already? ----

/** The site 左跟腱 may be stored as 左踝 · 跟腱. */
const isSite = (bodySite: string, drafted: string): boolean =>
  [drafted, writtenSite(injuryForm({ bodySite: drafted }, todayKey()))].includes(bodySite.trim())

/** Whether the injury record has everything that the draft would store */
export function isDraftApplied({ action, respond, changes }: InjuryDraft, injury: InjuryRecord): boolean {
  // An acknowledgement changes no field, so the comparison below would find nothing missing and
  // call it applied at once.
  if (action === 'MEMBER_RESPOND' && respond === 'ACK') return injury.acknowledgedByMe === true
  const { bodySite, status, startedOn, choices, note, text } = changes
  // Makes single codes and lists comparable regardless of order: "a" and ["a"] both give "a", and
  // ["b", "a"] gives "a,b". Null, undefined and an empty list all give an empty text. `flat` makes
  // a new array, so sorting doesn't reorder the injury's own list.
  const codesOf = (value: unknown) => [value].flat().sort().join()
  // Undefined if the injury came without events, which counts as not said.
  const isSaid = injury.events?.some((event) => event.kind === 'NOTE' && trimmedText(event.text) === text)
  // Each line passes if the draft leaves its field empty, so only drafted values can differ. A
  // draft that sets nothing counts as applied.
  return (
    (!text || isSaid === true) &&
    (!status || injury.status === status) &&
    (!bodySite || isSite(injury.bodySite, bodySite)) &&
    (!startedOn || injury.startedOn === startedOn) &&
    INJURY_FIELD_KEYS.every((key) => !(key in choices) || codesOf(injury[key]) === codesOf(choices[key])) &&
    (!note || trimmedText(injury.note) === note)
  )
}

/** One that has healed counts only if it is the drafted injury itself. */
export const hasInjuryAtSameSite = (draft: InjuryDraft, injuries: readonly InjuryRecord[]): boolean =>
  injuries.some((injury) => {
    // Without a drafted start date, a healed injury can't be told from an earlier one at the same
    // site, so it doesn't count. This is a function because only healed injuries need the full
    // comparison.
    const isDrafted = () => draft.changes.startedOn !== null && isDraftApplied(draft, injury)
    return isSite(injury.bodySite, draft.changes.bodySite) && (injury.status !== 'RECOVERED' || isDrafted())
  })
