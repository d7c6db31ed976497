import { shallowRef } from 'vue'
import type CoachPipo from '@/ui/coach/CoachPipo.vue'

/**
 * The animated coach. He is only loaded after the runner's first press, so that he doesn't delay the page; until he is
 * there, a still drawing takes his place.
 */
export const animatedCoach = shallowRef<typeof CoachPipo>()

export async function loadAnimatedCoach() {
  const parts = [import('@/ui/coach/CoachPipo.vue'), import('@/ui/coach/drawings')] as const
  const [{ default: pipo }] = await Promise.all(parts)
  animatedCoach.value = pipo
}
