import { shallowRef } from 'vue'
import { onAccountChange } from '@/lib/session'

/** Any room opens what concerns the runner's body; the frame shows it. */
export type BodyRequest =
  | { what: 'status' | 'checkin' | 'sharing' }
  | { what: 'injuries'; injuryId?: number; startNew?: boolean }

/** A new object each time */
export const bodyRequest = shallowRef<BodyRequest | null>(null)
onAccountChange(() => {
  bodyRequest.value = null
})

const open = (request: BodyRequest) => {
  bodyRequest.value = request
}
export const openBodyStatus = () => open({ what: 'status' })
export const openCheckin = () => open({ what: 'checkin' })
export const openBodySharing = () => open({ what: 'sharing' })
/** The whole book, one injury, or a new one */
export const openInjuries = (request: { injuryId?: number; startNew?: boolean } = {}) =>
  open({ what: 'injuries', ...request })
