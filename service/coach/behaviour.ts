import { worldPart } from '../world.ts'

/** How the coach behaves in this world; `routes/coach-sample.ts` tells how to change it. */
export const coachBehaviour = worldPart('coach-manner', () => ({
  /** How long he takes: 1 is as people speak, 0 is at once */
  pace: 1,
  /** Once he has said this, he waits until it changes. */
  waitsAfter: '',
  /** Whether he reads the records without asking first */
  mayRead: false,
  /** What is recognised in every voice recording that a user makes; empty for silence */
  hears: '上次间歇跑得怎么样',
  /** The errors with which the next answers end, in order */
  failures: [] as string[],
  /** How many of the next answer streams send nothing after their first event */
  silences: 0,
}))
