/** The one way to read the runner's training, and to tell that it changed. */

export { holdPlanMatch, useActivity, usePlanMatch } from './activity'
export { dayOfActivity, trainingChanged, trainingChangedElsewhere, type TrainingChange } from './changes'
export { listenToOtherTabs } from './tabs'
export { blockAt, blocksIn, readTraining, trainingWithin, useTraining, useTrainingBlocks } from './weeks'
