/*
 * Turns the goal change that requestedGoalChange finds in the question into a stored race, or
 * takes one away. Each action has a matching check that must hold first, because the actions
 * assert that the change exists. An `after` of null means removal, and a missing change fails both
 * checks. If there was an earlier state, the result carries it as `previous`.
 */
import { randomUUID } from 'node:crypto'
import type { Glance } from '../../figures/glance.ts'
import { storeRace } from '../../plans/races.ts'
import { changedRaceFigures, requestedGoalChange } from '../changes/races.ts'

/** Saves and removes races and target times, without asking first. The card can undo a removal. */

export const canSaveGoal = (glance: Glance) => Boolean(requestedGoalChange(glance)?.after)

export function saveGoal(glance: Glance) {
  const { before, after } = requestedGoalChange(glance)!
  // A known race keeps its id, so that the card refers to the same race after an update.
  const goalId = String(before?.goalId ?? `race-${randomUUID()}`)
  const { name, day } = changedRaceFigures(glance)
  // If the date stays, the target result is the news, so the text shows that. Otherwise it shows
  // the day.
  const isSameDay = before?.targetRaceDate === after!.targetRaceDate
  storeRace(glance.world, glance.userId, before, { ...after, goalId })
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
  storeRace(glance.world, glance.userId, before, null)
  return { status: 'removed', goalRef: String(before!.goalId), text: name, previous: before }
}
