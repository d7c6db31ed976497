import { computed } from 'vue'
import { growthApi, growthKeys } from '@/lib/api/growth'
import { useRead } from '@/lib/requests/read'

/** The runner's own growth. With `anew` it is always read again, even if it is cached. */
export function useGrowth({ anew = false } = {}) {
  const snapshot = useRead(growthKeys.me, growthApi.me, { alwaysRefetch: anew })
  const progress = useRead(growthKeys.tasks, growthApi.tasks, { alwaysRefetch: anew })
  return {
    growth: snapshot.data,
    /** False while `growth` may still be a cached answer */
    isFresh: computed(() => snapshot.isFetchedAfterMount.value && !snapshot.error.value),
    tasks: progress.data,
    error: snapshot.error,
    tasksError: progress.error,
    refetch: () => Promise.all([snapshot.refetch(), progress.refetch()]),
  }
}
