import { shallowRef } from 'vue'
import { isActivityEntry, type PlanEntry, type TrainingEntry } from '@/training/entries/entries'
import { dropRejection, isPlanEntry } from './pairing'

/** The drag data of this type is the entry's id. */
const ENTRY_DRAG_TYPE = 'application/x-klvr-feed-item'

/** An activity is linked with a plan by dragging one of them onto the other. Bind the listeners to the list. */
export function useEntryDrag(
  entryAt: (target: EventTarget | null) => TrainingEntry | undefined,
  pair: (plan: PlanEntry, activityId: number) => void,
) {
  const dragged = shallowRef<TrainingEntry | null>(null)
  /** The entry of the other kind under the pointer, and why the dragged one can't be dropped on it; empty if it can */
  const over = shallowRef<{ entry: TrainingEntry; rejection: string } | null>(null)

  function end() {
    dragged.value = null
    over.value = null
  }

  function onDragStart(event: DragEvent) {
    const entry = entryAt(event.target)
    if (!entry || !event.dataTransfer) return
    dragged.value = entry
    event.dataTransfer.effectAllowed = 'link'
    event.dataTransfer.setData(ENTRY_DRAG_TYPE, String(entry.id))
    event.dataTransfer.setData('text/plain', entry.name)
  }

  function onDragOver(event: DragEvent) {
    const target = entryAt(event.target)
    if (target !== over.value?.entry) {
      const rejection = dragged.value && target ? dropRejection(dragged.value, target) : null
      over.value = target && rejection !== null ? { entry: target, rejection } : null
    }
    if (over.value?.rejection !== '') return
    event.preventDefault()
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'link'
  }

  function onDragLeave(event: DragEvent) {
    const list = event.currentTarget as Element
    if (!list.contains(event.relatedTarget as Node | null)) over.value = null
  }

  function onDrop(event: DragEvent) {
    const source = dragged.value
    const target = over.value?.rejection === '' ? over.value.entry : null
    end()
    if (!source || !target) return
    event.preventDefault()
    const plan = [source, target].find(isPlanEntry)
    const activity = [source, target].find(isActivityEntry)
    if (plan && activity) pair(plan, activity.id)
  }

  return { over, onDragStart, onDragOver, onDragLeave, onDrop, onDragEnd: end }
}
