import { definePanel } from '@/lib/panels'

/** Which dialog about the runner's body to open */
export type BodyRequest =
  | { what: 'status' | 'checkin' | 'sharing' }
  | { what: 'injuries'; injuryId?: number; startNew?: boolean }

export const bodyPanel = definePanel<BodyRequest>('body', () => import('./BodyDesk.vue'))
const { open } = bodyPanel

export const openBodyStatus = () => open({ what: 'status' })
export const openCheckin = () => open({ what: 'checkin' })
export const openBodySharing = () => open({ what: 'sharing' })
/** Opens all injuries, one of them, or the form for a new one. */
export const openInjuries = (request: { injuryId?: number; startNew?: boolean } = {}) =>
  open({ what: 'injuries', ...request })
