import { shallowRef } from 'vue'
import type { TeamPlan } from './useTeamPlan'

/** Moves members between groups by dragging: bind `from` to what is dragged, and `onto` to each group. */
export function useMemberDrag(assign: TeamPlan['assign']) {
  const held = shallowRef<{ userIds: readonly number[]; onlyFree: boolean } | null>(null)
  /** The group over which members are being dragged */
  const over = shallowRef<string | null>(null)

  function end() {
    held.value = null
    over.value = null
  }

  return {
    over,
    /** `onlyFree` is passed on to `assign`. */
    from: (name: string, userIds: readonly number[], onlyFree = false) => ({
      draggable: true,
      onDragstart({ dataTransfer }: DragEvent) {
        if (!dataTransfer) return
        held.value = { userIds, onlyFree }
        dataTransfer.effectAllowed = 'move'
        dataTransfer.setData('text/plain', name)
      },
      onDragend: end,
    }),
    onto: (groupId: string) => ({
      onDragover(event: DragEvent) {
        if (!held.value) return
        event.preventDefault()
        over.value = groupId
      },
      onDragleave(event: DragEvent) {
        const target = event.currentTarget as Element
        if (!target.contains(event.relatedTarget as Node | null)) over.value = null
      },
      onDrop(event: DragEvent) {
        if (!held.value) return
        event.preventDefault()
        assign(groupId, held.value.userIds, held.value.onlyFree)
        end()
      },
    }),
  }
}
