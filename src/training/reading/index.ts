/** The one way to read the runner's training, and to tell that it changed. */

export { holdPlanMatch, useActivity, usePlanMatch } from './activity'
export type { Activity } from './columns'
export { dayOfActivity, trainingChanged, type TrainingChange } from './changes'
export { provideSubject, useSubject } from './subject'
export { listenToOtherTabs } from './tabs'
export { blockAt, blocksIn, readTraining, trainingWithin, useTraining, useTrainingBlocks } from './weeks'
