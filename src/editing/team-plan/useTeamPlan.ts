import { computed, reactive, ref, watch } from 'vue'
import { injuryApi } from '@/lib/api/injuries'
import type { TrainSet, TrainTaskNode } from '@/lib/api/records'
import { teamKey } from '@/lib/api/team'
import { teamPlansKey, teamScheduleApi, type WrittenTeamPlan } from '@/lib/api/team-schedule'
import { trainingGroupApi, type TrainingGroup } from '@/lib/api/training-groups'
import { randomUuidV4 } from '@/lib/random-uuid'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { shiftDateKey, type DateKey } from '@/lib/time'
import { TEAM_PLAN_GROUP_LIMITS } from '@/training/entries/team-plans'
import { useOwnTeams, useTeamMembers } from '@/training/teams/own-teams'
import { memberDisplayName } from '@/training/teams/plan-progress'
import type { PlanForm } from '../plan-edit/plan-form'
import { workoutFault } from '../plan-edit/plan-form'
import type { EditedWorkout } from '../plan-edit/useEditedWorkout'
import { isSameTrainTask } from '../run/task-nodes'
import { normalizedTask } from '../tree/stored-tree'
import {
  groupsWritten,
  newTeamForm,
  nextGroupName,
  overSession,
  teamFormOf,
  timeAndPlaceWritten,
  validGroupName,
  type PlanGroup,
  type WrittenGroup,
} from './team-form'
import { useTeamPaces } from './useTeamPaces'

const NEAR_DAYS = 14

