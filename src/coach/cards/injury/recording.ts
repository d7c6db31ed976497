import { injuryForm, injuryPayload } from '@/body/injuries/injury-form'
import { answerWith, dataOf, unwrapEnvelope } from '@/lib/requests/envelope'
import { injuryApi, type InjuryRecord, type InjuryStatus } from '@/lib/api/injuries'
import { withNamedLock } from '@/lib/outbox/turns'
import { todayKey } from '@/lib/time'
import { hasInjuryAtSameSite, isDraftApplied, type InjuryDraft, type InjuryFields } from './injury-draft'

/** Stores a draft in the injury records, unless it is there already. */

/** Whether the change is stored already; for a new injury, whether there is an open one at the same site */
export async function isRecorded(draft: InjuryDraft): Promise<boolean> {
  const { action, injuryId, teamId, memberUserId } = draft
  if (action === 'UPDATE' || action === 'MEMBER_RESPOND')
    return isDraftApplied(draft, await dataOf(injuryApi.detail(injuryId!)))
  const open = await (action === 'CREATE'
    ? injuryApi.listMine(false)
    : injuryApi.listForMember(teamId!, memberUserId!, false))
  return hasInjuryAtSameSite(draft, unwrapEnvelope(open).data)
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

async function send(draft: InjuryDraft) {
  const { action, respond, changes, injuryId, teamId, memberUserId } = draft
  if (action === 'UPDATE' || respond === 'STATUS') return update(draft)
  if (action === 'MEMBER_RESPOND') {
    const answering =
      respond === 'ACK' ? injuryApi.acknowledge(injuryId!) : injuryApi.addNote(injuryId!, changes.text)
    return unwrapEnvelope(await answering)
  }
  const injury = payloadOf({ ...detailsOf(changes), ...(changes.status && { status: changes.status }) })
  const creating =
    action === 'CREATE' ? injuryApi.create(injury) : injuryApi.createForMember(teamId!, memberUserId!, injury)
  return unwrapEnvelope(await creating)
}

/** Checks first whether another tab or device has stored the draft. */
export const storeInjuryDraft = (draft: InjuryDraft) =>
  withNamedLock(`injury-draft.${draft.draftId}`, async () => {
    if (!(await isRecorded(draft))) await send(draft)
    return answerWith(null)
  })
