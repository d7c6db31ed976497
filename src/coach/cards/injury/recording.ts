import { injuryForm, injuryPayload } from '@/body/injuries/injury-form'
import { answerWith, dataOf, unwrapEnvelope } from '@/lib/requests/envelope'
import { injuryApi, type InjuryRecord, type InjuryStatus } from '@/lib/api/injuries'
import { withNamedLock } from '@/lib/outbox/turns'
import { todayKey } from '@/lib/time'
import { hasInjuryAtSameSite, isDraftApplied, type InjuryDraft, type InjuryFields } from './injury-draft'

/** Stores a draft in the injury records, unless it is there already. */

/** By the id of the draft, new injuries that still have to be marked as healed because that request failed */
const toHeal = new Map<string, number>()

/** Whether the change is stored already; for a new injury, whether there is an open one at the same site */
export async function isRecorded(draft: InjuryDraft): Promise<boolean> {
  const { action, injuryId, teamId, memberUserId, changes } = draft
  if (toHeal.has(draft.draftId)) return false
  if (action === 'UPDATE' || action === 'MEMBER_RESPOND')
    return isDraftApplied(draft, await dataOf(injuryApi.detail(injuryId!)))
  const hasHealed = changes.status === 'RECOVERED'
  const known = await (action === 'CREATE'
    ? injuryApi.listMine(hasHealed)
    : injuryApi.listForMember(teamId!, memberUserId!, hasHealed))
  return hasInjuryAtSameSite(draft, unwrapEnvelope(known).data)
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

/** `payloadOf` can't say that an injury has healed, so the status is set separately afterwards. */
async function change(injury: InjuryRecord, details: Partial<InjuryRecord>, status: InjuryStatus) {
  let now = injury
  if (Object.keys(details).length)
    now = await dataOf(injuryApi.updateDetails(injury.id, payloadOf({ ...injury, ...details })))
  if (now.status !== status) unwrapEnvelope(await injuryApi.updateStatus(injury.id, status))
}

/** Leaves out what is stored already, so that a second attempt doesn't add the same note again. */
async function update(draft: InjuryDraft) {
  const before = await dataOf(injuryApi.detail(draft.injuryId!))
  const { text, ...fields } = draft.changes
  const isSo = (changes: InjuryFields) => isDraftApplied({ ...draft, respond: null, changes }, before)
  if (!isSo({ ...fields, text: '' }))
    await change(before, detailsOf(draft.changes, before), fields.status ?? before.status)
  if (text && !isSo({ bodySite: '', status: null, startedOn: null, choices: {}, note: '', text }))
    unwrapEnvelope(await injuryApi.addNote(before.id, text))
}

/** A new injury can't be stored as healed, so that follows in a second request. */
async function create({ draftId, action, changes, teamId, memberUserId }: InjuryDraft) {
  const injury = payloadOf({ ...detailsOf(changes), ...(changes.status && { status: changes.status }) })
  if (!toHeal.has(draftId)) {
    const creating =
      action === 'CREATE'
        ? injuryApi.create(injury)
        : injuryApi.createForMember(teamId!, memberUserId!, injury)
    const { id } = await dataOf(creating)
    if (changes.status !== 'RECOVERED') return
    toHeal.set(draftId, id)
  }
  unwrapEnvelope(await injuryApi.updateStatus(toHeal.get(draftId)!, 'RECOVERED'))
  toHeal.delete(draftId)
}

async function send(draft: InjuryDraft) {
  const { action, respond, changes, injuryId } = draft
  if (action === 'UPDATE' || respond === 'STATUS') return update(draft)
  if (action !== 'MEMBER_RESPOND') return create(draft)
  const answering =
    respond === 'ACK' ? injuryApi.acknowledge(injuryId!) : injuryApi.addNote(injuryId!, changes.text)
  unwrapEnvelope(await answering)
}

/** Checks first whether another tab or device has stored the draft. */
export const storeInjuryDraft = (draft: InjuryDraft) =>
  withNamedLock(`injury-draft.${draft.draftId}`, async () => {
    if (!(await isRecorded(draft))) await send(draft)
    return answerWith(null)
  })
