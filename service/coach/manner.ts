import { worldPart } from '../world.ts'

/** How the coach behaves in this world; `routes/coach-sample.ts` tells how to change it. */
export const manner = worldPart('coach-manner', () => ({
  /** 1 as people speak, 0 at once */
  pace: 1,
  /** He reads the records without asking first. */
  mayRead: false,
  /** What every recording says; empty is silence. */
  hears: '上次间歇跑得怎么样',
  /** With what the next answers end, in order */
  failures: [] as string[],
  /** So many of the next connections fall silent after the first event. */
  silences: 0,
}))
