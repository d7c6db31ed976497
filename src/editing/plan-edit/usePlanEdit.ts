import { isAxiosError } from 'axios'
import { computed, reactive, ref } from 'vue'
import { useToday } from '@/lib/account/clock'
import type { TrainSet } from '@/lib/api/records'
import { scheduleApi } from '@/lib/api/schedule'
import { useWrite } from '@/lib/api/write'
import { runnerId } from '@/lib/session'
import type { DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { trainingChanged } from '@/training/reading'
import { createCloseGuard } from '@/lib/close-guard'
import { changedTrainSet, isBackfill, newPlanForm, newTrainSet, planFormOf, workoutFault } from './plan-form'
import type { ReusableSession, ReuseScope } from './reusable'
import { useEditedWorkout, type TreeEditor } from './useEditedWorkout'

const EDIT_TEXTS = {
  'strength-prescription-edit-version-required': '含计划重量，请刷新课表后再编辑',
  '*': '更新失败',
}

/** One session while it is written: a new one, or a plan that is changed. */
export function usePlanEdit(
  plan: TrainSet | null,
  defaultDate: DateKey | undefined,
  treeEditor: () => TreeEditor | null,
) {
  const today = useToday()
  const form = reactive(plan ? planFormOf(plan) : newPlanForm(defaultDate || today.value))
  const isLate = computed(() => !plan && isBackfill(form.date, today.value))
  const isOwn = computed(() => (plan ? plan.ownerId === runnerId.value : !isLate.value))
  const workout = useEditedWorkout(form, {
    stored: plan?.details?.trainTask ?? null,
    isNew: !plan,
    isOwn,
  })

  // ---- Saving ----

  /** The answer to a new strength session was lost: nobody knows whether it stands, and it must not stand twice. */
  const isUnconfirmed = ref(false)
  const creation = useWrite(scheduleApi.createTrainSet, {
    failed: '创建失败，请重试',
    texts: { '*': '创建失败' },
    quiet: true,
    onFailed(failure) {
      const isLost = isAxiosError(failure) && (failure.response?.status ?? 500) >= 500
      if (!isLost || !workout.isPrescription.value) return
      isUnconfirmed.value = true
      creation.problem.value = '保存未确认，请刷新课表确认'
    },
  })
  const change = useWrite(scheduleApi.updateTrainSet, {
    failed: '更新失败，请重试',
    texts: EDIT_TEXTS,
    quiet: true,
  })
  const isSaving = computed(() => creation.isSending.value || change.isSending.value)

  /** What stands on the screen, also in the middle of an edit */
  const currentTask = () =>
    workout.editor.value === 'tree' ? (treeEditor()?.getCurrentTask() ?? null) : workout.task.value

  const hint = computed(() => {
    if (isSaving.value) return ''
    if (isUnconfirmed.value) return '保存未确认，请刷新课表查看'
    if (workout.isLocked.value) return '当前模式不支持编辑重量'
    if (workout.isPrescription.value && !workout.strength.value.exercises.length) return '先添加动作'
    return form.date ? workoutFault(workout.task.value) : '先选日期'
  })

  /** Answers the saved session, or null when it stays open. */
  async function save(): Promise<TrainSet | null> {
    const task = currentTask()
    if (!task || !form.date || isUnconfirmed.value || workout.isLocked.value || workoutFault(task))
      return null
    const edited = { form, task, suggestedName: workout.quickResult.value?.suggestedName }
    const answer = plan
      ? await change.write(
          plan.id,
          changedTrainSet(plan, edited, workout.isPrescription.value),
          runnerId.value,
        )
      : await creation.write(newTrainSet(edited, runnerId.value ?? 0), runnerId.value)
    if (!answer) return null
    void trainingChanged({ days: [form.date, ...(plan ? [plan.date.slice(0, 10)] : [])] })
    if (!plan) toast.success(isLate.value ? '历史训练计划已补录' : '训练计划已创建')
    return answer.data
  }

  /** Takes over the workout of another session, and with it what it is called. */
  function reuse({ plan: other }: ReusableSession, scope: ReuseScope) {
    if (scope !== 'TASK') {
      const { activityType, name, description } = planFormOf(other)
      Object.assign(form, { activityType, name, description })
    }
    workout.take(other.details!.trainTask!)
    toast.success('已复用')
  }

  // ---- Leaving ----

  const snapshot = () => {
    const { run, strength, editor } = workout
    return JSON.stringify([
      form,
      run.value,
      strength.value,
      editor.value,
      currentTask() ?? workout.tree.value,
    ])
  }
  const untouched = snapshot()
  const mayClose = createCloseGuard(
    () => !isSaving.value && snapshot() !== untouched,
    () => plan,
  )

  return {
    form,
    workout,
    isNew: !plan,
    isLate,
    hint,
    problem: computed(() => creation.problem.value || change.problem.value),
    isSaving,
    save,
    reuse,
    mayClose,
  }
}

export type PlanEdit = ReturnType<typeof usePlanEdit>
