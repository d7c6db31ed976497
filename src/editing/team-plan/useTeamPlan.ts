import { computed, reactive, shallowRef } from 'vue'
import type { TrainSet } from '@/lib/api/records'
import { teamKey } from '@/lib/api/team'
import { teamPlansKey, teamScheduleApi, type TeamPlanInput } from '@/lib/api/team-schedule'
import { trainingGroupApi } from '@/lib/api/training-groups'
import { answerWith, dataOf } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import type { DateKey } from '@/lib/time'
import { findTeamSession } from '@/training/teams/find-session'
import { useOwnTeams } from '@/training/teams/own-teams'
import { mergeWithLatest } from '../plan-edit/latest'
import { hasSameContent } from '../plan-edit/merging'
import { needsAmount, workoutFault } from '../plan-edit/plan-form'
import {
  GROUP_SESSION_NAME,
  groupsPayload,
  newTeamForm,
  teamFormOf,
  timeAndPlacePayload,
  type GroupWithTask,
} from './team-form'
import { useInvitedMembers } from './useInvitedMembers'
import { useGroups, type EditedSession } from './useGroups'
import { useTeamPaces } from './useTeamPaces'

/** A team's session during editing: when and where, who comes, and what each group does */
export function useTeamPlan(teamId: number, plan: TrainSet | null, own: EditedSession) {
  const { form: planForm, workout, currentTask } = own
  const form = reactive(plan ? teamFormOf(plan) : newTeamForm())
  if (plan && planForm.activityType === 'RUN') workout.showQuickEditor()

  const paces = useTeamPaces(teamId, workout, plan === null)
  const who = useInvitedMembers(teamId, form, plan)
  const { taskOf, ...groups } = useGroups(form, own, { isFit: who.isFit, onLeave: paces.note })
  const { isGrouped } = groups
  /** The stored session as it was when the edit began. A restored draft may have begun with an older version. */
  const begunWith = shallowRef(plan)

  const { data: teams } = useOwnTeams()
  const { data: grouping, error: groupingError } = useRead(teamKey(teamId, 'training-groups'), () =>
    trainingGroupApi.view(teamId),
  )
  const { data: locations } = useRead(teamPlansKey(teamId, 'locations'), () =>
    teamScheduleApi.getTeamPlanLocations(teamId),
  )
  /** For `known`: the day's sessions before saving, so that an identical one isn't mistaken for the new one */
  const { data: sameDay } = useRead(
    () => teamPlansKey(teamId, 'day', planForm.date),
    () => teamScheduleApi.getTeamTrainSets(teamId, { dateFrom: planForm.date, dateTo: planForm.date }),
    { when: () => !plan && Boolean(planForm.date) },
  )

  /** The workout of each group; empty if the session has no groups */
  const groupTasks = computed(() =>
    form.groups.map(({ id, name }, index) => ({ id, name, task: taskOf(index, workout.task.value) })),
  )
  const fault = computed(() => {
    const unfinished = groupTasks.value.find(({ task }) => workoutFault(task))
    if (unfinished) return `${unfinished.name}的训练内容还没填完整`
    const open = !plan && groupTasks.value.find(({ task }) => needsAmount(task, planForm.activityType))
    if (open) return `先选${open.name}跑多少`
    const comes = isGrouped.value ? Object.keys(form.assignments).length : who.audience.value.length
    return comes || form.isOpen ? '' : '至少选择一位成员'
  })

  // ---- What is sent ----

  /** `edited` is the session as a personal one would be sent. */
  function payloadOf(edited: Partial<TrainSet>): TeamPlanInput {
    const inEditor = currentTask()
    paces.note()
    const details = { ...edited.details, ...timeAndPlacePayload(form), setType: 'GROUP' }
    if (!isGrouped.value)
      return {
        date: edited.date,
        paceDefaults: paces.of([inEditor]),
        engagedUsers: who.audience.value,
        details: { ...details, teamPlanGroups: null },
      }
    const groups = form.groups.map((group, index) => ({ ...group, task: taskOf(index, inEditor) }))
    const stored = plan?.details?.teamPlanGroups?.variants
    return {
      date: edited.date,
      paceDefaults: paces.of(groups.map(({ task }) => task)),
      // The participants of a new session follow from its groups.
      ...(plan && { engagedUsers: Object.keys(form.assignments).map(Number) }),
      details: {
        ...details,
        name: planForm.name.trim() || GROUP_SESSION_NAME,
        trainTask: null,
        teamPlanGroups: groupsPayload(groups as GroupWithTask[], form.assignments, details, stored),
      },
    }
  }

  /** Members whom the last merge had to leave out of the session; a toast names them. */
  let missing: readonly number[] = []
  /** If the session was deleted, the service refuses the change. */
  async function overLatest({ paceDefaults, ...edited }: TeamPlanInput): Promise<TeamPlanInput | null> {
    const now = await findTeamSession({ teamId, planId: plan!.id, date: plan!.date.slice(0, 10) })
    const merged = await mergeWithLatest({ ...plan!, ...edited }, begunWith.value!, now ?? plan!)
    missing = merged?.missing ?? []
    return merged && { ...merged.session, paceDefaults }
  }

  /** `findSent` for a new session */
  async function findSession(sent: TeamPlanInput, isNew: (one: TrainSet) => boolean) {
    const range = { dateFrom: sent.date!, dateTo: sent.date! }
    const { teamTrainSets } = await dataOf(teamScheduleApi.getTeamTrainSets(teamId, range))
    const found = teamTrainSets.find((one) => hasSameContent({ ...one, ...sent }, one) && isNew(one))
    return found && answerWith(found)
  }

  return {
    ...who,
    ...groups,
    name: computed(() => teams.value?.find(({ id }) => id === teamId)?.name),
    form,
    begunWith,
    isNew: !plan,
    trainingGroups: computed(() => grouping.value?.groups ?? []),
    /** Why there are no training groups to choose from; empty once they are loaded */
    groupsNote: computed(() => {
      if (grouping.value) return ''
      if (!groupingError.value) return '加载分组…'
      return plan ? '分组未加载，可逐个勾选' : '分组未加载，可先选全队'
    }),
    locations: computed(() => locations.value ?? []),
    groupTasks,
    fault,
    payloadOf,
    overLatest,
    missing: () => who.people.value.filter(({ userId }) => missing.includes(userId)).map(({ name }) => name),
    findSession,
    sameDay: () => sameDay.value?.teamTrainSets,
    async takenDays(dateFrom: DateKey, dateTo: DateKey) {
      const { data } = await teamScheduleApi.getTeamTrainSets(teamId, { dateFrom, dateTo })
      return data?.teamTrainSets.map(({ date }) => date) ?? []
    },
  }
}
export type TeamPlan = ReturnType<typeof useTeamPlan>
