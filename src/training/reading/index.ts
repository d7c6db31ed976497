/** All rooms read training, and report that it changed, through this module. */

export { cachePlanMatch, useActivity, useActivityPreload, usePlanMatch } from './activity'
export { requestsFor } from './requests'
export type { Activity } from './columns'
export { dayOfActivity, invalidateTraining, type TrainingChange } from './changes'
export { useCoverage, usePerson, useProfile } from './runner'
export {
  accessPathOf,
  activityKeyForSubject,
  keyForSubject,
  lastKnown,
  otherRunnerOf,
  provideSubject,
  useSubject,
  type AccessPath,
  type OtherRunner,
  type Subject,
} from './subject'
export { listenToOtherTabs } from './tabs'
export { blockAt, blocksIn, readTraining, trainingWithin, useTraining, useTrainingBlocks } from './weeks'
