import { computed } from 'vue'
import { isRecord } from '@/lib/checks'
import { runnerId } from '@/lib/session'
import { useStored } from '@/lib/storage'
import { pairKey } from './claims'

/** A little longer than the calendar reaches back */
const KEPT_MS = 92 * 86_400_000

/**
 * When the runner unlinked each run from its session. Without this record the calendar would match the two again,
 * because the service doesn't say which pairs were unlinked.
 */
const unlinkedAt = useStored<Readonly<Record<string, number>>>(
  () => `klvr.calendar.parted.v1:${runnerId.value}` as const,
  (stored) => {
    const pairs = Object.entries(isRecord(stored) ? stored : {})
    return Object.fromEntries(
      pairs.filter((pair): pair is [string, number] => Date.now() - Number(pair[1]) < KEPT_MS),
    )
  },
)

export const unlinkedPairs = computed(() => new Set(Object.keys(unlinkedAt.value)))

export function rememberUnlinked(activityId: number, planId: number) {
  unlinkedAt.value = { ...unlinkedAt.value, [pairKey(activityId, planId)]: Date.now() }
}
