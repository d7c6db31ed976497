import { computed, reactive } from 'vue'
import { useToday } from '@/lib/account/clock'
import { resolveErrorText } from '@/lib/requests/errors'
import { planProposalApi } from '@/lib/api/generated-plans'
import type { TrainSet, TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { scheduleApi } from '@/lib/api/schedule'
import { teamScheduleApi, type WrittenTeamPlan } from '@/lib/api/team-schedule'
import { useWrite } from '@/lib/requests/write'
import { useUnsaved } from '@/lib/form'
import { runnerId } from '@/lib/session'
import type { DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { offerToShare } from '@/sharing/plan/open'
import { SCHEDULE_ERROR_TEXTS } from '@/training/changing/schedule-errors'
import { trainingChanged } from '@/training/reading'
import type { ChosenExercise } from '@/training/strength/prescription'
import { sayWritten } from '../notice'
import { withoutTeamPaces } from '../team-plan/team-paces'
import { useTeamPlan } from '../team-plan/useTeamPlan'
import { overLatest, takeUpSent } from './latest'
import { changedTrainSet, isBackfill, newPlanForm, newTrainSet, planFormOf, workoutFault } from './plan-form'
import type { ReusableSession, ReuseScope } from './reusable'
import { useEditedWorkout, type TreeEditor } from './useEditedWorkout'

/** Whatever the service has against it, in its own words */
const CREATION_TEXTS = { ...SCHEDULE_ERROR_TEXTS, '*': '创建失败' }
const EDIT_TEXTS = {
  ...SCHEDULE_ERROR_TEXTS,
  'strength-prescription-edit-version-required': '含计划重量，请刷新课表后再编辑',
  '*': '更新失败',
}

/** One session while it is written: a new one, or a plan that is changed. */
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
    /** The plan is only proposed yet. */
    proposalId?: number
    /** The team that runs it together */
    teamId?: number
    /** Of a new session, as what follows */
    date?: DateKey
    slot?: string
    exercises: readonly ChosenExercise[]
    /** What somebody else trains, taken over */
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
  })

  /** What stands on the screen, also in the middle of an edit */
  function currentTask() {
    const editor = workout.editor.value === 'tree' ? treeEditor() : null
    // Until the editor is there, it is what that will begin with.
    return editor ? editor.getCurrentTask() : workout.task.value
  }

  const team = teamId === undefined ? null : useTeamPlan(teamId, plan, { form, workout, currentTask })

  if (template) takeOver(template)

  const kind =
    (template && `taken-session:${template.name}`) ||
    (teamId && `team-session:${teamId}`) ||
    (proposalId ? 'proposal' : 'session')
  const unsaved = useUnsaved({
    name: [kind, plan?.id ?? 'new', ...exercises.map(({ name }) => name)].join(':'),
    read: () => ({
      form,
      team: team && { form: team.form, activeId: team.activeId.value },
      run: withoutTeamPaces(workout.run.value),
      strength: workout.strength.value,
      isQuick: workout.editor.value !== 'tree',
      tree: workout.editor.value === 'tree' ? currentTask() : null,
    }),
    restore(typed) {
      Object.assign(form, typed.form)
      if (team && typed.team) {
        Object.assign(team.form, typed.team.form)
        team.activeId.value = typed.team.activeId
      }
      workout.run.value = typed.run
      workout.strength.value = typed.strength
      workout.show(typed.isQuick ? { isQuick: true } : { isQuick: false, tree: typed.tree })
    },
  })

  // ---- Saving ----

  const creation = useWrite(scheduleApi.createTrainSet, {
    failed: '创建失败，请重试',
    texts: CREATION_TEXTS,
    quiet: true,
    needsRecord: true,
    form: unsaved,
    findLost: takeUpSent,
  })
  const change = useWrite(scheduleApi.updateTrainSet, {
    failed: '更新失败，请重试',
    texts: EDIT_TEXTS,
    quiet: true,
    needsRecord: true,
    form: unsaved,
  })
  const revision = useWrite(planProposalApi.update, {
    failed: '更新失败，请重试',
    texts: { '*': '更新失败' },
    quiet: true,
    form: unsaved,
  })
  const publication = useWrite(teamScheduleApi.createTeamTrainSet, {
    failed: '发布失败',
    quiet: true,
    needsRecord: true,
    form: unsaved,
    findLost: async ([sent]) => team!.findSent(sent),
  })
  const teamChange = useWrite(teamScheduleApi.updateTeamTrainSet, {
    failed: '更新失败',
    quiet: true,
    needsRecord: true,
    form: unsaved,
    overLatest: async (id: number, edited: WrittenTeamPlan): Promise<[number, WrittenTeamPlan]> => [
      id,
      await team!.overLatest(edited),
    ],
  })
  const writes = [creation, change, revision, publication, teamChange]
  const isSaving = computed(() => writes.some(({ isSending }) => isSending.value))

  const isEmptyStrength = () =>
    workout.editor.value === 'strength' && !workout.strength.value.exercises.length
  const hint = computed(() => {
    if (isSaving.value) return ''
    if (workout.isLocked.value) return '当前模式不支持编辑重量'
    if (isEmptyStrength()) return '先添加动作'
    if (!form.date) return '先选日期'
    return workoutFault(workout.task.value) || (team?.fault.value ?? '')
  })

  const saveNew = (task: TrainTaskNode) => {
    const suggestedName = workout.quickResult.value?.suggestedName
    return creation.write(newTrainSet({ form, task, suggestedName, slot }, runnerId.value!), runnerId.value)
  }
  async function saveOver(opened: TrainSet, task: TrainTaskNode) {
    const merged = await overLatest(opened, { form, task }).catch((failure: unknown) => {
      change.problem.value = resolveErrorText(failure, '更新失败，请重试', EDIT_TEXTS)
      return null
    })
    if (!merged) return null
    const changed = changedTrainSet(merged.plan, merged, workout.isPrescription.value)
    return change.write(opened.id, changed, runnerId.value)
  }

  const propose = (proposed: TrainSet, task: TrainTaskNode) =>
    revision.write(proposed.id, changedTrainSet(proposed, { form, task }, false).details!)

  const saveForTeam = (task: TrainTaskNode) => {
    const suggestedName = workout.quickResult.value?.suggestedName
    if (plan) return teamChange.write(plan.id, team!.written(changedTrainSet(plan, { form, task }, false)))
    const session = newTrainSet({ form, task, suggestedName }, runnerId.value!)
    return publication.write({ ...team!.written(session), teamId })
  }

  /** Answers whether it was saved; else it stays open. */
  async function save(): Promise<boolean> {
    const task = currentTask()
    if (!task || !form.date || workout.isLocked.value || workoutFault(task)) return false
    const saveChanged = proposalId ? propose : saveOver
    if (team?.fault.value) return false
    const saving = team ? saveForTeam(task) : plan ? saveChanged(plan, task) : saveNew(task)
    const saved = await saving
    if (!saved) return false
    void trainingChanged({ days: [form.date, ...(plan ? [plan.date.slice(0, 10)] : [])] })
    if (team) sayWritten(plan ? '任务已更新' : isLate.value ? '任务已补录' : '任务已发布')
    else if (proposalId) sayWritten('已更新')
    else if (!plan) sayWritten(isLate.value ? '历史训练计划已补录' : '训练计划已创建')
    if (team && !plan && !isLate.value) void offerToShare(saved.data as TrainSet)
    return true
  }

  /** The workout of another session, and with it what it is called */
  function takeOver(details: TrainSetDetails, scope: ReuseScope = 'ALL') {
    if (scope !== 'TASK') {
      const { activityType, conditioningKind, name, description } = planFormOf({ date: form.date, details })
      Object.assign(form, { activityType, conditioningKind, name, description })
    }
    if (details.trainTask) workout.take(details.trainTask)
  }
  function reuse({ plan: other }: ReusableSession, scope: ReuseScope) {
    takeOver(other.details!, scope)
    const strangers = scope === 'ALL' && team ? team.meetAs(other) : 0
    toast.success(strangers ? `已复用（忽略 ${strangers} 位非本队成员）` : '已复用')
  }

  return {
    form,
    workout,
    /** Null for one's own session */
    team,
    isNew: !plan,
    isLate,
    hint,
    problem: computed(() => writes.find(({ problem }) => problem.value)?.problem.value ?? ''),
    isSaving,
    save,
    reuse,
    mayClose: unsaved.mayClose,
  }
}
