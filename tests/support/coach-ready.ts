import { beforeAll } from 'vitest'
import { coachHasLearned } from '../../service/coach/learned.ts'

/** What the coach learns before his first answer takes longer on a busy machine than a test may. */
export const coachIsReady = () => beforeAll(coachHasLearned, 180_000)
