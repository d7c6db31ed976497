import { computed } from 'vue'
import { isRecord } from '@/lib/checks'
import { runnerId } from '@/lib/session'
import { useStored } from '@/lib/storage'
import { pairKey } from './claims'

/** As far back as the calendar reaches */
const KEPT_MS = 92 * 86_400_000

/**
 * When the runner took a run from its session. Service and calendar then hold a run without a link like any other, so it
 * is remembered here, or the two would come together again by themselves.
 */
const parted = useStored<Readonly<Record<string, number>>>(
  () => `klvr.calendar.parted.v1:${runnerId.value}` as const,
  (stored) => {
    const pairs = Object.entries(isRecord(stored) ? stored : {})
    return Object.fromEntries(
      pairs.filter((pair): pair is [string, number] => Date.now() - Number(pair[1]) < KEPT_MS),
    )
  },
)

export const unlinkedPairs = computed(() => new Set(Object.keys(parted.value)))

export function rememberUnlinked(activityId: number, planId: number) {
  parted.value = { ...parted.value, [pairKey(activityId, planId)]: Date.now() }
}
