/*
 * Sends the edited session to the service through one of five writes, chosen by whether there is a
 * team, an existing plan or a proposal. `send` turns the form and the given task into a payload
 * and passes it to that write. For changes to something stored, `overLatest` merges the edit with
 * the latest state and builds the arguments anew. The writes share `unsaved`, and their progress
 * and errors are combined into one `isSaving` and one `problem`.
 */
import { computed } from 'vue'
import { planProposalApi } from '@/lib/api/generated-plans'
import type { TrainSet, TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { scheduleApi, trainingKeys } from '@/lib/api/schedule'
import { teamScheduleApi, type TeamPlanInput } from '@/lib/api/team-schedule'
import type { useUnsavedWork } from '@/lib/form'
import { businessCodeOf } from '@/lib/requests/envelope'
import { runnerId } from '@/lib/session'
import { SCHEDULE_ERROR_TEXTS } from '@/training/changing/schedule-errors'
import { invalidateTraining, trainingBlockAt, useTraining } from '@/training/reading'
import type { TeamPlan } from '../team-plan/useTeamPlan'
import { findSentSession, mergeWithLatest, rereadProposedSession, rereadSession } from './latest'
import { changedTrainSet, newTrainSet, planFormOf, type PlanForm } from './plan-form'
import type { EditedWorkout } from './useEditedWorkout'

/** Error texts by the service's codes; `*` is for codes without a text of their own. */
const CREATION_TEXTS = { ...SCHEDULE_ERROR_TEXTS, '*': '创建失败' }
/**
 * Entries after the spread win over a shared text with the same code.
 */
const EDIT_TEXTS = {
  ...SCHEDULE_ERROR_TEXTS,
  'strength-prescription-edit-version-required': '含计划重量，请刷新课表后再编辑',
  '*': '更新失败',
}

/** Saves a session: a new or changed one, a proposal, or a team's */
export function useSaving(
  plan: TrainSet | null,
  {
    form,
    workout,
    team,
    unsaved,
    proposalId,
    teamId,
    slot,
    template,
  }: {
    form: PlanForm
    workout: EditedWorkout
    team: TeamPlan | null
    unsaved: Pick<ReturnType<typeof useUnsavedWork>, 'useWrite'>
    proposalId?: number
    teamId?: number
    slot?: string
    template: () => TrainSetDetails | undefined
  },
) {
  /** If the session was deleted elsewhere, all views have to drop it. */
  const onFailed = (failure: unknown) =>
    businessCodeOf(failure) === 'trainset-not-found' && invalidateTraining()
  // Only a new personal session with a date needs that day's sessions, which `creation` receives
  // as `known`; otherwise the query is null.
  const { training } = useTraining(() =>
    plan || team || !form.date ? null : { dateFrom: form.date, dateTo: form.date },
  )
  const creation = unsaved.useWrite(scheduleApi.createTrainSet, {
    failed: '创建失败，请重试',
    texts: CREATION_TEXTS,
    quiet: true,
    needsRecord: true,
    known: () => training.value?.soloTrainSets,
    findSent: findSentSession,
    // The date can be asserted because `save` in `usePlanEdit` refuses to send a form without one.
    touches: (_, ...[{ date }]) => [trainingKeys.weeks(trainingBlockAt(date!))],
  })
  const change = unsaved.useWrite(scheduleApi.updateTrainSet, {
    failed: '更新失败，请重试',
    texts: EDIT_TEXTS,
    quiet: true,
    needsRecord: true,
    onFailed,
    // A three-way merge: the edit, the plan as it was opened, and the plan as it is now. The
    // payload is rebuilt from the merged session, not from the form, which would undo what the
    // merge took from the latest state. A falsy merge result is passed on as it is.
    async overLatest(id, edited, userId) {
      const merged = await mergeWithLatest({ ...plan!, ...edited }, plan!, await rereadSession(plan!))
      return merged && [id, payloadOf(merged.session), userId]
    },
  })
  const revision = unsaved.useWrite(planProposalApi.update, {
    failed: '更新失败，请重试',
    texts: { '*': '更新失败' },
    quiet: true,
    // A proposal is updated by its details alone, so the edit is the opened plan with only
    // `details` exchanged, and only the merged details are returned.
    async overLatest(id, details) {
      const merged = await mergeWithLatest({ ...plan!, details }, plan!, await rereadProposedSession(plan!))
      return merged && [id, payloadOf(merged.session).details!]
    },
  })
  const publication = unsaved.useWrite(teamScheduleApi.createTeamTrainSet, {
    failed: '发布失败',
    quiet: true,
    needsRecord: true,
    // `team` can be asserted here and below because `send` reaches the team writes only if there
    // is one.
    known: () => team!.sameDay(),
    findSent: ([sent], isNew) => team!.findSession(sent, isNew),
  })
  const teamChange = unsaved.useWrite(teamScheduleApi.updateTeamTrainSet, {
    failed: '更新失败',
    quiet: true,
    needsRecord: true,
    onFailed,
    async overLatest(id: number, edited: TeamPlanInput) {
      const merged = await team!.overLatest(edited)
      return merged && [id, merged]
    },
  })
  // Plan, team and proposal are fixed for the life of the editor, so `send` picks the same write
  // each time and at most that one is sending.
  const writes = [creation, change, revision, publication, teamChange]
  const isSaving = computed(() => writes.some(({ isSending }) => isSending.value))

  const saveNew = (task: TrainTaskNode) => {
    const suggestedName = workout.quickResult.value?.suggestedName
    // `template()` is read at this moment because reusing another session clears the template
    // after setup.
    const session = newTrainSet({ form, task, suggestedName, slot, template: template() }, runnerId.value!)
    return creation.write(session, runnerId.value)
  }
  // The defaults serve the merges, where form fields and task come from the session itself;
  // `saveOver` passes the live form and task instead.
  const payloadOf = (
    session: TrainSet,
    own = planFormOf(session),
    task = session.details?.trainTask ?? null,
  ) =>
    changedTrainSet(
      session,
      { form: own, task, isReplaced: workout.isReplaced.value },
      workout.isPrescription.value,
    )
  function saveOver(opened: TrainSet, task: TrainTaskNode) {
    const edited = payloadOf(opened, form, task)
    if (proposalId) return revision.write(proposalId, edited.details!)
    return change.write(opened.id, edited, runnerId.value)
  }

  const saveForTeam = (task: TrainTaskNode) => {
    const suggestedName = workout.quickResult.value?.suggestedName
    // The last argument is false because a team's session is never `isOwn`, so it can't be a
    // strength prescription either.
    if (plan) return teamChange.write(plan.id, team!.payloadOf(changedTrainSet(plan, { form, task }, false)))
    const session = newTrainSet({ form, task, suggestedName }, runnerId.value!)
    return publication.write({ ...team!.payloadOf(session), teamId })
  }

  function send(task: TrainTaskNode) {
    // The team is tested first, since a team's session may also have a plan; `saveForTeam` then
    // tells a change from a publication.
    if (team) return saveForTeam(task)
    return plan ? saveOver(plan, task) : saveNew(task)
  }

  return {
    isSaving,
    problem: computed(() => writes.find(({ problem }) => problem.value)?.problem.value ?? ''),
    /** Returns null if the session wasn't saved */
    send,
  }
}
