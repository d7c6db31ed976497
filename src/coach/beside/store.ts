import { createGlobalState } from '@vueuse/core'
import { computed, reactive, ref } from 'vue'
import { isRecord } from '@/lib/checks'
import { onAccountChange } from '@/lib/session'
import { useStored } from '@/lib/storage'
import type { Point } from './geometry'

function pointOf(stored: unknown): Point | null {
  if (!isRecord(stored)) return null
  const { x, y } = stored
  return Number.isFinite(x) && Number.isFinite(y) ? { x: x as number, y: y as number } : null
}
const flag = (stored: unknown) => (stored === 1 ? 1 : 0)

/** The state of the coach who accompanies the runner from page to page */
export const useAiFloatingStore = createGlobalState(() => {
  const chatId = ref<number | null>(null)
  const collapsed = ref(true)
  const position = useStored('klvr.ai-floating-ball.position', pointOf)
  const freeFlag = useStored('klvr.ai-floating-ball.hovering', flag)
  const patrolFlag = useStored('klvr.ai-floating-ball.patrol', flag)

  function dismiss() {
    chatId.value = null
    collapsed.value = true
  }
  onAccountChange(dismiss)

  return reactive({
    chatId,
    collapsed,
    /** Where the runner has put his centre; null until they have moved him */
    position,
    /** Whether he floats at `position` instead of resting at an edge */
    hovering: computed(() => position.value !== null && freeFlag.value === 1),
    patrolEnabled: computed({
      get: () => patrolFlag.value === 1,
      set: (isOn) => {
        patrolFlag.value = isOn ? 1 : 0
      },
    }),
    dismiss,
    put(point: Point, { hovers }: { hovers: boolean }) {
      position.value = point
      freeFlag.value = hovers ? 1 : 0
    },
  })
})
