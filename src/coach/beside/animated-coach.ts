import { shallowRef } from 'vue'
import type CoachPipo from '@/ui/coach/CoachPipo.vue'

/**
 * The animated coach. He is only loaded when the runner first touches the page, so that he doesn't delay it; until then
 * there is a still drawing. Once loaded he stays animated, however often the panel replaces him.
 */
export const animatedCoach = shallowRef<typeof CoachPipo>()

export async function loadAnimatedCoach() {
  const parts = [import('@/ui/coach/CoachPipo.vue'), import('@/ui/coach/drawings')] as const
  const [{ default: pipo }] = await Promise.all(parts)
  animatedCoach.value = pipo
}
