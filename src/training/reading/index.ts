/** The one way to read the runner's training, and to tell that it changed. */

export { holdPlanMatch, useActivity, useActivityAhead, usePlanMatch } from './activity'
export { askedOf } from './asked'
export type { Activity } from './columns'
export { dayOfActivity, trainingChanged, type TrainingChange } from './changes'
export { useCoverage, usePerson, useProfile } from './runner'
export {
  activityKeyOf,
  keyOf,
  lastKnown,
  provideSubject,
  seenOf,
  throughWhom,
  useSubject,
  type Seen,
  type Subject,
  type Through,
} from './subject'
export { listenToOtherTabs } from './tabs'
export { blockAt, blocksIn, readTraining, trainingWithin, useTraining, useTrainingBlocks } from './weeks'