/** A team's session while it is written: who comes, and what each group runs. The editor holds one group's workout. */
export function useTeamPlan(
  teamId: number,
  plan: TrainSet | null,
  own: { form: PlanForm; workout: EditedWorkout; currentTask: () => TrainTaskNode | null },
) {
  const { form: planForm, workout, currentTask } = own
  const form = reactive(plan ? teamFormOf(plan) : newTeamForm())
  const activeId = ref(form.groups[0]?.id ?? '')
  if (plan && planForm.activityType === 'RUN') workout.showQuickEditor()

  const paces = useTeamPaces(teamId, workout, plan === null)

  // ---- Who there is ----

  const { data: teams } = useOwnTeams()
  const { data: members } = useTeamMembers(() => teamId)
  const { data: grouping, error: groupingError } = useRead(teamKey(teamId, 'training-groups'), () =>
    trainingGroupApi.view(teamId),
  )
  const { data: board } = useRead(teamKey(teamId, 'injuries'), () => injuryApi.teamBoard(teamId))
  const { data: locations } = useRead(teamPlansKey(teamId, 'locations'), () =>
    teamScheduleApi.getTeamPlanLocations(teamId),
  )
  const people = computed(() =>
    (members.value ?? []).map((member) => ({
      userId: member.userId,
      name: memberDisplayName(member, member.userId),
    })),
  )
  const injuries = computed(
    () =>
      new Map((board.value?.canView ? board.value.items : []).map(({ injury }) => [injury.userId, injury])),
  )
  /** Whoever must not run isn't asked; what was published already keeps everybody. */
  const isFit = (userId: number) => Boolean(plan) || injuries.value.get(userId)?.status !== 'STOPPED'
  const audience = computed(
    () => form.people ?? people.value.map(({ userId }) => userId).filter((userId) => isFit(userId)),
  )
  function ask(userIds: readonly number[], isWanted: boolean) {
    const others = audience.value.filter((id) => !userIds.includes(id))
    form.people = isWanted ? [...others, ...userIds] : others
  }

  /** When, where and who as another session had it; answers how many of them have left the team. */
  function meetAs(other: TrainSet): number {
    const { session, time, location, people: asked } = teamFormOf(other)
    const here = asked?.filter((id) => people.value.some(({ userId }) => userId === id)) ?? null
    Object.assign(form, { session, time, location, people: here })
    return (asked?.length ?? 0) - (here?.length ?? 0)
  }

  // ---- Groups ----

  const isGrouped = computed(() => form.groups.length > 1)
  const placeOf = (groupId: string) => form.groups.findIndex(({ id }) => id === groupId)
  /** As the editor began with it */
  let begunWith: TrainTaskNode | null = currentTask()

  function storedTask(place: number): TrainTaskNode | null {
    const group = form.groups[place]
    return group ? (group.task ?? storedTask(place - 1)) : null
  }
  const taskOf = (place: number, inEditor: TrainTaskNode | null): TrainTaskNode | null => {
    const group = form.groups[place]
    if (!group) return null
    return group.id === activeId.value ? inEditor : (group.task ?? taskOf(place - 1, inEditor))
  }

  /** Only what was changed for this group is its own from now on. */
  function keepActive() {
    paces.note()
    const group = form.groups[placeOf(activeId.value)]
    if (!group) return
    const now = currentTask()
    const isChanged = !isSameTrainTask(normalizedTask(now), normalizedTask(begunWith))
    if (isChanged || group === form.groups[0]) group.task = now
  }
  function edit(task: TrainTaskNode | null) {
    if (task) workout.take(task)
    if (task && planForm.activityType === 'RUN') workout.showQuickEditor()
    begunWith = currentTask()
  }
  function select(groupId: string) {
    if (groupId === activeId.value) return
    keepActive()
    activeId.value = groupId
    edit(storedTask(placeOf(groupId)))
  }
  /** Another sport is another session for all of them. */
  watch(
    () => planForm.activityType,
    () => form.groups.forEach((group) => (group.task = null)),
    { flush: 'sync' },
  )

  const newGroup = (name: string): PlanGroup => ({ id: randomUuidV4(), name, task: null })
  function begin(groups: PlanGroup[]) {
    form.groups = groups
    activeId.value = groups[0]!.id
    begunWith = currentTask()
    groups[0]!.task = begunWith
  }
  function addGroup() {
    keepActive()
    if (!isGrouped.value) return begin([newGroup('A'), newGroup('B')])
    const name = nextGroupName(form.groups)
    if (name && form.groups.length < TEAM_PLAN_GROUP_LIMITS.groups) form.groups.push(newGroup(name))
  }
  /** Many at once are only those who may run and have no group yet. */
  function assign(groupId: string | null, userIds: readonly number[], onlyFree = false) {
    for (const userId of userIds) {
      if (onlyFree && (form.assignments[userId] || !isFit(userId))) continue
      if (groupId) form.assignments[userId] = groupId
      else delete form.assignments[userId]
    }
  }
  /** One for each standing group of the team, with its members */
  function groupAsTrained(all: readonly TrainingGroup[]) {
    const groups = all.reduce<PlanGroup[]>((made, { name }) => {
      const others = made.map((group) => group.name)
      return [...made, newGroup(validGroupName(name, others) ?? nextGroupName(made) ?? name)]
    }, [])
    begin(groups)
    all.forEach(({ userIds }, place) => assign(groups[place]!.id, userIds.filter(isFit)))
  }
  /** With the last but one the session is whole again, as the group that is left runs it. */
  function removeGroup(groupId: string) {
    keepActive()
    const place = placeOf(groupId)
    const rest = form.groups.filter(({ id }) => id !== groupId)
    const follower = form.groups[place + 1]
    if (follower && !follower.task) follower.task = storedTask(place)
    const next = rest[Math.min(place, rest.length - 1)]!
    const task = storedTask(placeOf(next.id))
    form.groups = rest.length > 1 ? rest : []
    form.assignments = Object.fromEntries(
      Object.entries(form.assignments).filter(([, id]) => rest.length > 1 && id !== groupId),
    )
    if (groupId !== activeId.value && rest.length > 1) return
    activeId.value = rest.length > 1 ? next.id : ''
    edit(task)
  }
  function rename(groupId: string, text: string): boolean {
    const others = form.groups.filter(({ id }) => id !== groupId)
    const name = validGroupName(
      text,
      others.map((group) => group.name),
    )
    if (name) form.groups[placeOf(groupId)]!.name = name
    return name !== null
  }

  const fault = computed(() => {
    const inEditor = workout.task.value
    const unfinished = form.groups.find((_, place) => workoutFault(taskOf(place, inEditor)))
    if (unfinished) return `${unfinished.name}的训练内容还没填完整`
    const comes = isGrouped.value ? Object.keys(form.assignments).length : audience.value.length
    return comes || form.isOpen ? '' : '至少选择一位成员'
  })

  // ---- What is sent ----

  /** `edited` is the session as one's own would be sent. */
  function written(edited: Partial<TrainSet>): WrittenTeamPlan {
    const inEditor = currentTask()
    paces.note()
    const details = { ...edited.details, ...timeAndPlaceWritten(form), setType: 'GROUP' }
    if (!isGrouped.value)
      return {
        date: edited.date,
        paceDefaults: paces.of([inEditor]),
        engagedUsers: audience.value,
        details: { ...details, teamPlanGroups: null },
      }
    const groups = form.groups.map((group, place) => ({ ...group, task: taskOf(place, inEditor) }))
    const stored = plan?.details?.teamPlanGroups?.variants
    return {
      date: edited.date,
      paceDefaults: paces.of(groups.map(({ task }) => task)),
      engagedUsers: Object.keys(form.assignments).map(Number),
      details: {
        ...details,
        name: planForm.name.trim() || '分组训练',
        trainTask: null,
        teamPlanGroups: groupsWritten(groups as WrittenGroup[], form.assignments, details, stored),
      },
    }
  }

  /** The session as it stands now; one that is gone is refused by the service, in its own words. */
  async function overLatest(edited: WrittenTeamPlan): Promise<WrittenTeamPlan> {
    const range = {
      dateFrom: shiftDateKey(plan!.date, -NEAR_DAYS),
      dateTo: shiftDateKey(plan!.date, NEAR_DAYS),
    }
    const { teamTrainSets } = unwrapEnvelope(await teamScheduleApi.getTeamTrainSets(teamId, range)).data
    const now = teamTrainSets.find(({ id }) => id === plan!.id) ?? plan!
    const { paceDefaults, ...session } = edited
    return { ...overSession({ ...plan!, ...session }, plan!, now), paceDefaults }
  }

  /** What was sent before, if it stands there all the same */
  async function findSent({ date, details }: Partial<TrainSet>) {
    const range = { dateFrom: date!, dateTo: date! }
    const { teamTrainSets } = unwrapEnvelope(await teamScheduleApi.getTeamTrainSets(teamId, range)).data
    const found = teamTrainSets.find((one) => one.details?.name === details?.name)
    return found ? { code: 200, data: found } : null
  }

  return {
    name: computed(() => teams.value?.find(({ id }) => id === teamId)?.name),
    form,
    isNew: !plan,
    people,
    injuries,
    audience,
    ask,
    meetAs,
    trainingGroups: computed(() => grouping.value?.groups ?? []),
    /** Why they aren't here; empty when they are */
    groupsNote: computed(() => {
      if (grouping.value) return ''
      if (!groupingError.value) return '加载分组…'
      return plan ? '分组未加载，可逐个勾选' : '分组未加载，可先选全队'
    }),
    locations: computed(() => locations.value ?? []),
    isGrouped,
    /** What each group runs; empty where all run the same */
    groupTasks: computed(() =>
      form.groups.map(({ id, name }, place) => ({ id, name, task: taskOf(place, workout.task.value) })),
    ),
    activeId,
    select,
    addGroup,
    groupAsTrained,
    removeGroup,
    rename,
    assign,
    fault,
    written,
    overLatest,
    findSent,
    async takenDays(dateFrom: DateKey, dateTo: DateKey) {
      const { data } = await teamScheduleApi.getTeamTrainSets(teamId, { dateFrom, dateTo })
      return data?.teamTrainSets.map(({ date }) => date) ?? []
    },
  }
}
export type TeamPlan = ReturnType<typeof useTeamPlan>
