import { ref } from 'vue'
import type { TrainSet } from '@/lib/api/records'
import { isRecord } from '@/lib/checks'
import { keep, readKept } from '@/lib/kept'
import { onAccountChange } from '@/lib/session'
import type { SameDaySession } from './removal'

/**
 * What became of sessions on this device: one that was deleted as it stood until then, as far as that is known, and one
 * that was put back by its new id.
 */
type Fate = TrainSet | 'deleted' | number

const NAME = 'sessions-deleted'
const KEPT_DAYS = 30
function readFates(): Record<string, Fate> {
  const kept = readKept(NAME)
  return isRecord(kept) ? (kept as Record<string, Fate>) : {}
}
const keyOf = ({ trainSetId, proposalId }: SameDaySession) => trainSetId ?? `proposal ${proposalId}`

/** All cards that name a session show the same of it. */
const fates = ref<Record<string, Fate>>({})
onAccountChange(() => {
  fates.value = {}
})

export function useFates() {
  fates.value = readFates()
  const fateOf = (session: SameDaySession): Fate | undefined => fates.value[keyOf(session)]
  return {
    isDeleted: (session: SameDaySession) => !['undefined', 'number'].includes(typeof fateOf(session)),
    /** Null where nothing is known that could be put back */
    deletedOf(session: SameDaySession): TrainSet | null {
      const fate = fateOf(session)
      return typeof fate === 'object' ? fate : null
    },
    /** Under which it stands now */
    trainSetIdOf(session: SameDaySession): number | null {
      const fate = fateOf(session)
      return session.trainSetId && (typeof fate === 'number' ? fate : session.trainSetId)
    },
    remember(session: SameDaySession, fate: Fate) {
      fates.value = { ...readFates(), [keyOf(session)]: fate }
      keep(NAME, fates.value, undefined, KEPT_DAYS)
    },
    /** Another tab may have deleted the same one. */
    readAgain() {
      fates.value = readFates()
    },
  }
}
