import { injuryForm, injuryPayload } from '@/body/injuries/injury-form'
import { unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
import { injuryApi, type InjuryChoices, type InjuryRecord, type InjuryStatus } from '@/lib/api/injuries'
import { inTurn } from '@/lib/outbox/turns'
import { mayHaveArrived } from '@/lib/requests/unanswered'
import { todayKey } from '@/lib/time'
import { hasSameSite, isReflected, type InjuryDraft, type InjuryFields } from './injury-draft'

/** How a draft gets into the injury records, once, and out of them again */

/** Whether the change is there, whoever made it */
export async function isRecorded(draft: InjuryDraft): Promise<boolean> {
  const { action, injuryId, teamId, memberUserId } = draft
  if (action === 'UPDATE' || action === 'MEMBER_RESPOND')
    return isReflected(draft, unwrapEnvelope(await injuryApi.detail(injuryId!)).data)
  const open = await (action === 'CREATE'
    ? injuryApi.listMine(false)
    : injuryApi.listForMember(teamId!, memberUserId!, false))
  return hasSameSite(draft, unwrapEnvelope(open).data)
}

const detailsOf = (
  { bodySite, startedOn, choices, note }: InjuryFields,
  injury?: InjuryRecord,
): Partial<InjuryRecord> => ({
  ...(bodySite &&
    bodySite !== injury?.bodySite && { bodySite, bodyRegion: null, bodyPart: null, side: null }),
  ...(startedOn && { startedOn }),
  ...choices,
  ...(note && { note }),
})
const payloadOf = (injury: Partial<InjuryRecord>) => injuryPayload(injuryForm(injury, todayKey()))

/** Everything else stays as it is: one that has healed doesn't open again because its note is another one. */
async function change(injury: InjuryRecord, details: Partial<InjuryRecord>, status: InjuryStatus) {
  let now = injury
  if (Object.keys(details).length)
    now = unwrapEnvelope(await injuryApi.updateDetails(injury.id, payloadOf({ ...injury, ...details }))).data
  if (now.status !== status) unwrapEnvelope(await injuryApi.updateStatus(injury.id, status))
}

/** What the draft has changed stands as before; what has been written since, and what was said, stays. */
async function restore(before: InjuryRecord, { bodySite, startedOn, choices, note, status }: InjuryFields) {
  const now = unwrapEnvelope(await injuryApi.detail(before.id)).data
  const { bodyRegion, bodyPart, side } = before
  const details = {
    ...(bodySite && { bodySite: before.bodySite, bodyRegion, bodyPart, side }),
    ...(startedOn && { startedOn: before.startedOn }),
    ...Object.fromEntries(Object.keys(choices).map((key) => [key, before[key as keyof InjuryChoices]])),
    ...(note && { note: before.note }),
  }
  await change(now, details, status ? before.status : now.status)
}

/** Takes back what was written. Null where it stays: what was said, and what belongs to somebody else */
export type WayBack = (() => Promise<unknown>) | null

/** Each part of a change is sent only where it isn't so yet, so that a second try repeats nothing. */
async function update(draft: InjuryDraft): Promise<WayBack> {
  const before = unwrapEnvelope(await injuryApi.detail(draft.injuryId!)).data
  const { text, ...fields } = draft.changes
  const isSo = (changes: InjuryFields) => isReflected({ ...draft, respond: null, changes }, before)
  const isChanged = !isSo({ ...fields, text: '' })
  if (isChanged) await change(before, detailsOf(draft.changes, before), fields.status ?? before.status)
  if (text && !isSo({ bodySite: '', status: null, startedOn: null, choices: {}, note: '', text }))
    unwrapEnvelope(await injuryApi.addNote(before.id, text))
  return isChanged ? () => restore(before, draft.changes) : null
}

async function send(draft: InjuryDraft): Promise<WayBack> {
  const { action, respond, changes, injuryId, teamId, memberUserId } = draft
  if (action === 'UPDATE' || respond === 'STATUS') return update(draft)
  if (action === 'MEMBER_RESPOND') {
    unwrapEnvelope(
      await (respond === 'ACK'
        ? injuryApi.acknowledge(injuryId!)
        : injuryApi.addNote(injuryId!, changes.text)),
    )
    return null
  }
  const injury = payloadOf({ ...detailsOf(changes), ...(changes.status && { status: changes.status }) })
  if (action === 'MEMBER_CREATE') {
    unwrapEnvelope(await injuryApi.createForMember(teamId!, memberUserId!, injury))
    return null
  }
  const { id } = unwrapEnvelope(await injuryApi.create(injury)).data
  return async () => unwrapEnvelope(await injuryApi.remove(id))
}

/** It may be there from another device, or from a try that was never answered: nothing goes before that is known. */
export const record = (draft: InjuryDraft) => inTurn(`injury-draft.${draft.draftId}`, () => recordOnce(draft))

async function recordOnce(draft: InjuryDraft): Promise<ApiEnvelope<WayBack>> {
  const isThere = { code: 200, data: null }
  if (await isRecorded(draft)) return isThere
  try {
    return { code: 200, data: await send(draft) }
  } catch (failure) {
    if (mayHaveArrived(failure) && (await isRecorded(draft).catch(() => false))) return isThere
    throw failure
  }
}
