import type { Glance } from '../../figures/glance.ts'

/** By the name under which a script has them; null where the question is about something else after all */
export type Tellers = Record<string, (glance: Glance) => string[] | null>
