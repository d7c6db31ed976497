import { definePanel } from '@/lib/panels'

/** Any room can open the runner's training profile. */
export interface ProfileRequest {
  /** Three steps with buttons alone, in place of the whole form */
  guided?: boolean
  /** Only the threshold */
  dense?: boolean
  /** What the runner comes for: a field of the form, or `anchor` for a run that waits to be confirmed */
  field?: string
}

export const profilePanel = definePanel<ProfileRequest>('profile', () => import('./ProfileDesk.vue'))
export const openProfile = (request: ProfileRequest = {}) => profilePanel.open(request)
