import { shallowRef } from 'vue'
import { onAccountChange } from '@/lib/session'

/** Any room opens the runner's training profile; the frame shows it. */
interface ProfileRequest {
  /** Three steps with buttons alone, in place of the whole form */
  guided?: boolean
  /** Only the threshold */
  dense?: boolean
  /** What the runner comes for: a field of the form, or `anchor` for a run that waits to be confirmed */
  field?: string
}

/** A new object each time */
export const profileRequest = shallowRef<ProfileRequest | null>(null)
onAccountChange(() => {
  profileRequest.value = null
})

export const openProfile = (request: ProfileRequest = {}) => {
  profileRequest.value = { ...request }
}
