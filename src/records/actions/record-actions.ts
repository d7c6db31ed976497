import { computed, inject, provide, type InjectionKey } from 'vue'
import type { TrainSet } from '@/lib/api/records'
import type { DateKey } from '@/lib/time'
import { isUnderReview } from '@/lib/host/review'
import { openPage } from '@/lib/navigation'
import { isActivityEntry, type ActivityEntry, type TrainingEntry } from '@/training/entries/entries'
import { dialogSubject } from './dialog-subject'
import { useEntryDrag } from './drag'
import { createMergeSelection } from './merge-selection'
import { createPlanSelection } from './plan-selection'
import { useRecordChanges, type PlanRef } from './record-changes'
import { focusRow, moveLostFocus, recordKey, recordKeyAt, swipedKeyAt, trayWidth } from './rows'
import { useRowSwipe } from './swipe'

interface TrainingOnPage {
  entries: () => readonly TrainingEntry[]
  /** The entries among which plans can be chosen for deletion */
  shown: () => readonly TrainingEntry[]
  /** All loaded plans, even those without an entry of their own */
  plans: () => readonly TrainSet[]
  thisMonday: () => DateKey
}

/** What a runner can do with entries, and the dialogs, selections and gestures that this needs. */
function createRecordActions({ entries, shown, plans, thisMonday }: TrainingOnPage) {
  const planOf = ({ id, source }: PlanRef) =>
    plans().find((plan) => plan.id === id && (plan.teamId != null) === (source === 'team'))
  const { merge, deletePlans, ...changes } = useRecordChanges(entries, planOf)

  // ---- What is open ----

  /** The activity for which the runner is choosing a plan */
  const pairing = dialogSubject<ActivityEntry>()
  /** The plan whose details are shown */
  const openedPlan = dialogSubject<{ plan: TrainSet; source: PlanRef['source'] }>()

  function openPlan(link: PlanRef) {
    const plan = planOf(link)
    if (plan) openedPlan.show({ plan, source: link.source })
  }
  let openedRow = ''
  function open(entry: TrainingEntry) {
    if (isActivityEntry(entry)) {
      openedRow = recordKey(entry)
      return openPage('activity', { id: entry.id, known: entry.raw })
    }
    const plan = entry.raw ?? entry.rawTeam
    if (plan) openedPlan.show({ plan, source: entry.source })
  }

  /** When the runner returns from an activity's page, the focus returns to that activity's row. */
  function returnToRow() {
    const row = openedRow
    openedRow = ''
    if (row) moveLostFocus(() => focusRow(row, { preventScroll: true }))
  }

  // ---- Several at once: activities to merge, or plans to delete ----

  const mergeSelection = createMergeSelection()
  const planSelection = createPlanSelection(shown, thisMonday)
  const isSelecting = computed(() => mergeSelection.isActive.value || planSelection.isActive.value)
  function cancelSelection() {
    mergeSelection.cancel()
    planSelection.cancel()
  }

  // ---- Dragging and swiping ----

  const entryByKey = computed(() => new Map(entries().map((entry) => [recordKey(entry), entry])))
  const drag = useEntryDrag((target) => entryByKey.value.get(recordKeyAt(target) ?? ''), changes.pairWith)
  const swipe = useRowSwipe((target) => (isSelecting.value ? undefined : swipedKeyAt(target)), trayWidth)

  return {
    /** Reviewers can't change records. */
    isReadOnly: isUnderReview(),
    ...changes,
    open,
    returnToRow,
    openPlan,
    openedPlan,
    pairing,
    pair: pairing.show,

    mergeSelection,
    planSelection,
    isSelecting,
    cancelSelection,
    startMerge(first: ActivityEntry) {
      planSelection.cancel()
      mergeSelection.start(first)
    },
    async mergeChosen() {
      if (await merge(mergeSelection.chosen.value)) mergeSelection.cancel()
    },
    startPlanSelection() {
      mergeSelection.cancel()
      planSelection.start()
    },
    async deleteChosenPlans() {
      if (await deletePlans(planSelection.chosenIds.value)) planSelection.cancel()
    },

    drag,
    swipe,
  }
}

export type RecordActions = ReturnType<typeof createRecordActions>
const key: InjectionKey<RecordActions> = Symbol('record-actions')

export function provideRecordActions(training: TrainingOnPage): RecordActions {
  const actions = createRecordActions(training)
  provide(key, actions)
  return actions
}

/** For components within `RecordActions`. */
export const useRecordActions = (): RecordActions => inject(key)!
