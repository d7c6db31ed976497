import { shallowRef } from 'vue'
import type { TeamPlan } from './useTeamPlan'

/** Members go from one group to another under the pointer; `from` and `onto` are bound to what is dragged and where to. */
export function useMemberDrag(assign: TeamPlan['assign']) {
  const held = shallowRef<{ userIds: readonly number[]; onlyFree: boolean } | null>(null)
  /** The group that the pointer is over */
  const over = shallowRef<string | null>(null)

  function end() {
    held.value = null
    over.value = null
  }

  return {
    over,
    /** Many at once are only those who have no group yet. */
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
        const place = event.currentTarget as Element
        if (!place.contains(event.relatedTarget as Node | null)) over.value = null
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
