import { computed, ref, watch } from 'vue'
import type { TrainTaskNode } from '@/lib/api/records'
import type { TrainingGroup } from '@/lib/api/training-groups'
import { randomUuidV4 } from '@/lib/random-uuid'
import { TEAM_PLAN_GROUP_LIMITS } from '@/training/entries/team-plans'
import type { PlanForm } from '../plan-edit/plan-form'
import type { EditedWorkout } from '../plan-edit/useEditedWorkout'
import { isSameTrainTask } from '../run/task-nodes'
import { normalizedTask } from '../tree/stored-tree'
import { nextGroupName, validGroupName, type PlanGroup, type TeamForm } from './team-form'

/** A session as its team's dialog writes it: its own fields, and the one workout that stands in the editor */
export interface EditedSession {
  form: PlanForm
  workout: EditedWorkout
  currentTask: () => TrainTaskNode | null
}

/** What each group of a team runs, and who belongs to it. The editor holds one group's workout. */
export function useGroups(
  form: TeamForm,
  { form: planForm, workout, currentTask }: EditedSession,
  {
    isFit,
    onLeave,
  }: {
    isFit: (userId: number) => boolean
    /** Another group comes into the editor. */
    onLeave: () => void
  },
) {
  const activeId = ref(form.groups[0]?.id ?? '')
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
    onLeave()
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

  return {
    isGrouped,
    activeId,
    taskOf,
    select,
    addGroup,
    groupAsTrained,
    removeGroup,
    rename,
    assign,
  }
}
