import { computed, reactive } from 'vue'
import { useToday } from '@/lib/account/clock'
import type { TrainSet, TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { isSame, mergeFields, useUnsavedWork } from '@/lib/form'
import { runnerId } from '@/lib/session'
import type { DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { offerToShare } from '@/sharing/plan/open'
import { invalidateTraining } from '@/training/reading'
import type { ChosenExercise } from '@/training/strength/prescription'
import { toastSaved } from '../saved-toast'
import { editPlan } from '../open'
import { withoutTeamPaces } from '../team-plan/team-paces'
import { useTeamPlan } from '../team-plan/useTeamPlan'
import { emptyGroupFault, isBackfill, newPlanForm, planFormOf, workoutFault } from './plan-form'
import type { ReusableSession, ReuseScope } from './reusable'
import { useEditedWorkout, type TreeEditor } from './useEditedWorkout'
import { useSaving } from './useSaving'

/** A session while it is planned or changed */
export function usePlanEdit(
  plan: TrainSet | null,
  {
    proposalId,
    teamId,
    date,
    slot,
    exercises,
    template,
    treeEditor,
  }: {
    /** Set if `plan` is only a proposal */
    proposalId?: number
    /** Set for a team's session */
    teamId?: number
    /** `date`, `slot`, `exercises` and `template` are for new sessions. */
    date?: DateKey
    slot?: string
    exercises: readonly ChosenExercise[]
    /** Somebody's shared session, which the new one starts from */
    template?: TrainSetDetails
    treeEditor: () => TreeEditor | null
  },
) {
  const today = useToday()
  const form = reactive(plan ? planFormOf(plan) : newPlanForm(date || today.value))
  if (exercises.length) form.activityType = 'STRENGTH'
  const isLate = computed(() => !plan && isBackfill(form.date, today.value))
  const isOwn = computed(() => !teamId && (plan ? plan.ownerId === runnerId.value : !isLate.value))
  const [firstGroup] = plan?.details?.teamPlanGroups?.variants ?? []
  const workout = useEditedWorkout(form, {
    stored: (firstGroup ?? plan)?.details?.trainTask ?? null,
    isNew: !plan,
    isOwn,
    exercises,
    isByCoach: !teamId && Boolean(plan?.details?.planCoach),
  })

  /** The workout on the screen, including edits that haven't reached the model yet */
  function currentTask() {
    const editor = workout.editor.value === 'tree' ? treeEditor() : null
    // If the tree editor isn't mounted, take the workout that it would start with.
    return editor ? editor.getCurrentTask() : workout.task.value
  }

  const team = teamId === undefined ? null : useTeamPlan(teamId, plan, { form, workout, currentTask })

  let taken = template
  if (template) takeOver(template)

  const kind =
    (template && `taken-session:${template.name}`) ||
    (teamId && `team-session:${teamId}`) ||
    (proposalId ? 'proposal' : 'session')
  const unsaved = useUnsavedWork({
    name: [kind, plan?.id ?? 'new', ...exercises.map(({ name }) => name)].join(':'),
    read: () => ({
      form,
      team: team && { form: team.form, activeId: team.activeId.value, begunWith: team.begunWith.value },
      run: withoutTeamPaces(workout.run.value),
      strength: workout.strength.value,
      isQuick: workout.editor.value !== 'tree',
      tree: workout.editor.value === 'tree' ? currentTask() : null,
      isReplaced: workout.isReplaced.value,
    }),
    /**
     * The stored session may have changed since the draft was saved, so both are merged. Sport, groups and workout are
     * only restored together.
     */
    restore(typed, over) {
      const workoutIn = ({ form: { activityType }, team: shared, ...own }: typeof typed) => [
        activityType,
        shared?.activeId,
        shared?.form.groups,
        own,
      ]
      const isWorkoutTyped = !isSame(workoutIn(typed), workoutIn(over))
      const shown = () => JSON.stringify([form, team?.form])
      const stored = shown()
      const { activityType } = isWorkoutTyped ? typed.form : form
      Object.assign(form, mergeFields(typed.form, over.form, form), { activityType })
      if (team && typed.team && over.team) {
        const { groups } = isWorkoutTyped ? typed.team.form : team.form
        Object.assign(team.form, mergeFields(typed.team.form, over.team.form, team.form), { groups })
        if (isWorkoutTyped) team.activeId.value = typed.team.activeId
        // When the session is saved, the draft's changes are merged against `begunWith`, the session as it was when
        // they began. Drafts from earlier builds don't have it.
        if (isWorkoutTyped || shown() !== stored) team.begunWith.value = typed.team.begunWith ?? plan
      }
      if (!isWorkoutTyped) return
      workout.run.value = typed.run
      workout.strength.value = typed.strength
      const { isQuick, tree, isReplaced } = typed
      workout.show({ isQuick, isReplaced, ...(!isQuick && { tree }) })
    },
  })

  const saving = useSaving(plan, {
    form,
    workout,
    team,
    unsaved,
    proposalId,
    teamId,
    slot,
    template: () => taken,
  })
  const { isSaving } = saving

  const isEmptyStrength = () =>
    workout.editor.value === 'strength' && !workout.strength.value.exercises.length
  const faultOf = (task: TrainTaskNode | null) =>
    (workout.lacksAmount.value ? '先选跑多少' : workoutFault(task)) || (team?.fault.value ?? '')
  /** A session that was trained can't be changed any more. One that was missed can still be moved to today or later. */
  const dayFault = computed(() => {
    if (!plan || team || proposalId) return ''
    if (plan.correspondingTrainResultId) return '练过的课不能改'
    return isBackfill(form.date, today.value) ? '先选今天或以后的日期' : ''
  })
  const hint = computed(() => {
    if (isSaving.value) return ''
    if (dayFault.value) return dayFault.value
    if (workout.isLocked.value) return '当前模式不支持编辑重量'
    if (isEmptyStrength()) return '先添加动作'
    if (!form.date) return '先选日期'
    return faultOf(workout.task.value)
  })

  /** Returns whether it was saved; otherwise the dialog stays open. */
  async function save(): Promise<boolean> {
    const task = currentTask()
    if (!task || !form.date || workout.isLocked.value || faultOf(task)) return false
    const saved = await saving.send(task)
    if (!saved) return false
    // Another device may have moved the session meanwhile.
    const days = [plan, saved.data as TrainSet | null].flatMap((session) => session?.date?.slice(0, 10) ?? [])
    void invalidateTraining({ days: [form.date, ...days] })
    const missing = team?.missing().join('、')
    if (missing)
      toast.warning(`任务已更新，但名单刚变过，${missing}不在里面`, {
        action: { label: '看名单', onClick: () => editPlan({ ...plan!, ...(saved.data as TrainSet) }) },
      })
    else if (team) toastSaved(plan ? '任务已更新' : isLate.value ? '任务已补录' : '任务已发布')
    else if (proposalId) toastSaved('已更新')
    else if (!plan) toastSaved(isLate.value ? '历史训练计划已补录' : '训练计划已创建')
    if (team && !plan && !isLate.value) void offerToShare(saved.data as TrainSet)
    return true
  }

  /** Takes over the workout of another session and, unless `scope` is `TASK`, its sport, name and description. */
  function takeOver(details: TrainSetDetails, scope: ReuseScope = 'ALL') {
    if (scope !== 'TASK') {
      const { activityType, conditioningKind, name, description } = planFormOf({ date: form.date, details })
      Object.assign(form, { activityType, conditioningKind, name, description })
    }
    if (details.trainTask) workout.take(details.trainTask)
  }
  function reuse({ plan: other }: ReusableSession, scope: ReuseScope) {
    // The shared session's other fields, such as its drills, don't belong to the new workout.
    taken = undefined
    takeOver(other.details!, scope)
    const strangers = scope === 'ALL' && team ? team.meetAs(other) : 0
    toast.success(strangers ? `已复用（忽略 ${strangers} 位非本队成员）` : '已复用')
  }

  return {
    form,
    workout,
    /** Null for a personal session */
    team,
    isNew: !plan,
    isLate,
    hint,
    /** The hint says that a group in the workout has no steps. */
    isGroupEmpty: computed(() => hint.value !== '' && hint.value === emptyGroupFault(workout.task.value)),
    problem: saving.problem,
    isSaving,
    save,
    reuse,
    mayClose: unsaved.mayClose,
  }
}
