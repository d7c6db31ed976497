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

/** The session that the dialog edits: its fields, and the workout that is in the editor */
export interface EditedSession {
  form: PlanForm
  workout: EditedWorkout
  currentTask: () => TrainTaskNode | null
}

/** The groups of a team's session: their workouts, of which one is in the editor, and their members */
export function useGroups(
  form: TeamForm,
  { form: planForm, workout, currentTask }: EditedSession,
  {
    isFit,
    onLeave,
  }: {
    isFit: (userId: number) => boolean
    /** Called before another group's workout may come into the editor */
    onLeave: () => void
  },
) {
  const activeId = ref(form.groups[0]?.id ?? '')
  const isGrouped = computed(() => form.groups.length > 1)
  const indexOf = (groupId: string) => form.groups.findIndex(({ id }) => id === groupId)
  /** The selected group's workout as it was when the group was selected */
  let begunWith: TrainTaskNode | null = currentTask()

  function storedTask(index: number): TrainTaskNode | null {
    const group = form.groups[index]
    return group ? (group.task ?? storedTask(index - 1)) : null
  }
  const taskOf = (index: number, inEditor: TrainTaskNode | null): TrainTaskNode | null => {
    const group = form.groups[index]
    if (!group) return null
    return group.id === activeId.value ? inEditor : (group.task ?? taskOf(index - 1, inEditor))
  }

  /**
   * Stores the editor's workout in the selected group if it was changed; otherwise the group may still use the previous
   * group's. The first group has no previous one, so its workout is always stored.
   */
  function keepActive() {
    onLeave()
    const group = form.groups[indexOf(activeId.value)]
    if (!group) return
    const now = currentTask()
    const isChanged = !isSameTrainTask(normalizedTask(now), normalizedTask(begunWith))
    if (isChanged || group === form.groups[0]) group.task = now
  }
  function edit(task: TrainTaskNode | null) {
    if (task) workout.take(task)
    if (task && planForm.activityType === 'RUN') workout.showQuickEditor()
    // The tree editor shows the workout only after the next update.
    begunWith = workout.task.value
  }
  function select(groupId: string) {
    if (groupId === activeId.value) return
    keepActive()
    activeId.value = groupId
    edit(storedTask(indexOf(groupId)))
  }
  /** For each sport that was left: the groups' workouts, and the group whose workout is still in the sport's editor */
  const earlier = new Map<string, { openId: string; tasks: Map<string, TrainTaskNode | null> }>()
  function leaveSport(sport: string) {
    const tasks = new Map(form.groups.map(({ id, task }) => [id, task]))
    earlier.set(sport, { openId: activeId.value, tasks })
  }
  /** A new sport starts with the open group's workout. Going back to an earlier one restores those of all groups. */
  function enterSport(sport: string) {
    const { openId = activeId.value, tasks } = earlier.get(sport) ?? {}
    for (const group of form.groups) group.task = tasks?.get(group.id) ?? null
    begunWith = null
    if (openId === activeId.value) return
    // The sport's editor still has the workout of the group that was open then.
    const opened = form.groups.find(({ id }) => id === openId)
    if (opened) opened.task = workout.task.value
    onLeave()
    edit(storedTask(indexOf(activeId.value)))
  }
  watch(
    () => planForm.activityType,
    (sport, before) => {
      leaveSport(before)
      enterSport(sport)
    },
    // At once, or the groups would meanwhile have the workouts of the sport that was left.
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
  /** `onlyFree` leaves out members who aren't expected to come or already have a group. */
  function assign(groupId: string | null, userIds: readonly number[], onlyFree = false) {
    for (const userId of userIds) {
      if (onlyFree && (form.assignments[userId] || !isFit(userId))) continue
      if (groupId) form.assignments[userId] = groupId
      else delete form.assignments[userId]
    }
  }
  /** Makes one group for each training group of the team, with those of its members who are expected to come. */
  function groupAsTrained(all: readonly TrainingGroup[]) {
    const groups = all.reduce<PlanGroup[]>((made, { name }) => {
      const others = made.map((group) => group.name)
      return [...made, newGroup(validGroupName(name, others) ?? nextGroupName(made) ?? name)]
    }, [])
    begin(groups)
    all.forEach(({ userIds }, index) => assign(groups[index]!.id, userIds.filter(isFit)))
  }
  /** If only one group would remain, that group is dissolved, and its workout becomes the session's. */
  function removeGroup(groupId: string) {
    keepActive()
    const index = indexOf(groupId)
    const rest = form.groups.filter(({ id }) => id !== groupId)
    const follower = form.groups[index + 1]
    if (follower && !follower.task) follower.task = storedTask(index)
    const next = rest[Math.min(index, rest.length - 1)]!
    const task = storedTask(indexOf(next.id))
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
    if (name) form.groups[indexOf(groupId)]!.name = name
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
