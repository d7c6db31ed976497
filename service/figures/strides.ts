/*
 * Finds the first of the coming sessions whose steps count as strides and returns its day and
 * wording; if there is none, the result is an empty object.
 */
import { areStrides, stretchOfStep } from '../../src/training/workout/strides.ts'
import { walkWorkout } from '../../src/training/workout/walk.ts'
import type { Glance } from './glance.ts'
import { ahead, inWords, type Due } from './plan.ts'
import { dayText } from './words.ts'

function hasStrides({ session }: Due): boolean {
  // Collects all steps before judging, because `areStrides` needs the whole list.
  const stretches: ReturnType<typeof stretchOfStep>[] = []
  walkWorkout(session.plan.details?.trainTask, (step) => {
    stretches.push(stretchOfStep(step))
  })
  return areStrides(stretches)
}

/** The next run that ends with a few short fast ones */
export function stridesFigures(glance: Glance) {
  const due = ahead(glance).find(hasStrides)
  return due ? { day: dayText(due.day, glance.today), session: inWords(due.session) } : {}
}
