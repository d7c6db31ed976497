import { randomUUID } from 'node:crypto'
import type { Glance } from '../../figures/glance.ts'
import { profileOf, type StoredGoal } from '../../profile/athlete-profile.ts'
import { updatePlansFromRaces } from '../../plans/races.ts'
import { updateRacesInCalendar } from '../../profile/races.ts'
import { diaryOf } from '../../training/diary.ts'
import { changedRaceFigures, requestedGoalChange } from '../changes/races.ts'

/** Saves and removes races and target times, without asking first. The card can undo a removal. */

function replaceGoal({ world, userId, today }: Glance, before: StoredGoal | null, after: StoredGoal | null) {
  const profile = profileOf(world, userId)
  const goals = [...profile.raceGoals]
  const place = before ? goals.indexOf(before) : goals.length
  profile.raceGoals.splice(place, 1, ...(after ? [after] : []))
  updateRacesInCalendar(diaryOf(world, userId), goals, profile.raceGoals, today)
  updatePlansFromRaces(world, userId)
}

export const canSaveGoal = (glance: Glance) => Boolean(requestedGoalChange(glance)?.after)

export function saveGoal(glance: Glance) {
  const { before, after } = requestedGoalChange(glance)!
  const goalId = String(before?.goalId ?? `race-${randomUUID()}`)
  const { name, day } = changedRaceFigures(glance)
  const isSameDay = before?.targetRaceDate === after!.targetRaceDate
  replaceGoal(glance, before, { ...after, goalId })
  return {
    status: before ? 'updated' : 'saved',
    goalRef: goalId,
    text: isSameDay ? `${name} ${String(after!.targetResult)}` : `${day} ${name}`,
    ...(before && { previous: before }),
  }
}

export const canRemoveGoal = (glance: Glance) => requestedGoalChange(glance)?.after === null

export function removeGoal(glance: Glance) {
  const { before } = requestedGoalChange(glance)!
  const { name } = changedRaceFigures(glance)
  replaceGoal(glance, before, null)
  return { status: 'removed', goalRef: String(before!.goalId), text: name, previous: before }
}
