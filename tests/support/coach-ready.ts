import { beforeAll } from 'vitest'
import { questionsLearned } from '../../service/coach/choosing.ts'
import { sidesLearned } from '../../service/coach/reading/following.ts'

/** What the coach learns before his first answer takes longer on a busy machine than a test may. */
export const coachIsReady = () =>
  beforeAll(async () => {
    await questionsLearned()
    await sidesLearned()
  }, 180_000)
