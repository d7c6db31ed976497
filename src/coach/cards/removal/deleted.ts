import { ref } from 'vue'
import { listOrEmpty } from '@/lib/checks'
import { readSaved, saveForRunner } from '@/lib/runner-storage'
import { onAccountChange } from '@/lib/session'
import type { SameDaySession } from './removal'

/** Sessions deleted in removal cards on this device. Others that no longer exist may have been replaced instead. */

const NAME = 'sessions-deleted'
const KEPT_DAYS = 30
const keyOf = ({ trainSetId, proposalId }: SameDaySession) => trainSetId ?? `proposal ${proposalId}`

/** Shared, so that all cards with the same session agree */
const deleted = ref<readonly unknown[]>([])
onAccountChange(() => {
  deleted.value = []
})

/** Reads the stored list again, because another tab may have deleted sessions. */
export function readDeletedSessions() {
  deleted.value = listOrEmpty(readSaved(NAME))
}
export const isSessionDeleted = (session: SameDaySession) => deleted.value.includes(keyOf(session))
export function rememberDeletedSession(session: SameDaySession) {
  readDeletedSessions()
  deleted.value = [...deleted.value, keyOf(session)]
  saveForRunner(NAME, deleted.value, undefined, KEPT_DAYS)
}
