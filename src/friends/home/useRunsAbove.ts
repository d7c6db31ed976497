import { useTimeoutFn } from '@vueuse/core'
import { shallowRef, watch } from 'vue'
import { useIsShown } from '@/lib/shown'
import { useRunInvites, useRunsTogether } from '@/training/together/with-friends'

const LONGEST_WAIT_MS = 2000

/**
 * Which runs stand above the list of friends; undefined while the list has to wait for them. Those that load later stand
 * below it until the runner returns: they would push the list down, and the runner might press another friend.
 */
export function useRunsAbove(isListLoaded: () => boolean) {
  const together = useRunsTogether()
  const invites = useRunInvites()
  const above = shallowRef<{ together: boolean; invites: boolean }>()
  const wait = useTimeoutFn(choose, LONGEST_WAIT_MS, { immediate: false })
  function choose() {
    wait.stop()
    above.value = { together: Boolean(together.data.value), invites: Boolean(invites.data.value) }
  }

  const isAnswered = () => [together, invites].every(({ data, error }) => data.value ?? error.value)
  watch(
    [isListLoaded, isAnswered],
    ([isLoaded, hasAll]) => {
      if (!isLoaded || above.value) return
      if (hasAll) choose()
      else wait.start()
    },
    { immediate: true },
  )
  watch(useIsShown(), (isBack) => isBack && above.value && choose())
  return above
}
