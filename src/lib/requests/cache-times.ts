import { isRecord } from '../checks'

/**
 * Most answers are read again when a screen shows them again, and when the page comes back; meanwhile the old one is
 * shown. Those listed here usually stay until `invalidate`; each group says why. A row is the first word of a cache
 * key, and may be limited to some second words.
 */
const LONG_LIVED: Readonly<Record<string, true | readonly unknown[]>> = {
  // ---- It rarely changes, except through this page ----
  'calendar-name': true,
  coach: [
    'chart',
    'chat-turn',
    'citation',
    'conversation',
    'feedback',
    'job-analysis',
    'job-result',
    'models',
  ],
  'library-term': true,
  'library-texts': true,
  'own-texts': true,
  'pace-reading': true,
  'sticker-packs': true,

  // ---- This page makes most changes itself, or `lib/news.ts` reports them ----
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
  ],
  'user-remarks': true,

  // ---- A new answer would disturb the runner ----
  'ai-traces': true,
  devices: true,
  'library-crowd': true,
  'orv-power-table': true,
  'race-goal': true,
  reading: ['marks', 'book'],
  library: ['book', 'books', 'names', 'desk-books', 'topics'],
}

/** The parts of a screen are created one after the other. Within this time they share one answer. */
const ONE_SCREEN_MS = 2000

/**
 * Keys for another runner's training end with an object, which says whose it is or why the viewer may see it. They are
 * never long-lived, because that runner may change or hide it.
 */
export const isOtherRunnersKey = (key: readonly unknown[]) => isRecord(key.at(-1))

function isLongLived(key: readonly unknown[]): boolean {
  if (isOtherRunnersKey(key)) return false
  const [subject, part] = key
  const parts = LONG_LIVED[String(subject)]
  return parts === true || parts?.includes(part) === true
}

/**
 * For how many milliseconds an answer under this key counts as fresh. Without a network, every answer does; a banner
 * over the page tells the runner.
 */
export function staleTimeMs(key: readonly unknown[], longestMs = Infinity) {
  if (navigator.onLine === false) return Infinity
  return isLongLived(key) ? longestMs : ONE_SCREEN_MS
}
