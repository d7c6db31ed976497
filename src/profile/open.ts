import { definePanel } from '@/lib/panels'

export interface ProfileRequest {
  /** Three guided steps in place of the whole form */
  guided?: boolean
  /** Only the threshold */
  dense?: boolean
  /** Where the dialog opens: a field of the form, or `anchor` for best times that wait to be confirmed */
  field?: string
}

export const profilePanel = definePanel<ProfileRequest>('profile', () => import('./ProfileDesk.vue'))
export const openProfile = (request: ProfileRequest = {}) => profilePanel.open(request)
