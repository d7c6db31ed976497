import { ref } from 'vue'
import { listIn } from '@/lib/checks'
import { readSaved, saveForRunner } from '@/lib/runner-storage'
import { onAccountChange } from '@/lib/session'
import type { SameDaySession } from './removal'

/** Which sessions were deleted on this device. What is gone without that was moved, replaced or taken up. */

const NAME = 'sessions-deleted'
const KEPT_DAYS = 30
const keyOf = ({ trainSetId, proposalId }: SameDaySession) => trainSetId ?? `proposal ${proposalId}`

/** All cards that name a session show the same of it. */
const deleted = ref<readonly unknown[]>([])
onAccountChange(() => {
  deleted.value = []
})

/** Another tab may have deleted the same one. */
export function readDeleted() {
  deleted.value = listIn(readSaved(NAME))
}
export const isDeleted = (session: SameDaySession) => deleted.value.includes(keyOf(session))
export function rememberDeleted(session: SameDaySession) {
  readDeleted()
  deleted.value = [...deleted.value, keyOf(session)]
  saveForRunner(NAME, deleted.value, undefined, KEPT_DAYS)
}
