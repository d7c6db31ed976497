import { shallowRef } from 'vue'
import type CoachPipo from '@/ui/coach/CoachPipo.vue'

/**
 * He begins to move once the runner is at it: until then the drawing would only make the page later. From then on he
 * lives, however often his panel takes his place.
 */
export const living = shallowRef<typeof CoachPipo>()

export async function comeAlive() {
  const parts = [import('@/ui/coach/CoachPipo.vue'), import('@/ui/coach/drawings')] as const
  const [{ default: pipo }] = await Promise.all(parts)
  living.value = pipo
}
