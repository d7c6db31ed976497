/*
 * Keeps the ids of the plans chosen for deletion, and whether the runner is choosing at all.
 * Starting and cancelling both empty the choice, so no ids carry over from one round to the next.
 * Nothing is deleted here: the caller reads `chosenIds` and cancels once the deletion has
 * succeeded.
 */
import { computed, readonly, ref, shallowRef } from 'vue'
import {
  addToBatchSelection,
  isBatchSelectablePlan,
  selectablePlanIds,
  weekSelectablePlanIds,
} from '@/training/changing/batch-selection'
import type { DateKey } from '@/lib/time'
import type { PlanEntry, TrainingEntry } from '@/training/entries/entries'

/** The planned sessions that the runner is about to delete together. */
export function createPlanSelection(shown: () => readonly TrainingEntry[], thisMonday: () => DateKey) {
  const isActive = ref(false)
  // A shallow ref notices only a new value, so each change assigns an array instead of altering
  // this one.
  const chosenIds = shallowRef<readonly number[]>([])
  // A matching id isn't enough: the plan must also be one that can be selected.
  const isChosen = (plan: PlanEntry) => isBatchSelectablePlan(plan) && chosenIds.value.includes(plan.id)

  function add(ids: readonly number[]) {
    chosenIds.value = addToBatchSelection(chosenIds.value, ids)
  }
  function clear() {
    chosenIds.value = []
  }

  return {
    isActive: readonly(isActive),
    chosenIds,
    /** All plans in the list that can be chosen; `weekIds` are those of this week. */
    listIds: computed(() => selectablePlanIds(shown())),
    weekIds: computed(() => weekSelectablePlanIds(shown(), thisMonday())),
    isChosen,
    add,
    clear,
    start() {
      clear()
      isActive.value = true
    },
    toggle(plan: PlanEntry) {
      if (isChosen(plan)) chosenIds.value = chosenIds.value.filter((id) => id !== plan.id)
      else if (isBatchSelectablePlan(plan)) add([plan.id])
    },
    cancel() {
      clear()
      isActive.value = false
    },
  }
}
