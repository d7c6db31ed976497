import { coachHasLearned } from '../../service/coach/learned.ts'

/** Runs beside the service, which finds what is learned here. */
await coachHasLearned()
