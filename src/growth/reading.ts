import { growthApi, growthKeys } from '@/lib/api/growth'
import { useRead } from '@/lib/requests/read'

/** The runner's own growth. Each opening of its page asks anew. */
export function useGrowth({ anew = false } = {}) {
  const snapshot = useRead(growthKeys.me, growthApi.me, { alwaysRefetch: anew })
  const progress = useRead(growthKeys.tasks, growthApi.tasks, { alwaysRefetch: anew })
  return {
    growth: snapshot.data,
    /** What is shown isn't from the last opening. */
    isFresh: snapshot.isFetchedAfterMount,
    tasks: progress.data,
    error: snapshot.error,
    tasksError: progress.error,
    refetch: () => Promise.all([snapshot.refetch(), progress.refetch()]),
  }
}
