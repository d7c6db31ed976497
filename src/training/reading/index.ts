/** What other rooms need to read training, and to report that it changed */

export { cachePlanMatch, useActivity, useActivityPreload, usePlanMatch } from './activity'
export { requestsFor } from './requests'
export type { Activity } from './columns'
export { dayOfActivity, invalidateTraining, type TrainingChange } from './changes'
export { useActivityCoverage, useOtherPerson, useProfile } from './runner'
export {
  accessPathOf,
  activityKeyForSubject,
  keepLastKnown,
  keyForSubject,
  otherRunnerOf,
  provideSubject,
  useSubject,
  type AccessPath,
  type OtherRunner,
  type Subject,
} from './subject'
export { listenToOtherTabs } from './tabs'
export {
  readTraining,
  trainingBlockAt,
  trainingBlocksIn,
  trainingWithin,
  useTraining,
  useTrainingBlocks,
} from './weeks'
