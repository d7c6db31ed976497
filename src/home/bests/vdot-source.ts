import { shallowRef } from 'vue'
import { onAccountChange } from '@/lib/session'

/** The distance from whose time the ability is calculated; null for the strongest time */
export const vdotSourceDistance = shallowRef<number | null>(null)
onAccountChange(() => {
  vdotSourceDistance.value = null
})

/** The card that shows the ability; null unless a visible page has one */
export const vdotCard = shallowRef<HTMLElement | null>(null)
export const revealVdotCard = () => vdotCard.value?.scrollIntoView({ behavior: 'smooth' })
