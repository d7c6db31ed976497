import { ref, watch } from 'vue'
import type { PartnerBinding } from '@/lib/api/devices'
import { toast } from '@/lib/toast'
import { createRunCounter } from './arrivals'

/** Counts the new activities while a service syncs in the background, and reports the result at the end. */
export function useSyncedRuns(name: string, binding: () => PartnerBinding | undefined) {
  const arrived = ref(0)
  let look = createRunCounter()

  async function count() {
    arrived.value = await look().catch(() => arrived.value)
  }
  async function reportEnd() {
    await count()
    look = createRunCounter()
    toast.success(`${name} 同步完成，${arrived.value ? `已导入 ${arrived.value} 条新活动` : '没有新活动'}`)
    arrived.value = 0
  }

  watch(
    binding,
    (now, before) => {
      if (now?.syncing) void count()
      else if (before?.syncing && now?.bound) void reportEnd()
    },
    { immediate: true },
  )
  return arrived
}
