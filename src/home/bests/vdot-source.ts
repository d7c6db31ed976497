import { shallowRef } from 'vue'
import { onAccountChange } from '@/lib/session'

/** The distance that the runner wants the ability taken from; null takes the strongest time. */
export const preferredDistance = shallowRef<number | null>(null)
onAccountChange(() => {
  preferredDistance.value = null
})

/** Tells what that ability is worth; null where no page shows it */
export const vdotCard = shallowRef<HTMLElement | null>(null)
export const revealVdotCard = () => vdotCard.value?.scrollIntoView({ behavior: 'smooth' })
