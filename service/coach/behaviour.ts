import { worldPart } from '../world.ts'

/** How the coach behaves in this world; `routes/coach-sample.ts` tells how to change it. */
export const coachBehaviour = worldPart('coach-manner', () => ({
  /** 1 as people speak, 0 at once */
  pace: 1,
  /** Whether he reads the records without asking first */
  mayRead: false,
  /** What is recognised in every voice recording that a user makes; empty for silence */
  hears: '上次间歇跑得怎么样',
  /** The errors with which the next answers end, in order */
  failures: [] as string[],
  /** How many of the next connections send nothing more after the first event */
  silences: 0,
}))
