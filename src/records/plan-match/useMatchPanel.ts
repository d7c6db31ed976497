/*
 * Gathers what a panel needs while the runner decides on a match: the run with a text for its
 * structure, the step on display, and the decisions. The run is the record that the page hands
 * over if it fits, or else one that is read here. Values derive from the `match` getter, so
 * another match takes effect without a new call.
 */
import { computed, nextTick, ref, useTemplateRef, watch } from 'vue'
import type { ActivityPlanMatch } from '@/lib/api/plan-match'
import type { TrainResultItem } from '@/lib/api/records'
import { useConfirmDialog } from '@/lib/confirm'
import { useActivity } from '@/training/reading'
import { matchState } from './state'
import { structureText } from './texts'
import { useMatchDecision } from './useMatchDecision'

/** A match while the runner decides on it: its run, the step that is shown, and the possible decisions. */
export function useMatchPanel(
  match: () => ActivityPlanMatch,
  /** The activity's own record, if the page has it */
  given: () => TrainResultItem | null = () => null,
) {
  // A record fits only if it is this match's run and has a `segmentation` key, whatever its value.
  const known = computed(() => {
    const record = given()?.trainResult
    return record?.id === match().activityId && 'segmentation' in record ? given() : null
  })
  const { data: loaded, isError } = useActivity(() => (known.value ? null : match().activityId))
  const activity = computed(() => known.value ?? loaded.value ?? null)
  const isLoading = computed(() => !activity.value && !isError.value)
  const structure = computed(() => {
    if (isLoading.value) return '识别中…'
    if (!activity.value) return '结构读取失败'
    return structureText(activity.value) || '未识别结构'
  })

  const { decide, isBusy, errorText, forgetError } = useMatchDecision(match)

  /** The error text is scrolled into view, because on small screens it may appear further down. */
  const alert = useTemplateRef<HTMLElement>('alert')
  watch(alert, (shown) => shown?.scrollIntoView({ block: 'nearest' }))

  const stage = ref<'summary' | 'select' | 'change'>('summary')
  const stageTitle = useTemplateRef<HTMLElement>('stageTitle')
  async function show(next: typeof stage.value) {
    stage.value = next
    forgetError()
    // The title of the new step has to be rendered before it can take the focus.
    await nextTick()
    stageTitle.value?.focus()
  }
  // Joined to a string, because a fresh array would count as a change even with the same revision.
  watch(
    () => [match().activityId, match().revision].join(),
    () => {
      stage.value = 'summary'
    },
  )

  const { confirm } = useConfirmDialog()
  async function standAlone() {
    const { activityId, revision } = match()
    const confirmed = await confirm({
      title: '标记为额外训练？',
      description: '将独立保留，原计划仍留存。',
      confirmText: '确认',
    })
    // The match may change while the dialog is open; the answer was then about another one and is
    // dropped.
    if (confirmed && match().activityId === activityId && match().revision === revision)
      await decide('UNPLANNED')
  }

  return {
    activity,
    isLoading,
    structure,
    state: computed(() => matchState(match())),
    stage,
    show,
    decide,
    standAlone,
    isBusy,
    errorText,
  }
}
