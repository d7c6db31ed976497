import { isRecord } from '../checks'

/**
 * What is read is asked anew whenever a screen shows it again and whenever the page comes back; the old answer stands
 * meanwhile. Held until it is said to have changed is only what stands here, by the first two words of its key, or by
 * the first alone: what nobody changes, and what the runner changes here or hears of as news (`lib/news.ts`).
 */
const HELD: Readonly<Record<string, true | readonly unknown[]>> = {
  // ---- Nobody changes it ----
  'calendar-name': true,
  coach: ['chart', 'citation', 'conversation', 'feedback', 'job-analysis', 'job-result', 'models', 'skills'],
  'library-term': true,
  'library-texts': true,
  'own-texts': true,
  'pace-reading': true,
  'sticker-packs': true,

  // ---- The runner changes it here, or hears of it ----
  'athlete-profile': true,
  'coach-memory': ['facts', 'notes'],
  'health-sharing': ['summary'],
  notices: true,
  routes: ['mine', 'session'],
  segments: ['moments'],
  settings: true,
  training: [
    'activity',
    'anchor-prompt',
    'best-efforts',
    'coverage',
    'exported',
    'feeling-prompt',
    'feelings',
    'growth',
    'half-days',
    'load-before',
    'load-trend',
    'match',
    'pending-matches',
    'plans',
    'race-equivalents',
    'shoes',
    'stamina',
    'weeks',
    'year-until',
    // A failure would read as no plan.
    'shared-plans',
  ],
  'user-remarks': true,

  // ---- Another answer would take away what the runner is at ----
  'ai-traces': true,
  devices: true,
  'library-crowd': true,
  'orv-power-table': true,
  'race-goal': true,
  reading: ['marks', 'own-marks', 'book'],
  library: ['book', 'books', 'names', 'desk-books', 'topics'],
}

/** A screen is built in several steps, which ask for the same thing once. */
const ONE_SCREEN_MS = 2000

/** A key that ends with through whom it is seen is of somebody else, who may change or hide it. */
export const isAnothers = (key: readonly unknown[]) => isRecord(key.at(-1))

function isHeld(key: readonly unknown[]): boolean {
  if (isAnothers(key)) return false
  const [subject, part] = key
  const held = HELD[String(subject)]
  return held === true || held?.includes(part) === true
}

/** For how long an answer under this key needs no second look; without a network none is taken, as the page then says. */
export function freshFor(key: readonly unknown[], otherwise = Infinity) {
  if (navigator.onLine === false) return Infinity
  return isHeld(key) ? otherwise : ONE_SCREEN_MS
}
