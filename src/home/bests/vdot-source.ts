import { shallowRef } from 'vue'
import { onAccountChange } from '@/lib/session'

/** The distance that the runner wants the ability taken from; null takes the strongest time. */
export const preferredDistance = shallowRef<number | null>(null)
onAccountChange(() => {
  preferredDistance.value = null
})

export const revealVdotCard = () =>
  document.querySelector('[data-home-vdot]')?.scrollIntoView({ behavior: 'smooth' })
