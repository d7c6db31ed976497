import { questionsLearned } from './choosing.ts'
import { causesLearned } from './reading/cause-said.ts'
import { sidesLearned } from './reading/following.ts'
import { runSidesLearned } from './reading/run-side.ts'

/** Before his first answer the coach learns for a while. Whoever awaits this keeps nobody else waiting. */
export const coachHasLearned = () =>
  Promise.all([questionsLearned(), sidesLearned(), causesLearned(), runSidesLearned()])
